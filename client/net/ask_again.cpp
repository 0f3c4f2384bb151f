#include "client/net/ask_again.h"

#include "client/net/net_manager.h"

static engine::Routine keepAsking(int command, std::function<void()> send) {
    // The next answer takes the notice away, also when it is no better.
    constexpr double untilNotice = 1, untilRead = 2;
    NetManager& net = NetManager::inst();
    for (send();;) {
        co_await engine::Seconds(untilNotice);
        if (net.isQueued(command)) continue;
        net.LongTimeMsgHandler.raise();
        co_await engine::Seconds(untilRead);
        send();
    }
}

void AskAgain::start(int command, std::function<void()> send) {
    stop();
    m_asking = engine::startRoutine(keepAsking(command, std::move(send)));
}
