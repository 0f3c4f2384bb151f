// Offers with their own windows: the welcome basket and its daily gifts, packages for a new rank, daily and weekly
// packages, lessons that raise a hero's level, and weekends with more gems in every pack.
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

static constexpr Parameter gemsToResetPackages{50333}, firstRankWithOffers{50339};
static constexpr const char *shopOffers = "shop_mobile", *packageTable = "packages", *weekTable = "week_packages";
static constexpr int welcomeBasket = 30002;

namespace {
// A package that the player can buy for a limited time. Both times are Unix seconds.
struct OpenPackage {
    int shopId = 0, from = 0, until = 0;
    FIELDS(OpenPackage, shopId, from, until)
};
struct OfferBook {
    int mornings = 0, morningsTaken = 0, lastMorning = 0;  // daily gifts of the welcome basket, and the last one's day
    std::vector<OpenPackage> packages;
    int week = 0;
    std::vector<int> boughtThisWeek;  // ids of packages for gold or gems, one per purchase
    int rarePupil = 0, legendPupil = 0;
    FIELDS(OfferBook, mornings, morningsTaken, lastMorning, packages, week, boughtThisWeek, rarePupil, legendPupil)
};
}  // namespace

static int packageColumn(Context& context, int shopId, const char* column) {
    return context.tables.number(packageTable, shopId, column);
}

// Returns the shop ids of all packages of this type.
static std::vector<int> packagesOfType(Context& context, E_ShopType type) {
    std::vector<int> found;
    if (const Tables::Table* table = context.tables.find(packageTable))
        for (const auto& [shopId, cells] : table->rows)
            if (context.tables.number(shopOffers, shopId, "shop_type") == static_cast<int>(type))
                found.push_back(shopId);
    return found;
}

// New players see no offers until they reach a certain rank.
static bool isTooNewForOffers(Context& context, const Player& player) {
    return player.rankMax < context.tables.parameter(firstRankWithOffers);
}

template <class Offer>
static void setPrice(Context& context, int shopId, Offer& offer) {
    offer.shopId = shopId;
    offer.currencyType = static_cast<decltype(offer.currencyType)>(E_CurrencyType::LEGAL_TENDER);
    offer.currencyValue = context.tables.number(shopOffers, shopId, "cost");
    offer.sales = context.tables.number(shopOffers, shopId, "sales");
}

static Reward deliverPackage(Context& context, Player& player, int shopId) {
    return reward(context, player, packageOf(context, shopId));
}

// ---- The welcome basket, followed by a gift each day

static bool hasDailyGift(Context& context, const OfferBook& book) {
    return book.morningsTaken < book.mornings && book.lastMorning != context.day();
}

static void addWelcomeBasket(Context& context, GC_Activity_Data_Rspd& reply) {
    const OfferBook& book = context.readBook<OfferBook>(context.player->id);
    FirstChargePackage& offer = reply.firstCharge;
    setPrice(context, welcomeBasket, offer);
    offer.itemList = asGiven(context, *context.player, packageOf(context, welcomeBasket));
    offer.buyStatus = book.mornings > 0;
    offer.dayRewardList = goodsIn(context, packageTable, welcomeBasket, "day_item", "day_sum");
    offer.dayRewardLimit = offer.buyStatus ? book.mornings : packageColumn(context, welcomeBasket, "days");
    offer.dayRewardCount = book.morningsTaken;
    offer.dayRewardState = hasDailyGift(context, book);
    offer.opening = offer.buyStatus ? book.morningsTaken < book.mornings : !isTooNewForOffers(context, *context.player);
}
static const ActivityPart welcomeBasketPart{&addWelcomeBasket};

static std::string welcomeBasketRefusal(Context& context, const Player& player, int shopId) {
    return context.readBook<OfferBook>(player.id).mornings > 0 ? "You have this one already" : "";
}

static Reward deliverWelcomeBasket(Context& context, Player& player, int shopId) {
    context.book<OfferBook>(player.id).mornings += packageColumn(context, shopId, "days");
    return deliverPackage(context, player, shopId);
}
static const ForMoney<E_ShopType::FIRST_OFFER> welcomeBasketSale{
    {&welcomeBasketRefusal, &deliverWelcomeBasket, &packageOf}};

