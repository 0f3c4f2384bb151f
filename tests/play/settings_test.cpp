/*
 * Plays the settings and the account handling as a player does, by taps and typed text in a client
 * that talks to a server within the test. Helpers cover the common paths, from entering the game
 * to logging out or linking an account, and return false at the first step that fails, so a test
 * can put a whole path into one assertion. Who logs in next is decided by SimulatedSdk::choices(),
 * which the tests set before they log out. Linking and logging in end with replies that come
 * later, so the tests wait for a visible change before they go on. Identity is checked by player
 * id, name or amount of gold.
 */
#include <malloc.h>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/core/game_config.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "common/messages/account.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/sdk/simulated_accounts.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// Unlike game.openSettings(), this also enters the game, so it suits a game that has just started
// or has just returned to the login.
static bool openSettings(TestGame& game) {
    return game.enterGame() && game.openSettings() && game.shows("SettingView/titleText");
}

TEST_F(PlayTest, ANewNameIsFreeOnceAndThenCostsGems) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn"));
    ASSERT_TRUE(game.type("SettingView/nameInput", "Wren"));
    ASSERT_TRUE(game.tap("SettingView/changeNameOkBtn"));
    // The lobby shows the new name only some time after the tap, so the test waits for it.
    ASSERT_TRUE(game.waitFor([&] { return game.text("BattleMainView/userNameText") == "Wren"; }));

    // 50 gems don't pay for a second change of the name, so the button is disabled.
    if (!game.shows("SettingView")) {
        // The window may have closed after the first change; the second one must start from the
        // open settings in either case.
        ASSERT_TRUE(game.openSettings());
    }
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn"));
    ASSERT_TRUE(game.type("SettingView/nameInput", "Finch"));
    // tap() returns false for a disabled button, and that is the result wanted here.
    EXPECT_FALSE(game.tap("SettingView/changeNameOkBtn"));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), "Wren");
}

// The replies to a linked account, a gift code and the free name all arrive while the player types another name.
TEST_F(PlayTest, LateRepliesLeaveTheTypedNameAndShowItsPrice) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    // A new player has 50 gems and a second name costs 100. Without the extra gems the button
    // would be disabled and couldn't show that late replies leave it alone.
    game.runDebugCommands({"gem 500"});
    // Holds back the requests, so that those for the link, the gift code and the first name pile
    // up until ResetQueueMsg() below lets them go.
    NetManager::inst().SleepHttp(60);
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BindView"); }));
    ASSERT_TRUE(game.tap("SettingView/codeRewardBtn") && game.type("SettingView/codeInput", "halfboard"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn") && game.tap("SettingView/codeRewardCloseBtn"));
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn") && game.type("SettingView/nameInput", "Wren"));
    ASSERT_TRUE(game.tap("SettingView/changeNameOkBtn") && game.tap("SettingView/changenameCloseBtn"));
    ASSERT_TRUE(game.tap("SettingView/changeNameBtn") && game.type("SettingView/nameInput", "Finch"));
    // Only now, with "Finch" typed, may the held requests go out. Once the queue is empty, the
    // name in the lobby must be "Wren", while the input keeps "Finch" and its button shows the
    // price of a second change.
    NetManager::inst().ResetQueueMsg();
    ASSERT_TRUE(game.waitFor([] { return NetManager::inst().queueLength() == 0; }));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), "Wren");
    EXPECT_TRUE(game.shows("SettingView/changeNameOkBtn"));
    EXPECT_EQ(game.text("SettingView/nameInput"), "Finch");
    EXPECT_THAT(game.text("SettingView/changeNameOkBtn/title"), HasSubstr("100"));
}

TEST_F(PlayTest, GiftCodesAreRefusedOrPaid) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/codeRewardBtn"));
    ASSERT_TRUE(game.type("SettingView/codeInput", "NOSUCHCODE"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn"));
    game.run(1);
    EXPECT_TRUE(game.shows("SettingView/codeInput")) << "the input must stay open after a refused code";
    // A refused code pays nothing, so the player still has the 50 gems of the start.
    EXPECT_EQ(game.text("MainView/diamondnum"), "50");

    // "NOSUCHCODE" has ten letters, so ten backspaces empty the input before the next code is
    // typed.
    for (int i = 0; i < 10; ++i) engine::Device::sendKey({engine::Key::Backspace});
    ASSERT_TRUE(game.type("SettingView/codeInput", "goosegreen"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("MainView/diamondnum") == "100"; }));
    // An accepted code closes the settings, which is why they are opened again for the second
    // code.
    EXPECT_FALSE(game.shows("SettingView"));

    ASSERT_TRUE(game.openSettings());
    ASSERT_TRUE(game.tap("SettingView/codeRewardBtn"));
    ASSERT_TRUE(game.type("SettingView/codeInput", "halfboard"));
    ASSERT_TRUE(game.tap("SettingView/codeRewardOkBtn"));
    // The first code has raised the gems from 50 to 100, and this one adds 20. If the earlier text
    // were still in the input, the server would get "goosegreenhalfboard" and pay nothing.
    EXPECT_TRUE(game.waitFor([&] { return game.text("MainView/diamondnum") == "120"; }))
        << "the second code must not be typed behind the first";
}

