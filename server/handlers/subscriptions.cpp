// The subscription and the month card: for a month the town does its holder favours. Who has both has one after the
// other, so nobody pays for a day twice. Favours of other features stand with them; they ask AskPrivilege.
#include "server/handlers/subscriptions.h"

#include <algorithm>

#include "server/due.h"
#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"
#include "server/handlers/orders.h"
#include "server/handlers/player_data.h"
#include "server/handlers/shop.h"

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

static bool isSubscriber(Visit& visit, const std::string& playerId) {
    return visit.look<FavourBook>(playerId).until() > visit.seconds();
}

static void answerForSubscribers(Visit& visit, const Player& player, bool& privileged) {
    privileged = privileged || isSubscriber(visit, player.id);
}
static const AskPrivilege privilege{&answerForSubscribers};

// ---- A basket every few hours

static int secondsOfABasket(Visit& visit) {
    return std::max(visit.tables.parameter(hoursOfAChest), 1) * hour;
}

// What came until the end is still his afterwards.
static int basketsReady(Visit& visit, const FavourBook& book) {
    const int now = std::min(visit.seconds(), book.until());
    return std::clamp((now - book.basketsFrom) / secondsOfABasket(visit), 0, mostBaskets);
}

static void planBasket(Visit& visit, const std::string& playerId) {
    const FavourBook& book = visit.look<FavourBook>(playerId);
    const int ready = basketsReady(visit, book);
    const int next = book.basketsFrom + (ready + 1) * secondsOfABasket(visit);
    if (ready < mostBaskets && next <= book.until()) visit.due("favour basket", next, playerId);
}

static void bringBasket(Visit& visit, const std::string& playerId) {
    tellActivities(visit, playerId);
    planBasket(visit, playerId);
}
static const Due<&bringBasket> favourBaskets{"favour basket"};

static void openBasket(Visit& visit, const CG_Activity_FreeChest_Rqst&) {
    FavourBook& book = visit.book<FavourBook>();
    const int ready = basketsReady(visit, book);
    if (ready + book.videoBaskets == 0) {
        tellActivities(visit);
        visit.refuse<GC_Activity_FreeChest_Rspd>(EServerError::Refused, "This chest isn't ready yet");
        return;
    }
    // While all places were taken none came.
    const int period = secondsOfABasket(visit);
    if (ready == 0)
        --book.videoBaskets;
    else
        book.basketsFrom = ready < mostBaskets ? book.basketsFrom + period
                                               : std::min(visit.seconds(), book.until()) - (mostBaskets - 1) * period;
    GC_Activity_FreeChest_Rspd& reply = visit.answer<GC_Activity_FreeChest_Rspd>();
    reply.chestId = subscribersBasket;
    reply.itemList = openChest(visit, *visit.player, subscribersBasket);
    AtGoal::run(visit, *visit.player, Goal::FreeChest, 1);
    tellActivities(visit);
    planBasket(visit, visit.player->id);
}
static const Handles<&openBasket> opening;

static void addVideoBasket(Visit& visit, EAdType type) {
    if (type != EAdType::AdChest || !isSubscriber(visit, visit.player->id)) return;
    ++visit.book<FavourBook>().videoBaskets;
    tellActivities(visit);
}
static const AtAdvert video{&addVideoBasket};

// ---- More from wins

int favourGold(Visit& visit, const Player& player, int gold) {
    return isSubscriber(visit, player.id) ? gold * visit.tables.parameter(moreGold) / 100 : 0;
}

void noteWin(Visit& visit, const Player& player, bool isLarger, int gold, int runes) {
    FavourBook& book = visit.book<FavourBook>(player.id);
    if (visit.isNewDay(book.day)) book.wins = book.gold = book.runes = 0;
    const int times = isLarger ? std::max(visit.tables.parameter(timesOfFavour), 1) : 1;
    book.wins += isLarger && isSubscriber(visit, player.id) ? 1 : 0;
    book.gold += gold * (times - 1) + gold * times * visit.tables.parameter(moreGold) / 100;
    book.runes += runes * (times - 1);
}

// ---- On sale

