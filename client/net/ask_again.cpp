#include "client/net/ask_again.h"

#include "client/net/net_manager.h"

static engine::Routine keepAsking(int command, std::function<void()> send) {
    constexpr double pause = 3;
    NetManager& net = NetManager::inst();
    for (send();;) {
        co_await engine::Seconds(pause);
        if (net.isQueued(command)) continue;
        net.LongTimeMsgHandler.raise();
        send();
    }
}

void AskAgain::start(int command, std::function<void()> send) {
    stop();
    m_asking = engine::startRoutine(keepAsking(command, std::move(send)));
}
