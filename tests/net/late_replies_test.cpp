// While a test sets the server's time, delayed replies wait for this time. So they always come in the same frame.
#include <gtest/gtest.h>

#include "common/messages/server.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/http/http_client.h"
#include "server/server.h"
#include "tools/source_dir.h"

using engine::Clock;
using engine::HttpRequest;
using State = HttpRequest::State;

namespace {

class LateReplies : public testing::Test {
  protected:
    LateReplies() : server(options()) {
        // A frame lasts 0.1 seconds, and runFrames moves the server's time by 100 milliseconds for
        // each, so both clocks advance alike.
        Clock::stepByHand(0.1);
        server.setTime(time);
        server.start();
        // Delays the first request with certainty, and no later one.
        server.injectFaults({.delayShare = 1, .delaySeconds = 1, .times = 1});
    }
    static server::Options options() {
        return {.port = 0, .content = sourceDir() + "/content", .data = sourceDir() + "/server/data", .quiet = true};
    }
    // Sends a request, and waits for its reply unless this is delayed.
    std::unique_ptr<HttpRequest> post() const {
        auto request = HttpRequest::post(server.gateUrl(), {{"c", std::to_string(CG_Ping_Rqst::wCmd)}}, {}, 60);
        waitForReplies();
        return request;
    }
    void runFrames(int count) {
        for (int i = 0; i < count; ++i) {
            engine::Loop::frame();
            // The time moves after the frame, and replies that are now due are awaited at once, so
            // they are in before the next frame begins.
            server.setTime(time += 100);
            waitForReplies();
        }
    }
    void waitForReplies() const {
        // A delayed reply is left out, because its time comes only when the test moves the clock;
        // waiting for it here would not end.
        HttpRequest::waitForAll([this](int port) { return server.isDelaying(port); });
    }
    server::Server server;
    int64_t time = 1'800'000'000'000;
};

TEST_F(LateReplies, ComeInTheSameFrameEachTimeAndDelayNoOthers) {
    const auto late = post();
    EXPECT_EQ(post()->state(), State::Done);
    // One second of delay is ten frames of 0.1, so the reply is still missing after nine.
    runFrames(9);
    EXPECT_EQ(late->state(), State::Running);
    runFrames(1);
    EXPECT_EQ(late->state(), State::Done);
    EXPECT_EQ(late->status(), 200);
}

TEST_F(LateReplies, DoNotKeepTheServerFromClosing) {
    const auto late = post();
    server.setReachable(false);
    // A single frame is far less than the delay, so it is the closing that ends the request.
    runFrames(1);
    EXPECT_EQ(late->state(), State::Done);
    server.setReachable(true);
    EXPECT_EQ(post()->state(), State::Done);
}

}  // namespace
