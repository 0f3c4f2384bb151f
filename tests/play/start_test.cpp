/*
 * Plays the start of the game through its widgets against a test server, from the loading screen
 * through notice, login and agreement to the main frame. A test gets its TestGame from start(),
 * waits for a widget before tapping it, and calls enterGame() to walk whatever steps are left.
 * Failures are set on the server: through configureServer when they must hit the first requests,
 * or through injectFaults() and setReachable() while the game runs. Such a failure has to be
 * lifted again before the final enterGame(). The helpers return bool, so tests can chain them with
 * && and assert the result.
 */
#include "client/account/account_prox.h"
#include "client/config/string_config.h"
#include "client/config/world_par_config.h"
#include "client/core/game_config.h"
#include "client/core/patch.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/http/http_client.h"
#include "engine/scene/node.h"
#include "tests/play/play_test.h"
#include "tools/source_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;

// One row of the language test: language goes into start(), and the other fields are what the game
// must then show. GoogleTest finds PrintTo by its name and uses it to print the parameter in
// failure messages, which would otherwise show the raw bytes of the struct.
struct Device {
    const char* language;
    int id;
    const char *login, *battle, *name;
    friend void PrintTo(const Device& one, std::ostream* out) { *out << one.language; }
};

class FirstStart : public PlayTest, public testing::WithParamInterface<Device> {};

TEST_P(FirstStart, EndsInTheMainFrame) {
    TestGame& game = start({.language = GetParam().language});
    ASSERT_TRUE(game.waitFor("NoticeView"));
    EXPECT_EQ(GameConfig::LanguageId, GetParam().id);
    ASSERT_TRUE(game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    EXPECT_EQ(game.text("LoginView/guestTxt"), GetParam().login);

    // Without the tick at the agreement nobody can log in.
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    EXPECT_TRUE(game.shows("LoginView/tips"));
    ASSERT_TRUE(game.enterGame());

    EXPECT_EQ(game.text("MainView/typetitle"), GetParam().battle);
    // The exact amounts hold only for a new player, so this test must start with an empty player
    // folder.
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
    EXPECT_EQ(game.text("MainView/diamondnum"), "50");
    EXPECT_THAT(game.text("BattleMainView/userNameText"), HasSubstr(GetParam().name));
    EXPECT_FALSE(game.shows("LoadingView"));
    EXPECT_TRUE(engine::Node::find("EpicMenuFinal")) << "there is no music";
}

// The French row expects the id and texts of the English one, so it checks the fallback for a
// language without its own texts. The last argument builds the test name, for example
// Devices/FirstStart.EndsInTheMainFrame/French. GoogleTest accepts only letters, digits and
// underscores there, and the names must differ.
INSTANTIATE_TEST_SUITE_P(Devices, FirstStart,
                         testing::Values(Device{"English", 10002, "Play as a guest", "Fight", "Player"},
                                         Device{"ChineseSimplified", 10001, "游客登录", "对战", "玩家"},
                                         Device{"ChineseTraditional", 10003, "訪客登入", "對戰", "玩家"},
                                         Device{"French", 10002, "Play as a guest", "Fight", "Player"}),
                         [](const auto& info) { return std::string(info.param.language); });

// The first start runs in another process, so singletons and statics can't carry anything over to
// the second one. Only the kept folder links the two. The lambda returns a bool chain because
// ASSERT macros return void and wouldn't compile in it.
TEST_F(PlayTest, TheSecondStartLogsTheSamePlayerIn) {
    const std::string kept = folder();
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept});
        return game.enterGame() && game.openSettings() && game.tap("SettingView/changeNameBtn") &&
               game.type("SettingView/nameInput", "Wren") && game.tap("SettingView/changeNameOkBtn") &&
               game.waitFor([&] { return game.text("BattleMainView/userNameText") == "Wren"; });
    }));
    // Only the second start uses this data folder. With it the server has no news, which the check
    // for NoticeView below relies on.
    const auto players = [](server::Options& options) { options.data = sourceDir() + "/server/data"; };
    TestGame& game = start({.folder = kept, .configureServer = players});
    // Waiting for either window lets a notice that opens by mistake fail at the next line with its
    // message, instead of as a plain timeout here.
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView") || game.shows("NoticeView"); }));
    EXPECT_FALSE(game.shows("NoticeView")) << "without news the notice must not open";
    EXPECT_FALSE(game.shows("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("PolicyLoginView/loginBtn"));  // the agreement was accepted at the first start
    ASSERT_TRUE(game.waitFor("MainView"));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), "Wren");
}

