// The subscription and the month card give a player the same benefits for a month. For players who buy both, the second
// begins when the first ends. Other features call isSubscriber() to grant their own benefits.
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

static constexpr Parameter hoursPerFreeChest{11001}, extraGoldPercent{11002}, extraRuneLimit{11005}, benefitDays{11008},
    earlyWinMultiplier{11012};
static constexpr int subscriberChest = 10101;
// Unopened free chests that a player can have, without those for adverts. Text 100201 contains this number.
static constexpr int maxFreeChests = 2;

namespace {
struct SubscriptionPeriod {
    int from = 0, until = 0;  // of a subscription or month card, in Unix seconds
    FIELDS(SubscriptionPeriod, from, until)
};
// The player's subscription and month card, and the benefits that they have brought today.
struct FavourBook {
    SubscriptionPeriod subscription, monthCard;
    int basketsFrom = 0;                         // Unix second from which the ready free chests are counted
    int videoBaskets = 0;                        // unopened free chests that the player got for adverts
    int day = 0, wins = 0, gold = 0, runes = 0;  // today's wins, and the gold and runes that the benefits added
    FIELDS(FavourBook, subscription, monthCard, basketsFrom, videoBaskets, day, wins, gold, runes)

    int until() const { return std::max(subscription.until, monthCard.until); }
};
}  // namespace

bool isSubscriber(Context& context, const std::string& playerId) {
    return context.readBook<FavourBook>(playerId).until() > context.seconds();
}

int benefitsEndedAt(Context& context, const std::string& playerId) {
    return isSubscriber(context, playerId) ? 0 : context.readBook<FavourBook>(playerId).until();
}

// ---- Free chests every few hours

static int secondsPerFreeChest(Context& context) {
    return std::max(context.tables.parameter(hoursPerFreeChest), 1) * hour;
}

// Chests that were ready when the benefits ended can still be opened.
static int countReadyFreeChests(Context& context, const FavourBook& book) {
    const int now = std::min(context.seconds(), book.until());
    return std::clamp((now - book.basketsFrom) / secondsPerFreeChest(context), 0, maxFreeChests);
}

static void scheduleFreeChest(Context& context, const std::string& playerId) {
    const FavourBook& book = context.readBook<FavourBook>(playerId);
    const int ready = countReadyFreeChests(context, book);
    const int next = book.basketsFrom + (ready + 1) * secondsPerFreeChest(context);
    if (ready < maxFreeChests && next <= book.until()) context.schedule("favour basket", next, playerId);
}

static void announceFreeChest(Context& context, const std::string& playerId) {
    pushActivities(context, playerId);
    scheduleFreeChest(context, playerId);
}
static const Job<&announceFreeChest> announceFreeChestJob{"favour basket"};

static void openSubscriberChest(Context& context, const CG_Activity_FreeChest_Rqst&) {
    FavourBook& book = context.editBook<FavourBook>();
    const int ready = countReadyFreeChests(context, book);
    if (ready + book.videoBaskets == 0) {
        pushActivities(context);
        context.refuse<GC_Activity_FreeChest_Rspd>(EServerError::Refused, "This chest isn't ready yet");
        return;
    }
    // No chest is prepared while two are ready. So if the player opens one of two, the next one takes a whole period
    // from now.
    const int period = secondsPerFreeChest(context);
    if (ready == 0)
        --book.videoBaskets;
    else
        book.basketsFrom = ready < maxFreeChests
                               ? book.basketsFrom + period
                               : std::min(context.seconds(), book.until()) - (maxFreeChests - 1) * period;
    GC_Activity_FreeChest_Rspd& reply = context.reply<GC_Activity_FreeChest_Rspd>();
    reply.chestId = subscriberChest;
    reply.itemList = openChest(context, *context.player, subscriberChest);
    AtGoalProgress::run(context, *context.player, Goal::FreeChest, 1);
    pushActivities(context);
    scheduleFreeChest(context, context.player->id);
}
static const RegisterHandler<&openSubscriberChest> openSubscriberChestHandler;

static void addFreeChestForAdvert(Context& context, EAdType type) {
    if (type != EAdType::AdChest || !isSubscriber(context, context.player->id)) return;
    ++context.editBook<FavourBook>().videoBaskets;
    pushActivities(context);
}
static const AtAdvertWatched addFreeChestForAdvertHook{&addFreeChestForAdvert};

// ---- Rewards for wins

bool isBeginner(const Player& player) {
    constexpr int beginnersUntil = 2;  // rank
    return player.rank <= beginnersUntil;
}

int extraGoldForSubscriber(Context& context, const Player& player, int gold) {
    return isSubscriber(context, player.id) ? gold * context.tables.parameter(extraGoldPercent) / 100 : 0;
}

int countMultipliedWinsToday(Context& context, const Player& player) {
    const FavourBook& book = context.readBook<FavourBook>(player.id);
    return book.day == context.day() ? book.wins : 0;
}

void countWinForBenefits(Context& context, const Player& player, bool isEarlyWin, int gold, int runes) {
    FavourBook& book = context.editBook<FavourBook>(player.id);
    if (context.advanceToToday(book.day)) book.wins = book.gold = book.runes = 0;
    const int multiplier = isEarlyWin ? std::max(context.tables.parameter(earlyWinMultiplier), 1) : 1;
    const bool hasBenefits = isSubscriber(context, player.id);
    book.wins += isEarlyWin && hasBenefits ? 1 : 0;
    // Don't offer beginners what they already get without the benefits.
    const int timesAdded = isBeginner(player) && !hasBenefits ? 0 : multiplier - 1;
    book.gold += gold * timesAdded + gold * multiplier * context.tables.parameter(extraGoldPercent) / 100;
    book.runes += runes * timesAdded;
}