static void claimDailyGift(Context& context, const CG_Activity_DayReward_Rqst& request) {
    OfferBook& book = context.book<OfferBook>();
    if (!hasDailyGift(context, book)) {
        tellActivities(context);
        context.refuse<GC_Activity_DayReward_Rspd>(EServerError::Refused, "The next gift comes tomorrow");
        return;
    }
    ++book.morningsTaken;
    book.lastMorning = context.day();
    tellActivities(context);
    GC_Activity_DayReward_Rspd& reply = context.reply<GC_Activity_DayReward_Rspd>();
    const Reward gift =
        reward(context, *context.player, goodsIn(context, packageTable, welcomeBasket, "day_item", "day_sum"));
    reply.chestId = gift.chestId;
    reply.itemList = gift.items;
}
static const Handles<&claimDailyGift> dailyGiftClaims;

// ---- Packages for a new rank: on sale once, for a limited time

static void startRankPackages(Context& context, Player& player) {
    for (const int shopId : packagesOfType(context, E_ShopType::LIMITED_PACKAGE)) {
        if (packageColumn(context, shopId, "rank") != player.rankMax) continue;
        const int until = context.seconds() + packageColumn(context, shopId, "hours") * hour;
        context.book<OfferBook>(player.id).packages.push_back({shopId, context.seconds(), until});
    }
}
static const AtNewRank rankPackagesAtNewRank{&startRankPackages};

static bool isOnSale(Context& context, const std::string& playerId, const OpenPackage& one) {
    return one.until > context.seconds() && !isSoldOut(context, playerId, one.shopId);
}

static void addRankPackages(Context& context, GC_Activity_Data_Rspd& reply) {
    for (const OpenPackage& one : context.readBook<OfferBook>(context.player->id).packages) {
        if (!isOnSale(context, context.player->id, one)) continue;
        LimitedPackage& offer = reply.limitedPackage.packageList.emplace_back();
        setPrice(context, one.shopId, offer);
        offer.packageName = context.tables.text(packageTable, one.shopId, "name");
        offer.startTime = one.from;
        offer.endTime = one.until;
        offer.remainTime = one.until - context.seconds();
        offer.itemList = asGiven(context, *context.player, packageOf(context, one.shopId));
    }
    reply.limitedPackage.opening = !reply.limitedPackage.packageList.empty();
}
static const ActivityPart rankPackagesPart{&addRankPackages};

static std::string rankPackageRefusal(Context& context, const Player& player, int shopId) {
    const std::vector<OpenPackage>& open = context.readBook<OfferBook>(player.id).packages;
    const auto found = std::ranges::find(open, shopId, &OpenPackage::shopId);
    return found != open.end() && isOnSale(context, player.id, *found) ? "" : "This offer is over";
}
static const ForMoney<E_ShopType::LIMITED_PACKAGE> rankPackageSale{{&rankPackageRefusal, &deliverPackage, &packageOf}};

// ---- Daily packages: on sale again the next day, or earlier for gems

static std::vector<int> dailyPackages(Context& context) {
    return packagesOfType(context, E_ShopType::DAILY_LIMIT_GIFT);
}

static LimitedTimePackageList dailyPackageOffers(Context& context) {
    LimitedTimePackageList list;
    list.resetRemainTime = context.secondsToNextDay();
    list.resetCostGem = context.tables.parameter(gemsToResetPackages);
    for (const int shopId : dailyPackages(context)) {
        LimitedTimePackage& offer = list.packageList.emplace_back();
        setPrice(context, shopId, offer);
        offer.limitedTimePackageType = packageColumn(context, shopId, "layout");
        offer.buyCountLimit = packageColumn(context, shopId, "limit");
        offer.buyCount = std::min(timesBought(context, context.player->id, shopId), offer.buyCountLimit);
        offer.itemList = asGiven(context, *context.player, packageOf(context, shopId));
    }
    list.opening = !list.packageList.empty();
    return list;
}

static void addDailyPackages(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.limitedTimePackage = dailyPackageOffers(context);
}
static const ActivityPart dailyPackagesPart{&addDailyPackages};

static std::string dailyPackageRefusal(Context& context, const Player& player, int shopId) {
    return isSoldOut(context, player.id, shopId) ? "You have had all of these today" : "";
}
static const ForMoney<E_ShopType::DAILY_LIMIT_GIFT> dailyPackageSale{
    {&dailyPackageRefusal, &deliverPackage, &packageOf}};

