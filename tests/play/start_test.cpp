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

struct Device {
    const char* language;
    int id;
    const char *login, *battle, *name;
    friend void PrintTo(const Device& one, std::ostream* out) { *out << one.language; }
};

class FirstStart : public PlayTest, public testing::WithParamInterface<Device> {};

TEST_P(FirstStart, EndsInTheMainFrame) {
    Practice& game = start({.language = GetParam().language});
    ASSERT_TRUE(game.waitFor([&] { return game.shows("NoticeView"); }));
    EXPECT_EQ(GameConfig::LanguageId, GetParam().id);
    ASSERT_TRUE(game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    EXPECT_EQ(game.text("LoginView/guestTxt"), GetParam().login);

    // Nobody logs in without the tick.
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    EXPECT_TRUE(game.shows("LoginView/tips"));
    ASSERT_TRUE(game.enterGame());

    EXPECT_EQ(game.text("MainView/typetitle"), GetParam().battle);
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
    EXPECT_EQ(game.text("MainView/diamondnum"), "50");
    EXPECT_THAT(game.text("BattleMainView/userNameText"), HasSubstr(GetParam().name));
    EXPECT_FALSE(game.shows("LoadingView"));
    EXPECT_TRUE(engine::Node::find("EpicMenuFinal")) << "there is no music";
}

INSTANTIATE_TEST_SUITE_P(Devices, FirstStart,
                         testing::Values(Device{"English", 10002, "Play as a guest", "Fight", "Player"},
                                         Device{"ChineseSimplified", 10001, "游客登录", "对战", "玩家"},
                                         Device{"ChineseTraditional", 10003, "訪客登入", "對戰", "玩家"},
                                         Device{"French", 10002, "Play as a guest", "Fight", "Player"}),
                         [](const auto& info) { return std::string(info.param.language); });

TEST_F(PlayTest, TheSecondStartKnowsThePlayer) {
    const std::string kept = folder();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = kept});
        return game.enterGame() && game.openSettings() && game.tap("SettingView/changeNameBtn") &&
               game.type("SettingView/nameInput", "Wren") && game.tap("SettingView/changeNameOkBtn") &&
               game.waitFor([&] { return game.text("BattleMainView/userNameText") == "Wren"; });
    }));
    const auto players = [](server::Options& options) { options.data = sourceDir() + "/server/data"; };
    Practice& game = start({.folder = kept, .server = players});
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView") || game.shows("NoticeView"); }));
    EXPECT_FALSE(game.shows("NoticeView")) << "there are no news";
    EXPECT_FALSE(game.shows("LoginView/guestBtn"));
    ASSERT_TRUE(game.tap("PolicyLoginView/loginBtn"));  // the tick is remembered
    ASSERT_TRUE(game.waitFor([&] { return game.shows("MainView"); }));
    EXPECT_EQ(game.text("BattleMainView/userNameText"), "Wren");
}

// What a feature does wrong costs the player that feature, not the game.
template <class Class>
static void breaks(const char* method) {
    static_cast<PatchSlot<Class, void>*>(PatchSlotBase::find(method).at(0))->fill([method](Class&) {
        throw std::runtime_error(method);
    });
}
TEST_F(PlayTest, BrokenFeaturesKeepNobodyOut) {
    Practice& game = start();
    breaks<PvpDataProxy>("PvpDataProxy::OnUpdate");
    breaks<BattleMainView>("BattleMainView::OnInit");
    breaks<BattleMainView>("BattleMainView::OnShown");
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(game.text("MainView/goldnum"), "100");
}

// The server goes away at each stop on the way in; the player is told, and the way goes on when it is back.
struct Stop {
    const char* name;
    std::vector<std::string> before;  // taps that lead there
    const char* tapped;               // what needs the server
    friend void PrintTo(const Stop& one, std::ostream* out) { *out << one.name; }
};
class LostConnection : public PlayTest, public testing::WithParamInterface<Stop> {};

