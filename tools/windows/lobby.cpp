#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/lobby/base_level_views.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static constexpr int ironChest = 10211;

static std::function<void(Practice&)> settings(const char* place) {
    return [place](Practice& game) {
        show("SettingView")(game);
        game.run(0.5);
        game.tap(place);
    };
}

// Those that came first may have opened meanwhile.
static void lockedChest(Practice&) {
    BattleMainProxy::inst().battleMainData.battleChestInfo->battleChestList.at(1) = {
        .chestId = ironChest, .cdTime = 1800, .position = 1, .costKey = 1};
    BattleMainSys::inst().ShowBattleInfoView(1);
}

static void chestBehindAnother(Practice& game) {
    BattleChestInfo& chests = *BattleMainProxy::inst().battleMainData.battleChestInfo;
    chests.currentUnlockPosition = 0;
    chests.battleChestList.at(0).cdTime = 600;
    lockedChest(game);
}

// The account that he wants to link has one already.
static void showOtherGame(Practice&) {
    AccountProx::inst().CloudAccount = {.nickName = "Bartholomew",
                                        .coinNum = 1234567,
                                        .gemNum = 98765,
                                        .level = 12,
                                        .cup = 4321,
                                        .alreadyBindUserHead = 50001,
                                        .alreadyBindUserExp = 90};
    BattleMainSys::inst().ShowBindTipsView();
}

static void showSources(Practice& game) {
    RewardDetailController::inst().ShowRewardDetail(2, 0, "1_120,2_10,4_5,32_15,64_7",
                                                    game.find("BattleMainView/userNameText"));
}

// All that can be on at once.
static void offer(Practice&) {
    ActivityModel& town = ActivityProxy::inst().data;
    town.weekDailyGiftData = {true, 0, {pip, 5}};
    town.vipPassData = {2, 0};
    town.firstPackageData = {true, 0, 1, ""};
    town.rareHeroFlash = town.legendHeroFlash = {true, 20400};
    town.extraGemPackageData = {true, 20400};
    town.LimitedPackageData = {true, {{.remainTime = 150'000}, {.remainTime = 150'000}}};
    town.LimitedTimePackageData = {true, {{}, {}, {}}};
    ActivityProxy::inst().challengeActivityData.opening = true;
    ShopModel& shop = ShopProxy::inst().shopDatas;
    shop.piggyChestData = {true, 100, 100};
    shop.vipData = {true};
    shop.monthCardData = {{true}};
    BattleMainSys::inst().RefreshActivity();
}

// His name shines, and the morning's gift waits.
static void paidFor(Practice&) {
    BattleMainProxy::inst().battleMainData.mazeData.passport->isActive = 1;
    FirstChargePackageData& basket = ActivityProxy::inst().data.firstPackageData.emplace();
    basket.isOpen = true;
    basket.buyStatus = basket.dayRewardState = 1;
    BattleMainSys::inst().RefreshActivity();
    if (BattleMainView* page = uiWindowManager::inst().Showing<BattleMainView>()) page->RefreshUserInfo();
}

static const Windows lobby(
    {"coin 123456", "gem 5000", "exp 400", "cup 640", "key 7", "runes 500", "chest 10211", "chest 10221",
     "chest 10201"},
    {
        {"lobby", nothing},
        {"lobby-menu", tap({"BattleMainView/otherBtn"})},
        {"settings", show("SettingView")},
        {"settings-language", settings("SettingView/language/btn")},
        {"settings-name", settings("SettingView/changeNameBtn")},
        {"settings-code", settings("SettingView/codeRewardBtn")},
        {"bind", show("BindView")},
        {"bind-account", show("BindAccountView")},
        {"bind-other", showOtherGame},
        {"looks", show("HeadView")},
        {"chest", lockedChest},
        {"chest-next", chestBehindAnother},
        {"chest-content",
         [](Practice&) { ShopSys::inst().ShowBoxInfoView(ironChest, false, E_CurrencyType::NONE, 0, {}); }},
        {"chest-price",
         [](Practice&) { ShopSys::inst().ShowBoxInfoView(goldenChest, true, E_CurrencyType::GEMS, 250, {}); }},
        {"runes", show("RuneBoxView")},
        {"runes-wake", [](Practice&) { BattleMainSys::inst().ShowRuneBoxTipeView(E_RuneBoxTipsType::Active); }},
        {"level", show("BaseBaseCarView")},
        {"level-reached", [](Practice&) { uiWindowManager::inst().ShowWindow<BaseBaseCarView>()->Celebrate(); }},
        {"levels",
         [](Practice& game) {
             game.tap("MainView/botomlist/0");
             ShopSys::inst().PopBaseLevelDeatilView(740);
         }},
        {"grow", show("HeroUpTipsView")},
        {"rivals", show("LackOfPowerView")},
        {"limit", show("BattleLimitView")},
        {"free-fights", show("UnlockNewModeView")},
        {"sources", showSources},
        {"shop", tap({"MainView/botomlist/0"})},
        {"lobby-new-rank",
         [](Practice& game) {
             game.debug({"cup 900"});
             game.run(1);
             game.closeNews();  // what else it brought
             game.waitFor([] { return FloatTipsController::inst().IsTipShowing(); }, 10);
         },
         0.5},
        {"lobby-offers", offer},
        {"lobby-paid-for", paidFor, 2.3},
        {"lobby-all-offers", tap({"BattleMainView/offersBtn"})},
    });
