// Paid offers over the wire: each opens and ends when it should, and gives what it shows.
#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "tests/server/shopper.h"

namespace {

constexpr int welcomeBasket = 30002, travelBag = 30004, morningBag = 30009, rareLesson = 30006, legendLesson = 30007;

struct PaidOffers : Shopper {
    GC_Activity_Data_Rspd town() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
    GC_User_Data_Rspd me() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
};

TEST_F(PaidOffers, TheBasketBringsAGiftEachMorningForAWeek) {
    EXPECT_EQ(town().firstCharge.opening, 0) << "a newcomer looks around first";
    player.debug("cup 90");
    const FirstChargePackage offer = town().firstCharge;
    EXPECT_EQ(offer.opening, 1);
    const auto morning = [&] { return player.ask<GC_Activity_DayReward_Rspd>(CG_Activity_DayReward_Rqst()); };
    EXPECT_NE(morning().errorCode, 0);
    const int before = me().gem;
    EXPECT_TRUE(buy(welcomeBasket));
    EXPECT_GE(me().gem, before + 200);
    EXPECT_FALSE(buy(welcomeBasket));
    for (int day = 1; day <= offer.dayRewardLimit; ++day) {
        EXPECT_EQ(town().firstCharge.dayRewardState, 1) << day;
        const GC_Activity_DayReward_Rspd gift = morning();
        EXPECT_EQ(gift.errorCode, 0);
        EXPECT_FALSE(gift.itemList.empty());
        ASSERT_TRUE(player.last<GC_Activity_Data_Rspd>()) << "the window behind it knows";
        EXPECT_EQ(player.last<GC_Activity_Data_Rspd>()->firstCharge.dayRewardCount, day);
        EXPECT_NE(morning().errorCode, 0) << "one a day";
        server->pass(aDay);
    }
    EXPECT_EQ(town().firstCharge.opening, 0);
    EXPECT_NE(morning().errorCode, 0);
}

TEST_F(PaidOffers, ANewRankOpensAPackageForTwoDays) {
    player.debug("cup 299");
    EXPECT_EQ(town().limitedPackage.opening, 0);
    EXPECT_FALSE(buy(travelBag));
    player.debug("cup 1");
    ASSERT_TRUE(player.last<GC_Activity_Data_Rspd>()) << "his client hears of it at once";
    const LimitedPackageList list = town().limitedPackage;
    ASSERT_EQ(list.packageList.size(), 1u);
    EXPECT_EQ(list.packageList[0].remainTime, 2 * aDay);
    const GC_Pay_Order_Rspd inTime = order(travelBag);
    server->pass(2 * aDay);
    EXPECT_EQ(town().limitedPackage.opening, 0);
    EXPECT_NE(order(travelBag).errorCode, 0);
    EXPECT_EQ(pay(inTime).errorCode, 0) << "paid is paid";
    player.debug("cup -100");
    player.debug("cup 100");
    EXPECT_EQ(town().limitedPackage.opening, 0) << "it opens once";
    constexpr int travelTrunk = 30005;
    player.debug("cup 540");
    EXPECT_TRUE(buy(travelTrunk));
    EXPECT_EQ(player.last<GC_Activity_Data_Rspd>()->limitedPackage.opening, 0) << "there was one";
    EXPECT_FALSE(buy(travelTrunk));
}

TEST_F(PaidOffers, NewBagsComeEachDayOrForGems) {
    const auto renew = [&] {
        return player.ask<GC_Activity_LimitedTimePackageReset_Rspd>(CG_Activity_LimitedTimePackageReset_Rqst());
    };
    player.debug("gem 200");
    const int price = town().limitedTimePackage.resetCostGem;
    EXPECT_NE(renew().errorCode, 0) << "all are here";
    EXPECT_TRUE(buy(morningBag));
    EXPECT_EQ(player.last<GC_Activity_Data_Rspd>()->limitedTimePackage.packageList.at(0).buyCount, 1);
    EXPECT_FALSE(buy(morningBag));
    const int before = me().gem;
    EXPECT_EQ(renew().limitedTimePackage.packageList.at(0).buyCount, 0);
    EXPECT_EQ(me().gem, before - price);
    EXPECT_TRUE(buy(morningBag));
    server->pass(town().limitedTimePackage.resetRemainTime);
    EXPECT_TRUE(buy(morningBag));
    player.debug("gem -" + std::to_string(me().gem));
    EXPECT_NE(renew().errorCode, 0);
}

TEST_F(PaidOffers, TheWeeksPackagesCostWhatTheySayAndEndOnSunday) {
    player.debug("gem 5000");
    player.debug("coin 5000");
    const auto buyForTheWeek = [&](int packageId) {
        CG_Activity_GemPackageBuy_Rqst request;
        request.packageId = packageId;
        return player.ask<GC_Activity_GemPackageBuy_Rspd>(request);
    };
    for (const GemPackage& package : town().gemPackageList.packageList) {
        const bool isGold = package.currencyType == E_CurrencyType::GOLD;
        const auto money = [&] { return isGold ? me().coin : me().gem; };
        for (int times = 1; times <= package.buyCountLimit; ++times) {
            const int before = money();
            const auto reply = buyForTheWeek(package.packageId);
            ASSERT_EQ(reply.errorCode, 0) << package.packageId;
            EXPECT_FALSE(reply.itemList.empty());
            int back = 0;  // a chest may hold some
            for (const OneItem& item : reply.itemList) back += item.itemId == (isGold ? 2 : 3) ? item.count : 0;
            EXPECT_EQ(money(), before - package.currencyValue + back) << package.packageId;
        }
        const auto refused = buyForTheWeek(package.packageId);
        EXPECT_NE(refused.errorCode, 0);
        EXPECT_FALSE(refused.gemPackageList.packageList.empty()) << "he sees how things stand";
    }
    server->pass(town().gemPackageList.closeRemainTime);
    for (const GemPackage& package : town().gemPackageList.packageList) EXPECT_EQ(package.buyCount, 0);
    player.debug("coin -" + std::to_string(me().coin));
    constexpr int runesForGold = 7, unknown = 77;
    EXPECT_NE(buyForTheWeek(runesForGold).errorCode, 0) << "he has no gold";
    EXPECT_NE(buyForTheWeek(unknown).errorCode, 0);
}

TEST_F(PaidOffers, EachWeekendHasOneThingAndWeekdaysNone) {
    player.debug("cup 1400");
    int lessons = 0, gemDays = 0;
    for (int day = 0; day < 28; ++day) {
        const GC_Activity_Data_Rspd now = town();
        const auto offered =
            now.heroFlashUpgradePackageList.packageList.size() + static_cast<size_t>(now.extraGem.opening);
        EXPECT_LE(offered, 1u) << day;
        lessons += now.heroFlashUpgradePackageList.opening;
        gemDays += now.extraGem.opening;
        if (now.extraGem.opening == 1) {
            const int before = me().gem;
            EXPECT_TRUE(buy(20002));
            EXPECT_EQ(me().gem, before + 450 + 450 * now.extraGem.extraValue / 100) << "as the window says";
        }
        server->pass(aDay);
    }
    EXPECT_EQ(lessons, 4);
    EXPECT_EQ(gemDays, 2);
}

TEST_F(PaidOffers, WhoeverOrdersAtTheWeekendGetsItsGemsHoweverLateThePaymentIsHeardOf) {
    player.debug("cup 1400");
    for (int day = 0; day < 28 && town().extraGem.opening == 0; ++day) server->pass(aDay);
    const int percent = town().extraGem.extraValue;
    ASSERT_GT(percent, 0);
    const GC_Pay_Order_Rspd ordered = order(20002);
    server->pass(20 * aDay);
    ASSERT_EQ(town().extraGem.opening, 0);
    const int before = me().gem;
    EXPECT_EQ(pay(ordered).errorCode, 0);
    EXPECT_EQ(me().gem, before + 450 + 450 * percent / 100);
    EXPECT_TRUE(buy(20002));
    EXPECT_EQ(me().gem, before + 450 + 450 * percent / 100 + 450);
}

struct Lesson {
    const char* name;
    int shopId, level;
    friend void PrintTo(const Lesson& one, std::ostream* out) { *out << one.name; }
};
struct Lessons : PaidOffers, testing::WithParamInterface<Lesson> {};

TEST_P(Lessons, BringTheChosenHeroToTheLevelThatTheyShow) {
    player.debug("cup 1400");
    const auto offer = [&]() -> std::optional<HeroFlashUpgradePackage> {
        for (const HeroFlashUpgradePackage& one : town().heroFlashUpgradePackageList.packageList)
            if (one.shopId == GetParam().shopId) return one;
        return {};
    };
    for (int day = 0; day < 28 && !offer(); ++day) server->pass(aDay);
    ASSERT_TRUE(offer());
    ASSERT_GT(offer()->heroList.size(), 1u);
    CG_Activity_SelectHero_Rqst request;
    request.id = offer()->id;
    request.selectedHeroId = 20002;
    EXPECT_NE(player.ask<GC_Activity_SelectHero_Rspd>(request).errorCode, 0) << "a plain hero";
    const int pupil = request.selectedHeroId = offer()->heroList[1].heroId;
    EXPECT_EQ(player.ask<GC_Activity_SelectHero_Rspd>(request).errorCode, 0);
    EXPECT_EQ(offer()->selectedHeroId, pupil);
    const GC_Pay_Order_Rspd again = order(GetParam().shopId);
    const GC_Pay_Balance_Rspd paid = pay(order(GetParam().shopId));
    ASSERT_EQ(paid.itemList.size(), 1u);
    EXPECT_EQ(paid.itemList[0].itemId, pupil);
    const auto levelOf = [&](int hero) {
        for (const OneItem& item : player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
            if (item.itemId == hero) return item.level;
        return 0;
    };
    EXPECT_EQ(levelOf(pupil), GetParam().level);
    EXPECT_FALSE(offer()) << "one a season";
    const int next = pay(again).itemList.at(0).itemId;
    EXPECT_NE(next, pupil) << "he has learnt it";
    EXPECT_EQ(levelOf(next), GetParam().level);
}
INSTANTIATE_TEST_SUITE_P(Qualities, Lessons,
                         testing::Values(Lesson{"Rare", rareLesson, 8}, Lesson{"Legend", legendLesson, 6}),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