TEST_P(LostConnection, IsSaidAndMended) {
    Practice& game = start();
    for (const std::string& step : GetParam().before) {
        ASSERT_TRUE(game.waitFor([&] { return game.shows(step); })) << step;
        ASSERT_TRUE(game.tap(step));
    }
    const std::string tapped = GetParam().tapped;
    ASSERT_TRUE(game.waitFor([&] { return game.shows(tapped); }));
    game.server().setReachable(false);
    ASSERT_TRUE(game.tap(tapped));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("MsgBoxView"); }, 120)) << "nobody tells the player";
    EXPECT_THAT(game.text("MsgBoxView/contentText"), testing::Not(testing::IsEmpty()));
    game.server().setReachable(true);
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MsgBoxView"); }, 120)) << "the notice stays";
    ASSERT_TRUE(game.enterGame());
}

INSTANTIATE_TEST_SUITE_P(
    Stops, LostConnection,
    testing::Values(Stop{"BeforeTheGate", {}, "LoadingView/bg"}, Stop{"AtTheNotice", {}, "NoticeView/cover"},
                    Stop{"AtTheLogin", {"NoticeView/cover", "LoginView/selectBtn"}, "LoginView/guestBtn"}),
    [](const auto& info) { return std::string(info.param.name); });

static bool closeNotice(Practice& game) {
    return game.waitFor([&] { return game.shows("NoticeView") && !game.shows("MsgBoxView"); }) &&
           game.tap("NoticeView/cover");
}

// Each request that the start needs goes wrong in its turn.
struct Trouble {
    const char* name;
    double server::Misbehaviour::*share;
    bool forAMinute;
    friend void PrintTo(const Trouble& one, std::ostream* out) { *out << one.name; }
};
class TroubledStart : public PlayTest, public testing::WithParamInterface<Trouble> {};

TEST_P(TroubledStart, Arrives) {
    constexpr int gate = 10080, ping = 10090, tables = 10088;
    server::Misbehaviour trouble;
    trouble.*GetParam().share = 1;
    trouble.times = GetParam().forAMinute ? -1 : 1;
    trouble.command = gate;
    Practice& game = start({.server = [&](server::Options& options) { options.misbehaviour = trouble; }});
    for (const int command : {gate, ping, tables}) {
        trouble.command = command;
        game.server().misbehave(trouble);
        if (command == ping) {
            ASSERT_TRUE(closeNotice(game));
        }
        ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(command) > 0; })) << command;
        if (!GetParam().forAMinute) continue;
        const auto order = [](const char* window) { return uiWindowManager::inst().GetWindow(window)->sortingOrder(); };
        int frames = 0, covered = 0;
        game.waitFor([&] {
            const bool waits = game.shows("NetLongTimeView"), tells = game.shows("MsgBoxView");
            frames += waits || tells;
            covered += waits && tells && order("NetLongTimeView") > order("MsgBoxView");
            return false;
        });
        EXPECT_GT(frames, 300) << "the player can't read what is wrong with " << command;  // ten of the sixty seconds
        EXPECT_EQ(covered, 0) << "the sign of waiting lies over the words";
    }
    game.server().misbehave({});
    EXPECT_TRUE(game.enterGame());
}

