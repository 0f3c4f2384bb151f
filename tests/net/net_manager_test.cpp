/*
 * Drives a NetManager against a real local HTTP server while the test controls the game clock.
 * Requests enter by SendMsg, step() lets the queue post them, and replies come back through
 * handlers that fill replies, errors and notices. Waiting for the network and letting game time
 * pass are separate operations, so limits in seconds can be checked exactly on either side.
 * Derived fixtures feed reply bodies directly to ParseMsg, or count heartbeats. The clock and
 * EventCtrl are shared by the whole process, so tests that change them must restore them.
 */
#include "client/net/net_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "client/core/event_ctrl.h"
#include "common/messages/account.h"
#include "common/messages/payment.h"
#include "common/messages/server.h"
#include "common/messages/shop.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "tests/net/scripted_server.h"

using engine::Clock;
using testing::ElementsAre;
using Reaction = ScriptedServer::Reaction;

namespace {

// Steps the request queue by hand. Game time passes only in step() and runFor(), however long the network takes.
class NetManagerTest : public testing::Test {
  protected:
    // The clock must be in manual mode before the first step. The two seconds that pass here count
    // towards later times, such as that of the first heartbeat.
    NetManagerTest() {
        Clock::stepByHand(0);
        step(2);
        net.httpServerURL = server.url();
        net.MessageHandler.add({this, &NetManagerTest::addReply});
        net.NetworkErrorHandler.add({this, &NetManagerTest::countError});
        net.LongTimeMsgHandler.add({this, &NetManagerTest::countNotice});
    }

    // The order matters: the clock moves first, so that the frame and the queue already see the
    // new time. step(0) handles finished posts without using up any pause or timeout.
    void step(double seconds) {
        Clock::stepByHand(seconds);
        engine::Loop::frame();
        net.NetUpdate();
    }
    void runFor(double seconds) {
        // The margin of 0.001 absorbs rounding errors in the sum of steps. Without it, runFor(0.1)
        // could take three steps of 0.05 instead of two.
        for (const double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end - 0.001;) step(0.05);
    }
    // Waits for a condition while the network works. No game time passes meanwhile.
    template <class Condition>
    testing::AssertionResult waitUntil(Condition condition) {
        // The deadline needs a real clock, because the game clock stands still in this loop and
        // would never reach it.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end)
                return testing::AssertionFailure() << "still waiting; posts: " << server.count();
            step(0);
            engine::HttpRequest::waitForAny(1);
        }
        return testing::AssertionSuccess();
    }
    // Counts posts that the server has received. Their replies may still be on the way, or may
    // never come.
    testing::AssertionResult waitForPosts(size_t count) {
        return waitUntil([&] { return server.count() >= count; });
    }
    // Waits until the current post has succeeded or failed.
    void waitForPostEnd() {
        // The wait only lets the transfer end. The queue learns of the result in the step that
        // follows.
        engine::HttpRequest::waitForAny(60'000);
        step(0);
    }
    testing::AssertionResult waitForEmptyQueue() {
        return waitUntil([&] { return net.queueLength() == 0; });
    }

    // Members are destroyed in reverse order, so the server outlives the manager that posts to it.
    ScriptedServer server;
    NetManager net;
    std::vector<int> replies;
    int errors = 0, notices = 0;

  private:
    void addReply(const HttpMsgRspdBase& reply) { replies.push_back(reply.GetCMD()); }
    void countError() { ++errors; }
    void countNotice() { ++notices; }
};

TEST_F(NetManagerTest, PostsAFormAndDeliversTheReply) {
    net.AddHeader("x-user-token", "t1");
    CG_Shop_Buy_Rqst request;
    request.shopId = 7;
    net.SendMsg(request, 0);
    request.shopId = 8;  // changes only this copy, not the request in the queue
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitForEmptyQueue());
    // A reply has the command of its request plus one: 10602 brings 10603, and 10090 brings 10091.
    EXPECT_THAT(replies, ElementsAre(10603, 10091));
    const auto posts = server.posts();
    ASSERT_EQ(posts.size(), 2u);
    EXPECT_EQ(posts[0].command, 10602);
    EXPECT_EQ(posts[0].request.find("_0")->toInt(), static_cast<int>(request.msgSeq));
    EXPECT_EQ(posts[0].request.find("d")->toInt(), 7);
    EXPECT_EQ(posts[0].token, "t1");
    // The time can be compared to the millisecond because the test has used only step(0) since the
    // request was sent.
    EXPECT_EQ(posts[0].query, "/game?v=1&t=" + std::to_string(Clock::utcMilliseconds()));
}