// Makes a method throw. The player may lose that feature, but not the game.
template <class Class>
static void breakMethod(const char* method) {
    static_cast<PatchSlot<Class, void>*>(PatchSlotBase::find(method).at(0))->fill([method](Class&) {
        throw std::runtime_error(method);
    });
}
TEST_F(PlayTest, BrokenFeaturesDoNotStopTheStart) {
    TestGame& game = start();
    // The methods are replaced once start() has returned but before enterGame(), which leads to
    // the battle view. The check afterwards reads MainView, because BattleMainView itself is
    // broken here.
    breakMethod<PvpDataProxy>("PvpDataProxy::OnUpdate");
    breakMethod<BattleMainView>("BattleMainView::OnInit");
    breakMethod<BattleMainView>("BattleMainView::OnShown");
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
}

// The server can't be reached at one step of the start. The player is told, and the start continues once the server is
// back.
struct StartStep {
    const char* name;
    std::vector<std::string> before;  // taps that lead to this step
    const char* tapped;               // a widget whose tap needs the server
    friend void PrintTo(const StartStep& one, std::ostream* out) { *out << one.name; }
};
class LostConnection : public PlayTest, public testing::WithParamInterface<StartStep> {};

// The server is cut off only after the tapped widget has appeared, so the earlier steps still
// succeed and the failure falls on exactly the chosen step.
TEST_P(LostConnection, IsReportedAndTheStartContinues) {
    TestGame& game = start();
    for (const std::string& step : GetParam().before) {
        ASSERT_TRUE(game.waitFor(step)) << step;
        ASSERT_TRUE(game.tap(step));
    }
    const std::string tapped = GetParam().tapped;
    ASSERT_TRUE(game.waitFor(tapped));
    game.server().setReachable(false);
    ASSERT_TRUE(game.tap(tapped));
    // The longer limit of 120 leaves the game time to give up on its request before it opens the
    // dialog.
    ASSERT_TRUE(game.waitFor("MsgBoxView", 120)) << "no dialog tells the player";
    EXPECT_THAT(game.text("MsgBoxView/contentText"), testing::Not(testing::IsEmpty()));
    game.server().setReachable(true);
    // The test taps nothing in the dialog. The game has to notice by itself that the server is
    // back and close it.
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MsgBoxView"); }, 120)) << "the dialog doesn't close";
    ASSERT_TRUE(game.enterGame());
}

// An empty list skips the loop, so the first two rows tap their widget as soon as it appears.
// AtTheLogin first closes the notice and ticks the agreement, because without the tick the tap on
// guestBtn would only show the tip and never need the server.
INSTANTIATE_TEST_SUITE_P(
    Stops, LostConnection,
    testing::Values(StartStep{"BeforeTheGate", {}, "LoadingView/bg"}, StartStep{"AtTheNotice", {}, "NoticeView/cover"},
                    StartStep{"AtTheLogin", {"NoticeView/cover", "LoginView/selectBtn"}, "LoginView/guestBtn"}),
    [](const auto& info) { return std::string(info.param.name); });

// Waits until no message box is open as well, since a dialog about a failed request can appear
// together with the notice.
static bool closeNotice(TestGame& game) {
    return game.waitFor([&] { return game.shows("NoticeView") && !game.shows("MsgBoxView"); }) &&
           game.tap("NoticeView/cover");
}

// A fault that affects each request of the start in turn.
struct StartFault {
    const char* name;
    // Points to the member of InjectedFaults that the test sets, so one test body serves each kind
    // of fault.
    double server::InjectedFaults::*share;
    bool forAMinute;
    friend void PrintTo(const StartFault& one, std::ostream* out) { *out << one.name; }
};
class StartWithFaults : public PlayTest, public testing::WithParamInterface<StartFault> {};