static std::string refusal(Visit& visit, const Player& player, int shopId) {
    const FavourBook& book = visit.look<FavourBook>(player.id);
    const bool isCard =
        visit.tables.number("shop_mobile", shopId, "shop_type") == static_cast<int>(E_ShopType::MONTH_CARD);
    return (isCard ? book.monthCard : book.subscription).until > visit.seconds() ? "You have this one already" : "";
}

static Reward deliver(Visit& visit, Player& player, int shopId) {
    const auto row = [&](const char* column) { return visit.tables.number("shop_mobile", shopId, column); };
    const int room = runeRoom(visit, player);
    FavourBook& book = visit.book<FavourBook>(player.id);
    Pass& pass = row("shop_type") == static_cast<int>(E_ShopType::MONTH_CARD) ? book.monthCard : book.subscription;
    const bool isFirst = book.until() <= visit.seconds();
    const int waiting = basketsReady(visit, book);  // from an earlier subscription
    const int begin = std::max(visit.seconds(), book.until());
    // The first basket is there at once.
    if (isFirst) book.basketsFrom = begin - std::min(waiting + 1, mostBaskets) * secondsOfABasket(visit);
    if (pass.until <= visit.seconds()) pass.from = begin;
    pass.until = begin + visit.tables.parameter(daysOfFavours) * day;
    tellRuneRoom(visit, player, room);
    visit.due("favours end", pass.until, player.id);
    planBasket(visit, player.id);
    if (isFirst) AtFavours::run(visit, player);
    return reward(visit, player, row("item_id"), row("item_sum"));
}
static const ForMoney<E_ShopType::VIP> subscription{{&refusal, &deliver}};
static const ForMoney<E_ShopType::MONTH_CARD> monthCard{{&refusal, &deliver}};

static void endFavours(Visit& visit, const std::string& playerId) {
    const Player* player = visit.find(playerId);
    if (!player) return;
    tellRuneRoom(visit, *player, runeRoom(visit, *player) + visit.tables.parameter(runesForFavour));
    tellActivities(visit, playerId);
}
static const Due<&endFavours> end{"favours end"};

template <class Offer>
static void offerPass(Visit& visit, E_ShopType type, Offer& offer) {
    for (const int shopId : shopRowsOfType(visit, type)) {
        offer.opening = 1;
        offer.shopId = shopId;
        offer.itemId = visit.tables.number("shop_mobile", shopId, "item_id");
        offer.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        offer.currencyValue = priceOf(visit, shopId);
    }
}

static void offerPasses(Visit& visit, GC_Shop_Data_Rspd& shop) {
    offerPass(visit, E_ShopType::VIP, shop.subscription);
    offerPass(visit, E_ShopType::MONTH_CARD, shop.monthCard);
}
static const ShopPart passes{&offerPasses};

template <class Status>
static void tellStatus(Visit& visit, const FavourBook& book, const Pass& pass, Status& status) {
    const int left = pass.until - visit.seconds();
    status.opening = left > 0;
    status.startTime = pass.from;
    status.endTime = pass.until;
    status.remainTime = std::max(left, 0);
    status.freeChestCount = basketsReady(visit, book) + book.videoBaskets;
    status.adChestCount =
        isSubscriber(visit, visit.player->id) ? advertsLeft(visit, visit.player->id, EAdType::AdChest) : 0;
    if (book.day != visit.day()) return;
    status.fightWinCount = book.wins;
    if (book.gold > 0) status.rewardList.push_back({static_cast<int>(EItemId::Coin), book.gold});
    if (book.runes > 0) status.rewardList.push_back({static_cast<int>(EItemId::RuneBundle), book.runes});
}

static void tellPasses(Visit& visit, GC_Activity_Data_Rspd& reply) {
    const FavourBook& book = visit.look<FavourBook>(visit.player->id);
    tellStatus(visit, book, book.subscription, reply.subscriptionStatus);
    tellStatus(visit, book, book.monthCard, reply.monthCardStatus);
    reply.subscriptionStatus.url = visit.world.url + "/Subscription.html";
}
static const ActivityPart status{&tellPasses};

// "favours 30010": the month card, without paying.
static void giveFavours(Visit& visit, const std::string& name, int shopId, bool& known) {
    if (name != "favours") return;
    known = true;
    deliver(visit, *visit.player, shopId);
    tellActivities(visit);
}
static const DebugCommand debugging{&giveFavours};

}  // namespace server