// The queue sends each action that the player confirms, or tells the player to wait.
TEST_F(NetManagerTest, NoActionOfThePlayerIsLostSilently) {
    int refusals = 0;
    net.MustWaitHandler.add([&] { ++refusals; });
    const CG_Shop_Buy_Rqst buySeven{.shopId = 7}, buyEight{.shopId = 8};
    const CG_GM_Cmd_Rqst order{.command = "coin 1"};
    const CG_Shop_Data_Rqst load;
    const struct {
        const char* action;
        double after;  // seconds since the last action
        const HttpMsgRqstBase* request;
        int limit;
        bool isSent, isRefused;
    } actions[] = {
        {"a purchase", 1, &buySeven, 0, true, false},
        {"a double tap", 0.2, &buySeven, 0, false, false},
        {"another purchase", 0.2, &buyEight, 0, true, false},
        {"the first purchase again", 0.2, &buySeven, 0, false, true},
        {"an order that counts each time", 1, &order, 0, true, false},
        {"the same order", 0.2, &order, 0, true, false},
        {"data that the game needs", 1, &load, 2, true, false},
        {"the same data", 1, &load, 2, false, false},
    };
    // The pause outlasts the 4.8 seconds of the table, so no reply empties the queue in between.
    // What decides is therefore the earlier requests and the time since them.
    net.SleepHttp(60);
    for (const auto& one : actions) {
        runFor(one.after);
        refusals = 0;
        // There are three outcomes: sent, ignored silently, and refused with a call of
        // MustWaitHandler. A repeated purchase is ignored 0.2 seconds after the same one, but
        // refused once shop 8 has come between, since the player may then mean it.
        EXPECT_EQ(net.SendMsg(*one.request, one.limit), one.isSent) << one.action;
        EXPECT_EQ(refusals, one.isRefused) << one.action;
    }
}

TEST_F(NetManagerTest, AFrequencyLimitHoldsAfterTheReply) {
    EXPECT_TRUE(net.SendMsg(CG_Shop_Buy_Rqst(), 2));
    ASSERT_TRUE(waitForEmptyQueue());
    runFor(1);
    EXPECT_FALSE(net.SendMsg(CG_Shop_Buy_Rqst(), 2));
    EXPECT_TRUE(net.SendMsg(CG_Shop_Buy_Rqst(), 0)) << "a request without a limit is always sent";
    ASSERT_TRUE(waitForEmptyQueue());
    runFor(1.5);
    // 2.5 seconds have passed since the first request with a limit, but only 1.5 since the one
    // without. The latter must therefore not start the limit of two seconds again.
    EXPECT_TRUE(net.SendMsg(CG_Shop_Buy_Rqst(), 2));
    net.StopHttp();
    EXPECT_FALSE(net.SendMsg(CG_Ping_Rqst(), 0));
    EXPECT_EQ(net.queueLength(), 1u) << "a stopped queue must keep its requests";
}

