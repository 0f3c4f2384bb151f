#include "client/net/net_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "client/core/event_ctrl.h"
#include "common/messages/payment.h"
#include "common/messages/shop.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "tests/net/scripted_server.h"

using engine::Clock;
using testing::ElementsAre;
using Does = ScriptedServer::Does;

namespace {

// Runs the queue by hand: game time moves only where a test says so, whatever the network takes.
class NetManagerTest : public testing::Test {
  protected:
    NetManagerTest() {
        Clock::stepByHand(0);
        step(2);
        net.httpServerURL = server.url();
        net.MessageHandler.add({this, &NetManagerTest::replied});
        net.NetworkErrorHandler.add({this, &NetManagerTest::failed});
        net.LongTimeMsgHandler.add({this, &NetManagerTest::noticed});
    }

    void step(double seconds) {
        Clock::stepByHand(seconds);
        engine::Loop::frame();
        net.NetUpdate();
    }
    void pass(double seconds) {
        for (const double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end - 0.001;) step(0.05);
    }
    // Lets the network do its part without any time going by in the game.
    template <class Condition>
    testing::AssertionResult until(Condition condition) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end)
                return testing::AssertionFailure() << "still waiting; posts: " << server.count();
            step(0);
            engine::HttpRequest::waitForAny(1);
        }
        return testing::AssertionSuccess();
    }
    testing::AssertionResult untilPosts(size_t count) {
        return until([&] { return server.count() >= count; });
    }
    // Until the post under way has ended, well or not.
    void untilEnd() {
        engine::HttpRequest::waitForAny(10'000);
        step(0);
    }
    testing::AssertionResult untilEmpty() {
        return until([&] { return net.queueLength() == 0; });
    }

    ScriptedServer server;
    NetManager net;
    std::vector<int> replies;
    int errors = 0, notices = 0;

  private:
    void replied(const HttpMsgRspdBase& reply) { replies.push_back(reply.GetCMD()); }
    void failed() { ++errors; }
    void noticed() { ++notices; }
};

TEST_F(NetManagerTest, PostsAFormAndDeliversTheReply) {
    net.AddHeader("x-user-token", "t1");
    CG_Shop_Buy_Rqst request;
    request.shopId = 7;
    net.SendMsg(request, 0);
    request.shopId = 8;  // the queue has what was sent
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(untilEmpty());
    EXPECT_THAT(replies, ElementsAre(10603, 10091));
    const auto posts = server.posts();
    ASSERT_EQ(posts.size(), 2u);
    EXPECT_EQ(posts[0].command, 10602);
    EXPECT_EQ(posts[0].request.find("_0")->toInt(), static_cast<int>(request.msgSeq));
    EXPECT_EQ(posts[0].request.find("d")->toInt(), 7);
    EXPECT_EQ(posts[0].token, "t1");
    EXPECT_EQ(posts[0].query, "/game?v=1&t=" + std::to_string(Clock::utcMilliseconds()));
}

TEST_F(NetManagerTest, SameCommandsAndEarlyOnesAreDropped) {
    net.SendMsg(CG_Shop_Buy_Rqst(), 2);
    net.SendMsg(CG_Shop_Buy_Rqst(), 0);
    EXPECT_EQ(net.queueLength(), 1u) << "one of a command at a time";
    ASSERT_TRUE(untilEmpty());
    pass(1);
    net.SendMsg(CG_Shop_Buy_Rqst(), 2);
    EXPECT_EQ(net.queueLength(), 0u) << "within the limit";
    net.SendMsg(CG_Shop_Buy_Rqst(), 0);
    EXPECT_EQ(net.queueLength(), 1u) << "without a limit nobody looks at the last time";
    ASSERT_TRUE(untilEmpty());
    pass(1.5);
    net.SendMsg(CG_Shop_Buy_Rqst(), 2);
    EXPECT_EQ(net.queueLength(), 1u);
    net.StopHttp();
    net.SendMsg(CG_Ping_Rqst(), 0);
    EXPECT_EQ(net.queueLength(), 1u) << "stopped";
}

