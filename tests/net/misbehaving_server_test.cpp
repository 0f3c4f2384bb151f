// Thousands of requests through the local server at its worst.
#include <gtest/gtest.h>

#include <chrono>
#include <set>
#include <thread>

#include "client/net/net_manager.h"
#include "client/net/wire/codec.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "server/server.h"

using engine::Clock;

TEST(MisbehavingServer, NeverStallsTheQueue) {
    constexpr int wanted = 10'000, atOnce = 20;
    engine::Log::setQuiet(true);
    server::Options options;
    options.port = 0;
    options.quiet = true;
    options.content = SOURCE_DIR "/content";
    options.data = SOURCE_DIR "/server/data";
    server::Misbehaviour& bad = options.misbehaviour;
    bad.delayShare = 0.01, bad.delaySeconds = 0.02;  // long enough for every time-out of the game
    bad.dropShare = bad.httpErrorShare = bad.emptyShare = 0.05;
    bad.repeatShare = bad.unknownShare = bad.strayPushShare = 0.1;
    bad.cutShare = bad.garbleShare = 0.02;
    server::Server server(options);
    ASSERT_TRUE(server.start());

    Clock::stepByHand(0.1);
    NetManager net;
    net.httpServerURL = server.gateUrl() + "?v=1";
    std::multiset<int> answers;
    int errors = 0;
    net.MessageHandler.add([&](const HttpMsgRspdBase& reply) { answers.insert(reply.GetCMD()); });
    net.NetworkErrorHandler.add([&] { ++errors; });

    std::vector<int> commands;
    for (const int command : MsgObjectFactory::RequestCommands())
        if (command != 10094 && MsgObjectFactory::ContainsCMD(command + 1)) commands.push_back(command);

    int sent = 0, answered = 0;
    double longest = 0;
    while (sent < wanted) {
        answers.clear();
        std::vector<int> asked;
        for (int i = 0; i < atOnce; ++i) {
            asked.push_back(commands[static_cast<size_t>(sent++) % commands.size()]);
            net.SendMsg(*MsgObjectFactory::createRqstMsgObjectByCommand(asked.back()), 0);
        }
        ASSERT_EQ(net.queueLength(), static_cast<size_t>(atOnce));
        const double begin = Clock::sinceStart();
        while (net.queueLength() > 0) {
            engine::Loop::frame();
            net.NetUpdate();
            std::this_thread::sleep_for(std::chrono::microseconds(50));
            ASSERT_LT(Clock::sinceStart() - begin, 3600) << "stalled after " << sent;
        }
        longest = std::max(longest, Clock::sinceStart() - begin);
        for (const int command : asked) answered += answers.contains(command + 1) ? 1 : 0;
    }
    engine::Log::setQuiet(false);
    RecordProperty("answered", answered);
    std::printf("%d sent, %d answered, %d given up; %d posts; 20 took at most %.0f s of the game\n", sent, answered, errors,
                server.requestCount(), longest);
    EXPECT_GE(server.requestCount(), wanted);
}