// Listeners of a late reply must know what it answers, because the player may have chosen something else since.
TEST_F(NetManagerTest, ListenersKnowTheAnsweredRequest) {
    std::vector<int> bought;
    net.MessageHandler.add([&](const HttpMsgRspdBase&) {
        // The result is null if the answered request has another type, as with the ping, which is
        // recorded as 0.
        const auto request = net.AnsweredRequest<CG_Shop_Buy_Rqst>();
        bought.push_back(request ? request->shopId : 0);
        EXPECT_LT(net.RequestTime(), Clock::sinceStart());
    });
    for (const int shopId : {7, 8}) net.SendMsg(CG_Shop_Buy_Rqst{.shopId = shopId}, 0);
    net.SendMsg(CG_Ping_Rqst(), 0);
    // Some time must pass between sending and replying. Otherwise both would have the same clock
    // reading, and the comparison in the listener would fail.
    runFor(0.1);
    ASSERT_TRUE(waitForEmptyQueue());
    EXPECT_THAT(bought, ElementsAre(7, 8, 0));
    // Outside a listener no request is being answered, and the current time is returned.
    EXPECT_EQ(net.RequestTime(), Clock::sinceStart());
}

// The client resets the queue after a log-out. It has then forgotten the player's data.
TEST_F(NetManagerTest, AResetQueueAcceptsARecentCommandAgain) {
    // No game time passes in this test, so the second purchase falls within the limit of 20
    // seconds. Only the reset can make it acceptable.
    net.SendMsg(CG_Shop_Buy_Rqst(), 20);
    ASSERT_TRUE(waitForEmptyQueue());
    net.ResetQueue();
    net.SendMsg(CG_Shop_Buy_Rqst(), 20);
    EXPECT_EQ(net.queueLength(), 1u);
}

// The pushes belong to other features, and the server sends them only once.
TEST_F(NetManagerTest, AWithdrawnRequestStillBringsPushes) {
    server.push = MsgHelper::EncodeMsg(10104, "{}");
    net.SendMsg(CG_Shop_Buy_Rqst(), 0);
    // The server must have the request before it is withdrawn. Its reply then still arrives: 10603
    // is discarded, but the push 10104 in the same body is delivered.
    ASSERT_TRUE(waitForPosts(1));
    EXPECT_TRUE(net.Withdraw(CG_Shop_Buy_Rqst::wCmd));
    EXPECT_EQ(net.queueLength(), 0u);
    ASSERT_TRUE(waitUntil([&] { return !replies.empty(); }));
    EXPECT_THAT(replies, ElementsAre(10104));

    net.SendMsg(CG_User_Login_Rqst(), 0);
    ASSERT_TRUE(waitForPosts(2));
    net.Withdraw(CG_User_Login_Rqst::wCmd);
    waitForPostEnd();
    EXPECT_THAT(replies, ElementsAre(10104)) << "these pushes are about a player who doesn't log in any more";
}

TEST_F(NetManagerTest, DataAreRequestedAgainIfAWithdrawnRequestGetsNoReply) {
    int catchUps = 0;
    net.CatchUpHandler.add([&] { ++catchUps; });
    // The server has received the purchase, but the client can't learn what came of it.
    // CatchUpHandler has to make up for that, and must run only once.
    server.script({Reaction::Close});
    net.SendMsg(CG_Shop_Buy_Rqst(), 0);
    ASSERT_TRUE(waitForPosts(1));
    net.Withdraw(CG_Shop_Buy_Rqst::wCmd);
    waitForPostEnd();
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitForEmptyQueue());
    EXPECT_EQ(catchUps, 1);
}

TEST_F(NetManagerTest, AFullQueueKeepsWhatItHas) {
    // The shops differ so that no purchase counts as a repetition of another. Without a step
    // nothing leaves the queue, so the request after the hundredth finds it full.
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(net.SendMsg(CG_Shop_Buy_Rqst{.shopId = i}, 0));
    EXPECT_FALSE(net.SendMsg(CG_Shop_Buy_Rqst{.shopId = 100}, 0));
    EXPECT_EQ(net.queueLength(), 100u);
}