TEST_F(NetManagerTest, AFullQueueStartsAnew) {
    const std::vector<int> commands = MsgObjectFactory::RequestCommands();
    for (int i = 0; i < 100; ++i)
        net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(commands[static_cast<size_t>(i)]), 0);
    EXPECT_EQ(net.queueLength(), 100u);
    net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(commands[100]), 0);
    EXPECT_EQ(net.queueLength(), 1u);
}

TEST_F(NetManagerTest, AnEmptyOrDamagedReplyIsNoReply) {
    server.script({Does::Empty, Does::Garble});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(untilEmpty());
    const auto posts = server.posts();
    ASSERT_EQ(posts.size(), 3u);
    EXPECT_EQ(posts[0].request.dump(), posts[2].request.dump()) << "sent again with its number";
    EXPECT_THAT(replies, ElementsAre(10091));
}

TEST_F(NetManagerTest, SixFailuresInARowPauseTheQueue) {
    server.script({Does::Close, Does::Close, Does::Close, Does::Close, Does::Close, Does::Hold});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(until([&] { return errors > 0; }));
    ASSERT_TRUE(untilPosts(6));
    EXPECT_EQ(notices, 1) << "at most one a second";
    pass(5.9);
    EXPECT_EQ(server.count(), 6u) << "a pause of 5 s lasts 6";
    pass(0.2);
    ASSERT_TRUE(untilEmpty());
    EXPECT_EQ(server.count(), 7u);
    EXPECT_EQ(errors, 1);
    EXPECT_THAT(replies, ElementsAre(10091));
}

TEST_F(NetManagerTest, ARequestThatIsNeverAnsweredReadablyIsDroppedWithAWord) {
    server.script(std::vector<Does>(6, Does::Garble));
    net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(10603 - 1), 0);
    ASSERT_TRUE(untilEmpty());
    EXPECT_GE(server.count(), 5u) << "the last one may be called off on its way";
    EXPECT_EQ(errors, 1);
    EXPECT_TRUE(replies.empty());
}

TEST_F(NetManagerTest, HttpErrorsAreSentAgainAfterAPause) {
    server.script({Does::HttpError});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(untilPosts(1));
    untilEnd();
    pass(3.9);
    EXPECT_EQ(server.count(), 1u);
    pass(0.2);
    ASSERT_TRUE(untilEmpty());
    EXPECT_EQ(server.count(), 2u);
    EXPECT_EQ(errors + notices, 0);
}

struct LastTry {
    int command;
    bool dropped;
    int errors;
};
class GivingUp : public NetManagerTest, public testing::WithParamInterface<LastTry> {};

// Once a post ended with an HTTP error, the request doesn't survive its giving up; the ping and payments do.
TEST_P(GivingUp, AfterAnHttpError) {
    server.script({Does::HttpError, Does::Close, Does::Close, Does::Close, Does::Close, Does::Hold, Does::Hold});
    net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(GetParam().command), 0);
    ASSERT_TRUE(untilPosts(1));
    untilEnd();
    pass(4.1);
    ASSERT_TRUE(until([&] { return net.queueLength() == 0 || errors > 0; }));
    EXPECT_EQ(net.queueLength(), GetParam().dropped ? 0u : 1u);
    EXPECT_EQ(errors, GetParam().errors);
}
INSTANTIATE_TEST_SUITE_P(Commands, GivingUp,
                         testing::Values(LastTry{10602, true, 1}, LastTry{10090, false, 1}, LastTry{11602, false, 1},
                                         LastTry{10113, true, 0}),
                         [](const auto& one) { return std::to_string(one.param.command); });

