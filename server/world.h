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

// What all requests share. One request at a time touches it.
struct World {
    explicit World(Options given)
        : options(std::move(given)),
          tables({options.content + "/tables", options.content + "/texts", options.data}, options.quiet),
          chance(options.seed ? options.seed : std::random_device()()) {}

    const Options options;
    Tables tables;
    Database database;
    Players players{database};
    Lists lists{database};
    Scheduler scheduler{*this};
    std::mt19937 chance;
    std::string url;  // "http://127.0.0.1:8620"

    // Unix milliseconds. Goes on from the machine's clock at the start, and no fight stands still or is lost when
    // somebody changes that. Once a test has set it, it stands still between two settings.
    int64_t now() const {
        const int64_t set = setTime;
        return (set ? set : m_booted + milliseconds(CLOCK_BOOTTIME)) + ahead;
    }
    std::atomic<int64_t> setTime = 0;
    std::atomic<int64_t> ahead = 0;  // by a debug command

    // What a feature holds while the server runs, and need not be kept: made at first use.
    template <class T>
    T& running() {
        std::shared_ptr<void>& held = m_running[typeid(T)];
        if (!held) held = std::make_shared<T>();
        return *static_cast<T*>(held.get());
    }

    // What is known of who has asked lately.
    struct Session {
        int64_t seenAt = 0;
        Replies waiting;  // for when he asks next
        // A request whose answer was lost comes again, letter for letter, and must not be carried out again.
        struct Answered {
            std::string request;  // as Context names it
            Replies answers;
        };
        std::deque<Answered> answered;
    };
    std::unordered_map<std::string, Session> sessions;
    // Nobody waits in vain: whoever has no session gets all anew when he asks next.
    void queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push) {
        constexpr size_t most = 100;
        const auto session = sessions.find(playerId);
        if (session == sessions.end()) return;
        session->second.waiting.push_back(std::move(push));
        if (session->second.waiting.size() > most) sessions.erase(session);
    }

  private:
    static int64_t milliseconds(clockid_t clock) {
        timespec now{};
        clock_gettime(clock, &now);
        return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
    }
    const int64_t m_booted = milliseconds(CLOCK_REALTIME) - milliseconds(CLOCK_BOOTTIME);
    std::map<std::type_index, std::shared_ptr<void>> m_running;
};

}  // namespace server
