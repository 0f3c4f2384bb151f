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

static constexpr int ironChest = 10211, challengeChest = 19212;  // the latter contains most kinds of items

static std::function<void(TestGame&)> openSettings(const char* widget) {
    return [widget](TestGame& game) {
        showWindow("SettingView")(game);
        game.run(0.5);
        game.tap(widget);
    };
}

// Shows a chest that is still locked. The player's own chests may have been opened by now.
static void showLockedChest(TestGame&) {
    BattleMainProxy::inst().battleMainData.battleChestInfo->battleChestList.at(1) = {
        .chestId = ironChest, .cdTime = 1800, .position = 1, .costKey = 1};
    BattleMainSys::inst().ShowBattleInfoView(1);
}

static void showQueuedChest(TestGame& game) {
    BattleChestInfo& chests = *BattleMainProxy::inst().battleMainData.battleChestInfo;
    chests.currentUnlockPosition = 0;
    chests.battleChestList.at(0).cdTime = 600;
    showLockedChest(game);
}

// Linking an account that already belongs to another game shows that game.
static void showLinkedGame(TestGame&) {
    AccountProx::inst().CloudAccount = {.nickName = "Bartholomew",
                                        .coinNum = 1234567,
                                        .gemNum = 98765,
                                        .level = 12,
                                        .cup = 4321,
                                        .alreadyBindUserHead = 50001,
                                        .alreadyBindUserExp = 90};
    BattleMainSys::inst().ShowBindTipsView();
}

static void showItemSources(TestGame& game) {
    RewardDetailController::inst().ShowRewardDetail(2, 0, "1_120,2_10,4_5,32_15,64_7",
                                                    game.find("BattleMainView/userNameText"));
}

// Shows all offers that the lobby can have at once.
static void showAllOffers(TestGame&) {
    ActivityModel& offers = ActivityProxy::inst().data;
    offers.weekDailyGiftData = {true, 0, {pip, 5}};
    offers.vipPassData = {2, 0};
    offers.firstPackageData = {true, 0, 1, ""};
    offers.rareHeroFlash = offers.legendHeroFlash = {true, 20400};
    offers.extraGemPackageData = {true, 20400};
    offers.LimitedPackageData = {true, {{.remainTime = 150'000}, {.remainTime = 150'000}}};
    offers.LimitedTimePackageData = {true, {{}, {}, {}}};
    ActivityProxy::inst().challengeActivityData.opening = true;
    ShopModel& shop = ShopProxy::inst().shopDatas;
    shop.piggyChestData = {{.opening = 1, .progress = 100, .progressMax = 100}};
    shop.vipData = {true};
    shop.monthCardData = {true};
    BattleMainSys::inst().RefreshActivity();
}

// Shows the lobby of a player with the season pass and the first offer, whose daily reward can be taken.
static void showPaidLobby(TestGame&) {
    BattleMainProxy::inst().battleMainData.mazeData.passport->isActive = 1;
    FirstChargePackageData& firstOffer = ActivityProxy::inst().data.firstPackageData.emplace();
    firstOffer.isOpen = true;
    firstOffer.buyStatus = firstOffer.dayRewardState = 1;
    BattleMainSys::inst().RefreshActivity();
    if (BattleMainView* page = uiWindowManager::inst().Showing<BattleMainView>()) page->RefreshUserInfo();
}

static const FeatureWindows lobby(
    {"coin 123456", "gem 5000", "exp 400", "cup 640", "key 7", "runes 500", "chest 10211", "chest 10221",
     "chest 10201"},
    {
        {"lobby", doNothing},
        {"lobby-menu", tapAll({"BattleMainView/otherBtn"})},
        {"settings", showWindow("SettingView")},
        {"settings-language", openSettings("SettingView/language/btn")},
        {"settings-name", openSettings("SettingView/changeNameBtn")},
        {"settings-code", openSettings("SettingView/codeRewardBtn")},
        {"bind", showWindow("BindView")},
        {"bind-account", showWindow("BindAccountView")},
        {"bind-other", showLinkedGame},
        {"avatars", showWindow("HeadView")},
        {"chest", showLockedChest},
        {"chest-next", showQueuedChest},
        {"chest-content",
         [](TestGame&) { ShopSys::inst().ShowBoxInfoView(challengeChest, false, E_CurrencyType::NONE, 0, {}); }},
        {"chest-price",
         [](TestGame&) { ShopSys::inst().ShowBoxInfoView(goldenChest, true, E_CurrencyType::GEMS, 250, {}); }},
        {"runes", showWindow("RuneBoxView")},
        {"runes-wake", [](TestGame&) { BattleMainSys::inst().ShowRuneBoxTipeView(E_RuneBoxTipsType::Active); }},
        {"level", showWindow("BaseBaseCarView")},
        {"level-reached", [](TestGame&) { uiWindowManager::inst().ShowWindow<BaseBaseCarView>()->Celebrate(); }},
        {"levels",
         [](TestGame& game) {
             game.tap("MainView/botomlist/0");
             ShopSys::inst().PopBaseLevelDeatilView(740);
         }},
        {"hero-level-hint", showWindow("HeroUpTipsView")},
        {"strong-rivals-hint", showWindow("LackOfPowerView")},
        {"limit", showWindow("BattleLimitView")},
        {"free-fights", showWindow("UnlockNewModeView")},
        {"sources", showItemSources},
        {"shop", tapAll({"MainView/botomlist/0"})},
        {"lobby-new-rank",
         [](TestGame& game) {
             game.runDebugCommands({"cup 900"});
             game.run(1);
             game.closePopup();  // another window that the new rank opens
             game.waitFor([] { return FloatTipsController::inst().IsTipShowing(); }, 10);
         },
         0.5},
        {"lobby-offers", showAllOffers},
        {"lobby-with-purchases", showPaidLobby, 2.3},
        {"lobby-all-offers", tapAll({"BattleMainView/offersBtn"})},
    });
