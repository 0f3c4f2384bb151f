// Offers with their own windows: the welcome basket and its daily gifts, packages for a new rank, daily and weekly
// packages, lessons that raise a hero's level, and weekends with more gems in every pack.
#include <algorithm>
#include <cstdio>
#include <utility>

#include "server/due.h"
#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/items.h"
#include "server/handlers/orders.h"
#include "server/handlers/season_pass.h"
#include "server/handlers/shop.h"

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

static int packageColumn(Visit& visit, int shopId, const char* column) {
    return visit.tables.number(packageTable, shopId, column);
}

// Returns the shop ids of all packages of this type.
static std::vector<int> packagesOfType(Visit& visit, E_ShopType type) {
    std::vector<int> found;
    if (const Tables::Table* table = visit.tables.find(packageTable))
        for (const auto& [shopId, cells] : table->rows)
            if (visit.tables.number(shopOffers, shopId, "shop_type") == static_cast<int>(type)) found.push_back(shopId);
    return found;
}

// New players see no offers until they reach a certain rank.
static bool isTooNewForOffers(Visit& visit, const Player& player) {
    return player.rankMax < visit.tables.parameter(firstRankWithOffers);
}

template <class Offer>
static void setPrice(Visit& visit, int shopId, Offer& offer) {
    offer.shopId = shopId;
    offer.currencyType = static_cast<decltype(offer.currencyType)>(E_CurrencyType::LEGAL_TENDER);
    offer.currencyValue = visit.tables.number(shopOffers, shopId, "cost");
    offer.sales = visit.tables.number(shopOffers, shopId, "sales");
}

static Reward deliverPackage(Visit& visit, Player& player, int shopId) {
    return reward(visit, player, packageOf(visit, shopId));
}

// ---- The welcome basket, followed by a gift each day

static bool hasDailyGift(Visit& visit, const OfferBook& book) {
    return book.morningsTaken < book.mornings && book.lastMorning != visit.day();
}

static void addWelcomeBasket(Visit& visit, GC_Activity_Data_Rspd& reply) {
    const OfferBook& book = visit.look<OfferBook>(visit.player->id);
    FirstChargePackage& offer = reply.firstCharge;
    setPrice(visit, welcomeBasket, offer);
    offer.itemList = asGiven(visit, *visit.player, packageOf(visit, welcomeBasket));
    offer.buyStatus = book.mornings > 0;
    offer.dayRewardList = goodsIn(visit, packageTable, welcomeBasket, "day_item", "day_sum");
    offer.dayRewardLimit = offer.buyStatus ? book.mornings : packageColumn(visit, welcomeBasket, "days");
    offer.dayRewardCount = book.morningsTaken;
    offer.dayRewardState = hasDailyGift(visit, book);
    offer.opening = offer.buyStatus ? book.morningsTaken < book.mornings : !isTooNewForOffers(visit, *visit.player);
}
static const ActivityPart welcomeBasketPart{&addWelcomeBasket};

static std::string welcomeBasketRefusal(Visit& visit, const Player& player, int shopId) {
    return visit.look<OfferBook>(player.id).mornings > 0 ? "You have this one already" : "";
}

static Reward deliverWelcomeBasket(Visit& visit, Player& player, int shopId) {
    visit.book<OfferBook>(player.id).mornings += packageColumn(visit, shopId, "days");
    return deliverPackage(visit, player, shopId);
}
static const ForMoney<E_ShopType::FIRST_OFFER> welcomeBasketSale{
    {&welcomeBasketRefusal, &deliverWelcomeBasket, &packageOf}};