INSTANTIATE_TEST_SUITE_P(Requests, TroubledStart,
                         testing::Values(Trouble{"LostOnce", &server::Misbehaviour::dropShare, false},
                                         Trouble{"RefusedOnce", &server::Misbehaviour::refuseShare, false},
                                         Trouble{"GarbledOnce", &server::Misbehaviour::garbleShare, false},
                                         Trouble{"LostForAMinute", &server::Misbehaviour::dropShare, true},
                                         Trouble{"RefusedForAMinute", &server::Misbehaviour::refuseShare, true},
                                         Trouble{"GarbledForAMinute", &server::Misbehaviour::garbleShare, true},
                                         Trouble{"FailedForAMinute", &server::Misbehaviour::httpErrorShare, true}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(PlayTest, AnUnreadableLoginLeavesTheChoices) {
    const std::string kept = folder();
    ASSERT_TRUE(Practice::earlier([&] { return Practice({.folder = kept}).enterGame(); }));
    server::Misbehaviour trouble;
    trouble.garbleShare = 1;
    trouble.command = 10100;
    Practice& game =
        start({.folder = kept, .server = [&](server::Options& options) { options.misbehaviour = trouble; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn") && game.shows("MsgBoxView"); }));
    ASSERT_TRUE(game.tap("MsgBoxView/closeBtn"));
    // A tap beside the choices chooses nothing.
    const int asked = game.server().requestCount(10100);
    game.tap("LoadingView/bg");
    game.run(2);
    EXPECT_EQ(game.server().requestCount(10100), asked);
    game.server().misbehave({});
    EXPECT_TRUE(game.enterGame());
}

static bool openLogins(Practice& game) {
    if (game.shows("MainView")) {
        if (!game.openSettings() || !game.tap("SettingView/loginOutBtn")) return false;
        if (game.shows("MsgBoxView") && !game.tap("MsgBoxView/double_okBtn")) return false;
    }
    const bool isFirst = game.waitFor([&] { return game.shows("NoticeView"); }, 3);  // it shows once
    if (isFirst && !closeNotice(game)) return false;
    return game.waitFor([&] { return game.shows("LoginView/guestBtn"); }) && game.tap("LoginView/selectBtn") &&
           game.tap("LoginView/phoneLogin");
}

// Each with his own name, phone number, chat account or none: everybody finds his own game.
TEST_F(PlayTest, FourPeopleShareOnePhone) {
    Practice& game = start();
    const auto player = [&] { return game.enterGame() ? game.text("BattleMainView/userNameText") : "nobody"; };
    const auto isIn = [&] { return game.waitFor([&] { return game.shows("PolicyLoginView"); }); };
    const auto byName = [&](const char* password) {
        return openLogins(game) && game.tap("LoginView/accountLoginTitle") &&
               game.type("LoginView/accountInput", "wren22") && game.type("LoginView/passwordInput", password) &&
               game.tap("LoginView/loginBtn");
    };
    const auto byPhone = [&] {
        return openLogins(game) && game.type("LoginView/phoneInput", "13800000001") &&
               game.tap("LoginView/sendVerificationCodeBtn") && game.type("LoginView/verificationCodeInput", "1234") &&
               game.tap("LoginView/phoneLoginBtn");
    };
    ASSERT_TRUE(openLogins(game) && game.tap("LoginView/accountLoginTitle"));
    ASSERT_TRUE(game.tap("LoginView/registerBtn"));
    ASSERT_TRUE(game.type("RegisterView/accountInput", "wren22"));
    ASSERT_TRUE(game.type("RegisterView/passwordInput", "goose1"));
    ASSERT_TRUE(game.tap("RegisterView/registerBtn"));
    ASSERT_TRUE(isIn());
    const std::string wren = player();
    ASSERT_TRUE(byPhone() && isIn());
    const std::string caller = player();
    EXPECT_NE(caller, wren);

    ASSERT_TRUE(byName("goose2"));
    EXPECT_TRUE(game.waitFor([&] { return FloatTipsController::inst().IsTipShowing(); }, 5));
    ASSERT_TRUE(game.tap("LoginView/returnBtn"));
    const std::string guest = player();
    EXPECT_TRUE(guest != wren && guest != caller);
    ASSERT_TRUE(openLogins(game) && game.tap("LoginView/returnBtn") && game.tap("LoginView/wechatBtn") && isIn());
    EXPECT_NE(player(), guest);
    ASSERT_TRUE(byName("goose1") && isIn());
    EXPECT_EQ(player(), wren);
    ASSERT_TRUE(byPhone() && isIn());
    EXPECT_EQ(player(), caller);
}

// He taps a way in, thinks better of it and taps another before the tick; and the back key undoes each step.
TEST_F(PlayTest, WhatWasAskedForLastCountsAtTheLogin) {
    Practice& game = start();
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    ASSERT_TRUE(game.tap("LoginView/guestBtn") && game.tap("LoginView/phoneLogin") && game.tap("LoginView/selectBtn"));
    EXPECT_TRUE(game.shows("LoginView/phoneInput"));
    game.run(2);
    EXPECT_FALSE(game.shows("PolicyLoginView")) << "he is in as a guest";
    game.back();
    EXPECT_FALSE(game.shows("LoginView/phoneInput"));
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    game.back();
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/wechatBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    const std::string chatOwner = AccountProx::inst().getUId();
    game.back();
    EXPECT_TRUE(game.enterGame());
    EXPECT_NE(AccountProx::inst().getUId(), chatOwner) << "he has come back to play as a guest";
}

// Nothing seems to happen, so he tries the other way.
TEST_F(PlayTest, TheLastWayInCountsAlsoWhileTheFirstIsAsked) {
    constexpr int login = 10100;
    server::Misbehaviour trouble;
    trouble.httpErrorShare = 1;
    trouble.command = login;
    Practice& game = start({.server = [&](server::Options& options) { options.misbehaviour = trouble; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/guestBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(login) > 0; }));
    ASSERT_TRUE(game.tap("LoginView/wechatBtn"));
    game.run(0.2);
    game.server().misbehave({});
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    const std::string player = AccountProx::inst().getUId();
    game.back();
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    ASSERT_TRUE(game.tap("LoginView/selectBtn") && game.tap("LoginView/wechatBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    EXPECT_EQ(AccountProx::inst().getUId(), player);
}

TEST_F(PlayTest, ALoginThatFailsIsNoSilence) {
    server::Misbehaviour trouble;
    trouble.httpErrorShare = 1;
    trouble.command = 10100;
    Practice& game = start({.server = [&](server::Options& options) { options.misbehaviour = trouble; }});
    ASSERT_TRUE(closeNotice(game));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    ASSERT_TRUE(game.tap("LoginView/selectBtn"));
    ASSERT_TRUE(game.tap("LoginView/guestBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.shows("NetLongTimeView") || game.shows("MsgBoxView"); }, 20));
    game.server().misbehave({});
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    EXPECT_TRUE(game.enterGame());
}

// A later login of the same player ends this one: he chooses here, or two devices would go on for ever.
TEST_F(PlayTest, TheSamePlayerOnAnotherDeviceIsNoticed) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64(engine::Files::read(game.folder() + "/player/native_login").value());
    const auto elsewhere = engine::HttpRequest::post(
        game.server().gateUrl(), {{"c", "10100"}, {"r", MsgHelper::EncodeBase64String(Codec::EncodeRequest(login))}},
        {}, 10);
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MainView"); }));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    EXPECT_TRUE(game.enterGame());
}

TEST_F(PlayTest, TheStartShakesHandsAndLoadsTables) {
    static std::string log;  // the game writes on while it ends
    engine::Log::lines().add([](const engine::LogLine& line) { log += line.text + "\n"; });
    Practice& game = start();
    ASSERT_TRUE(game.waitFor([&] { return game.shows("NoticeView"); }));
    ASSERT_TRUE(game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("LoginView/guestBtn"); }));
    EXPECT_THAT(log, HasSubstr("models: GateProxy CsvConfigProxy AccountProx"));
    EXPECT_THAT(log, HasSubstr("controllers: AccountSys ShopSys BattleMainSys"));
    for (const int command : {10080, 10090, 10088}) EXPECT_EQ(game.server().requestCount(command), 1) << command;
    EXPECT_GT(WorldParconfigManager::Instance().GetValue(30004), 0) << "prices come from the server only";
}
