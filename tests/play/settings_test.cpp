#include <malloc.h>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/core/game_config.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/sdk/native_accounts.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

static bool openSettings(Practice& game) {
    return game.enterGame() && game.openSettings() && game.shows("SettingView/titleText");
}

TEST_F(PlayTest, ANewNameIsFreeOnceAndThenCostsGems) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn"));
    ASSERT_TRUE(game.type("SettingView/nameInput", "Wren"));
    ASSERT_TRUE(game.tap("SettingView/changeNameOkBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("BattleMainView/userNameText") == "Wren"; }));

    // 50 gems are too few for another one: the button is off.
    if (!game.shows("SettingView")) {
        ASSERT_TRUE(game.openSettings());
    }
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn"));
    ASSERT_TRUE(game.type("SettingView/nameInput", "Finch"));
    EXPECT_FALSE(game.tap("SettingView/changeNameOkBtn"));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), "Wren");
}

TEST_F(PlayTest, GiftCodesSayWhatBecameOfThem) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/codeRewardBtn"));
    ASSERT_TRUE(game.type("SettingView/codeInput", "NOSUCHCODE"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn"));
    game.run(1);
    EXPECT_TRUE(game.shows("SettingView/codeInput")) << "a refused code closes nothing";
    EXPECT_EQ(game.text("MainView/diamondnum"), "50");

    for (int i = 0; i < 10; ++i) engine::Device::sendKey({engine::Key::Backspace});
    ASSERT_TRUE(game.type("SettingView/codeInput", "goosegreen"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("MainView/diamondnum") == "100"; }));
    EXPECT_FALSE(game.shows("SettingView"));
}

TEST_F(PlayTest, AnotherLanguageChangesEverythingAtOnce) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/language/btn"));
    ASSERT_TRUE(game.tap("SettingView/luanguageList/0"));
    // The game starts over in the new language, and knows who plays.
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(GameConfig::LanguageId, 10001);
    EXPECT_EQ(game.text("MainView/typetitle"), "对战");

    ASSERT_TRUE(game.openSettings());
    EXPECT_EQ(game.text("SettingView/titleText"), "设置");
    ASSERT_TRUE(game.tap("SettingView/language/btn"));
    ASSERT_TRUE(game.tap("SettingView/luanguageList/1"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(openSettings(game));
    EXPECT_EQ(game.text("SettingView/titleText"), "Settings");
    // The native side knows that somebody plays: a login binds his account.
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn"));
    ASSERT_TRUE(game.tap("BindView/wechatBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") == "Linked"; }));
}

TEST_F(PlayTest, SoundAndMusicGoOffAndStayOff) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/sound/btn"));
    ASSERT_TRUE(game.tap("SettingView/music/btn"));
    EXPECT_EQ(engine::Preferences::getInt("sound", 1), 0);
    EXPECT_EQ(engine::Preferences::getInt("bgm", 1), 0);
    EXPECT_EQ(game.text("SettingView/sound/BtnTitle"), "Off");
}

// Whoever has no account linked is asked first.
static bool logOut(Practice& game) {
    return game.tap("SettingView/loginOutBtn") && (!game.shows("MsgBoxView") || game.tap("MsgBoxView/double_okBtn")) &&
           game.waitFor([&] { return !game.shows("MainView"); });
}

TEST_F(PlayTest, AfterALogOutTheGuestIsFoundAgainOrAnotherOnePlays) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    const std::string first = game.text("BattleMainView/userNameText");
    ASSERT_TRUE(game.tap("SettingView/loginOutBtn"));
    ASSERT_TRUE(game.tap("MsgBoxView/double_cancelBtn"));
    ASSERT_TRUE(game.shows("MainView"));
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(openSettings(game));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), first);
    game.run(10);
    EXPECT_TRUE(game.shows("MainView")) << "nothing of the log-out is left";

    engine::NativeSdk::choices().login = engine::NativeSdk::Login::NewGuest;
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(game.enterGame());
    EXPECT_NE(game.text("BattleMainView/userNameText"), first);
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
}

TEST_F(PlayTest, LoggingOutAgainAndAgainKeepsNoMemory) {
    if (mallinfo2().uordblks == 0) GTEST_SKIP() << "the sanitizers' own heap can't be measured";
    Practice& game = start({.width = 270, .height = 480});
    // The most that was in use after some rounds, in bytes without large blocks: pictures come when they are seen.
    const auto play = [&](int rounds) {
        size_t most = 0;
        for (int i = 0; i < rounds; ++i) {
            if (!openSettings(game) || !logOut(game)) return size_t{0};
            most = std::max(most, mallinfo2().uordblks);
        }
        return most;
    };
    const size_t early = play(4), late = play(20);
    ASSERT_GT(early, 0u);
    ASSERT_GT(late, 0u);
    EXPECT_LT(late, early + 1'500'000);
    EXPECT_LT(mallinfo2().fordblks, 40'000'000u) << "holes between what is in use";
}

