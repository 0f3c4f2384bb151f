#pragma once

#include <time.h>

#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "common/wire/message.h"
#include "server/lists.h"
#include "server/players.h"
#include "server/scheduler.h"
#include "server/server.h"
#include "server/tables.h"

namespace server {

using Replies = std::vector<std::unique_ptr<HttpMsgRspdBase>>;

// The server's data, shared by all requests. Only one request at a time uses it.
struct ServerState {
    explicit ServerState(Options given)
        : options(std::move(given)),
          tables({options.content + "/tables", options.content + "/texts", options.data}, options.quiet),
          random(options.seed ? options.seed : std::random_device()()) {}

    const Options options;
    Tables tables;
    Database database;
    Players players{database, options.seed};
    Lists lists{database};
    Scheduler scheduler{*this};
    std::mt19937 random;
    std::string url;  // "http://127.0.0.1:8620"

    // Returns the time in Unix milliseconds. The time doesn't follow changes of the machine's clock while the server
    // runs, as these would disturb fights. If a test has set `fixedTime`, the time stands still.
    int64_t now() const {
        const int64_t set = fixedTime;
        return (set ? set : m_bootTime + readClock(CLOCK_BOOTTIME)) + clockOffset;
    }
    std::atomic<int64_t> fixedTime = 0;
    std::atomic<int64_t> clockOffset = 0;  // in milliseconds; set by Scheduler::correctClock() and a debug command

    // Returns data that a feature keeps only while the server runs. The first call creates it.
    template <class T>
    T& temporaryData() {
        std::shared_ptr<void>& held = m_temporaryData[typeid(T)];
        if (!held) held = std::make_shared<T>();
        return *static_cast<T*>(held.get());
    }

    // The connection of a player who has sent a request lately.
    struct Session {
        int64_t seenAt = 0;
        Replies waitingPushes;  // sent with the next response
        // The last requests with their replies. If a reply was lost, the client repeats the request. It must not be
        // carried out twice, so the client gets the earlier reply.
        struct AnsweredRequest {
            std::string request;  // Context::requestHash
            Replies answers;
        };
        std::deque<AnsweredRequest> answered;
    };
    std::unordered_map<std::string, Session> sessions;
    // Stores a push until the player's next request. Does nothing if the player has no session, because their next
    // request then sends all data again, as after a login. If too many pushes are waiting, the session is deleted.
    void queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push) {
        constexpr size_t maxCount = 100;
        const auto session = sessions.find(playerId);
        if (session == sessions.end()) return;
        session->second.waitingPushes.push_back(std::move(push));
        if (session->second.waitingPushes.size() > maxCount) sessions.erase(session);
    }

  private:
    static int64_t readClock(clockid_t clock) {
        timespec now{};
        clock_gettime(clock, &now);
        return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
    }
    const int64_t m_bootTime = readClock(CLOCK_REALTIME) - readClock(CLOCK_BOOTTIME);
    std::map<std::type_index, std::shared_ptr<void>> m_temporaryData;
};

}  // namespace server