// Shared by the linking in the client and by SimulatedAccounts::logInByPhone(), so both mean the
// same account.
static const char* const phoneNumber = "13800000001";

TEST_F(PlayTest, AnotherLanguageRestartsTheGameInIt) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/language/btn"));
    // Row 0 of the list is Chinese and row 1 is English, as the texts checked after each restart
    // show.
    ASSERT_TRUE(game.tap("SettingView/luanguageList/0"));
    // The game restarts in the new language, with the same player logged in.
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(GameConfig::LanguageId, 10001);
    EXPECT_EQ(game.text("MainView/typetitle"), "对战");

    ASSERT_TRUE(game.openSettings());
    EXPECT_EQ(game.text("SettingView/titleText"), "设置");
    // The code "0" is wrong on purpose: the SDK must answer with its own message, and the language
    // of that message is what the test is after.
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.type("BindView/phoneInput", phoneNumber) &&
                game.type("BindView/verificationCodeInput", "0") && game.tap("BindView/phoneLoginBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.text("FloatTipsView/tip/tips") == "验证码不正确"; }, 5))
        << "the native SDK must use the chosen language, too";
    game.pressBack();
    ASSERT_TRUE(game.tap("SettingView/language/btn"));
    ASSERT_TRUE(game.tap("SettingView/luanguageList/1"));
    // MainView must be gone before the game is entered again, or the next steps could still find
    // the windows of the old language.
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(openSettings(game));
    EXPECT_EQ(game.text("SettingView/titleText"), "Settings");
    // The native SDK still knows the player, so another account can be linked.
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn"));
    ASSERT_TRUE(game.tap("BindView/wechatBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") == "Linked"; }));
}

TEST_F(PlayTest, SoundAndMusicCanBeSwitchedOff) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    ASSERT_TRUE(game.tap("SettingView/sound/btn"));
    ASSERT_TRUE(game.tap("SettingView/music/btn"));
    // The default of 1 differs from the expected 0, so the check also fails if nothing has been
    // stored.
    EXPECT_EQ(engine::Preferences::getInt("sound", 1), 0);
    EXPECT_EQ(engine::Preferences::getInt("bgm", 1), 0);
    EXPECT_EQ(game.text("SettingView/sound/BtnTitle"), "Off");
}

// A player without a linked account must confirm the log-out.
static bool logOut(TestGame& game) {
    // Works with and without the question, since the box is answered only if it shows. It returns
    // after MainView has gone, so that enterGame() can follow directly.
    return game.tap("SettingView/loginOutBtn") && (!game.shows("MsgBoxView") || game.tap("MsgBoxView/double_okBtn")) &&
           game.waitFor([&] { return !game.shows("MainView"); });
}

TEST_F(PlayTest, AfterALogOutTheSameGuestOrANewOneCanPlay) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    const std::string first = AccountProx::inst().getUId();  // the names of two guests can be equal
    // The first attempt is cancelled, which must leave the player in the lobby.
    ASSERT_TRUE(game.tap("SettingView/loginOutBtn"));
    ASSERT_TRUE(game.tap("MsgBoxView/double_cancelBtn"));
    ASSERT_TRUE(game.shows("MainView"));
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(openSettings(game));
    // The choice of the login hasn't been changed yet, so the same guest comes back.
    EXPECT_EQ(AccountProx::inst().getUId(), first);
    // Ten seconds give a leftover of the log-out time to show itself by throwing the player out
    // again.
    game.run(10);
    EXPECT_TRUE(game.shows("MainView")) << "the earlier log-out must not go on";

    engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::NewGuest;
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(game.enterGame());
    EXPECT_NE(AccountProx::inst().getUId(), first);
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
}