TEST_F(NetManagerTest, ARequestIsRepeatedAfterAnEmptyOrDamagedReply) {
    server.script({Reaction::Empty, Reaction::Garble});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitForEmptyQueue());
    // The first post gets an empty reply and the second a damaged one. The third finds the script
    // used up and is answered.
    const auto posts = server.posts();
    ASSERT_EQ(posts.size(), 3u);
    EXPECT_EQ(posts[0].request.dump(), posts[2].request.dump()) << "the request must be repeated with the same number";
    EXPECT_THAT(replies, ElementsAre(10091));
}

TEST_F(NetManagerTest, SixFailuresInARowPauseTheQueue) {
    // The script covers six posts: five with a broken connection and one that is left hanging. The
    // seventh, after the pause, gets a normal answer.
    server.script(
        {Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Hold});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitUntil([&] { return errors > 0; }));
    ASSERT_TRUE(waitForPosts(6));
    EXPECT_EQ(notices, 1) << "only one notice a second may show";
    // The two runs enclose the end of the pause: nothing may be posted after 5.9 seconds, but the
    // repetition must come by 6.1.
    runFor(5.9);
    EXPECT_EQ(server.count(), 6u) << "the pause must last six seconds";
    runFor(0.2);
    ASSERT_TRUE(waitForEmptyQueue());
    EXPECT_EQ(server.count(), 7u);
    EXPECT_EQ(errors, 1);
    EXPECT_THAT(replies, ElementsAre(10091));
}

TEST_F(NetManagerTest, ARequestWithoutReadableRepliesIsDroppedWithAnError) {
    // Six damaged replies are prepared although five attempts are enough, so that one more attempt
    // can't succeed and hide that the request should be dropped.
    server.script(std::vector<Reaction>(6, Reaction::Garble));
    net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(10603 - 1), 0);
    ASSERT_TRUE(waitForEmptyQueue());
    EXPECT_GE(server.count(), 5u) << "too few attempts were made";
    EXPECT_EQ(errors, 1);
    EXPECT_TRUE(replies.empty());
}

TEST_F(NetManagerTest, ARequestIsRepeatedSomeTimeAfterAnHttpError) {
    server.script({Reaction::HttpError});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitForPosts(1));
    waitForPostEnd();
    // The repetition is due after four seconds: not yet at 3.9, but by 4.1. The player is told
    // nothing of a single failure of this kind.
    runFor(3.9);
    EXPECT_EQ(server.count(), 1u);
    runFor(0.2);
    ASSERT_TRUE(waitForEmptyQueue());
    EXPECT_EQ(server.count(), 2u);
    EXPECT_EQ(errors + notices, 0);
}

// One case: the command to send, whether its request must have left the queue at the end, and how
// many errors must have been reported by then.
struct GivenUpRequest {
    int command;
    bool dropped;
    int errors;
};
class GivingUp : public NetManagerTest, public testing::WithParamInterface<GivenUpRequest> {};

// A request that is given up is dropped if one of its posts has ended with an HTTP error. Pings and payments stay in
// the queue.
TEST_P(GivingUp, DropsRequestsExceptPingsAndPayments) {
    // The first post ends with an HTTP error. After the delay of four seconds, the following ones
    // lose their connection or hang, until the queue gives the request up.
    server.script({Reaction::HttpError, Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Close,
                   Reaction::Hold, Reaction::Hold});
    net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(GetParam().command), 0);
    ASSERT_TRUE(waitForPosts(1));
    waitForPostEnd();
    runFor(4.1);
    // Either condition may end the wait, because a request can be kept with an error or dropped
    // without one.
    ASSERT_TRUE(waitUntil([&] { return net.queueLength() == 0 || errors > 0; }));
    EXPECT_EQ(net.queueLength(), GetParam().dropped ? 0u : 1u);
    EXPECT_EQ(errors, GetParam().errors);
}
// 10602 is dropped with an error. The ping 10090 and the payment 11602 stay, also with an error.
// 10113 is dropped without one.
INSTANTIATE_TEST_SUITE_P(Commands, GivingUp,
                         testing::Values(GivenUpRequest{10602, true, 1}, GivenUpRequest{10090, false, 1},
                                         GivenUpRequest{11602, false, 1}, GivenUpRequest{10113, true, 0}),
                         [](const auto& one) { return std::to_string(one.param.command); });

