#include "client/net/repeated_request.h"

#include "client/net/net_manager.h"

static engine::Routine repeatRequest(int command, std::function<void()> send) {
    // Give the player time to read the notice of LongTimeMsgHandler, because the next reply hides it, even an error.
    constexpr double noticeDelay = 1, readingTime = 2;
    NetManager& net = NetManager::inst();
    for (send();;) {
        co_await engine::Seconds(noticeDelay);
        if (net.isQueued(command)) continue;
        net.LongTimeMsgHandler.raise();
        co_await engine::Seconds(readingTime);
        send();
    }
}

void RepeatedRequest::start(int command, std::function<void()> send) {
    stop();
    m_repeating = engine::startRoutine(repeatRequest(command, std::move(send)));
}