// Moves the fault from request to request in the order the start sends them. Short faults only
// need the request to have been sent; long ones also measure what the player sees meanwhile. The
// final enterGame() proves that the start recovers.
TEST_P(StartWithFaults, ReachesTheMainFrame) {
    constexpr int gate = 10080, ping = 10090, tables = 10088;
    server::InjectedFaults faults;
    // The member access binds tighter than .*, so this writes to the member that share points to.
    // For RefusedOnce it sets refuseShare to 1 and leaves the other shares as they were.
    faults.*GetParam().share = 1;
    faults.times = GetParam().forAMinute ? -1 : 1;
    faults.command = gate;
    // The gate fault has to be in the options, because the game may send that request before
    // start() returns and the loop begins.
    TestGame& game = start({.configureServer = [&](server::Options& options) { options.injectedFaults = faults; }});
    for (const int command : {gate, ping, tables}) {
        faults.command = command;
        game.server().injectFaults(faults);
        // The new fault is already set when the notice closes, so it is in place before the start
        // goes on to this request.
        if (command == ping) {
            ASSERT_TRUE(closeNotice(game));
        }
        ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(command) > 0; })) << command;
        if (!GetParam().forAMinute) continue;
        const auto order = [](const char* window) { return uiWindowManager::inst().GetWindow(window)->sortingOrder(); };
        int frames = 0, covered = 0;
        // The condition never holds, so waitFor runs to its time limit and serves as a clock that
        // calls the lambda for each frame. Its result is ignored on purpose.
        game.waitFor([&] {
            const bool waits = game.shows("NetLongTimeView"), tells = game.shows("MsgBoxView");
            frames += waits || tells;
            // The && chain asks for the sorting orders only while both windows are shown. If the
            // sign had order 5 and the dialog order 3, the frame would count as covered; with the
            // orders swapped it would not.
            covered += waits && tells && order("NetLongTimeView") > order("MsgBoxView");
            return false;
        });
        // 300 frames for 10 seconds means 30 frames a second, so the full wait of 60 seconds gives
        // about 1800. Frames with either window count, and a frame with both counts once.
        EXPECT_GT(frames, 300) << "the player can't read what is wrong with " << command;  // 10 of 60 seconds
        EXPECT_EQ(covered, 0) << "the waiting sign covers the text";
    }
    game.server().injectFaults({});
    EXPECT_TRUE(game.enterGame());
}