TEST_F(NetManagerTest, TheTimeoutIsThreeSecondsAndTenForPayments) {
    const struct {
        int command;
        double limit;
    } cases[] = {{10602, 3}, {11602, 10}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.command);
        const size_t before = server.count();
        // Only the first post hangs, so the repetition after the timeout is answered. For a
        // purchase, the second post must be absent at 2.9 seconds and present by 3.1; for a
        // payment, the limits are 9.9 and 10.1.
        server.script({Reaction::Hold});
        net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(one.command), 0);
        ASSERT_TRUE(waitForPosts(before + 1));
        runFor(one.limit - 0.1);
        EXPECT_EQ(server.count(), before + 1);
        runFor(0.2);
        ASSERT_TRUE(waitForEmptyQueue());
        EXPECT_EQ(server.count(), before + 2);
    }
    EXPECT_EQ(errors + notices, 0);
}

// A wall clock that is set back must not prolong a pause.
TEST_F(NetManagerTest, PausesDoNotFollowTheWallClock) {
    net.SleepHttp(2);
    net.SendMsg(CG_Ping_Rqst(), 0);
    // The wall clock goes back by an hour, or 3,600,000 milliseconds. A pause measured by it would
    // last an hour longer, and the post would be missing after 3.1 seconds.
    Clock::setUtcMilliseconds(Clock::utcMilliseconds() - 3'600'000);
    runFor(2.9);
    EXPECT_EQ(server.count(), 0u);
    runFor(0.2);
    EXPECT_TRUE(waitForEmptyQueue());
    // Undoes the change, because later tests use the same clock.
    Clock::setUtcMilliseconds(Clock::utcMilliseconds() + 3'600'000);
}

// While the device sleeps there are no frames, so all countdowns stand still.
TEST_F(NetManagerTest, CatchUpHandlerRunsAfterTheDeviceSlept) {
    // A sleeping device shows itself as a long gap between two frames, so this test needs real
    // time and a manager of its own.
    Clock::followRealTime();
    NetManager awake;
    int catchUps = 0;
    awake.CatchUpHandler.add([&] { ++catchUps; });
    const auto frameAfter = [&](int milliseconds) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        engine::Loop::frame();
        awake.NetUpdate();
    };
    frameAfter(100);
    EXPECT_EQ(catchUps, 0);
    // A frame after 2.3 seconds counts as a sleep, while one after 0.1 seconds doesn't. The frame
    // after it must not report the same sleep again.
    frameAfter(2300);
    EXPECT_EQ(catchUps, 1);
    frameAfter(100);
    EXPECT_EQ(catchUps, 1);
    Clock::stepByHand(0);
}

TEST_F(NetManagerTest, ListenersMayClearTheQueue) {
    // The queue is emptied from within its own notification, so the manager must not go on using
    // the request that it was handling.
    net.LongTimeMsgHandler.add([&] { net.ResetQueue(); });
    server.script({Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Close, Reaction::Close});
    net.SendMsg(CG_Ping_Rqst(), 0);
    ASSERT_TRUE(waitForEmptyQueue());
    // Gives anything left of the cleared request half a second to show itself by another notice or
    // a reply.
    for (int i = 0; i < 10; ++i) step(0.05);
    EXPECT_EQ(notices, 1);
    EXPECT_TRUE(replies.empty());
}

