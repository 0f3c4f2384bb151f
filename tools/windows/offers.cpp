#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/maze_pass_view.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "tools/windows/windows.h"

static ActivityModel& town() {
    return ActivityProxy::inst().data;
}

// Other windows show what nobody offers.
static std::function<void(Practice&)> asOffered(std::function<void(Practice&)> open) {
    return [open](Practice& game) {
        ActivityProxy::inst().ActivityDataRqst();
        game.run(0.5);
        open(game);
    };
}

static std::function<void(Practice&)> morning(int gift) {
    return [gift](Practice&) {
        town().firstPackageData->isOpen = true;
        town().firstPackageData->buyStatus = 1;
        town().firstPackageData->dayRewardCount = 3;
        town().firstPackageData->dayRewardState = gift;
        ActivitySys::inst().ShowDailyOfferView();
    };
}

static void moreGems(Practice&) {
    town().extraGemPackageData = {true, 20400, 0, 1, 25};
    ActivitySys::inst().ShowExtraGemView(false);
}

static void bags(Practice&) {
    constexpr int threeHours = 10800;
    town().LimitedPackageData = {1,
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

static void soldOut(Practice&) {
    for (LimitedTimePackage& bag : town().LimitedTimePackageData->packageList) bag.buyCount = bag.shopId % 2;
    ActivitySys::inst().ShowRemainChargeView(false);
}

static void thisWeek(Practice& game) {
    ActivitySys::inst().ShowRemainChargeView(false);
    game.run(0.5);
    game.tap("RemainChargeView/weekTag");
}

static void lesson(Practice&) {
    HeroFlashUpgradeData& offer = town().rareHeroFlash.emplace();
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

static void pupils(Practice& game) {
    lesson(game);
    game.run(1);
    game.tap("HeroFlashUpgradeView/selectBtn");
}

static void showPass(Practice&) {
    BattleMainSys::inst().ShowMazePassView(E_OrderFrom::SeasonPass_MainUI);
}

static void ownPass(Practice& game) {
    MazeData& season = BattleMainProxy::inst().battleMainData.mazeData;
    season.passport->isActive = 1;
    for (SeasonRank& tier : season.rankList) {
        tier.vipRewardIsActive = tier.freeRewardIsActive;
        tier.freeRewardIsReward = tier.id < 4;
        tier.vipRewardIsReward = tier.id < 3;
    }
    season.awardTire = 2;
    showPass(game);
}

// The moment in which he gets it.
static void getPass(Practice& game) {
    ownPass(game);
    game.run(1);
    uiWindowManager::inst().Showing<MazePassView>()->ActivatePass();
}

static const Windows offers({"cup 900", "gem 500", "coin 20000", "season 9"},
                            {
                                {"offer-basket",
                                 asOffered([](Practice&) { ActivitySys::inst().ShowFirstChargeView(false); })},
                                {"offer-morning", asOffered(morning(1))},
                                {"offer-tomorrow", asOffered(morning(0))},
                                {"offer-package", asOffered(bags)},
                                {"offer-gems", asOffered(moreGems)},
                                {"offer-bags", asOffered(soldOut)},
                                {"offer-week", asOffered(thisWeek)},
                                {"offer-lesson", lesson},
                                {"offer-pupils", pupils},
                                {"pass", showPass},
                                {"pass-buy", [](Practice&) { ShopSys::inst().ShowMazePassInfoView({}); }},
                                {"pass-bought", ownPass},
                                {"pass-new", getPass, 0.5},
                            });