INSTANTIATE_TEST_SUITE_P(Requests, StartWithFaults,
                         testing::Values(StartFault{"LostOnce", &server::InjectedFaults::dropShare, false},
                                         StartFault{"RefusedOnce", &server::InjectedFaults::refuseShare, false},
                                         StartFault{"GarbledOnce", &server::InjectedFaults::garbleShare, false},
                                         StartFault{"LostForAMinute", &server::InjectedFaults::dropShare, true},
                                         StartFault{"RefusedForAMinute", &server::InjectedFaults::refuseShare, true},
                                         StartFault{"GarbledForAMinute", &server::InjectedFaults::garbleShare, true},
                                         StartFault{"FailedForAMinute", &server::InjectedFaults::httpErrorShare, true}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(PlayTest, AnUnreadableLoginReplyKeepsTheLoginScreenOpen) {
    const std::string kept = folder();
    // This start leaves a saved login in the folder, so the next one sends its login request
    // without a tap on a login button.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] { return TestGame({.folder = kept}).enterGame(); }));
    server::InjectedFaults faults;
    faults.garbleShare = 1;
    faults.command = 10100;
    TestGame& game =
        start({.folder = kept, .configureServer = [&](server::Options& options) { options.injectedFaults = faults; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn") && game.shows("MsgBoxView"); }));
    ASSERT_TRUE(game.tap("MsgBoxView/closeBtn"));
    // A tap beside the buttons must not log in.
    const int asked = game.server().requestCount(10100);
    // The result of the tap isn't checked; only the number of login requests matters. The two
    // seconds after it give an unwanted request time to arrive.
    game.tap("LoadingView/bg");
    game.run(2);
    EXPECT_EQ(game.server().requestCount(10100), asked);
    game.server().injectFaults({});
    EXPECT_TRUE(game.enterGame());
}

// Brings the game to the phone login page from either the main frame or the start. From the main
// frame it logs out first and confirms the dialog if one opens. If no notice appears within 3
// seconds, that isn't a failure: the game simply goes on to the login screen. selectBtn ticks the
// agreement, which a login needs.
static bool openPhoneLogin(TestGame& game) {
    if (game.shows("MainView")) {
        if (!game.openSettings() || !game.tap("SettingView/loginOutBtn")) return false;
        if (game.shows("MsgBoxView") && !game.tap("MsgBoxView/double_okBtn")) return false;
    }
    const bool isFirst = game.waitFor("NoticeView", 3);  // the notice appears only at the first login
    if (isFirst && !closeNotice(game)) return false;
    return game.waitFor("LoginView/guestBtn") && game.tap("LoginView/selectBtn") && game.tap("LoginView/phoneLogin");
}

// Each logs in by another method: name, phone number, chat account, or as a guest.
TEST_F(PlayTest, FourPlayersCanShareADevice) {
    TestGame& game = start();
    // Also leaves the game in the main frame, from where the next openPhoneLogin() can log out.
    // Each login must therefore be followed by this call before the next player's turn.
    const auto readPlayerName = [&] { return game.enterGame() ? game.text("BattleMainView/userNameText") : "nobody"; };
    const auto waitForLogin = [&] { return game.waitFor("PolicyLoginView"); };
    // True means only that the taps worked, not that the password was accepted. Callers add
    // waitForLogin() for a success or look for the tip after a wrong password.
    const auto logInByName = [&](const char* password) {
        return openPhoneLogin(game) && game.tap("LoginView/accountLoginTitle") &&
               game.type("LoginView/accountInput", "wren22") && game.type("LoginView/passwordInput", password) &&
               game.tap("LoginView/loginBtn");
    };
    const auto logInByPhone = [&] {
        return openPhoneLogin(game) && game.type("LoginView/phoneInput", "13800000001") &&
               game.tap("LoginView/sendVerificationCodeBtn") && game.type("LoginView/verificationCodeInput", "1234") &&
               game.tap("LoginView/phoneLoginBtn");
    };
    ASSERT_TRUE(openPhoneLogin(game) && game.tap("LoginView/accountLoginTitle"));
    ASSERT_TRUE(game.tap("LoginView/registerBtn"));
    ASSERT_TRUE(game.type("RegisterView/accountInput", "wren22"));
    ASSERT_TRUE(game.type("RegisterView/passwordInput", "goose1"));
    ASSERT_TRUE(game.tap("RegisterView/registerBtn"));
    ASSERT_TRUE(waitForLogin());
    const std::string wren = readPlayerName();
    ASSERT_TRUE(logInByPhone() && waitForLogin());
    const std::string caller = readPlayerName();
    EXPECT_NE(caller, wren);

    // The account was registered with goose1, so this login must be refused with a tip. The game
    // stays on the login page, and returnBtn leads back to where a guest can enter.
    ASSERT_TRUE(logInByName("goose2"));
    EXPECT_TRUE(game.waitFor([&] { return FloatTipsController::inst().IsTipShowing(); }, 5));
    ASSERT_TRUE(game.tap("LoginView/returnBtn"));
    const std::string guest = readPlayerName();
    EXPECT_TRUE(guest != wren && guest != caller);
    // Here openPhoneLogin() serves to log the guest out and tick the agreement; returnBtn then
    // leaves the phone page for the chat login.
    ASSERT_TRUE(openPhoneLogin(game) && game.tap("LoginView/returnBtn") && game.tap("LoginView/wechatBtn") &&
                waitForLogin());
    EXPECT_NE(readPlayerName(), guest);
    // Logging in again by name and by phone must give the same names as before, which shows that a
    // repeated login finds its old player instead of making a new one.
    ASSERT_TRUE(logInByName("goose1") && waitForLogin());
    EXPECT_EQ(readPlayerName(), wren);
    ASSERT_TRUE(logInByPhone() && waitForLogin());
    EXPECT_EQ(readPlayerName(), caller);
}

// The player taps one login method and then another before accepting the agreement. The back key undoes each step.
TEST_F(PlayTest, TheLoginMethodTappedLastIsUsed) {
    TestGame& game = start();
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("LoginView/guestBtn") && game.tap("LoginView/phoneLogin") && game.tap("LoginView/selectBtn"));
    EXPECT_TRUE(game.shows("LoginView/phoneInput"));
    // Gives the guest login that was tapped first time to go on, so that the check below would
    // catch it.
    game.run(2);
    EXPECT_FALSE(game.shows("PolicyLoginView")) << "the login as a guest must not go on";
    game.pressBack();
    EXPECT_FALSE(game.shows("LoginView/phoneInput"));
    // The tick set before the phone page still counts, so guestBtn works at once. After the return
    // from PolicyLoginView below, the test ticks the agreement again.
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    game.pressBack();
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/wechatBtn"));
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    // The user id is already known while the agreement window is open, before the main frame is
    // entered. It must be read before pressBack() gives up this login.
    const std::string chatOwner = AccountProx::inst().getUId();
    game.pressBack();
    EXPECT_TRUE(game.enterGame());
    EXPECT_NE(AccountProx::inst().getUId(), chatOwner) << "the player must be a guest after going back";
}

// The first login gets no reply, so the player tries another method.
TEST_F(PlayTest, ANewLoginMethodReplacesOneThatWaitsForItsReply) {
    constexpr int login = 10100;
    server::InjectedFaults faults;
    faults.httpErrorShare = 1;
    faults.command = login;
    TestGame& game = start({.configureServer = [&](server::Options& options) { options.injectedFaults = faults; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/guestBtn"));
    // Makes sure the guest login is really under way before the other method is tapped; otherwise
    // there would be nothing to replace.
    ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(login) > 0; }));
    ASSERT_TRUE(game.tap("LoginView/wechatBtn"));
    // Lets the second tap take effect while logins still fail. Only then is the fault lifted, so
    // the guest login can't succeed first.
    game.run(0.2);
    game.server().injectFaults({});
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    // Holds a user id, not a name. The second chat login below runs without faults, so an equal id
    // proves that the first one also ended with the chat account and not with the guest.
    const std::string readPlayerName = AccountProx::inst().getUId();
    game.pressBack();
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/wechatBtn"));
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    EXPECT_EQ(AccountProx::inst().getUId(), readPlayerName);
}

TEST_F(PlayTest, AFailedLoginIsShownToThePlayer) {
    server::InjectedFaults faults;
    faults.httpErrorShare = 1;
    faults.command = 10100;
    TestGame& game = start({.configureServer = [&](server::Options& options) { options.injectedFaults = faults; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("LoginView/selectBtn"));
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    // Either window will do: the waiting sign or a dialog with the error.
    EXPECT_TRUE(game.waitFor([&] { return game.shows("NetLongTimeView") || game.shows("MsgBoxView"); }, 20));
    game.server().injectFaults({});
    // There is no new tap after the fault is lifted, so the game itself has to repeat the login.
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    EXPECT_TRUE(game.enterGame());
}

// Plays the other device by sending the saved login straight to the server, past the running game.
// The file is read after enterGame(), when the login has been stored; value() would throw if it
// couldn't be read. The login data is encoded as Base64 by itself, and then once more as part of
// the whole request. The reply isn't examined, only its effect on the running game.
TEST_F(PlayTest, ALoginOnAnotherDeviceEndsThisOne) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64(engine::Files::read(game.folder() + "/player/native_login").value());
    const auto otherLogin = engine::HttpRequest::post(
        game.server().gateUrl(), {{"c", "10100"}, {"r", MsgHelper::EncodeBase64String(Codec::EncodeRequest(login))}},
        {}, 10);
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    EXPECT_TRUE(game.enterGame());
}

TEST_F(PlayTest, TheStartConnectsAndLoadsTheTablesOnce) {
    static std::string log;  // static, because the game still logs while it closes
    // Has to be added before start(), or the lines about models and controllers would be missed.
    // The lambda needs no capture, because log is static.
    engine::Log::lines().add([](const engine::LogLine& line) { log += line.text + "\n"; });
    TestGame& game = start();
    ASSERT_TRUE(game.waitFor("NoticeView"));
    ASSERT_TRUE(game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor("LoginView/guestBtn"));
    EXPECT_THAT(log, HasSubstr("models: GateProxy CsvConfigProxy AccountProx"));
    EXPECT_THAT(log, HasSubstr("controllers: AccountSys ShopSys BattleMainSys"));
    // The count must be exactly 1: zero would mean that a step was skipped, and 2 that the start
    // connected or loaded twice. The login screen is already open here, so these requests have
    // been sent.
    for (const int command : {10080, 10090, 10088}) EXPECT_EQ(game.server().requestCount(command), 1) << command;
    EXPECT_GT(WorldParconfigManager::Instance().GetValue(30004), 0) << "the prices from the server must have arrived";
}