static void resetDailyPackages(Context& context, const CG_Activity_LimitedTimePackageReset_Rqst& request) {
    using Reply = GC_Activity_LimitedTimePackageReset_Rspd;
    const auto refuse = [&](EServerError code, std::string_view why) {
        context.refuse<Reply>(code, why).limitedTimePackage = dailyPackageOffers(context);
    };
    const std::vector<int> all = dailyPackages(context);
    const bool isAnyGone =
        std::ranges::any_of(all, [&](int shopId) { return timesBought(context, context.player->id, shopId) > 0; });
    // The player would pay for nothing: all packages are still on sale.
    if (!isAnyGone) return refuse(EServerError::Refused, "All of these are still here for you");
    if (!context.change(Amount::Gem, -context.tables.parameter(gemsToResetPackages)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    for (const int shopId : all) forgetBought(context, context.player->id, shopId);
    context.reply<Reply>().limitedTimePackage = dailyPackageOffers(context);
}
static const Handles<&resetDailyPackages> renewal;

// ---- Weekly packages, for gold or gems

static OfferBook& bookOfThisWeek(Context& context) {
    OfferBook& book = context.book<OfferBook>();
    if (context.isNewWeek(book.week)) book.boughtThisWeek.clear();
    return book;
}

static int boughtThisWeek(Context& context, int packageId) {
    return static_cast<int>(std::ranges::count(bookOfThisWeek(context).boughtThisWeek, packageId));
}

static GemPackageList weeklyPackageOffers(Context& context) {
    GemPackageList list;
    const Tables::Table* table = context.tables.find(weekTable);
    if (!table) return list;
    for (const auto& [id, cells] : table->rows) {
        const std::vector<OneItem> goods = asGiven(context, *context.player, goodsIn(context, weekTable, id));
        if (goods.empty()) continue;
        GemPackage& package = list.packageList.emplace_back();
        package.packageId = id;
        package.currencyType = static_cast<E_CurrencyType>(context.tables.number(weekTable, id, "currency"));
        package.currencyValue = context.tables.number(weekTable, id, "cost");
        package.buyCount = boughtThisWeek(context, id);
        package.buyCountLimit = context.tables.number(weekTable, id, "limit");
        package.item = goods.front();
        package.frame = context.tables.number(weekTable, id, "frame");
    }
    list.opening = !list.packageList.empty();
    list.closeRemainTime = periodStart(week, context.seconds()) + week - context.seconds();
    return list;
}

static void addWeeklyPackages(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.gemPackageList = weeklyPackageOffers(context);
}
static const ActivityPart weeklyPackagesPart{&addWeeklyPackages};

static void buyWeeklyPackage(Context& context, const CG_Activity_GemPackageBuy_Rqst& request) {
    using Reply = GC_Activity_GemPackageBuy_Rspd;
    const int id = request.packageId;
    const auto refuse = [&](EServerError code, std::string_view why) {
        context.refuse<Reply>(code, why).gemPackageList = weeklyPackageOffers(context);
    };
    if (!context.tables.hasRow(weekTable, id)) return refuse(EServerError::Refused, "This offer is over");
    if (boughtThisWeek(context, id) >= context.tables.number(weekTable, id, "limit"))
        return refuse(EServerError::Refused, "You have had all of these this week");
    const bool costsGold = context.tables.number(weekTable, id, "currency") == static_cast<int>(E_CurrencyType::GOLD);
    if (!context.change(costsGold ? Amount::Coin : Amount::Gem, -context.tables.number(weekTable, id, "cost")))
        return refuse(EServerError::TooPoor, costsGold ? "Not enough gold" : "Not enough gems");
    bookOfThisWeek(context).boughtThisWeek.push_back(id);
    Reply& reply = context.reply<Reply>();
    const Reward goods = reward(context, *context.player, goodsIn(context, weekTable, id));
    reply.chestId = goods.chestId;
    reply.itemList = goods.items;
    reply.gemPackageList = weeklyPackageOffers(context);
}
static const Handles<&buyWeeklyPackage> weeklyPackagePurchases;

// ---- Weekends: each weekend of a season has one special offer, or none

// Returns the number of the weekend in its season, from 1, or 0 on weekdays.
static int weekendOfSeason(Context& context, int at) {
    const int length = seasonEnd(context) - seasonBegin(context);
    const int since = ((at - seasonBegin(context)) % length + length) % length;  // `at` may be before this season
    constexpr int friday = 4;
    return since % week / day > friday ? since / week + 1 : 0;
}

static int weekendColumn(Context& context, const char* column) {
    return context.tables.number("weekends", weekendOfSeason(context, context.seconds()), column);
}

static int weekendEnd(Context& context) {
    return periodStart(week, context.seconds()) + week;
}

// The bonus ends ten minutes after the weekend, as an order may arrive late.
static void addWeekendGemBonus(Context& context, const Player& player, int at, int& percent) {
    constexpr int longestOrderDelay = 600;  // seconds
    for (const int when : {at, at - longestOrderDelay})
        percent = std::max(percent, context.tables.number("weekends", weekendOfSeason(context, when), "extra_gems"));
}
static const AskGemBonus gemWeekends{&addWeekendGemBonus};

static void addGemWeekend(Context& context, GC_Activity_Data_Rspd& reply) {
    ExtraGemPackage& offer = reply.extraGem;
    offer.extraValue = weekendColumn(context, "extra_gems");
    if (offer.extraValue == 0 || isTooNewForOffers(context, *context.player)) return;
    offer.opening = 1;
    offer.endTime = weekendEnd(context);
    offer.startTime = offer.endTime - 2 * day;
    offer.remainTime = offer.endTime - context.seconds();
}
static const ActivityPart extraGemsPart{&addGemWeekend};

// ---- Lessons: a hero reaches a certain level at once

namespace {
struct Lesson {
    int shopId, quality;
    Parameter level, experience;
    int OfferBook::*chosenHero;
};
}  // namespace

static constexpr Parameter rareLevel{42}, rareExperience{44}, legendLevel{46}, legendExperience{48};
static const Lesson lessons[] = {{30006, 2, rareLevel, rareExperience, &OfferBook::rarePupil},
                                 {30007, 3, legendLevel, legendExperience, &OfferBook::legendPupil}};

static const Lesson* lessonOf(int shopId) {
    const auto found = std::ranges::find(lessons, shopId, &Lesson::shopId);
    return found == std::end(lessons) ? nullptr : found;
}

static int levelOf(Context& context, const Player& player, int heroId) {
    const OneItem* hero = context.readBook<ItemBook>(player.id).find(heroId);
    return hero ? hero->level : 0;
}

// Returns what the hero's missing levels would cost without the lesson, converted to gold.
static int lessonWorth(Context& context, const Player& player, const Lesson& lesson, int heroId) {
    constexpr int goldForARune = 10;
    int worth = 0;
    for (int level = std::max(levelOf(context, player, heroId), 1); level < context.tables.parameter(lesson.level);
         ++level) {
        int cards = 0, gold = 0, runes = 0;
        const std::string cost = context.tables.text("levelupcost_mobile", heroId, "level" + std::to_string(level));
        if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) == 3)
            worth += cards * worthOfCard[lesson.quality] + gold + runes * goldForARune;
    }
    return worth;
}