static void claimDailyGift(Visit& visit, const CG_Activity_DayReward_Rqst& request) {
    OfferBook& book = visit.book<OfferBook>();
    if (!hasDailyGift(visit, book)) {
        tellActivities(visit);
        visit.refuse<GC_Activity_DayReward_Rspd>(EServerError::Refused, "The next gift comes tomorrow");
        return;
    }
    ++book.morningsTaken;
    book.lastMorning = visit.day();
    tellActivities(visit);
    GC_Activity_DayReward_Rspd& reply = visit.answer<GC_Activity_DayReward_Rspd>();
    const Reward gift =
        reward(visit, *visit.player, goodsIn(visit, packageTable, welcomeBasket, "day_item", "day_sum"));
    reply.chestId = gift.chestId;
    reply.itemList = gift.items;
}
static const Handles<&claimDailyGift> dailyGiftClaims;

// ---- Packages for a new rank: on sale once, for a limited time

static void startRankPackages(Visit& visit, Player& player) {
    for (const int shopId : packagesOfType(visit, E_ShopType::LIMITED_PACKAGE)) {
        if (packageColumn(visit, shopId, "rank") != player.rankMax) continue;
        const int until = visit.seconds() + packageColumn(visit, shopId, "hours") * hour;
        visit.book<OfferBook>(player.id).packages.push_back({shopId, visit.seconds(), until});
    }
}
static const AtNewRank rankPackagesAtNewRank{&startRankPackages};

static bool isOnSale(Visit& visit, const std::string& playerId, const OpenPackage& one) {
    return one.until > visit.seconds() && !isSoldOut(visit, playerId, one.shopId);
}

static void addRankPackages(Visit& visit, GC_Activity_Data_Rspd& reply) {
    for (const OpenPackage& one : visit.look<OfferBook>(visit.player->id).packages) {
        if (!isOnSale(visit, visit.player->id, one)) continue;
        LimitedPackage& offer = reply.limitedPackage.packageList.emplace_back();
        setPrice(visit, one.shopId, offer);
        offer.packageName = visit.tables.text(packageTable, one.shopId, "name");
        offer.startTime = one.from;
        offer.endTime = one.until;
        offer.remainTime = one.until - visit.seconds();
        offer.itemList = asGiven(visit, *visit.player, packageOf(visit, one.shopId));
    }
    reply.limitedPackage.opening = !reply.limitedPackage.packageList.empty();
}
static const ActivityPart rankPackagesPart{&addRankPackages};

static std::string rankPackageRefusal(Visit& visit, const Player& player, int shopId) {
    const std::vector<OpenPackage>& open = visit.look<OfferBook>(player.id).packages;
    const auto found = std::ranges::find(open, shopId, &OpenPackage::shopId);
    return found != open.end() && isOnSale(visit, player.id, *found) ? "" : "This offer is over";
}
static const ForMoney<E_ShopType::LIMITED_PACKAGE> rankPackageSale{{&rankPackageRefusal, &deliverPackage, &packageOf}};

// ---- Daily packages: on sale again the next day, or earlier for gems

static std::vector<int> dailyPackages(Visit& visit) {
    return packagesOfType(visit, E_ShopType::DAILY_LIMIT_GIFT);
}

static LimitedTimePackageList dailyPackageOffers(Visit& visit) {
    LimitedTimePackageList list;
    list.resetRemainTime = visit.secondsToNextDay();
    list.resetCostGem = visit.tables.parameter(gemsToResetPackages);
    for (const int shopId : dailyPackages(visit)) {
        LimitedTimePackage& offer = list.packageList.emplace_back();
        setPrice(visit, shopId, offer);
        offer.limitedTimePackageType = packageColumn(visit, shopId, "layout");
        offer.buyCountLimit = packageColumn(visit, shopId, "limit");
        offer.buyCount = std::min(timesBought(visit, visit.player->id, shopId), offer.buyCountLimit);
        offer.itemList = asGiven(visit, *visit.player, packageOf(visit, shopId));
    }
    list.opening = !list.packageList.empty();
    return list;
}

static void addDailyPackages(Visit& visit, GC_Activity_Data_Rspd& reply) {
    reply.limitedTimePackage = dailyPackageOffers(visit);
}
static const ActivityPart dailyPackagesPart{&addDailyPackages};

