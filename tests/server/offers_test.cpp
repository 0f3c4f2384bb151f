// Offers for real money: each one opens and ends on time, and delivers what it shows.
#include "common/messages/activities.h"
#include "common/messages/heroes.h"
#include "tests/server/shopper.h"

namespace {

// Plays a customer who looks at the offers, orders, pays and compares what arrives with what was
// shown. Debug commands give the cups that open offers, and the server's clock is moved to the day
// on which one opens or ends. Ordering and paying are separate steps, so a test can let time pass
// or change the player's choice between them. What an order was made for must then still be
// delivered, except where the player already got it through another payment.
constexpr int firstChargePackage = 30002, rankPackage = 30004, dailyPackage = 30009, rareHeroUpgrade = 30006,
              legendHeroUpgrade = 30007;

struct PaidOffers : Shopper {
    // Asks the server each time, so the answer shows the offers as they are at that moment.
    GC_Activity_Data_Rspd activities() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
};

TEST_F(PaidOffers, TheFirstChargePackageGivesAGiftEachDayForAWeek) {
    EXPECT_EQ(activities().firstCharge.opening, 0) << "new players don't get this offer yet";
    player.runDebugCommand("cup 90");
    const FirstChargePackage offer = activities().firstCharge;
    EXPECT_EQ(offer.opening, 1);
    const auto takeDailyGift = [&] { return player.ask<GC_Activity_DayReward_Rspd>(CG_Activity_DayReward_Rqst()); };
    // Gifts are only for those who bought the package.
    EXPECT_NE(takeDailyGift().errorCode, 0);
    const int before = player.data().gem;
    EXPECT_TRUE(buy(firstChargePackage));
    // At least 200, since the package may hold more than that.
    EXPECT_GE(player.data().gem, before + 200);
    EXPECT_FALSE(buy(firstChargePackage));
    // Each round takes the gift of one day, tries for a second one and goes on to the next day.
    // After the last round the offer is over.
    for (int day = 1; day <= offer.dayRewardLimit; ++day) {
        EXPECT_EQ(activities().firstCharge.dayRewardState, 1) << day;
        const GC_Activity_DayReward_Rspd gift = takeDailyGift();
        EXPECT_EQ(gift.errorCode, 0);
        EXPECT_FALSE(gift.itemList.empty());
        ASSERT_TRUE(player.received<GC_Activity_Data_Rspd>()) << "the new state of the offer must come with the reply";
        EXPECT_EQ(player.received<GC_Activity_Data_Rspd>()->firstCharge.dayRewardCount, day);
        EXPECT_NE(takeDailyGift().errorCode, 0) << "only one gift a day is allowed";
        server->advanceTime(oneDay);
    }
    EXPECT_EQ(activities().firstCharge.opening, 0);
    EXPECT_NE(takeDailyGift().errorCode, 0);
}

TEST_F(PaidOffers, ANewRankOpensAPackageForTwoDays) {
    // One cup short of the rank that opens the package.
    player.runDebugCommand("cup 299");
    EXPECT_EQ(activities().limitedPackage.opening, 0);
    EXPECT_FALSE(buy(rankPackage));
    player.runDebugCommand("cup 1");
    ASSERT_TRUE(player.received<GC_Activity_Data_Rspd>()) << "a new package must be pushed at once";
    const LimitedPackageList list = activities().limitedPackage;
    ASSERT_EQ(list.packageList.size(), 1u);
    EXPECT_EQ(list.packageList[0].remainTime, 2 * oneDay);
    // Ordered while the package is open, but paid only after it has closed. A new order is refused
    // by then.
    const GC_Pay_Order_Rspd inTime = order(rankPackage);
    server->advanceTime(2 * oneDay);
    EXPECT_EQ(activities().limitedPackage.opening, 0);
    EXPECT_NE(order(rankPackage).errorCode, 0);
    EXPECT_EQ(pay(inTime).errorCode, 0) << "an order that was made in time must be delivered";
    // Loses the rank and reaches it again, which must not open the package a second time.
    player.runDebugCommand("cup -100");
    player.runDebugCommand("cup 100");
    EXPECT_EQ(activities().limitedPackage.opening, 0) << "each package opens only once";
    constexpr int nextRankPackage = 30005;
    // Brings the player to the next rank that has a package.
    player.runDebugCommand("cup 540");
    EXPECT_TRUE(buy(nextRankPackage));
    EXPECT_EQ(player.received<GC_Activity_Data_Rspd>()->limitedPackage.opening, 0)
        << "the only open package has been bought";
    EXPECT_FALSE(buy(nextRankPackage));
}

TEST_F(PaidOffers, DailyPackagesAreRenewedEachDayOrForGems) {
    const auto renewPackages = [&] {
        return player.ask<GC_Activity_LimitedTimePackageReset_Rspd>(CG_Activity_LimitedTimePackageReset_Rqst());
    };
    player.runDebugCommand("gem 200");
    // Read from the offer, so the test checks that the shown price is the one that is paid.
    const int price = activities().limitedTimePackage.resetCostGem;
    EXPECT_NE(renewPackages().errorCode, 0) << "no package has been bought yet";
    EXPECT_TRUE(buy(dailyPackage));
    EXPECT_EQ(player.received<GC_Activity_Data_Rspd>()->limitedTimePackage.packageList.at(0).buyCount, 1);
    EXPECT_FALSE(buy(dailyPackage));
    // Read after the purchase, so that gems from the package don't disturb the comparison.
    const int before = player.data().gem;
    EXPECT_EQ(renewPackages().limitedTimePackage.packageList.at(0).buyCount, 0);
    EXPECT_EQ(player.data().gem, before - price);
    EXPECT_TRUE(buy(dailyPackage));
    // Moves exactly to the moment the offer promises, when the packages are renewed without gems.
    server->advanceTime(activities().limitedTimePackage.resetRemainTime);
    EXPECT_TRUE(buy(dailyPackage));
    // Takes all gems away. The package has just been bought, so the missing gems are the only
    // reason left for a refusal.
    player.runDebugCommand("gem -" + std::to_string(player.data().gem));
    EXPECT_NE(renewPackages().errorCode, 0);
}

TEST_F(PaidOffers, WeeklyPackagesCostWhatTheyShowAndAreRenewedEachWeek) {
    player.runDebugCommand("gem 5000");
    player.runDebugCommand("coin 5000");
    const auto buyWeeklyPackage = [&](int packageId) {
        CG_Activity_GemPackageBuy_Rqst request;
        request.packageId = packageId;
        return player.ask<GC_Activity_GemPackageBuy_Rspd>(request);
    };
    // Goes through the offers as they were before the first purchase. The list isn't asked for
    // again while the loop runs.
    for (const GemPackage& package : activities().gemPackageList.packageList) {
        const bool isGold = package.currencyType == E_CurrencyType::GOLD;
        // Reads the money in which this package is paid.
        const auto money = [&] { return isGold ? player.data().coin : player.data().gem; };
        for (int times = 1; times <= package.buyCountLimit; ++times) {
            const int before = money();
            const auto reply = buyWeeklyPackage(package.packageId);
            ASSERT_EQ(reply.errorCode, 0) << package.packageId;
            EXPECT_FALSE(reply.itemList.empty());
            // With 1000 gems, a price of 300 and 50 gems in the package, 750 must be left. Item 2
            // is gold and item 3 is gems.
            int back = 0;  // the package may contain some gold or gems
            for (const OneItem& item : reply.itemList) back += item.itemId == (isGold ? 2 : 3) ? item.count : 0;
            EXPECT_EQ(money(), before - package.currencyValue + back) << package.packageId;
        }
        // One more than the limit allows.
        const auto refused = buyWeeklyPackage(package.packageId);
        EXPECT_NE(refused.errorCode, 0);
        EXPECT_FALSE(refused.gemPackageList.packageList.empty()) << "a refusal must contain the current offers";
    }
    server->advanceTime(activities().gemPackageList.closeRemainTime);
    for (const GemPackage& package : activities().gemPackageList.packageList) EXPECT_EQ(package.buyCount, 0);
    // The week is new and the counts are 0, so only the missing gold can be the reason for the
    // refusal below.
    player.runDebugCommand("coin -" + std::to_string(player.data().coin));
    constexpr int runesForGold = 7, unknown = 77;
    EXPECT_NE(buyWeeklyPackage(runesForGold).errorCode, 0) << "the player has no gold";
    EXPECT_NE(buyWeeklyPackage(unknown).errorCode, 0);
}

TEST_F(PaidOffers, EachWeekendHasOneOfferAndWeekdaysHaveNone) {
    player.runDebugCommand("cup 1400");
    int heroUpgradeDays = 0, gemDays = 0;
    // Four whole weeks, so it doesn't matter on which weekday the test starts.
    for (int day = 0; day < 28; ++day) {
        const GC_Activity_Data_Rspd now = activities();
        // Counts hero upgrades and extra gems together, to find days on which two offers overlap.
        const auto offerCount =
            now.heroFlashUpgradePackageList.packageList.size() + static_cast<size_t>(now.extraGem.opening);
        EXPECT_LE(offerCount, 1u) << day;
        heroUpgradeDays += now.heroFlashUpgradePackageList.opening;
        gemDays += now.extraGem.opening;
        if (now.extraGem.opening == 1) {
            const int before = player.data().gem;
            EXPECT_TRUE(buy(20002));
            // At 20 percent, 450 gems bring 90 more, 540 in all. Multiplying comes first, since 20
            // / 100 alone would be 0 in whole numbers.
            EXPECT_EQ(player.data().gem, before + 450 + 450 * now.extraGem.extraValue / 100)
                << "the extra gems must match the shown percentage";
        }
        server->advanceTime(oneDay);
    }
    EXPECT_EQ(heroUpgradeDays, 4);
    EXPECT_EQ(gemDays, 2);
}

TEST_F(PaidOffers, AnOrderKeepsTheExtraGemsOfItsWeekendHoweverLateItIsPaid) {
    player.runDebugCommand("cup 1400");
    // Goes on to the first day with extra gems, at most four weeks ahead.
    for (int day = 0; day < 28 && activities().extraGem.opening == 0; ++day) server->advanceTime(oneDay);
    // Must be read now, while the offer is open.
    const int percent = activities().extraGem.extraValue;
    ASSERT_GT(percent, 0);
    const GC_Pay_Order_Rspd ordered = order(20002);
    server->advanceTime(20 * oneDay);
    // If another such weekend had come, the payment below would prove nothing.
    ASSERT_EQ(activities().extraGem.opening, 0);
    const int before = player.data().gem;
    EXPECT_EQ(pay(ordered).errorCode, 0);
    EXPECT_EQ(player.data().gem, before + 450 + 450 * percent / 100);
    // A new order outside the weekend brings just the 450, so the extra gems belong to the first
    // order alone.
    EXPECT_TRUE(buy(20002));
    EXPECT_EQ(player.data().gem, before + 450 + 450 * percent / 100 + 450);
}

TEST_F(PaidOffers, AHeroUpgradeIsForTheShownHeroEvenAfterALevelUp) {
    player.runDebugCommand("cup 1400");
    const auto isOffered = [&] {
        const auto offers = activities().heroFlashUpgradePackageList.packageList;
        return !offers.empty() && offers[0].shopId == rareHeroUpgrade;
    };
    for (int day = 0; day < 28 && !isOffered(); ++day) server->advanceTime(oneDay);
    constexpr int dunnock = 20004;
    // Raises this hero until the offer picks it by itself, as the next line checks.
    for (int level = 0; level < 6; ++level) player.runDebugCommand("hero " + std::to_string(dunnock));
    EXPECT_EQ(activities().heroFlashUpgradePackageList.packageList.at(0).selectedHeroId, dunnock);

    // Gives the cards, gold and runes that the level-up takes.
    for (const char* command : {"cards 20004", "coin 10000", "runes 100"}) player.runDebugCommand(command);
    CG_Hero_LevelUp_Rqst request;
    request.heroId = dunnock;
    ASSERT_EQ(player.ask<GC_Hero_LevelUp_Rspd>(request).errorCode, 0);
    // The level-up must send the offers again without being asked, or the client would go on
    // showing the old one.
    const GC_Activity_Data_Rspd* sent = player.received<GC_Activity_Data_Rspd>();
    ASSERT_TRUE(sent) << "the offer is no longer worth its price for this hero";
    const int shown = sent->heroFlashUpgradePackageList.packageList.at(0).selectedHeroId;
    // Whichever hero the new offer names is the one to be delivered.
    EXPECT_EQ(pay(order(rareHeroUpgrade)).itemList.at(0).itemId, shown);
}

TEST_F(PaidOffers, AHeroUpgradeIsForTheHeroWhoWasShownWhenItWasOrdered) {
    player.runDebugCommand("cup 1400");
    const auto offers = [&] { return activities().heroFlashUpgradePackageList.packageList; };
    for (int day = 0; day < 28 && offers().empty(); ++day) server->advanceTime(oneDay);
    // A copy, since the list it comes from is gone after this line.
    const HeroFlashUpgradePackage offer = offers().at(0);
    const GC_Pay_Order_Rspd ordered = order(offer.shopId);
    // The payment takes a moment. Meanwhile, the player looks at another hero.
    const int other = offer.heroList.at(1).heroId;
    // If this hero were already selected, the choice below would change nothing and the test would
    // prove nothing.
    ASSERT_NE(other, offer.selectedHeroId);
    player.ask<GC_Activity_SelectHero_Rspd>(CG_Activity_SelectHero_Rqst{.id = offer.id, .selectedHeroId = other});
    // The hero was settled by the order, so a later choice doesn't change it.
    EXPECT_EQ(pay(ordered).itemList.at(0).itemId, offer.selectedHeroId);
}

// One kind of upgrade: its number in the shop and the level it brings a hero to.
struct HeroUpgradeCase {
    const char* name;
    int shopId, level;
    // GoogleTest finds this function by the type and prints the name instead of the bytes of the
    // struct.
    friend void PrintTo(const HeroUpgradeCase& one, std::ostream* out) { *out << one.name; }
};
// Adds the parameter to the fixture, so the test below runs once for each case.
struct HeroUpgrades : PaidOffers, testing::WithParamInterface<HeroUpgradeCase> {};

TEST_P(HeroUpgrades, TheChosenHeroReachesTheShownLevel) {
    player.runDebugCommand("cup 1400");
    // Gives the offer as it is now, or nothing while it is closed or after it was bought. Each
    // call asks the server again.
    const auto offer = [&]() -> std::optional<HeroFlashUpgradePackage> {
        for (const HeroFlashUpgradePackage& one : activities().heroFlashUpgradePackageList.packageList)
            if (one.shopId == GetParam().shopId) return one;
        return {};
    };
    for (int day = 0; day < 28 && !offer(); ++day) server->advanceTime(oneDay);
    ASSERT_TRUE(offer());
    ASSERT_GT(offer()->heroList.size(), 1u);
    CG_Activity_SelectHero_Rqst request;
    request.id = offer()->id;
    request.selectedHeroId = 20002;
    EXPECT_NE(player.ask<GC_Activity_SelectHero_Rspd>(request).errorCode, 0) << "common heroes can't be chosen";
    // The second in the list, which differs from the one that is offered first.
    const int chosenHero = request.selectedHeroId = offer()->heroList[1].heroId;
    EXPECT_EQ(player.ask<GC_Activity_SelectHero_Rspd>(request).errorCode, 0);
    EXPECT_EQ(offer()->selectedHeroId, chosenHero);
    // Both orders are made before any payment, for the same hero. This one is held back and paid
    // last.
    const GC_Pay_Order_Rspd again = order(GetParam().shopId);
    const GC_Pay_Balance_Rspd paid = pay(order(GetParam().shopId));
    ASSERT_EQ(paid.itemList.size(), 1u);
    EXPECT_EQ(paid.itemList[0].itemId, chosenHero);
    // The level is read from the player's own items, not from the reply, so the upgrade has really
    // arrived.
    EXPECT_EQ(player.item(chosenHero).level, GetParam().level);
    EXPECT_FALSE(offer()) << "the offer can be bought once a season";
    // The first order was also for the chosen hero, who has the upgrade by now. The player has
    // paid twice, so another hero must get the second one.
    const int next = pay(again).itemList.at(0).itemId;
    EXPECT_NE(next, chosenHero) << "a second payment must be for another hero";
    EXPECT_EQ(player.item(next).level, GetParam().level);
}
// The last argument puts the name of the case into the name of the test. GoogleTest allows only
// letters, digits and underscores there.
INSTANTIATE_TEST_SUITE_P(Qualities, HeroUpgrades,
                         testing::Values(HeroUpgradeCase{"Rare", rareHeroUpgrade, 8},
                                         HeroUpgradeCase{"Legend", legendHeroUpgrade, 6}),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