// Records what listeners receive of a reply body: "10603" for a decoded reply, "raw 10603" for its undecoded text.
class ReplyBodies : public NetManagerTest {
  protected:
    ReplyBodies() {
        net.MessageHandler.add([this](const HttpMsgRspdBase& reply) {
            received.push_back(std::to_string(reply.GetCMD()));
            // The error code comes from the field "c" of the payload, so a test can make this
            // listener fail by sending 13.
            if (reply.errorCode == 13) throw std::runtime_error("a listener fails");
        });
        for (const int command : {10603, 10104, 10095, 77777})
            EventCtrl::inst().AddHandler<std::string>(command, {[this, command](const std::string&) {
                                                          received.push_back("raw " + std::to_string(command));
                                                      }});
    }
    // The handlers capture this fixture, but EventCtrl outlives it. They must be removed before
    // the fixture is gone.
    ~ReplyBodies() override { EventCtrl::inst().Cleanup(); }
    // Passes a body straight to ParseMsg, without the server, and returns only what this body has
    // caused. The body must be scrambled first, or it would be ignored.
    std::vector<std::string> receive(const std::string& json) {
        received.clear();
        net.ParseMsg(MsgHelper::EncodeBase64String(json));
        return received;
    }
    std::vector<std::string> received;
};

TEST_F(ReplyBodies, AreDeliveredInTheirOrder) {
    // The command may be a number or a text. The decoded reply comes before its raw text, and a
    // pair is complete before the next entry begins.
    EXPECT_THAT(receive(R"([{"c":10603,"r":"{\"c\":0}"},{"c":"10104","r":"{}"}])"),
                ElementsAre("10603", "raw 10603", "10104", "raw 10104"));
    EXPECT_THAT(receive(R"({"c":10603,"r":"{}"})"), ElementsAre("10603", "raw 10603"));
    EXPECT_THAT(receive(R"([{"c":10603,"r":"{}"},{"c":10104},{"c":10104,"r":"{}"}])"),
                ElementsAre("10603", "raw 10603"))
        << "the rest of a body must be ignored after an incomplete entry";
    // A payload that can't be decoded, because its command is unknown or its text isn't JSON,
    // still reaches the raw listeners. It doesn't stop the entries after it.
    EXPECT_THAT(receive(R"([{"c":77777,"r":"{}"},{"c":10104,"r":"no JSON"},{"c":10104,"r":"[]"}])"),
                ElementsAre("raw 77777", "raw 10104", "10104", "raw 10104"));
    EXPECT_THAT(receive(R"([{"c":10603,"r":"{\"c\":13}"},{"c":10104,"r":"{}"}])"),
                ElementsAre("10603", "raw 10603", "10104", "raw 10104"))
        << "an exception in one listener must not affect the others";
    EXPECT_THAT(receive("[{"), ElementsAre());
    net.ParseMsg(R"({"c":10603,"r":"{}"})");  // not scrambled, so it is ignored
    EXPECT_THAT(received, ElementsAre());
}