// ---- On sale

static std::string subscriptionRefusalReason(Context& context, const Player& player, int shopId) {
    const FavourBook& book = context.readBook<FavourBook>(player.id);
    const bool isMonthCard =
        context.tables.number("shop_mobile", shopId, "shop_type") == static_cast<int>(E_ShopType::MONTH_CARD);
    return (isMonthCard ? book.monthCard : book.subscription).until > context.seconds() ? "You have this one already"
                                                                                        : "";
}

static Reward deliverBenefits(Context& context, Player& player, int shopId) {
    const auto row = [&](const char* column) { return context.tables.number("shop_mobile", shopId, column); };
    const int oldRuneLimit = runeLimit(context, player);
    FavourBook& book = context.editBook<FavourBook>(player.id);
    SubscriptionPeriod& period =
        row("shop_type") == static_cast<int>(E_ShopType::MONTH_CARD) ? book.monthCard : book.subscription;
    const bool isFirst = book.until() <= context.seconds();
    const int readyChests = countReadyFreeChests(context, book);  // unopened chests from earlier benefits
    const int begin = std::max(context.seconds(), book.until());
    if (isFirst) {
        // The first free chest is ready at once.
        book.basketsFrom = begin - std::min(readyChests + 1, maxFreeChests) * secondsPerFreeChest(context);
        book.wins = book.gold = book.runes = 0;  // today's sums contain wins before the purchase
    }
    if (period.until <= context.seconds()) period.from = begin;
    period.until = begin + context.tables.parameter(benefitDays) * day;
    pushRuneLimitChange(context, player, oldRuneLimit);
    context.schedule("favours end", period.until, player.id);
    scheduleFreeChest(context, player.id);
    if (isFirst) AtBenefitsBegin::run(context, player);
    return giveReward(context, player, row("item_id"), row("item_sum"));
}
static const RegisterProduct<E_ShopType::VIP> subscriptionProduct{{&subscriptionRefusalReason, &deliverBenefits}};
static const RegisterProduct<E_ShopType::MONTH_CARD> monthCardProduct{{&subscriptionRefusalReason, &deliverBenefits}};

static void endBenefits(Context& context, const std::string& playerId) {
    const Player* player = context.findPlayer(playerId);
    if (!player) return;
    pushRuneLimitChange(context, *player, runeLimit(context, *player) + context.tables.parameter(extraRuneLimit));
    pushActivities(context, playerId);
    AtBenefitsEnd::run(context, *player);
}
static const Job<&endBenefits> endBenefitsJob{"favours end"};

template <class Offer>
static void fillBenefitsOffer(Context& context, E_ShopType type, Offer& offer) {
    for (const int shopId : shopRowsOfType(context, type)) {
        offer.opening = 1;
        offer.shopId = shopId;
        offer.itemId = context.tables.number("shop_mobile", shopId, "item_id");
        offer.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        offer.currencyValue = priceOf(context, shopId);
    }
}

static void fillBenefitsOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    fillBenefitsOffer(context, E_ShopType::VIP, shop.subscription);
    fillBenefitsOffer(context, E_ShopType::MONTH_CARD, shop.monthCard);
}
static const ShopPart fillBenefitsOffersPart{&fillBenefitsOffers};

template <class Status>
static void fillBenefitsStatus(Context& context, const FavourBook& book, const SubscriptionPeriod& period,
                               Status& status) {
    const int left = period.until - context.seconds();
    status.opening = left > 0;
    status.startTime = period.from;
    status.endTime = period.until;
    status.remainTime = std::max(left, 0);
    status.freeChestCount = countReadyFreeChests(context, book) + book.videoBaskets;
    status.adChestCount =
        isSubscriber(context, context.player->id) ? advertsLeft(context, context.player->id, EAdType::AdChest) : 0;
    if (book.day != context.day()) return;
    // With wins, the pass's window shows today's extra rewards. Without, it shows what the player would buy.
    if (left > 0) status.fightWinCount = book.wins;
    if (book.gold > 0) status.rewardList.push_back({static_cast<int>(EItemId::Coin), book.gold});
    if (book.runes > 0) status.rewardList.push_back({static_cast<int>(EItemId::RuneBundle), book.runes});
}

static void fillBenefitsStatuses(Context& context, GC_Activity_Data_Rspd& reply) {
    const FavourBook& book = context.readBook<FavourBook>(context.player->id);
    fillBenefitsStatus(context, book, book.subscription, reply.subscriptionStatus);
    fillBenefitsStatus(context, book, book.monthCard, reply.monthCardStatus);
    reply.subscriptionStatus.url = context.serverState.url + "/Subscription.html";
}
static const ActivityPart fillBenefitsStatusesPart{&fillBenefitsStatuses};

// The debug command "favours 30010" gives the month card without a payment.
static void runBenefitsCommand(Context& context, const std::string& name, int shopId, bool& isHandled) {
    if (name != "favours") return;
    isHandled = true;
    deliverBenefits(context, *context.player, shopId);
    pushActivities(context);
}
static const DebugCommand runBenefitsCommandHook{&runBenefitsCommand};

}  // namespace server
