// Data of the gate, the ping and server events that the client keeps for its windows.
#include <gtest/gtest.h>

#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/net/gate_proxy.h"
#include "client/net/server_event_proxy.h"
#include "common/wire/codec.h"

// Delivers a reply as if it had come from the server, but without a network. The payload must be
// decodable, because the result is used without a check.
static void receive(int command, const std::string& payload) {
    EventCtrl::inst().ServerRspd(*MsgHelper::DecodeMsg(command, payload));
}

TEST(GateProxy, TheNoticeIsInThePlayersLanguageOrTheDefault) {
    GateProxy gate;
    EXPECT_EQ(gate.GetCurrentNotice(), nullptr);
    NoticeData& notices = gate.data.noticeData.emplace();
    notices.NoticeContentDict[10003] = {10003, "three", ""};
    const int language = GameConfig::LanguageId;
    GameConfig::LanguageId = 10002;
    // Language 10002 has no notice, and neither has the default 10001 yet. The notice in 10003
    // must not be shown instead.
    EXPECT_EQ(gate.GetCurrentNotice(), nullptr);
    notices.NoticeContentDict[10001] = {10001, "one", ""};
    EXPECT_EQ(gate.GetCurrentNotice()->title, "one");
    GameConfig::LanguageId = 10003;
    EXPECT_EQ(gate.GetCurrentNotice()->title, "three");
    // The language is global, so later tests would otherwise run with 10003.
    GameConfig::LanguageId = language;
}

TEST(GateProxy, ErrorRepliesChangeNothing) {
    GateProxy gate;
    gate.OnEnter();
    receive(10081, R"({"c":1,"f":"http://elsewhere"})");
    EXPECT_FALSE(gate.isFirstGate);
    receive(10091, R"({"f":1,"h":"https://new"})");
    EXPECT_TRUE(gate.isUpdateVersion);
    // The error code 1 makes the client ignore the whole reply, so the 0 must not cancel the
    // update. The 2 in the reply without an error does.
    receive(10091, R"({"c":1,"f":0})");
    EXPECT_TRUE(gate.isUpdateVersion);
    EXPECT_EQ(gate.updateUrl, "https://new");
    receive(10091, R"({"f":2})");
    EXPECT_FALSE(gate.isUpdateVersion);
    EXPECT_EQ(gate.updateUrl, "");
    gate.OnExit();
}

TEST(ServerEventProxy, KeepsTheLatestEventUntilItIsTaken) {
    const auto kind = EServerEventType::RankUpUnlockChest;
    ServerEventProxy events;
    events.OnEnter();
    receive(10098, R"({"f":10,"g":"1"})");
    receive(10098, R"({"f":10,"g":"1,3"})");
    receive(10098, R"({"c":1,"f":10,"g":"refused"})");
    // The later "1,3" has replaced "1", and the refused event has changed nothing. Peeking leaves
    // the event in place, while the next call takes it.
    EXPECT_EQ(events.PeekServerEventDataByType(kind), "1,3");
    EXPECT_EQ(events.GetServerEventDataByType(kind), "1,3");
    EXPECT_FALSE(events.GetServerEventDataByType(kind));
    receive(10098, R"({"f":10})");
    EXPECT_EQ(events.PeekServerEventDataByType(kind), "") << "an empty text must count as data";
    events.OnExit();
}