static std::string dailyPackageRefusal(Visit& visit, const Player& player, int shopId) {
    return isSoldOut(visit, player.id, shopId) ? "You have had all of these today" : "";
}
static const ForMoney<E_ShopType::DAILY_LIMIT_GIFT> dailyPackageSale{
    {&dailyPackageRefusal, &deliverPackage, &packageOf}};

static void resetDailyPackages(Visit& visit, const CG_Activity_LimitedTimePackageReset_Rqst& request) {
    using Reply = GC_Activity_LimitedTimePackageReset_Rspd;
    const auto refuse = [&](EServerError code, std::string_view why) {
        visit.refuse<Reply>(code, why).limitedTimePackage = dailyPackageOffers(visit);
    };
    const std::vector<int> all = dailyPackages(visit);
    const bool isAnyGone =
        std::ranges::any_of(all, [&](int shopId) { return timesBought(visit, visit.player->id, shopId) > 0; });
    // The player would pay for nothing: all packages are still on sale.
    if (!isAnyGone) return refuse(EServerError::Refused, "All of these are still here for you");
    if (!visit.change(Amount::Gem, -visit.tables.parameter(gemsToResetPackages)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    for (const int shopId : all) forgetBought(visit, visit.player->id, shopId);
    visit.answer<Reply>().limitedTimePackage = dailyPackageOffers(visit);
}
static const Handles<&resetDailyPackages> renewal;

// ---- Weekly packages, for gold or gems

static OfferBook& bookOfThisWeek(Visit& visit) {
    OfferBook& book = visit.book<OfferBook>();
    if (visit.isNewWeek(book.week)) book.boughtThisWeek.clear();
    return book;
}

static int boughtThisWeek(Visit& visit, int packageId) {
    return static_cast<int>(std::ranges::count(bookOfThisWeek(visit).boughtThisWeek, packageId));
}

static GemPackageList weeklyPackageOffers(Visit& visit) {
    GemPackageList list;
    const Tables::Table* table = visit.tables.find(weekTable);
    if (!table) return list;
    for (const auto& [id, cells] : table->rows) {
        const std::vector<OneItem> goods = asGiven(visit, *visit.player, goodsIn(visit, weekTable, id));
        if (goods.empty()) continue;
        GemPackage& package = list.packageList.emplace_back();
        package.packageId = id;
        package.currencyType = static_cast<E_CurrencyType>(visit.tables.number(weekTable, id, "currency"));
        package.currencyValue = visit.tables.number(weekTable, id, "cost");
        package.buyCount = boughtThisWeek(visit, id);
        package.buyCountLimit = visit.tables.number(weekTable, id, "limit");
        package.item = goods.front();
        package.frame = visit.tables.number(weekTable, id, "frame");
    }
    list.opening = !list.packageList.empty();
    list.closeRemainTime = beginOf(week, visit.seconds()) + week - visit.seconds();
    return list;
}

static void addWeeklyPackages(Visit& visit, GC_Activity_Data_Rspd& reply) {
    reply.gemPackageList = weeklyPackageOffers(visit);
}
static const ActivityPart weeklyPackagesPart{&addWeeklyPackages};

static void buyWeeklyPackage(Visit& visit, const CG_Activity_GemPackageBuy_Rqst& request) {
    using Reply = GC_Activity_GemPackageBuy_Rspd;
    const int id = request.packageId;
    const auto refuse = [&](EServerError code, std::string_view why) {
        visit.refuse<Reply>(code, why).gemPackageList = weeklyPackageOffers(visit);
    };
    if (!visit.tables.hasRow(weekTable, id)) return refuse(EServerError::Refused, "This offer is over");
    if (boughtThisWeek(visit, id) >= visit.tables.number(weekTable, id, "limit"))
        return refuse(EServerError::Refused, "You have had all of these this week");
    const bool costsGold = visit.tables.number(weekTable, id, "currency") == static_cast<int>(E_CurrencyType::GOLD);
    if (!visit.change(costsGold ? Amount::Coin : Amount::Gem, -visit.tables.number(weekTable, id, "cost")))
        return refuse(EServerError::TooPoor, costsGold ? "Not enough gold" : "Not enough gems");
    bookOfThisWeek(visit).boughtThisWeek.push_back(id);
    Reply& reply = visit.answer<Reply>();
    const Reward goods = reward(visit, *visit.player, goodsIn(visit, weekTable, id));
    reply.chestId = goods.chestId;
    reply.itemList = goods.items;
    reply.gemPackageList = weeklyPackageOffers(visit);
}
static const Handles<&buyWeeklyPackage> weeklyPackagePurchases;

// ---- Weekends: each weekend of a season has one special offer, or none

// Returns the number of the weekend in its season, from 1, or 0 on weekdays.
static int weekendOfSeason(Visit& visit, int at) {
    const int length = seasonEnd(visit) - seasonBegin(visit);
    const int since = ((at - seasonBegin(visit)) % length + length) % length;  // `at` may be before this season
    constexpr int friday = 4;
    return since % week / day > friday ? since / week + 1 : 0;
}

static int weekendColumn(Visit& visit, const char* column) {
    return visit.tables.number("weekends", weekendOfSeason(visit, visit.seconds()), column);
}

static int weekendEnd(Visit& visit) {
    return beginOf(week, visit.seconds()) + week;
}

// The bonus ends ten minutes after the weekend, as an order may arrive late.
static void addWeekendGemBonus(Visit& visit, const Player& player, int at, int& percent) {
    constexpr int longestOrderDelay = 600;  // seconds
    for (const int when : {at, at - longestOrderDelay})
        percent = std::max(percent, visit.tables.number("weekends", weekendOfSeason(visit, when), "extra_gems"));
}
static const AskGemBonus gemWeekends{&addWeekendGemBonus};

static void addGemWeekend(Visit& visit, GC_Activity_Data_Rspd& reply) {
    ExtraGemPackage& offer = reply.extraGem;
    offer.extraValue = weekendColumn(visit, "extra_gems");
    if (offer.extraValue == 0 || isTooNewForOffers(visit, *visit.player)) return;
    offer.opening = 1;
    offer.endTime = weekendEnd(visit);
    offer.startTime = offer.endTime - 2 * day;
    offer.remainTime = offer.endTime - visit.seconds();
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

static int levelOf(Visit& visit, const Player& player, int heroId) {
    const OneItem* hero = visit.look<ItemBook>(player.id).find(heroId);
    return hero ? hero->level : 0;
}

// Returns what the hero's missing levels would cost without the lesson, converted to gold.
static int lessonWorth(Visit& visit, const Player& player, const Lesson& lesson, int heroId) {
    constexpr int goldForARune = 10;
    int worth = 0;
    for (int level = std::max(levelOf(visit, player, heroId), 1); level < visit.tables.parameter(lesson.level);
         ++level) {
        int cards = 0, gold = 0, runes = 0;
        const std::string cost = visit.tables.text("levelupcost_mobile", heroId, "level" + std::to_string(level));
        if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) == 3)
            worth += cards * worthOfCard[lesson.quality] + gold + runes * goldForARune;
    }
    return worth;
}

static int priceInGold(Visit& visit, int shopId) {
    constexpr int goldForACent = 19;
    return std::max(visit.tables.number(shopOffers, shopId, "cost"), 1) * goldForACent;
}

// Returns up to four heroes for whom the lesson is worth its price, the highest level first.
static std::vector<OneHero> heroesForLesson(Visit& visit, const Player& player, const Lesson& lesson) {
    std::vector<OneHero> candidates;
    if (const Tables::Table* heroes = visit.tables.find("hero_mobile"))
        for (const auto& [hero, cells] : heroes->rows) {
            const int level = levelOf(visit, player, hero);
            const bool isHis = level > 0 || visit.tables.number("hero_mobile", hero, "limit_rank") <= player.rankMax;
            if (isHis && visit.tables.number("hero_mobile", hero, "quality") == lesson.quality &&
                lessonWorth(visit, player, lesson, hero) >= priceInGold(visit, lesson.shopId))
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

static bool isLessonOnSale(Visit& visit, const Player& player, const Lesson& lesson) {
    return weekendColumn(visit, "shop_id") == lesson.shopId &&
           player.rankMax >= packageColumn(visit, lesson.shopId, "rank") && !isSoldOut(visit, player.id, lesson.shopId);
}

static void addLessons(Visit& visit, GC_Activity_Data_Rspd& reply) {
    const Player& player = *visit.player;
    for (const Lesson& lesson : lessons) {
        if (!isLessonOnSale(visit, player, lesson)) continue;
        const std::vector<OneHero> candidates = heroesForLesson(visit, player, lesson);
        if (candidates.empty()) continue;
        HeroFlashUpgradePackage& offer = reply.heroFlashUpgradePackageList.packageList.emplace_back();
        setPrice(visit, lesson.shopId, offer);
        offer.id = lesson.shopId;
        offer.endTime = weekendEnd(visit);
        offer.startTime = offer.endTime - 2 * day;
        offer.remainTime = offer.endTime - visit.seconds();
        offer.heroList = candidates;
        offer.selectedHeroId = chosenHeroOf(visit.look<OfferBook>(player.id), lesson, candidates);
        const int price = priceInGold(visit, lesson.shopId);
        offer.sales = (lessonWorth(visit, player, lesson, offer.selectedHeroId) + price / 2) / price;
    }
    reply.heroFlashUpgradePackageList.opening = !reply.heroFlashUpgradePackageList.packageList.empty();
}
static const ActivityPart lessonsPart{&addLessons};

static void chooseHeroForLesson(Visit& visit, const CG_Activity_SelectHero_Rqst& request) {
    const Lesson* lesson = lessonOf(request.id);
    const bool isPossible = lesson && isLessonOnSale(visit, *visit.player, *lesson) &&
                            std::ranges::count(heroesForLesson(visit, *visit.player, *lesson), request.selectedHeroId,
                                               &OneHero::heroId) > 0;
    if (isPossible) visit.book<OfferBook>().*lesson->chosenHero = request.selectedHeroId;
    tellActivities(visit);  // the value shown on the offer depends on the hero
    GC_Activity_SelectHero_Rspd& reply =
        isPossible ? visit.answer<GC_Activity_SelectHero_Rspd>()
                   : visit.refuse<GC_Activity_SelectHero_Rspd>(EServerError::Refused, "This offer is over");
    reply.id = request.id;
    reply.selectedHeroId = request.selectedHeroId;
}
static const Handles<&chooseHeroForLesson> lessonHeroChoice;

static std::string lessonRefusal(Visit& visit, const Player& player, int shopId) {
    const Lesson* lesson = lessonOf(shopId);
    const bool isPossible =
        lesson && isLessonOnSale(visit, player, *lesson) && !heroesForLesson(visit, player, *lesson).empty();
    return isPossible ? "" : "This offer is over";
}

static Reward deliverLesson(Visit& visit, Player& player, int shopId) {
    const Lesson* lesson = lessonOf(shopId);
    const int heroId =
        lesson ? chosenHeroOf(visit.look<OfferBook>(player.id), *lesson, heroesForLesson(visit, player, *lesson)) : 0;
    // Since the order, all heroes have reached the level without the lesson: give the package's cards instead.
    if (heroId == 0) return deliverPackage(visit, player, shopId);
    if (levelOf(visit, player, heroId) == 0) give(visit, player, heroId, 1);
    OneItem& hero = *visit.book<ItemBook>(player.id).find(heroId);
    hero.level = visit.tables.parameter(lesson->level);
    tellItem(visit, player, hero);
    AtGoal::run(visit, player, Goal::HeroLevel, hero.level);
    visit.change(player, Amount::Exp, visit.tables.parameter(lesson->experience));
    return {.items = {{heroId, 1}}};
}
static const ForMoney<E_ShopType::HERO_FLASH_UPGRAD> lessonSale{{&lessonRefusal, &deliverLesson, &packageOf}};

}  // namespace server