TEST_F(PlayTest, ADoubleTapLogsOutOnce) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    for (int i = 0; i < 2; ++i) SDKManager::inst().SDKLogOut();
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    game.run(10);
    EXPECT_TRUE(game.shows("MainView"));
}

// The server is gone, yet the player gets out.
TEST_F(PlayTest, ALogOutWorksWithoutTheServer) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    game.server().setReachable(false);
    ASSERT_TRUE(logOut(game));
    game.server().setReachable(true);
    ASSERT_TRUE(game.enterGame());
}

static bool bindAccount(Practice& game) {
    return openSettings(game) && game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn");
}

// One player binds the owner's account; another one on the same device hears whose it is, and can go back there.
TEST_F(PlayTest, ABoundAccountIsFoundAgain) {
    Practice& game = start();
    ASSERT_TRUE(bindAccount(game));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BindView"); }));
    const std::string first = game.text("BattleMainView/userNameText");
    ASSERT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") != "Link account"; }));
    engine::NativeSdk::choices().login = engine::NativeSdk::Login::NewGuest;
    ASSERT_TRUE(logOut(game));

    ASSERT_TRUE(bindAccount(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("BindeTipsView"); }));
    EXPECT_EQ(game.text("BindeTipsView/userNameText"), first);
    game.back();
    ASSERT_TRUE(game.tap("SettingView/loginOutBtn"));
    ASSERT_TRUE(game.tap("MsgBoxView/double_cancelBtn")) << "he has no account linked, and isn't asked";
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("BindeTipsView"); }));
    ASSERT_TRUE(game.tap("BindeTipsView/double_okBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("BattleMainView/userNameText"), first);
}

static const char* const phoneNumber = "13800000001";

static bool linkPhone(Practice& game) {
    return game.tap("SettingView/googlePlay/btn") && game.type("BindView/phoneInput", phoneNumber) &&
           game.tap("BindView/sendVerificationCodeBtn") && game.type("BindView/verificationCodeInput", "1234") &&
           game.tap("BindView/phoneLoginBtn");
}

static bool becomesLinked(Practice& game) {
    return game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") == "Linked"; });
}

// He goes over to his older game, which he has on another device, too, and the app is killed on the way.
TEST_F(PlayTest, WhoeverHasTwoGamesKeepsBoth) {
    const std::string kept = folder();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = kept});
        if (!openSettings(game) || !linkPhone(game) || !becomesLinked(game)) return false;
        game.debug({"coin 5"});
        engine::NativeSdk::choices().login = engine::NativeSdk::Login::NewGuest;
        if (!logOut(game) || !openSettings(game) || !linkPhone(game) ||
            !game.waitFor([&] { return game.shows("BindeTipsView"); }))
            return false;
        const Caller otherDevice(game.server(), engine::NativeAccounts::byPhone(phoneNumber).login);
        return game.tap("BindeTipsView/double_okBtn");
    }));
    Practice& game = start({.folder = kept});
    ASSERT_TRUE(openSettings(game));
    EXPECT_EQ(game.text("MainView/goldnum"), "105");
    ASSERT_TRUE(logOut(game) && game.enterGame());
    EXPECT_EQ(game.text("MainView/goldnum"), "100") << "his newer game is gone";
}

// The chat account hangs, so he takes his phone.
TEST_F(PlayTest, WhatIsLinkedIsWhatWasChosenLast) {
    Practice& game = start();
    ASSERT_TRUE(openSettings(game));
    game.server().setReachable(false);
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("MsgBoxView"); }));
    game.back();
    ASSERT_TRUE(linkPhone(game));
    game.run(1);
    game.server().setReachable(true);
    ASSERT_TRUE(becomesLinked(game));
    const std::string player = AccountProx::inst().getUId();
    EXPECT_EQ(Caller(game.server(), engine::NativeAccounts::byPhone(phoneNumber).login).id, player);
}

TEST_F(PlayTest, TheBoundAccountIsALoginOfItsOwn) {
    Practice& game = start();
    ASSERT_TRUE(bindAccount(game));
    ASSERT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") != "Link account"; }));
    const std::string first = game.text("BattleMainView/userNameText");
    engine::NativeSdk::choices().login = engine::NativeSdk::Login::Account;
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("BattleMainView/userNameText"), first);
}