TEST_F(PlayTest, RepeatedLogOutsLeakNoMemory) {
    // mallinfo2() reports on the C library's own heap. If another allocator has taken its place,
    // the use reads 0 and the comparison below would mean nothing.
    if (mallinfo2().uordblks == 0) GTEST_SKIP() << "the sanitizers' own heap can't be measured";
    TestGame& game = start({.width = 270, .height = 480});
    // Returns the highest use of the heap in bytes. The first rounds aren't comparable, because pictures are loaded
    // when they first appear.
    const auto measureMostMemory = [&](int rounds) {
        size_t most = 0;
        for (int i = 0; i < rounds; ++i) {
            // A failed round returns 0, which the ASSERT_GT checks below turn into a failure. It
            // is written as size_t{0} because all returns of a lambda without a declared type must
            // have the same type.
            if (!openSettings(game) || !logOut(game)) return size_t{0};
            most = std::max(most, mallinfo2().uordblks);
        }
        return most;
    };
    // Variables in one declaration are initialised from left to right, so the 4 early rounds run
    // before the 20 late ones.
    const size_t early = measureMostMemory(4), late = measureMostMemory(20);
    ASSERT_GT(early, 0u);
    ASSERT_GT(late, 0u);
    // The peaks lie about 20 rounds apart, so a steady leak of 75,000 bytes per round would reach
    // this limit. Smaller changes are tolerated.
    EXPECT_LT(late, early + 1'500'000);
    EXPECT_LT(mallinfo2().fordblks, 40'000'000u) << "too much free memory between used blocks";
}

TEST_F(PlayTest, ADoubleTapLogsOutOnce) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Both calls come without a frame between them, like two quick taps. The second must not
    // linger and end the next session, so the test stays in the lobby for ten seconds after the
    // new login.
    for (int i = 0; i < 2; ++i) SDKManager::inst().SDKLogOut();
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    game.run(10);
    EXPECT_TRUE(game.shows("MainView"));
}

TEST_F(PlayTest, ALogOutWorksWithoutTheServer) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    // The connection is cut only when the settings are open, because entering the game needs the
    // server. It is restored before the next login for the same reason.
    game.server().setReachable(false);
    ASSERT_TRUE(logOut(game));
    game.server().setReachable(true);
    ASSERT_TRUE(game.enterGame());
}

// Returns after the tap and not after the link, because the outcome differs: BindView may close,
// BindeTipsView may open, or a tip may tell of a refusal. Callers wait for the one they expect.
static bool linkChatAccount(TestGame& game) {
    return openSettings(game) && game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn");
}

// One player links an account. Another player on the device who tries to link it is shown its owner, and can switch to
// them.
TEST_F(PlayTest, ThePlayerOfALinkedAccountCanBeSwitchedTo) {
    TestGame& game = start();
    ASSERT_TRUE(linkChatAccount(game));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BindView"); }));
    const std::string first = game.text("BattleMainView/userNameText");
    // The link must be complete before the log-out, or the second player would find the account
    // free and simply link it.
    ASSERT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") != "Link account"; }));
    engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::NewGuest;
    ASSERT_TRUE(logOut(game));

    ASSERT_TRUE(linkChatAccount(game));
    ASSERT_TRUE(game.waitFor("BindeTipsView"));
    EXPECT_EQ(game.text("BindeTipsView/userNameText"), first);
    // Going back declines the switch, so the second player must still be without a linked account.
    // The question at the log-out proves it, as it isn't asked of linked players.
    game.pressBack();
    ASSERT_TRUE(game.tap("SettingView/loginOutBtn"));
    ASSERT_TRUE(game.tap("MsgBoxView/double_cancelBtn"))
        << "the log-out must ask for confirmation, as no account is linked";
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn"));
    ASSERT_TRUE(game.waitFor("BindeTipsView"));
    ASSERT_TRUE(game.tap("BindeTipsView/double_okBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("BattleMainView/userNameText"), first);
}

// Expects the settings to be open and returns without waiting for the reply. The simulated SDK
// accepts "1234" as the code.
static bool linkPhone(TestGame& game) {
    return game.tap("SettingView/googlePlay/btn") && game.type("BindView/phoneInput", phoneNumber) &&
           game.tap("BindView/sendVerificationCodeBtn") && game.type("BindView/verificationCodeInput", "1234") &&
           game.tap("BindView/phoneLoginBtn");
}

// Compares with the English title, so it works only while the game runs in English.
static bool waitUntilLinked(TestGame& game) {
    return game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") == "Linked"; });
}

// The player switches to an older player of theirs who is also logged in elsewhere, and the app is killed meanwhile.
TEST_F(PlayTest, SwitchingToALinkedPlayerSurvivesARestart) {
    // Both games use this folder, so the second one finds what the first had stored when its
    // process ended.
    const std::string kept = folder();
    // The function passes on only a bool, so its steps return false on failure. Its process ends
    // right after the last tap, with the switch still under way.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept});
        if (!openSettings(game) || !linkPhone(game) || !waitUntilLinked(game)) return false;
        // The 5 coins mark the older player: 100 at the start and 5 more make the 105 expected
        // after the restart.
        game.runDebugCommands({"coin 5"});
        engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::NewGuest;
        if (!logOut(game) || !openSettings(game) || !linkPhone(game) || !game.waitFor("BindeTipsView")) return false;
        // Logs the older player in as a second client, so that they are online elsewhere when the
        // switch is made.
        const TestClient otherDevice(game.server(), engine::SimulatedAccounts::logInByPhone(phoneNumber).login);
        return game.tap("BindeTipsView/double_okBtn");
    }));
    TestGame& game = start({.folder = kept});
    ASSERT_TRUE(openSettings(game));
    EXPECT_EQ(game.text("MainView/goldnum"), "105");
    // The choice of a new guest was made in the other process and doesn't apply here. After this
    // log-out the login leads to a player with the 100 coins of the start, and not to the one with
    // 105.
    ASSERT_TRUE(logOut(game) && game.enterGame());
    EXPECT_EQ(game.text("MainView/goldnum"), "100") << "the login must lead to the account's own player";
}

