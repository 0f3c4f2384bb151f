/*
 * Checks dialogs in a running game: which one the back key closes, what covers what, and how
 * prices are coloured. Each test starts the game and enters the lobby, then opens windows through
 * the client's own controllers and looks at widgets by their path. After opening a window, a test
 * lets the game run for a moment, since the checks read what is on the screen. ASSERT guards the
 * steps that later ones depend on, and EXPECT lets the rest of the test go on.
 */
#include "client/account/setting_view.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"

TEST_F(PlayTest, TheBackKeyClosesTheTopDialogOnly) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.openSettings());
    int confirmed = 0;
    MsgBoxContent box;
    box.title = "Sure?";
    box.content = "Two dialogs stand here.";
    box.btnText = "Yes";
    box.cancelBtnText = "No";
    box.okBtnClick = [&] { ++confirmed; };
    MsgBoxController::inst().ShowMsgBox(box);
    game.run(0.5);
    // The text for a cancel button selects the layout with two buttons, whose confirm button has a
    // different name.
    ASSERT_TRUE(game.shows("MsgBoxView/double_okBtn"));
    EXPECT_FALSE(game.shows("MsgBoxView/okBtn"));
    // The settings are still shown, but the box covers them, so their button must refuse the tap.
    EXPECT_FALSE(game.tap("SettingView/closeBtn"));

    // One press closes one dialog, from the top down, and it must not count as a "Yes".
    game.pressBack();
    EXPECT_FALSE(game.shows("MsgBoxView"));
    EXPECT_TRUE(game.shows("SettingView"));
    game.pressBack();
    EXPECT_FALSE(game.shows("SettingView"));
    EXPECT_TRUE(game.shows("MainView"));
    EXPECT_EQ(confirmed, 0);

    MsgBoxController::inst().ShowMsgBox(box);
    game.run(0.5);
    const engine::ui::Widget* words = game.find("MsgBoxView/contentText");
    // The middle of the text, in root coordinates. Pointer events use screen pixels, hence the
    // factor of the scale below. Raw events test where a touch really lands, which a tap on a
    // named widget would not.
    const engine::Vec2 there = words->localToRoot(engine::Vec2{words->width() / 2, words->height() / 2});
    for (const auto finger : {engine::PointerEvent::Down, engine::PointerEvent::Up})
        engine::Device::sendPointer({finger, there * engine::ui::Root::inst().scale()});
    game.run(0.5);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn")) << "a tap on the text must not close the dialog";
    EXPECT_FALSE(game.shows("MsgBoxView"));
    EXPECT_EQ(confirmed, 1);
}

TEST_F(PlayTest, ATipDoesNotCoverAMessageBox) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    MsgBoxContent box;
    box.title = "Leave?";
    box.content = "The fight goes on without you. Stay away, and you lose it.";
    box.btnText = "Yes";
    // The tip's lower edge must be above the title, with y growing downwards. A tip at 100 with a
    // height of 60 ends at 160, which is fine for a title at 200. Root coordinates make the two
    // windows comparable.
    const auto isReadable = [&] {
        const auto top = [&](const char* part) { return game.find(part)->localToRoot(engine::Vec2{}).y; };
        return top("FloatTipsView/tip") + game.find("FloatTipsView/tip")->height() < top("MsgBoxView/title");
    };
    const std::string tip = "A line through a piece with a picture casts its skill. Tap one to read more.";
    // Both orders are tested: first the box opens over a tip, and later a tip appears while the
    // box is open.
    FloatTipsController::inst().ShowTips(tip);
    game.run(0.5);
    MsgBoxController::inst().ShowMsgBox(box);
    game.run(0.5);
    ASSERT_TRUE(game.shows("FloatTipsView/tip"));
    EXPECT_TRUE(isReadable());
    game.run(5);
    FloatTipsController::inst().ShowTips(tip);
    game.run(0.5);
    EXPECT_TRUE(isReadable());
}

TEST_F(PlayTest, TheBackKeyClosesEveryWindowOfTheShop) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    for (const std::string window : {"BaseLevelDeatilTipView", "DailyFortuneInfoView", "FastPaymentView"}) {
        uiWindowManager::inst().ShowWindow(window);
        game.run(0.5);
        // Without this check, a window that never opened would pass as closed, and the back key
        // would act on the lobby instead.
        ASSERT_TRUE(game.shows(window)) << window;
        game.pressBack();
        game.run(0.5);
        EXPECT_FALSE(game.shows(window)) << window;
        EXPECT_FALSE(game.shows("MsgBoxView")) << "the dialog for leaving the game must not open";
    }
}

TEST_F(PlayTest, APriceLooksAffordableWhenThePlayerHasExactlyEnough) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    constexpr int pip = 20002;
    game.runDebugCommands({"hero 20002", "hero 20002", "cards 20002"});  // level 4 costs runes
    BattleChestInfo& chests = *BattleMainProxy::inst().battleMainData.battleChestInfo;
    // The key price of 5 must match the first row of the table below.
    chests.battleChestList.at(1) = {.chestId = 10201, .cdTime = 1800, .position = 1, .costKey = 5};
    gameData& purse = gameDataPorx::inst()._data;
    const auto openChest = [] { BattleMainSys::inst().ShowBattleInfoView(1); };
    const auto openHero = [] { HeroSys::inst().ShowHeroInfo(heroProxy::inst().GetHeroById(pip)); };
    const struct {
        const char* text;
        // Refers to the player's live data, so that an assignment changes what the game itself
        // reads.
        int& owned;
        int price;
        std::function<void()> open;
    } prices[] = {{"ChestInfoView/keyUnlocakPrice", chests.keyCount, 5, openChest},
                  {"HeroInfoView/levelupBtn/goldTxt", purse.coin, 120, openHero},
                  {"HeroInfoView/levelupBtn/runeTxt", purse.runeData.spriteGreen, 4, openHero}};
    for (const auto& one : prices) {
        // Sets the amount before opening the window, so that the window is drawn with it, and
        // closes it again for the next amount. The check of the text makes sure that the colour
        // belongs to the expected price.
        const auto colour = [&](int owned) {
            one.owned = owned;
            one.open();
            game.run(0.5);
            const auto shown = game.find(one.text)->color();
            EXPECT_TRUE(game.text(one.text).ends_with(std::to_string(one.price))) << game.text(one.text);
            game.pressBack();
            game.run(0.5);
            return shown;
        };
        // Ample funds give the colour to compare with, so no colour is fixed here. For the gold
        // price, the amounts are 10000, 120 and 119: the second must look like the first, and the
        // third must not.
        const auto payable = colour(10000);
        EXPECT_TRUE(colour(one.price) == payable) << one.text;
        EXPECT_FALSE(colour(one.price - 1) == payable) << one.text;
    }
}
