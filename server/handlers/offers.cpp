// Offers that the client shows in separate windows: the offer for a player's first payment and its daily gifts,
// packages for a new rank, daily and weekly packages, hero upgrades, and weekends with more gems in every pack.
#include <algorithm>
#include <cstdio>
#include <utility>

#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/items.h"
#include "server/handlers/orders.h"
#include "server/handlers/season_pass.h"
#include "server/handlers/shop.h"
#include "server/job.h"

namespace server {

// These are ids of parameters, not their values. The code looks the value up through
// context.tables.parameter() each time it needs it.
static constexpr Parameter gemsToResetPackages{50333}, firstRankWithOffers{50339};
// The first two tables share their ids: one shopId selects the price and type in offerTable and
// the contents, rank and limits in packageTable. Weekly packages have ids and prices of their own
// and don't appear in offerTable here.
static constexpr const char *offerTable = "shop_mobile", *packageTable = "packages",
                            *weeklyPackageTable = "week_packages";
// The window and the daily gifts read this row, while a purchase is delivered by the id that was
// ordered. Both must therefore mean the same package.
static constexpr int firstOfferId = 30002;

namespace {
// A package that is on sale for a limited time. Both times are Unix seconds.
struct OpenPackage {
    // The package counts as on sale while the current time is below `until`; at that very second
    // it has ended. `from` is just shown to the client.
    int shopId = 0, from = 0, until = 0;
    FIELDS(OpenPackage, shopId, from, until)
};
// What one player has bought, claimed and chosen among these offers. Stock limits of daily and
// rank packages are not kept here but asked for through timesBought and isSoldOut.
struct OfferBook {
    int mornings = 0, morningsTaken = 0,
        lastMorning = 0;  // the first offer's daily gifts: paid for, claimed, and the day of the last claim
    std::vector<OpenPackage> packages;
    // The week to which boughtThisWeek belongs. Read both through offerBookForThisWeek, which
    // empties the list when a new week has begun.
    int week = 0;
    std::vector<int> boughtThisWeek;  // ids of the packages bought for gold or gems, one for each purchase
    // The heroes chosen for the two hero upgrades, 0 until the player chooses one. A stored hero
    // may no longer qualify, so chosenOrBestHero checks it against the current candidates.
    int rarePupil = 0, legendPupil = 0;
    FIELDS(OfferBook, mornings, morningsTaken, lastMorning, packages, week, boughtThisWeek, rarePupil, legendPupil)
};
}  // namespace

static int numberFromPackages(Context& context, int shopId, const char* column) {
    return context.tables.number(packageTable, shopId, column);
}

// Joins two tables: the ids come from the package table, their type from the shop table. A package
// needs a matching row in both to be found, and the result keeps the order of the package table.
static std::vector<int> packagesOfType(Context& context, E_ShopType type) {
    std::vector<int> found;
    for (const auto& [shopId, cells] : context.tables.rows(packageTable))
        if (context.tables.number(offerTable, shopId, "shop_type") == static_cast<int>(type)) found.push_back(shopId);
    return found;
}

// Compares the highest rank the player has reached, so losing cups later doesn't hide the offers
// again.
static bool isTooNewForOffers(Context& context, const Player& player) {
    return player.rankMax < context.tables.parameter(firstRankWithOffers);
}

// A template because the offer messages are separate types that share these field names. The
// currency is cast to whatever type the field has in the given message.
template <class Offer>
static void fillPrice(Context& context, int shopId, Offer& offer) {
    offer.shopId = shopId;
    offer.currencyType = static_cast<decltype(offer.currencyType)>(E_CurrencyType::LEGAL_TENDER);
    offer.currencyValue = context.tables.number(offerTable, shopId, "cost");
    offer.sales = context.tables.number(offerTable, shopId, "sales");
}

static Reward deliverPackage(Context& context, Player& player, int shopId) {
    return giveReward(context, player, itemsInPackage(context, shopId));
}

// ---- The first offer, followed by a gift on each of the next days

static bool isFirstOfferGiftReady(Context& context, const OfferBook& book) {
    // At most one gift a day, but a missed day loses nothing, because gifts are counted rather
    // than tied to dates. With 3 paid and 1 taken yesterday, a player who returns a week later
    // still gets the other 2, on two different days.
    return book.morningsTaken < book.mornings && book.lastMorning != context.day();
}

static void fillFirstOffer(Context& context, GC_Activity_Data_Rspd& reply) {
    const OfferBook& book = context.readBook<OfferBook>(context.player->id);
    FirstChargePackage& offer = reply.firstCharge;
    fillPrice(context, firstOfferId, offer);
    offer.itemList = withUsefulItems(context, *context.player, itemsInPackage(context, firstOfferId));
    // A purchase leaves no other mark than this count, so the row's "days" must be above 0.
    // Otherwise the offer would look unsold and could be bought again.
    offer.buyStatus = book.mornings > 0;
    offer.dayRewardList = withUsefulItems(context, *context.player,
                                          itemsInRow(context, packageTable, firstOfferId, "day_item", "day_sum"));
    // Before the purchase this shows the number of gifts that the table promises, afterwards the
    // number that was paid for, so a later change of the table doesn't alter what a buyer sees.
    offer.dayRewardLimit = offer.buyStatus ? book.mornings : numberFromPackages(context, firstOfferId, "days");
    offer.dayRewardCount = book.morningsTaken;
    offer.dayRewardState = isFirstOfferGiftReady(context, book);
    // A buyer keeps the window until the last gift is claimed, whatever their rank. Other players
    // see it once they have reached the first rank with offers.
    offer.opening = offer.buyStatus ? book.morningsTaken < book.mornings : !isTooNewForOffers(context, *context.player);
}
static const ActivityPart fillFirstOfferPart{&fillFirstOffer};

static std::string firstOfferRefusalReason(Context& context, const Player& player, int shopId) {
    return context.readBook<OfferBook>(player.id).mornings > 0 ? "You have this one already" : "";
}

static Reward deliverFirstOffer(Context& context, Player& player, int shopId) {
    // Adds the gifts without touching morningsTaken or lastMorning, so the purchase itself doesn't
    // use up a day's claim.
    context.editBook<OfferBook>(player.id).mornings += numberFromPackages(context, shopId, "days");
    return deliverPackage(context, player, shopId);
}
static const RegisterProduct<E_ShopType::FIRST_OFFER> firstOfferProduct{
    {&firstOfferRefusalReason, &deliverFirstOffer, &itemsInPackage}};

static void claimFirstOfferGift(Context& context, const CG_Activity_DayReward_Rqst& request) {
    OfferBook& book = context.editBook<OfferBook>();
    if (!isFirstOfferGiftReady(context, book)) {
        // Sends the current state along with the refusal, so that a client with an outdated window
        // stops offering the gift.
        pushActivities(context);
        context.refuse<GC_Activity_DayReward_Rspd>(EServerError::Refused, "The next gift comes tomorrow");
        return;
    }
    // Record the claim before pushActivities, because fillFirstOffer computes the count and the
    // ready state from these two fields. In the opposite order, the client would be told that the
    // gift is still waiting.
    ++book.morningsTaken;
    book.lastMorning = context.day();
    pushActivities(context);
    GC_Activity_DayReward_Rspd& reply = context.reply<GC_Activity_DayReward_Rspd>();
    const Reward gift =
        giveReward(context, *context.player, itemsInRow(context, packageTable, firstOfferId, "day_item", "day_sum"));
    reply.chestId = gift.chestId;
    reply.itemList = gift.items;
}
static const RegisterHandler<&claimFirstOfferGift> claimFirstOfferGiftHandler;

// ---- Packages for a new rank: on sale once, for a limited time

static void startRankPackages(Context& context, Player& player) {
    // Runs when a player reaches a new rank and opens the packages whose "rank" is exactly that
    // rank. Each entry stores its own end, so a later change of "hours" leaves running offers
    // alone. For example, "hours" 48 puts the end two days after this moment.
    for (const int shopId : packagesOfType(context, E_ShopType::LIMITED_PACKAGE)) {
        if (numberFromPackages(context, shopId, "rank") != player.rankMax) continue;
        const int until = context.seconds() + numberFromPackages(context, shopId, "hours") * hour;
        context.editBook<OfferBook>(player.id).packages.push_back({shopId, context.seconds(), until});
    }
}
static const AtNewRank startRankPackagesHook{&startRankPackages};

// Ended and sold out entries stay in the book, so whoever reads OfferBook::packages has to filter
// them with this. The window and the purchase check share it and thus agree on what is on sale.
static bool isPackageOnSale(Context& context, const std::string& playerId, const OpenPackage& one) {
    return one.until > context.seconds() && !isSoldOut(context, playerId, one.shopId);
}

static void fillRankPackageOffers(Context& context, GC_Activity_Data_Rspd& reply) {
    for (const OpenPackage& one : context.readBook<OfferBook>(context.player->id).packages) {
        if (!isPackageOnSale(context, context.player->id, one)) continue;
        LimitedPackage& offer = reply.limitedPackage.packageList.emplace_back();
        fillPrice(context, one.shopId, offer);
        offer.packageName = context.tables.text(packageTable, one.shopId, "name");
        offer.startTime = one.from;
        offer.endTime = one.until;
        // At least 1, because isPackageOnSale has let through just the packages that end later
        // than now.
        offer.remainTime = one.until - context.seconds();
        offer.itemList = withUsefulItems(context, *context.player, itemsInPackage(context, one.shopId));
    }
    reply.limitedPackage.opening = !reply.limitedPackage.packageList.empty();
}
static const ActivityPart fillRankPackageOffersPart{&fillRankPackageOffers};

static std::string rankPackageRefusalReason(Context& context, const Player& player, int shopId) {
    // A package that was never opened for this player is refused with the same text as one that
    // has run out. Knowing a shop id is therefore not enough to buy it before reaching its rank.
    const std::vector<OpenPackage>& open = context.readBook<OfferBook>(player.id).packages;
    const auto found = std::ranges::find(open, shopId, &OpenPackage::shopId);
    return found != open.end() && isPackageOnSale(context, player.id, *found) ? "" : "This offer has ended";
}
static const RegisterProduct<E_ShopType::LIMITED_PACKAGE> rankPackageProduct{
    {&rankPackageRefusalReason, &deliverPackage, &itemsInPackage}};

// ---- Daily packages: on sale again the next day, or earlier for gems

static std::vector<int> dailyPackageIds(Context& context) {
    return packagesOfType(context, E_ShopType::DAILY_LIMIT_GIFT);
}

// Used both for the activity data and for each answer to a reset, so the client gets the full list
// with current counts either way.
static LimitedTimePackageList dailyPackageOffers(Context& context) {
    LimitedTimePackageList list;
    list.resetRemainTime = context.secondsToNextDay();
    list.resetCostGem = context.tables.parameter(gemsToResetPackages);
    for (const int shopId : dailyPackageIds(context)) {
        LimitedTimePackage& offer = list.packageList.emplace_back();
        fillPrice(context, shopId, offer);
        offer.limitedTimePackageType = numberFromPackages(context, shopId, "layout");
        offer.buyCountLimit = numberFromPackages(context, shopId, "limit");
        // Capped, so that the client doesn't show more purchases than the limit allows. With a
        // limit of 3 and 4 recorded purchases, it shows 3 of 3.
        offer.buyCount = std::min(timesBought(context, context.player->id, shopId), offer.buyCountLimit);
        offer.itemList = withUsefulItems(context, *context.player, itemsInPackage(context, shopId));
    }
    list.opening = !list.packageList.empty();
    return list;
}

static void fillDailyPackageOffers(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.limitedTimePackage = dailyPackageOffers(context);
}
static const ActivityPart fillDailyPackageOffersPart{&fillDailyPackageOffers};

static std::string dailyPackageRefusalReason(Context& context, const Player& player, int shopId) {
    return isSoldOut(context, player.id, shopId) ? "You have bought all of these today" : "";
}
static const RegisterProduct<E_ShopType::DAILY_LIMIT_GIFT> dailyPackageProduct{
    {&dailyPackageRefusalReason, &deliverPackage, &itemsInPackage}};

static void resetDailyPackages(Context& context, const CG_Activity_LimitedTimePackageReset_Rqst& request) {
    using Reply = GC_Activity_LimitedTimePackageReset_Rspd;
    // Refusals carry the current offers too, which lets the client correct a window that was out
    // of date.
    const auto refuse = [&](EServerError code, std::string_view why) {
        context.addRefusal<Reply>(code, why).limitedTimePackage = dailyPackageOffers(context);
    };
    const std::vector<int> all = dailyPackageIds(context);
    const bool isAnyBought =
        std::ranges::any_of(all, [&](int shopId) { return timesBought(context, context.player->id, shopId) > 0; });
    // If all packages are still on sale, the player would pay for nothing.
    if (!isAnyBought) return refuse(EServerError::Refused, "All of these are still here for you");
    // The payment comes after all other checks and before the reset: change() returns false if the
    // player can't pay, and then no purchase count has been touched. One payment resets all daily
    // packages, not just the sold out ones.
    if (!context.change(Amount::Gem, -context.tables.parameter(gemsToResetPackages)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    for (const int shopId : all) resetPurchases(context, context.player->id, shopId);
    context.reply<Reply>().limitedTimePackage = dailyPackageOffers(context);
}
static const RegisterHandler<&resetDailyPackages> resetDailyPackagesHandler;

// ---- Weekly packages, for gold or gems

static OfferBook& offerBookForThisWeek(Context& context) {
    // Moves the book to the current week before anyone counts or adds purchases. This is why even
    // the functions that just read the counts open the book for editing. Without this step, last
    // week's purchases would still use up this week's limits.
    OfferBook& book = context.editBook<OfferBook>();
    if (context.advanceToThisWeek(book.week)) book.boughtThisWeek.clear();
    return book;
}

static int timesBoughtThisWeek(Context& context, int packageId) {
    return static_cast<int>(std::ranges::count(offerBookForThisWeek(context).boughtThisWeek, packageId));
}

static GemPackageList weeklyPackageOffers(Context& context) {
    GemPackageList list;
    for (const auto& [id, cells] : context.tables.rows(weeklyPackageTable)) {
        const std::vector<OneItem> goods =
            withUsefulItems(context, *context.player, itemsInRow(context, weeklyPackageTable, id));
        // withUsefulItems may leave nothing for this player. Such a package is left out, and
        // goods.front() below relies on that.
        if (goods.empty()) continue;
        GemPackage& package = list.packageList.emplace_back();
        package.packageId = id;
        package.currencyType = static_cast<E_CurrencyType>(context.tables.number(weeklyPackageTable, id, "currency"));
        package.currencyValue = context.tables.number(weeklyPackageTable, id, "cost");
        package.buyCount = timesBoughtThisWeek(context, id);
        package.buyCountLimit = context.tables.number(weeklyPackageTable, id, "limit");
        package.item = goods.front();
        package.frame = context.tables.number(weeklyPackageTable, id, "frame");
    }
    list.opening = !list.packageList.empty();
    // The seconds left until the next week starts, which is when the purchase counts are cleared.
    // Two days into a week, this gives five days.
    list.closeRemainTime = periodStart(week, context.seconds()) + week - context.seconds();
    return list;
}

static void fillWeeklyPackageOffers(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.gemPackageList = weeklyPackageOffers(context);
}
static const ActivityPart fillWeeklyPackageOffersPart{&fillWeeklyPackageOffers};

// Checks the row, the limit and the payment in this order, so that a refused request costs
// nothing. The goods follow after the purchase is recorded.
static void buyWeeklyPackage(Context& context, const CG_Activity_GemPackageBuy_Rqst& request) {
    using Reply = GC_Activity_GemPackageBuy_Rspd;
    const int id = request.packageId;
    const auto refuse = [&](EServerError code, std::string_view why) {
        context.addRefusal<Reply>(code, why).gemPackageList = weeklyPackageOffers(context);
    };
    if (!context.tables.hasRow(weeklyPackageTable, id)) return refuse(EServerError::Refused, "This offer has ended");
    if (timesBoughtThisWeek(context, id) >= context.tables.number(weeklyPackageTable, id, "limit"))
        return refuse(EServerError::Refused, "You have bought all of these this week");
    // Any currency other than gold is charged in gems.
    const bool costsGold =
        context.tables.number(weeklyPackageTable, id, "currency") == static_cast<int>(E_CurrencyType::GOLD);
    if (!context.change(costsGold ? Amount::Coin : Amount::Gem, -context.tables.number(weeklyPackageTable, id, "cost")))
        return refuse(EServerError::TooPoor, costsGold ? "Not enough gold" : "Not enough gems");
    // Recorded once for each purchase, because timesBoughtThisWeek counts how often the id occurs.
    // This must precede the weeklyPackageOffers call below, or the reply would show the old count.
    offerBookForThisWeek(context).boughtThisWeek.push_back(id);
    Reply& reply = context.reply<Reply>();
    const Reward goods = giveReward(context, *context.player, itemsInRow(context, weeklyPackageTable, id));
    reply.chestId = goods.chestId;
    reply.itemList = goods.items;
    reply.gemPackageList = weeklyPackageOffers(context);
}
static const RegisterHandler<&buyWeeklyPackage> buyWeeklyPackageHandler;

// ---- Weekends: each weekend of a season has one special offer, or none

// Returns the weekend's number in its season, from 1, or 0 on weekdays.
static int weekendNumberInSeason(Context& context, int at) {
    const int length = seasonEnd(context) - seasonBegin(context);
    // In C++ the remainder of a negative number is negative, so the length is added and the
    // remainder taken again. In a season of 28 days, a time one day before its start gives -1,
    // then 27: the last day of the fourth week, as if the previous season had the same length.
    const int since = ((at - seasonBegin(context)) % length + length) % length;  // `at` may be before this season
    constexpr int friday = 4;
    // Days are counted from the start of the season, so 5 and 6 are the weekend. Day 12 is 5 days
    // into its week and gives weekend 2; day 11 gives 0.
    return since % week / day > friday ? since / week + 1 : 0;
}

static int numberFromWeekends(Context& context, const char* column) {
    return context.tables.number("weekends", weekendNumberInSeason(context, context.seconds()), column);
}

static int weekendEnd(Context& context) {
    // The weekend ends together with the week, and the windows start two days earlier. This agrees
    // with weekendNumberInSeason as long as seasons begin at the start of a week.
    return periodStart(week, context.seconds()) + week;
}

// The bonus lasts ten minutes longer than the weekend, because an order may arrive late.
int gemBonusPercent(Context& context, int at) {
    constexpr int longestOrderDelay = 600;  // seconds
    const auto percentAt = [&](int second) {
        return context.tables.number("weekends", weekendNumberInSeason(context, second), "extra_gems");
    };
    // Five minutes after a weekend, the first lookup falls on a weekday but the second still on
    // the weekend, so its bonus applies. Taking the larger one also means that the bonus starts on
    // time rather than ten minutes late.
    return std::max(percentAt(at), percentAt(at - longestOrderDelay));
}

static void fillGemWeekend(Context& context, GC_Activity_Data_Rspd& reply) {
    ExtraGemPackage& offer = reply.extraGem;
    offer.extraValue = numberFromWeekends(context, "extra_gems");
    // Without a bonus, or for a new player, the offer stays closed and its times are left unset.
    if (offer.extraValue == 0 || isTooNewForOffers(context, *context.player)) return;
    offer.opening = 1;
    offer.endTime = weekendEnd(context);
    offer.startTime = offer.endTime - 2 * day;
    offer.remainTime = offer.endTime - context.seconds();
}
static const ActivityPart fillGemWeekendPart{&fillGemWeekend};

// ---- Hero upgrades: a hero reaches a certain level at once

namespace {
// Describes one upgrade, so that the functions below work for both. `quality` selects the heroes
// and is also an index into goldPerCard. `chosenHero` points to the OfferBook field that stores
// the player's choice for this upgrade.
struct HeroUpgrade {
    int shopId, quality;
    Parameter level, experience;
    int OfferBook::*chosenHero;
};
}  // namespace

static constexpr Parameter rareUpgradeLevel{42}, rareUpgradeExperience{44}, legendUpgradeLevel{46},
    legendUpgradeExperience{48};
static const HeroUpgrade heroUpgrades[] = {
    {30006, 2, rareUpgradeLevel, rareUpgradeExperience, &OfferBook::rarePupil},
    {30007, 3, legendUpgradeLevel, legendUpgradeExperience, &OfferBook::legendPupil}};

// Returns null for ids that aren't hero upgrades. Ids also come from client requests, so callers
// have to check.
static const HeroUpgrade* findHeroUpgrade(int shopId) {
    const auto found = std::ranges::find(heroUpgrades, shopId, &HeroUpgrade::shopId);
    return found == std::end(heroUpgrades) ? nullptr : found;
}

// Returns 0 for a hero whom the player doesn't own. Callers rely on this to tell a missing hero
// from one of level 1.
static int heroLevel(Context& context, const Player& player, int heroId) {
    const OneItem* hero = context.readBook<ItemBook>(player.id).find(heroId);
    return hero ? hero->level : 0;
}

// Returns what the missing levels would cost without this offer, converted to gold.
static int upgradeValueInGold(Context& context, const Player& player, const HeroUpgrade& upgrade, int heroId) {
    constexpr int goldForARune = 10;
    int worth = 0;
    // Row "level3" holds the cost of going from level 3 to 4, so a hero at level 3 with a target
    // of 6 adds up levels 3, 4 and 5. A missing hero counts from level 1, and a hero at the target
    // or above is worth 0.
    for (int level = std::max(heroLevel(context, player, heroId), 1); level < context.tables.parameter(upgrade.level);
         ++level) {
        int cards = 0, gold = 0, runes = 0;
        const std::string cost = context.tables.text("levelupcost_mobile", heroId, "level" + std::to_string(level));
        // The cost has the form cards:gold:runes. For "20:500:3" this adds 20 times the card
        // value, 500 and 30. A level whose text doesn't hold three numbers adds nothing.
        if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) == 3)
            worth += cards * goldPerCard[upgrade.quality] + gold + runes * goldForARune;
    }
    return worth;
}

static int offerPriceInGold(Context& context, int shopId) {
    constexpr int goldForACent = 19;
    // A cost below 1 counts as 1. The result is thus at least 19, which fillHeroUpgradeOffers
    // needs because it divides by it. A cost of 499 gives 9481 gold.
    return std::max(context.tables.number(offerTable, shopId, "cost"), 1) * goldForACent;
}

// Returns up to four heroes for whom the upgrade is worth its price, the highest level first.
static std::vector<OneHero> upgradableHeroes(Context& context, const Player& player, const HeroUpgrade& upgrade) {
    std::vector<OneHero> candidates;
    for (const auto& [hero, cells] : context.tables.rows("hero_mobile")) {
        const int level = heroLevel(context, player, hero);
        // Owned heroes qualify at any rank, others once the player's highest rank has unlocked
        // them.
        const bool isAllowed = level > 0 || context.tables.number("hero_mobile", hero, "limit_rank") <= player.rankMax;
        if (isAllowed && context.tables.number("hero_mobile", hero, "quality") == upgrade.quality &&
            upgradeValueInGold(context, player, upgrade, hero) >= offerPriceInGold(context, upgrade.shopId))
            candidates.push_back({hero, std::max(level, 1)});
    }
    constexpr size_t maxCandidates = 4;
    // The stable sort keeps heroes of equal level in table order, so the suggestion and the cut to
    // four don't change from one call to the next.
    std::ranges::stable_sort(candidates, std::greater{}, &OneHero::level);
    if (candidates.size() > maxCandidates) candidates.resize(maxCandidates);
    return candidates;
}

// Returns the hero whom the player has chosen, or the one with the highest level, or 0 if there is none.
static int chosenOrBestHero(const OfferBook& book, const HeroUpgrade& upgrade, const std::vector<OneHero>& candidates) {
    // A choice counts while its hero is among the candidates. Otherwise the first candidate is
    // used, but the stored choice remains and applies again if the hero returns to the list.
    if (std::ranges::count(candidates, book.*upgrade.chosenHero, &OneHero::heroId) > 0) return book.*upgrade.chosenHero;
    return candidates.empty() ? 0 : candidates.front().heroId;
}

static bool isHeroUpgradeOnSale(Context& context, const Player& player, const HeroUpgrade& upgrade) {
    // The weekend's row names at most one upgrade by its shop id, so the two upgrades are not on
    // sale at the same time.
    return numberFromWeekends(context, "shop_id") == upgrade.shopId &&
           player.rankMax >= numberFromPackages(context, upgrade.shopId, "rank") &&
           !isSoldOut(context, player.id, upgrade.shopId);
}

static void fillHeroUpgradeOffers(Context& context, GC_Activity_Data_Rspd& reply) {
    const Player& player = *context.player;
    for (const HeroUpgrade& upgrade : heroUpgrades) {
        if (!isHeroUpgradeOnSale(context, player, upgrade)) continue;
        const std::vector<OneHero> candidates = upgradableHeroes(context, player, upgrade);
        if (candidates.empty()) continue;
        HeroFlashUpgradePackage& offer = reply.heroFlashUpgradePackageList.packageList.emplace_back();
        fillPrice(context, upgrade.shopId, offer);
        offer.id = upgrade.shopId;
        offer.endTime = weekendEnd(context);
        offer.startTime = offer.endTime - 2 * day;
        offer.remainTime = offer.endTime - context.seconds();
        offer.heroList = candidates;
        offer.selectedHeroId = chosenOrBestHero(context.readBook<OfferBook>(player.id), upgrade, candidates);
        const int price = offerPriceInGold(context, upgrade.shopId);
        // Replaces the table's value from fillPrice with how many times its price the upgrade is
        // worth, rounded to the nearest whole number. A value of 5000 for a price of 1900 gives
        // (5000 + 950) / 1900 = 3. Candidates are worth at least the price, so this is 1 or more.
        offer.sales = (upgradeValueInGold(context, player, upgrade, offer.selectedHeroId) + price / 2) / price;
    }
    reply.heroFlashUpgradePackageList.opening = !reply.heroFlashUpgradePackageList.packageList.empty();
}
static const ActivityPart fillHeroUpgradeOffersPart{&fillHeroUpgradeOffers};

static void chooseHeroToUpgrade(Context& context, const CG_Activity_SelectHero_Rqst& request) {
    const HeroUpgrade* upgrade = findHeroUpgrade(request.id);
    // The hero must be among the candidates that the server computes now; the id in the request
    // alone proves nothing. The choice is stored before pushActivities, so the pushed offer
    // already shows the new hero.
    const bool isPossible = upgrade && isHeroUpgradeOnSale(context, *context.player, *upgrade) &&
                            std::ranges::count(upgradableHeroes(context, *context.player, *upgrade),
                                               request.selectedHeroId, &OneHero::heroId) > 0;
    if (isPossible) context.editBook<OfferBook>().*upgrade->chosenHero = request.selectedHeroId;
    pushActivities(context);  // the discount shown depends on the hero
    GC_Activity_SelectHero_Rspd& reply =
        isPossible ? context.reply<GC_Activity_SelectHero_Rspd>()
                   : context.addRefusal<GC_Activity_SelectHero_Rspd>(EServerError::Refused, "This offer has ended");
    reply.id = request.id;
    reply.selectedHeroId = request.selectedHeroId;
}
static const RegisterHandler<&chooseHeroToUpgrade> chooseHeroToUpgradeHandler;

// A new level can remove a hero from an offer, or change which hero it suggests. The client must know that before the
// player buys the offer for another hero than the shown one.
static void pushHeroUpgradesAtNewLevel(Context& context, Player& player, Goal goal, int) {
    if (goal != Goal::HeroLevel) return;
    // Checks whether an upgrade is on sale, not whether this hero is in it, as a level can also
    // change the order of the others. deliverHeroUpgrade reports its new level through the same
    // hook, so it refreshes the window as well.
    const auto isOnSale = [&](const HeroUpgrade& upgrade) { return isHeroUpgradeOnSale(context, player, upgrade); };
    if (std::ranges::any_of(heroUpgrades, isOnSale)) pushActivities(context, player.id);
}
static const AtGoalProgress pushHeroUpgradesAtNewLevelHook{&pushHeroUpgradesAtNewLevel};

static std::string heroUpgradeRefusalReason(Context& context, const Player& player, int shopId) {
    const HeroUpgrade* upgrade = findHeroUpgrade(shopId);
    // An order needs at least one hero for whom the upgrade is still worthwhile, otherwise there
    // would be nobody to upgrade.
    const bool isPossible = upgrade && isHeroUpgradeOnSale(context, player, *upgrade) &&
                            !upgradableHeroes(context, player, *upgrade).empty();
    return isPossible ? "" : "This offer has ended";
}

// Makes the same choice as the window, since both use chosenOrBestHero on the same candidates.
// Returns 0 if no hero qualifies.
static int shownHero(Context& context, const Player& player, int shopId) {
    const HeroUpgrade* upgrade = findHeroUpgrade(shopId);
    return upgrade ? chosenOrBestHero(context.readBook<OfferBook>(player.id), *upgrade,
                                      upgradableHeroes(context, player, *upgrade))
                   : 0;
}

static Reward deliverHeroUpgrade(Context& context, Player& player, int shopId) {
    const HeroUpgrade* upgrade = findHeroUpgrade(shopId);
    // Upgrade the hero for whom the offer was ordered, because the player may have looked at others since. If that hero
    // has reached the level by now, upgrade the one that the offer shows.
    int heroId = heroOfDeliveredOrder(context, player.id);
    if (heroId == 0 || (upgrade && heroLevel(context, player, heroId) >= context.tables.parameter(upgrade->level)))
        heroId = shownHero(context, player, shopId);
    // All heroes may have reached the level since the order was placed. Give the package's cards instead.
    if (heroId == 0) return deliverPackage(context, player, shopId);
    // A hero whom the player doesn't own has to be added first, because the lookup below is
    // dereferenced without a check.
    if (heroLevel(context, player, heroId) == 0) giveItem(context, player, heroId, 1);
    OneItem& hero = *context.editBook<ItemBook>(player.id).find(heroId);
    // The hero is below the target here: an ordered hero at the target was replaced above, and
    // candidates are worth more than 0. Going from level 3 to 8 therefore reports HeroLevel 8 and
    // LevelUp 5.
    const int oldLevel = std::exchange(hero.level, context.tables.parameter(upgrade->level));
    pushItem(context, player, hero);
    AtGoalProgress::run(context, player, Goal::HeroLevel, hero.level);
    AtGoalProgress::run(context, player, Goal::LevelUp, hero.level - oldLevel);
    context.change(player, Amount::Exp, context.tables.parameter(upgrade->experience));
    return {.items = {{heroId, 1}}};
}
static const RegisterProduct<E_ShopType::HERO_FLASH_UPGRAD> heroUpgradeProduct{
    {&heroUpgradeRefusalReason, &deliverHeroUpgrade, &itemsInPackage, &shownHero}};

}  // namespace server
