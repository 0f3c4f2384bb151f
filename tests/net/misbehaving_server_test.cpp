// Thousands of requests through the local server at its worst.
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

// Counts how requests end. Each must end in one way: answered, or dropped when given up.
class Witness {
  public:
    explicit Witness(NetManager& net) : m_net(net) {
        net.MessageHandler.add({this, &Witness::replied});
        net.NetworkErrorHandler.add({this, &Witness::failed});
        engine::Log::lines().add({this, &Witness::written});
    }
    ~Witness() { engine::Log::lines().remove({this, &Witness::written}); }

    void frame() {
        m_before = m_net.queueLength();
        engine::HttpRequest::waitForAny(10);
        engine::Loop::frame();
        m_net.NetUpdate();
    }
    std::set<int> replies;
    int unreadable = 0, dropped = 0, errors = 0;

  private:
    void replied(const HttpMsgRspdBase& reply) { replies.insert(reply.GetCMD()); }
    void failed() {
        ++errors;
        if (m_net.queueLength() < m_before) ++dropped;
    }
    void written(const engine::LogLine& line) { unreadable += line.text.starts_with("a reply can't be read") ? 1 : 0; }

    NetManager& m_net;
    size_t m_before = 0;
};

}  // namespace

TEST(MisbehavingServer, EveryRequestEndsAndTheQueueGoesOn) {
    constexpr int wanted = 10'000, atOnce = 20;
    server::Misbehaviour usual;
    usual.delayShare = 0.003, usual.delaySeconds = 0.1;  // long enough for every time-out of the game
    usual.dropShare = usual.httpErrorShare = usual.emptyShare = 0.05;
    usual.repeatShare = usual.unknownShare = usual.strayPushShare = 0.1;
    usual.cutShare = 0.02;
    server::Misbehaviour worst;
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
    Witness witness(net);

    std::vector<int> commands;
    for (const int command : MsgObjectFactory::RequestCommands()) {
        const bool endsSilently = command == 10094 || command == 10113;
        if (!endsSilently && MsgObjectFactory::ContainsCMD(command + 1)) commands.push_back(command);
    }
    int sent = 0, answered = 0;
    for (unsigned round = 0; sent < wanted; ++round) {
        server::Misbehaviour& now = round % 10 == 9 ? worst : usual;
        now.seed = round;
        server.misbehave(now);
        witness.replies.clear();
        std::vector<int> asked;
        for (int i = 0; i < atOnce; ++i) {
            asked.push_back(commands[static_cast<size_t>(sent++) % commands.size()]);
            net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(asked.back()), 0);
        }
        for (const double begin = Clock::sinceStart(); net.queueLength() > 0; witness.frame())
            ASSERT_LT(Clock::sinceStart() - begin, 3600) << "the queue stalls after " << sent;
        for (const int command : asked) answered += witness.replies.contains(command + 1) ? 1 : 0;
    }
    std::printf("%d requests in %d posts: %d answered, %d unreadable replies, %d dropped; %d errors shown\n", sent,
                server.requestCount(), answered, witness.unreadable, witness.dropped, witness.errors);
    EXPECT_EQ(answered + witness.dropped, sent);
    EXPECT_GT(witness.unreadable, 0);
    EXPECT_GT(witness.dropped, 0);
}