static int priceInGold(Context& context, int shopId) {
    constexpr int goldForACent = 19;
    return std::max(context.tables.number(shopOffers, shopId, "cost"), 1) * goldForACent;
}

// Returns up to four heroes for whom the lesson is worth its price, the highest level first.
static std::vector<OneHero> heroesForLesson(Context& context, const Player& player, const Lesson& lesson) {
    std::vector<OneHero> candidates;
    if (const Tables::Table* heroes = context.tables.find("hero_mobile"))
        for (const auto& [hero, cells] : heroes->rows) {
            const int level = levelOf(context, player, hero);
            const bool isHis = level > 0 || context.tables.number("hero_mobile", hero, "limit_rank") <= player.rankMax;
            if (isHis && context.tables.number("hero_mobile", hero, "quality") == lesson.quality &&
                lessonWorth(context, player, lesson, hero) >= priceInGold(context, lesson.shopId))
                candidates.push_back({hero, std::max(level, 1)});
        }
    constexpr size_t mostCandidates = 4;
    std::ranges::stable_sort(candidates, std::greater{}, &OneHero::level);
    if (candidates.size() > mostCandidates) candidates.resize(mostCandidates);
    return candidates;
}

// Returns the hero chosen by the player, else the one with the highest level, or 0 if there is none.
static int chosenHeroOf(const OfferBook& book, const Lesson& lesson, const std::vector<OneHero>& candidates) {
    if (std::ranges::count(candidates, book.*lesson.chosenHero, &OneHero::heroId) > 0) return book.*lesson.chosenHero;
    return candidates.empty() ? 0 : candidates.front().heroId;
}

