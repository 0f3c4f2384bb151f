#include "client/account/setting_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"

// Dialogs lie above each other and close from the top, by the back key as by their buttons.
TEST_F(PlayTest, TheBackKeyClosesTheTopDialogOnly) {
    Practice& game = start();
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
    ASSERT_TRUE(game.shows("MsgBoxView/double_okBtn"));
    EXPECT_FALSE(game.shows("MsgBoxView/okBtn"));
    // What lies beneath can't be reached.
    EXPECT_FALSE(game.tap("SettingView/closeBtn"));

    game.back();
    EXPECT_FALSE(game.shows("MsgBoxView"));
    EXPECT_TRUE(game.shows("SettingView"));
    game.back();
    EXPECT_FALSE(game.shows("SettingView"));
    EXPECT_TRUE(game.shows("MainView"));
    EXPECT_EQ(confirmed, 0);

    MsgBoxController::inst().ShowMsgBox(box);
    game.run(0.5);
    const engine::ui::Widget* words = game.find("MsgBoxView/contentText");
    const engine::Vec2 there = words->localToRoot(engine::Vec2{words->width() / 2, words->height() / 2});
    for (const auto finger : {engine::PointerEvent::Down, engine::PointerEvent::Up})
        engine::Device::sendPointer({finger, there * engine::ui::Root::inst().scale()});
    game.run(0.5);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn")) << "a tap on its words answers nothing";
    EXPECT_FALSE(game.shows("MsgBoxView"));
    EXPECT_EQ(confirmed, 1);
}

TEST_F(PlayTest, ATipLeavesAQuestionReadable) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    MsgBoxContent box;
    box.title = "Leave?";
    box.content = "The fight goes on without you. Stay away, and you lose it.";
    box.btnText = "Yes";
    const auto isReadable = [&] {
        const auto top = [&](const char* part) { return game.find(part)->localToRoot(engine::Vec2{}).y; };
        return top("FloatTipsView/tip") + game.find("FloatTipsView/tip")->height() < top("MsgBoxView/title");
    };
    const std::string tip = "A piece with a picture has a skill. Tap it to read what it does.";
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

TEST_F(PlayTest, TheBackKeyClosesWhateverTheShopOpens) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    for (const std::string window : {"BaseLevelDeatilTipView", "DailyFortuneInfoView", "FastPaymentView"}) {
        uiWindowManager::inst().ShowWindow(window);
        game.run(0.5);
        ASSERT_TRUE(game.shows(window)) << window;
        game.back();
        game.run(0.5);
        EXPECT_FALSE(game.shows(window)) << window;
        EXPECT_FALSE(game.shows("MsgBoxView")) << "nobody wants to leave";
    }
}
