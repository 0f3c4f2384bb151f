// Sends thousands of requests to a local server that fails in all possible ways.
#include <gtest/gtest.h>

#include <set>

#include "client/net/net_manager.h"
#include "common/wire/codec.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "server/server.h"
#include "tools/source_dir.h"

using engine::Clock;

namespace {

// Counts how requests end. Each must either be answered, or be dropped after too many failures.
class RequestCounter {
  public:
    explicit RequestCounter(NetManager& net) : m_net(net) {
        net.MessageHandler.add({this, &RequestCounter::addReply});
        net.NetworkErrorHandler.add({this, &RequestCounter::countError});
        engine::Log::lines().add({this, &RequestCounter::checkLogLine});
    }
    // The log serves the whole program and would go on calling a destroyed object.
    ~RequestCounter() { engine::Log::lines().remove({this, &RequestCounter::checkLogLine}); }

    void runFrame() {
        // Taken before the update, so that countError can tell whether the queue shrank meanwhile.
        m_before = m_net.queueLength();
        engine::HttpRequest::waitForAny(10);
        engine::Loop::frame();
        m_net.NetUpdate();
    }
    // Commands of the replies in this round. As a set it counts a repeated reply once.
    std::set<int> replies;
    int unreadable = 0, dropped = 0, errors = 0;

  private:
    void addReply(const HttpMsgRspdBase& reply) { replies.insert(reply.GetCMD()); }
    // An error with a shorter queue means that the request was given up. If the length is
    // unchanged, the request is still waiting, and only the error is counted.
    void countError() {
        ++errors;
        if (m_net.queueLength() < m_before) ++dropped;
    }
    void checkLogLine(const engine::LogLine& line) {
        // Tied to the wording of the log: if that changes, the count stays 0 and the check at the
        // end of the test fails.
        unreadable += line.text.starts_with("a reply of the server isn't valid JSON") ? 1 : 0;
    }

    NetManager& m_net;
    size_t m_before = 0;
};

}  // namespace

TEST(MisbehavingServer, EveryRequestEndsAndTheQueueContinues) {
    constexpr int requestCount = 10'000, requestsPerRound = 20;
    server::InjectedFaults usual;
    usual.delayShare = 0.003, usual.delaySeconds = 0.1;  // long enough for every time-out of the game
    usual.dropShare = usual.httpErrorShare = usual.emptyShare = 0.05;
    usual.repeatShare = usual.unknownShare = usual.strayPushShare = 0.1;
    usual.cutShare = 0.02;
    // Used in every tenth round, where failures are so frequent that some requests run out of
    // attempts and are dropped.
    server::InjectedFaults worst;
    worst.dropShare = worst.httpErrorShare = 0.6;

    server::Options options;
    options.port = 0;
    options.quiet = true;
    options.content = sourceDir() + "/content";
    options.data = sourceDir() + "/server/data";
    server::Server server(options);
    ASSERT_TRUE(server.start());

    Clock::stepByHand(0.5);
    NetManager net;
    net.httpServerURL = server.gateUrl() + "?v=1";
    RequestCounter counter(net);

    std::vector<int> commands;
    for (const int command : MsgObjectFactory::RequestCommands()) {
        // A reply has the number of its request plus one. Requests without such a reply, and these
        // two, are left out, because they would count as neither answered nor dropped and spoil
        // the sum at the end.
        const bool endsSilently = command == 10094 || command == 10113;
        if (!endsSilently && MsgObjectFactory::ContainsCMD(command + 1)) commands.push_back(command);
    }
    int sent = 0, answered = 0;
    for (unsigned round = 0; sent < requestCount; ++round) {
        server::InjectedFaults& now = round % 10 == 9 ? worst : usual;
        // Each round has its own fixed seed, so its faults don't depend on chance between runs.
        now.seed = round;
        server.injectFaults(now);
        // The same commands return in later rounds, and an old reply would make a dropped request
        // look answered.
        counter.replies.clear();
        std::vector<int> sentCommands;
        for (int i = 0; i < requestsPerRound; ++i) {
            // Goes round the list of commands. It needs at least 20 entries, because a command
            // sent twice in a round would count as answered twice after a single reply.
            sentCommands.push_back(commands[static_cast<size_t>(sent++) % commands.size()]);
            net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(sentCommands.back()), 0);
        }
        // Runs until the queue is empty, so no request is carried into the next round. The limit
        // is in the clock's own time, stepped by 0.5 a frame: 3600 seconds are 7200 frames.
        for (const double begin = Clock::sinceStart(); net.queueLength() > 0; counter.runFrame())
            ASSERT_LT(Clock::sinceStart() - begin, 3600) << "the queue stalls after " << sent;
        for (const int command : sentCommands) answered += counter.replies.contains(command + 1) ? 1 : 0;
    }
    std::printf("%d requests in %d posts: %d answered, %d unreadable replies, %d dropped; %d errors shown\n", sent,
                server.requestCount(), answered, counter.unreadable, counter.dropped, counter.errors);
    // Fails both if a request vanishes without an end and if one is answered and also counted as
    // dropped.
    EXPECT_EQ(answered + counter.dropped, sent);
    // Make sure that the faults took place, as the sum would also be right if every request had
    // simply been answered.
    EXPECT_GT(counter.unreadable, 0);
    EXPECT_GT(counter.dropped, 0);
}