static bool isLessonOnSale(Context& context, const Player& player, const Lesson& lesson) {
    return weekendColumn(context, "shop_id") == lesson.shopId &&
           player.rankMax >= packageColumn(context, lesson.shopId, "rank") &&
           !isSoldOut(context, player.id, lesson.shopId);
}

static void addLessons(Context& context, GC_Activity_Data_Rspd& reply) {
    const Player& player = *context.player;
    for (const Lesson& lesson : lessons) {
        if (!isLessonOnSale(context, player, lesson)) continue;
        const std::vector<OneHero> candidates = heroesForLesson(context, player, lesson);
        if (candidates.empty()) continue;
        HeroFlashUpgradePackage& offer = reply.heroFlashUpgradePackageList.packageList.emplace_back();
        setPrice(context, lesson.shopId, offer);
        offer.id = lesson.shopId;
        offer.endTime = weekendEnd(context);
        offer.startTime = offer.endTime - 2 * day;
        offer.remainTime = offer.endTime - context.seconds();
        offer.heroList = candidates;
        offer.selectedHeroId = chosenHeroOf(context.readBook<OfferBook>(player.id), lesson, candidates);
        const int price = priceInGold(context, lesson.shopId);
        offer.sales = (lessonWorth(context, player, lesson, offer.selectedHeroId) + price / 2) / price;
    }
    reply.heroFlashUpgradePackageList.opening = !reply.heroFlashUpgradePackageList.packageList.empty();
}
static const ActivityPart lessonsPart{&addLessons};

static void chooseHeroForLesson(Context& context, const CG_Activity_SelectHero_Rqst& request) {
    const Lesson* lesson = lessonOf(request.id);
    const bool isPossible = lesson && isLessonOnSale(context, *context.player, *lesson) &&
                            std::ranges::count(heroesForLesson(context, *context.player, *lesson),
                                               request.selectedHeroId, &OneHero::heroId) > 0;
    if (isPossible) context.book<OfferBook>().*lesson->chosenHero = request.selectedHeroId;
    tellActivities(context);  // the value shown on the offer depends on the hero
    GC_Activity_SelectHero_Rspd& reply =
        isPossible ? context.reply<GC_Activity_SelectHero_Rspd>()
                   : context.refuse<GC_Activity_SelectHero_Rspd>(EServerError::Refused, "This offer is over");
    reply.id = request.id;
    reply.selectedHeroId = request.selectedHeroId;
}
static const Handles<&chooseHeroForLesson> lessonHeroChoice;

static std::string lessonRefusal(Context& context, const Player& player, int shopId) {
    const Lesson* lesson = lessonOf(shopId);
    const bool isPossible =
        lesson && isLessonOnSale(context, player, *lesson) && !heroesForLesson(context, player, *lesson).empty();
    return isPossible ? "" : "This offer is over";
}

static Reward deliverLesson(Context& context, Player& player, int shopId) {
    const Lesson* lesson = lessonOf(shopId);
    const int heroId = lesson ? chosenHeroOf(context.readBook<OfferBook>(player.id), *lesson,
                                             heroesForLesson(context, player, *lesson))
                              : 0;
    // Since the order, all heroes have reached the level without the lesson: give the package's cards instead.
    if (heroId == 0) return deliverPackage(context, player, shopId);
    if (levelOf(context, player, heroId) == 0) give(context, player, heroId, 1);
    OneItem& hero = *context.book<ItemBook>(player.id).find(heroId);
    hero.level = context.tables.parameter(lesson->level);
    tellItem(context, player, hero);
    AtGoal::run(context, player, Goal::HeroLevel, hero.level);
    context.change(player, Amount::Exp, context.tables.parameter(lesson->experience));
    return {.items = {{heroId, 1}}};
}
static const ForMoney<E_ShopType::HERO_FLASH_UPGRAD> lessonSale{{&lessonRefusal, &deliverLesson, &packageOf}};

}  // namespace server
