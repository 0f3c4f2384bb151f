#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/maze_pass_view.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "tools/windows/windows.h"

static ActivityModel& activities() {
    return ActivityProxy::inst().data;
}

// Reloads the offers first, as other screenshots change them.
static std::function<void(TestGame&)> afterReload(std::function<void(TestGame&)> open) {
    return [open](TestGame& game) {
        ActivityProxy::inst().ActivityDataRqst();
        game.run(0.5);
        open(game);
    };
}

static std::function<void(TestGame&)> showDailyOffer(int rewardState) {
    return [rewardState](TestGame&) {
        activities().firstPackageData->isOpen = true;
        activities().firstPackageData->buyStatus = 1;
        activities().firstPackageData->dayRewardCount = 3;
        activities().firstPackageData->dayRewardState = rewardState;
        ActivitySys::inst().ShowDailyOfferView();
    };
}

static void showExtraGems(TestGame&) {
    activities().extraGemPackageData = {true, 20400, 0, 1, 25};
    ActivitySys::inst().ShowExtraGemView(false);
}

static void showPackages(TestGame&) {
    constexpr int threeHours = 10800;
    activities().LimitedPackageData = {1,
                                       {{.packageName = "Travel Bag",
                                         .remainTime = threeHours,
                                         .shopId = 30004,
                                         .currencyValue = 499,
                                         .sales = 3,
                                         .itemList = {{10107, 1}, {2, 3000}, {3, 300}}},
                                        {.packageName = "Travel Trunk",
                                         .remainTime = threeHours,
                                         .shopId = 30005,
                                         .currencyValue = 1999,
                                         .sales = 3,
                                         .itemList = {{10107, 1}, {2, 15000}, {3, 1700}}}}};
    ActivitySys::inst().ShowLimitedChargeView(false);
}

static void showSoldOutPackages(TestGame&) {
    for (LimitedTimePackage& package : activities().LimitedTimePackageData->packageList)
        package.buyCount = package.shopId % 2;
    ActivitySys::inst().ShowRemainChargeView(false);
}

static void showWeekPackages(TestGame& game) {
    ActivitySys::inst().ShowRemainChargeView(false);
    game.run(0.5);
    game.tap("RemainChargeView/weekTag");
}

static void showHeroUpgrade(TestGame&) {
    HeroFlashUpgradeData& offer = activities().rareHeroFlash.emplace();
    offer.isOpen = true;
    offer.remainTime = 100000;
    offer.shopId = offer.id = 30006;
    offer.price = 499;
    offer.rebate = 2;
    offer.heroList = {{20004, 3}, {20009, 2}, {20019, 1}};
    offer.level = 8;
    offer.power = 12;
    offer.baseExp = 162;
    BattleMainSys::inst().ShowHeroFlashUpgrad(E_HeroQulity::Rare);
}

static void showHeroUpgradeChoice(TestGame& game) {
    showHeroUpgrade(game);
    game.run(1);
    game.tap("HeroFlashUpgradeView/selectBtn");
}

static void showPass(TestGame&) {
    BattleMainSys::inst().ShowMazePassView(E_OrderFrom::SeasonPass_MainUI);
}

static void showOwnedPass(TestGame& game) {
    MazeData& season = BattleMainProxy::inst().battleMainData.mazeData;
    season.passport->isActive = 1;
    for (SeasonRank& step : season.rankList) {
        step.vipRewardIsActive = step.freeRewardIsActive;
        step.freeRewardIsReward = step.id < 4;
        step.vipRewardIsReward = step.id < 3;
    }
    season.awardTire = 2;
    showPass(game);
}

// Shows the animation when the pass has been bought.
static void showPassActivation(TestGame& game) {
    showOwnedPass(game);
    game.run(1);
    uiWindowManager::inst().Showing<MazePassView>()->ActivatePass();
}

static const FeatureWindows offers({"cup 900", "gem 500", "coin 20000", "season 9"},
                                   {
                                       {"offer-first-purchase",
                                        afterReload([](TestGame&) { ActivitySys::inst().ShowFirstChargeView(false); })},
                                       {"offer-daily-reward", afterReload(showDailyOffer(1))},
                                       {"offer-daily-reward-taken", afterReload(showDailyOffer(0))},
                                       {"offer-package", afterReload(showPackages)},
                                       {"offer-gems", afterReload(showExtraGems)},
                                       {"offer-packages-sold-out", afterReload(showSoldOutPackages)},
                                       {"offer-week", afterReload(showWeekPackages)},
                                       {"offer-hero-upgrade", showHeroUpgrade},
                                       {"offer-hero-upgrade-choice", showHeroUpgradeChoice},
                                       {"pass", showPass},
                                       {"pass-buy", [](TestGame&) { ShopSys::inst().ShowMazePassInfoView({}); }},
                                       {"pass-bought", showOwnedPass},
                                       {"pass-new", showPassActivation, 0.5},
                                   });