TEST_F(NetManagerTest, SilenceIsWaitedForThreeSecondsAndTenForAPayment) {
    const struct {
        int command;
        double limit;
    } cases[] = {{10602, 3}, {11602, 10}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.command);
        const size_t before = server.count();
        server.script({Does::Hold});
        net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(one.command), 0);
        ASSERT_TRUE(untilPosts(before + 1));
        pass(one.limit - 0.1);
        EXPECT_EQ(server.count(), before + 1);
        pass(0.2);
        ASSERT_TRUE(untilEmpty());
        EXPECT_EQ(server.count(), before + 2);
    }
    EXPECT_EQ(errors + notices, 0);
}

// A wall clock that is set back must not stop anything.
TEST_F(NetManagerTest, PausesDontFollowTheWallClock) {
    net.SleepHttp(2);
    net.SendMsg(CG_Ping_Rqst(), 0);
    Clock::setUtcMilliseconds(Clock::utcMilliseconds() - 3'600'000);
    pass(2.9);
    EXPECT_EQ(server.count(), 0u);
    pass(0.2);
    EXPECT_TRUE(untilEmpty());
    Clock::setUtcMilliseconds(Clock::utcMilliseconds() + 3'600'000);
}

// The frames stood still, and with them all that counts down.
TEST_F(NetManagerTest, AfterASleepEverybodyCatchesUp) {
    Clock::followRealTime();
    NetManager awake;
    int asked = 0;
    awake.CatchUpHandler.add([&] { ++asked; });
    const auto frameAfter = [&](int milliseconds) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        engine::Loop::frame();
        awake.NetUpdate();
    };
    frameAfter(100);
    EXPECT_EQ(asked, 0);
    frameAfter(2300);
    EXPECT_EQ(asked, 1);
    frameAfter(100);
    EXPECT_EQ(asked, 1);
    Clock::stepByHand(0);
}

TEST_F(NetManagerTest, ListenersMayClearTheQueue) {
    net.LongTimeMsgHandler.add([&] { net.ResetQueue(); });
    server.script({Does::Close, Does::Close, Does::Close, Does::Close, Does::Close});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(untilEmpty());
    for (int i = 0; i < 10; ++i) step(0.05);
    EXPECT_EQ(notices, 1);
    EXPECT_TRUE(replies.empty());
}

// What the bus hears of a reply body: compiled replies as "<id>", raw payloads as "raw <id>".
class ReplyBodies : public NetManagerTest {
  protected:
    ReplyBodies() {
        net.MessageHandler.add([this](const HttpMsgRspdBase& reply) {
            heard.push_back(std::to_string(reply.GetCMD()));
            if (reply.errorCode == 13) throw std::runtime_error("a listener fails");
        });
        for (const int command : {10603, 10104, 10095, 77777})
            EventCtrl::inst().AddHandler<std::string>(
                command, {[this, command](const std::string&) { heard.push_back("raw " + std::to_string(command)); }});
    }
    ~ReplyBodies() override { EventCtrl::inst().Cleanup(); }
    std::vector<std::string> hear(const std::string& json) {
        heard.clear();
        net.ParseMsg(MsgHelper::EncodeBase64String(json));
        return heard;
    }
    std::vector<std::string> heard;
};

TEST_F(ReplyBodies, AreDeliveredInTheirOrder) {
    EXPECT_THAT(hear(R"([{"c":10603,"r":"{\"c\":0}"},{"c":"10104","r":"{}"}])"),
                ElementsAre("10603", "raw 10603", "10104", "raw 10104"));
    EXPECT_THAT(hear(R"({"c":10603,"r":"{}"})"), ElementsAre("10603", "raw 10603"));
    EXPECT_THAT(hear(R"([{"c":10603,"r":"{}"},{"c":10104},{"c":10104,"r":"{}"}])"), ElementsAre("10603", "raw 10603"))
        << "an entry without its parts ends the body";
    EXPECT_THAT(hear(R"([{"c":77777,"r":"{}"},{"c":10104,"r":"no JSON"},{"c":10104,"r":"[]"}])"),
                ElementsAre("raw 77777", "raw 10104", "10104", "raw 10104"));
    EXPECT_THAT(hear(R"([{"c":10603,"r":"{\"c\":13}"},{"c":10104,"r":"{}"}])"),
                ElementsAre("10603", "raw 10603", "10104", "raw 10104"))
        << "what a listener throws costs nobody else";
    EXPECT_THAT(hear("[{"), ElementsAre());
    net.ParseMsg(R"({"c":10603,"r":"{}"})");  // never scrambled
    EXPECT_THAT(heard, ElementsAre());
}

