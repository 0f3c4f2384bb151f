// The subscription and the month card: for a month the town does its holder favours. Who has both has one after the
// other, so nobody pays for a day twice. Favours of other features stand with them; they ask AskPrivilege.
#include "server/handlers/subscriptions.h"

#include <algorithm>

#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"
#include "server/handlers/orders.h"
#include "server/handlers/player_data.h"
#include "server/handlers/shop.h"
#include "server/job.h"

namespace server {

static constexpr Parameter hoursOfAChest{11001}, moreGold{11002}, runesForFavour{11005}, daysOfFavours{11008},
    timesOfFavour{11012};
static constexpr int subscribersBasket = 10101;
static constexpr int mostBaskets = 2;  // that wait for him

namespace {
struct Pass {
    int from = 0, until = 0;  // Unix seconds
    FIELDS(Pass, from, until)
};
struct FavourBook {
    Pass subscription, monthCard;
    int basketsFrom = 0;                         // each few hours from this second on there is one more
    int videoBaskets = 0;                        // watched for, and still closed
    int day = 0, wins = 0, gold = 0, runes = 0;  // what favours make of his wins on that day
    FIELDS(FavourBook, subscription, monthCard, basketsFrom, videoBaskets, day, wins, gold, runes)

    int until() const { return std::max(subscription.until, monthCard.until); }
};
}  // namespace

static bool isSubscriber(Context& context, const std::string& playerId) {
    return context.readBook<FavourBook>(playerId).until() > context.seconds();
}

static void answerForSubscribers(Context& context, const Player& player, bool& privileged) {
    privileged = privileged || isSubscriber(context, player.id);
}
static const AskPrivilege privilege{&answerForSubscribers};

// ---- A basket every few hours

static int secondsOfABasket(Context& context) {
    return std::max(context.tables.parameter(hoursOfAChest), 1) * hour;
}

// What came until the end is still his afterwards.
static int basketsReady(Context& context, const FavourBook& book) {
    const int now = std::min(context.seconds(), book.until());
    return std::clamp((now - book.basketsFrom) / secondsOfABasket(context), 0, mostBaskets);
}

static void planBasket(Context& context, const std::string& playerId) {
    const FavourBook& book = context.readBook<FavourBook>(playerId);
    const int ready = basketsReady(context, book);
    const int next = book.basketsFrom + (ready + 1) * secondsOfABasket(context);
    if (ready < mostBaskets && next <= book.until()) context.schedule("favour basket", next, playerId);
}

static void bringBasket(Context& context, const std::string& playerId) {
    tellActivities(context, playerId);
    planBasket(context, playerId);
}
static const Job<&bringBasket> favourBaskets{"favour basket"};

static void openBasket(Context& context, const CG_Activity_FreeChest_Rqst&) {
    FavourBook& book = context.book<FavourBook>();
    const int ready = basketsReady(context, book);
    if (ready + book.videoBaskets == 0) {
        tellActivities(context);
        context.refuse<GC_Activity_FreeChest_Rspd>(EServerError::Refused, "This chest isn't ready yet");
        return;
    }
    // While all places were taken none came.
    const int period = secondsOfABasket(context);
    if (ready == 0)
        --book.videoBaskets;
    else
        book.basketsFrom = ready < mostBaskets ? book.basketsFrom + period
                                               : std::min(context.seconds(), book.until()) - (mostBaskets - 1) * period;
    GC_Activity_FreeChest_Rspd& reply = context.reply<GC_Activity_FreeChest_Rspd>();
    reply.chestId = subscribersBasket;
    reply.itemList = openChest(context, *context.player, subscribersBasket);
    AtGoal::run(context, *context.player, Goal::FreeChest, 1);
    tellActivities(context);
    planBasket(context, context.player->id);
}
static const Handles<&openBasket> opening;

static void addVideoBasket(Context& context, EAdType type) {
    if (type != EAdType::AdChest || !isSubscriber(context, context.player->id)) return;
    ++context.book<FavourBook>().videoBaskets;
    tellActivities(context);
}
static const AtAdvert video{&addVideoBasket};

// ---- More from wins

int favourGold(Context& context, const Player& player, int gold) {
    return isSubscriber(context, player.id) ? gold * context.tables.parameter(moreGold) / 100 : 0;
}

void noteWin(Context& context, const Player& player, bool isLarger, int gold, int runes) {
    FavourBook& book = context.book<FavourBook>(player.id);
    if (context.isNewDay(book.day)) book.wins = book.gold = book.runes = 0;
    const int times = isLarger ? std::max(context.tables.parameter(timesOfFavour), 1) : 1;
    book.wins += isLarger && isSubscriber(context, player.id) ? 1 : 0;
    book.gold += gold * (times - 1) + gold * times * context.tables.parameter(moreGold) / 100;
    book.runes += runes * (times - 1);
}

// ---- On sale

static std::string refusal(Context& context, const Player& player, int shopId) {
    const FavourBook& book = context.readBook<FavourBook>(player.id);
    const bool isCard =
        context.tables.number("shop_mobile", shopId, "shop_type") == static_cast<int>(E_ShopType::MONTH_CARD);
    return (isCard ? book.monthCard : book.subscription).until > context.seconds() ? "You have this one already" : "";
}

static Reward deliver(Context& context, Player& player, int shopId) {
    const auto row = [&](const char* column) { return context.tables.number("shop_mobile", shopId, column); };
    const int room = runeRoom(context, player);
    FavourBook& book = context.book<FavourBook>(player.id);
    Pass& pass = row("shop_type") == static_cast<int>(E_ShopType::MONTH_CARD) ? book.monthCard : book.subscription;
    const bool isFirst = book.until() <= context.seconds();
    const int waiting = basketsReady(context, book);  // from an earlier subscription
    const int begin = std::max(context.seconds(), book.until());
    // The first basket is there at once.
    if (isFirst) book.basketsFrom = begin - std::min(waiting + 1, mostBaskets) * secondsOfABasket(context);
    if (pass.until <= context.seconds()) pass.from = begin;
    pass.until = begin + context.tables.parameter(daysOfFavours) * day;
    tellRuneRoom(context, player, room);
    context.schedule("favours end", pass.until, player.id);
    planBasket(context, player.id);
    if (isFirst) AtFavours::run(context, player);
    return reward(context, player, row("item_id"), row("item_sum"));
}
static const ForMoney<E_ShopType::VIP> subscription{{&refusal, &deliver}};
static const ForMoney<E_ShopType::MONTH_CARD> monthCard{{&refusal, &deliver}};

static void endFavours(Context& context, const std::string& playerId) {
    const Player* player = context.find(playerId);
    if (!player) return;
    tellRuneRoom(context, *player, runeRoom(context, *player) + context.tables.parameter(runesForFavour));
    tellActivities(context, playerId);
}
static const Job<&endFavours> end{"favours end"};

template <class Offer>
static void offerPass(Context& context, E_ShopType type, Offer& offer) {
    for (const int shopId : shopRowsOfType(context, type)) {
        offer.opening = 1;
        offer.shopId = shopId;
        offer.itemId = context.tables.number("shop_mobile", shopId, "item_id");
        offer.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        offer.currencyValue = priceOf(context, shopId);
    }
}

static void offerPasses(Context& context, GC_Shop_Data_Rspd& shop) {
    offerPass(context, E_ShopType::VIP, shop.subscription);
    offerPass(context, E_ShopType::MONTH_CARD, shop.monthCard);
}
static const ShopPart passes{&offerPasses};

template <class Status>
static void tellStatus(Context& context, const FavourBook& book, const Pass& pass, Status& status) {
    const int left = pass.until - context.seconds();
    status.opening = left > 0;
    status.startTime = pass.from;
    status.endTime = pass.until;
    status.remainTime = std::max(left, 0);
    status.freeChestCount = basketsReady(context, book) + book.videoBaskets;
    status.adChestCount =
        isSubscriber(context, context.player->id) ? advertsLeft(context, context.player->id, EAdType::AdChest) : 0;
    if (book.day != context.day()) return;
    status.fightWinCount = book.wins;
    if (book.gold > 0) status.rewardList.push_back({static_cast<int>(EItemId::Coin), book.gold});
    if (book.runes > 0) status.rewardList.push_back({static_cast<int>(EItemId::RuneBundle), book.runes});
}

static void tellPasses(Context& context, GC_Activity_Data_Rspd& reply) {
    const FavourBook& book = context.readBook<FavourBook>(context.player->id);
    tellStatus(context, book, book.subscription, reply.subscriptionStatus);
    tellStatus(context, book, book.monthCard, reply.monthCardStatus);
    reply.subscriptionStatus.url = context.world.url + "/Subscription.html";
}
static const ActivityPart status{&tellPasses};

// "favours 30010": the month card, without paying.
static void giveFavours(Context& context, const std::string& name, int shopId, bool& known) {
    if (name != "favours") return;
    known = true;
    deliver(context, *context.player, shopId);
    tellActivities(context);
}
static const DebugCommand debugging{&giveFavours};

}  // namespace server