// The server refuses the first account. The second one belongs to another player, but the reply comes after the player
// has turned to something else, so the window with that player must not open.
TEST_F(PlayTest, ThePlayerIsToldWhyAnAccountIsNotLinked) {
    TestGame& game = start();
    // Creates a player for this phone number on the server first, so that the number is taken when
    // the game tries to link it.
    const TestClient owner(game.server(), engine::SimulatedAccounts::logInByPhone(phoneNumber).login);
    const auto isTold = [&] { return game.waitFor("FloatTipsView/tip", 10); };
    const int link = CG_User_Binding_Rqst::wCmd;
    // A share of 1 with `times` 1 hits the first link request and no later one.
    game.server().injectFaults({.refuseShare = 1, .command = link, .times = 1});
    ASSERT_TRUE(linkChatAccount(game));
    EXPECT_TRUE(isTold());

    // The first tip needs time to disappear, or isTold() could find it again and take it for the
    // second one.
    game.run(5);
    // The reply is held back for a second, which leaves time to close the settings before it
    // comes.
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = link, .times = 1});
    ASSERT_TRUE(linkPhone(game));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BindView"); }));
    ASSERT_TRUE(game.tap("SettingView/closeBtn"));
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(game.shows("BindeTipsView"));
}

// Linking the chat account gets no reply, so the player links a phone number instead.
TEST_F(PlayTest, TheAccountChosenLastIsLinked) {
    TestGame& game = start();
    ASSERT_TRUE(openSettings(game));
    game.server().setReachable(false);
    ASSERT_TRUE(game.tap("SettingView/googlePlay/btn") && game.tap("BindView/wechatBtn"));
    // The message box tells that the request has failed. It must be closed before another account
    // can be chosen.
    ASSERT_TRUE(game.waitFor("MsgBoxView"));
    game.pressBack();
    ASSERT_TRUE(linkPhone(game));
    game.run(1);
    game.server().setReachable(true);
    ASSERT_TRUE(waitUntilLinked(game));
    const std::string player = AccountProx::inst().getUId();
    // The title "Linked" doesn't tell which account it was. A login by phone that leads to the
    // same player does.
    EXPECT_EQ(TestClient(game.server(), engine::SimulatedAccounts::logInByPhone(phoneNumber).login).id, player);
}

TEST_F(PlayTest, ALinkedAccountCanLogIn) {
    TestGame& game = start();
    ASSERT_TRUE(linkChatAccount(game));
    ASSERT_TRUE(game.waitFor([&] { return game.text("SettingView/googlePlay/BtnTitle") != "Link account"; }));
    const std::string first = game.text("BattleMainView/userNameText");
    // The next login uses the account instead of the device's guest, so the same name can only
    // come back through the link.
    engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::ChatAccount;
    ASSERT_TRUE(logOut(game));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("BattleMainView/userNameText"), first);
}

// The window that offers a link must name the account as the login screen does. Otherwise players don't know how to get
// their game back on another phone.
TEST_F(PlayTest, TheLinkOfferNamesTheAccountToLogInWith) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Both windows are compared with this one text, so they can't come to name the account
    // differently.
    const std::string linked = AccountProx::inst().getUId(), account = "your chat account";
    BattleMainSys::inst().ShowBindView();
    EXPECT_THAT(game.text("BindAccountView/n11"), HasSubstr(account));
    ASSERT_TRUE(game.tap("BindAccountView/BindBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BindAccountView"); }));
    ASSERT_TRUE(game.openSettings() && logOut(game));
    // After the log-out the login screen has to offer the account by itself, as on a phone where
    // the player starts anew.
    ASSERT_TRUE(game.waitFor("LoginView/wechatBtn"));
    EXPECT_THAT(game.text("LoginView/wechatTxt"), HasSubstr(account));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/wechatBtn"));
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(AccountProx::inst().getUId(), linked);
}