TEST_F(ReplyBodies, HeartbeatNewsReachTheirFeatures) {
    std::string news;
    net.GuildEventHandler.add([&] { news += "guild "; });
    net.FriendEventHandler.add([&] { news += "friend "; });
    net.MailEventHandler.add([&] { news += "mail "; });
    // Each number other than zero brings one call, so the 2 counts like the 1, and the 0 brings
    // none. The reply itself goes only to the raw listeners, not to MessageHandler.
    EXPECT_THAT(receive(R"({"c":10095,"r":"{\"h\":2,\"i\":0,\"j\":1}"})"), ElementsAre("raw 10095"));
    EXPECT_EQ(news, "guild mail ");
}

class Heartbeat : public NetManagerTest {
  protected:
    Heartbeat() {
        plan.isNeeded = true;
        // The handler copies the plan whenever the manager asks, so a test can change the member
        // between two runs.
        net.HeartbeatHandler.set(engine::Action<HeartbeatPlan&>([this](HeartbeatPlan& now) { now = plan; }));
    }
    // Runs for some seconds. Returns when heartbeats were posted, in seconds from now, rounded to half seconds. The
    // constructor has already run for two seconds.
    std::vector<double> heartbeatTimes(double seconds) {
        std::vector<double> times;
        const double begin = Clock::sinceStart();
        while (Clock::sinceStart() < begin + seconds - 0.001) {
            step(0.1);
            if (net.queueLength() == 0) continue;
            const size_t before = server.count();
            // The queue is emptied without game time, so the time noted below is that of posting,
            // however slow the network is.
            EXPECT_TRUE(waitForEmptyQueue());
            if (server.count() > before && server.posts().back().command == 10094)
                times.push_back(std::round((Clock::sinceStart() - begin) * 2) / 2);
        }
        return times;
    }
    HeartbeatPlan plan;
};

TEST_F(Heartbeat, IsSentEveryFiveSecondsWithTheLastNumbers) {
    server.payloads[10094] = R"({"f":11,"g":22,"k":33})";
    plan.guildId = "g7";
    // The interval is five seconds, and the constructor has used two of them. So the first
    // heartbeat comes after three seconds and the next after eight.
    EXPECT_THAT(heartbeatTimes(9), ElementsAre(3, 8));
    const auto posts = server.posts();
    // The first heartbeat has no earlier reply to draw on, so the field is absent instead of zero.
    // The second returns the numbers 11, 22 and 33 of the first reply.
    EXPECT_EQ(posts[0].request.find("c"), nullptr);
    EXPECT_EQ(posts[1].request.find("c")->toInt(), 11);
    EXPECT_EQ(posts[1].request.find("d")->toInt(), 22);
    EXPECT_EQ(posts[1].request.find("f")->text(), "g7");
    EXPECT_EQ(posts[1].request.find("g")->toInt(), 33);
    EXPECT_TRUE(replies.empty());
}

TEST_F(Heartbeat, IsSentOnlyWhenNeededAndNotSoonAfterARequest) {
    // After 2.8 seconds the heartbeat is almost due. The ping that follows puts it off until one
    // second after the ping.
    EXPECT_THAT(heartbeatTimes(2.8), ElementsAre());
    net.SendMsg(CG_Ping_Rqst(), 0);
    EXPECT_THAT(heartbeatTimes(1.5), ElementsAre(1)) << "a heartbeat must wait a second after any other request";
    plan.isNeeded = false;
    EXPECT_THAT(heartbeatTimes(20), ElementsAre());
    plan.isNeeded = true;
    EXPECT_EQ(heartbeatTimes(1).size(), 1u);
    plan.isBattleOpening = true;
    EXPECT_EQ(heartbeatTimes(6).size(), 2u) << "heartbeats must be more frequent while an invitation is open";
    size_t sent = 0;
    for (int i = 0; i < 12; ++i) {
        // These requests come every half second. If they counted as other requests do, the
        // required second of silence would never occur and no heartbeat would be sent.
        net.SendMsg(CG_Ping_Rqst::wCmd, "{}");
        sent += heartbeatTimes(0.5).size();
    }
    EXPECT_EQ(sent, 2u) << "the requests of scripts must not delay heartbeats";
}

TEST_F(Heartbeat, IsNeverRepeated) {
    for (const Reaction fault : {Reaction::Close, Reaction::HttpError, Reaction::Hold}) {
        const size_t before = server.count();
        server.script({fault});
        runFor(5);
        ASSERT_TRUE(waitForPosts(before + 1));
        // A post that hangs ends only by its timeout, which needs game time. waitForEmptyQueue()
        // alone would not let any pass.
        if (fault == Reaction::Hold) runFor(2.5);
        ASSERT_TRUE(waitForEmptyQueue());
        EXPECT_EQ(server.count(), before + 1);
        EXPECT_EQ(errors + notices, 0);
    }
}

}  // namespace