TEST_F(ReplyBodies, TheHeartbeatsNewsGoToTheirFeatures) {
    std::string news;
    net.GuildEventHandler.add([&] { news += "guild "; });
    net.FriendEventHandler.add([&] { news += "friend "; });
    net.MailEventHandler.add([&] { news += "mail "; });
    EXPECT_THAT(hear(R"({"c":10095,"r":"{\"h\":2,\"i\":0,\"j\":1}"})"), ElementsAre("raw 10095"));
    EXPECT_EQ(news, "guild mail ");
}

class Heartbeat : public NetManagerTest {
  protected:
    Heartbeat() {
        plan.beats = true;
        net.HeartbeatHandler.set(engine::Action<HeartbeatPlan&>([this](HeartbeatPlan& now) { now = plan; }));
    }
    // When heartbeats were posted, in half seconds from now. Two have gone by since the queue was made.
    std::vector<double> beats(double seconds) {
        std::vector<double> times;
        const double begin = Clock::sinceStart();
        while (Clock::sinceStart() < begin + seconds - 0.001) {
            step(0.1);
            if (net.queueLength() == 0) continue;
            const size_t before = server.count();
            EXPECT_TRUE(untilEmpty());
            if (server.count() > before && server.posts().back().command == 10094)
                times.push_back(std::round((Clock::sinceStart() - begin) * 2) / 2);
        }
        return times;
    }
    HeartbeatPlan plan;
};

TEST_F(Heartbeat, ComesEveryFiveSecondsAndHandsBackWhatItGot) {
    server.payloads[10094] = R"({"f":11,"g":22,"k":33})";
    plan.guildId = "g7";
    EXPECT_THAT(beats(9), ElementsAre(3, 8));
    const auto posts = server.posts();
    EXPECT_EQ(posts[0].request.find("c"), nullptr);
    EXPECT_EQ(posts[1].request.find("c")->toInt(), 11);
    EXPECT_EQ(posts[1].request.find("d")->toInt(), 22);
    EXPECT_EQ(posts[1].request.find("f")->text(), "g7");
    EXPECT_EQ(posts[1].request.find("g")->toInt(), 33);
    EXPECT_TRUE(replies.empty());
}

TEST_F(Heartbeat, KeepsOutOfTheWay) {
    EXPECT_THAT(beats(2.8), ElementsAre());
    net.SendMsg(CG_Ping_Rqst(), 0);
    EXPECT_THAT(beats(1.5), ElementsAre(1)) << "a second after any other request";
    plan.beats = false;
    EXPECT_THAT(beats(20), ElementsAre());
    plan.beats = true;
    EXPECT_EQ(beats(1).size(), 1u);
    plan.isBattleOpening = true;
    EXPECT_EQ(beats(6).size(), 2u) << "an invitation is open";
}

TEST_F(Heartbeat, IsNeverSentAgain) {
    for (const Does fault : {Does::Close, Does::HttpError, Does::Hold}) {
        const size_t before = server.count();
        server.script({fault});
        pass(5);
        ASSERT_TRUE(untilPosts(before + 1));
        if (fault == Does::Hold) pass(2.5);
        ASSERT_TRUE(untilEmpty());
        EXPECT_EQ(server.count(), before + 1);
        EXPECT_EQ(errors + notices, 0);
    }
}

}  // namespace
