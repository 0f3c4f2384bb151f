#pragma once

#include <exception>
#include <string>
#include <utility>

#include "server/context.h"

namespace server {

// A list of callbacks to which any file can add its own. The code that runs them doesn't need to know these files:
//
//     using AtNewRank = Hook<struct NewRank, Context&, Player&>;  // in a header
//     AtNewRank::run(context, player);                             // where a player reaches a new rank
//     static const AtNewRank unlockChestsHook{&unlockChests};     // in any other file
//
// Callbacks with a smaller `order` run first.
template <class Name, class... Arguments>
class Hook {
  public:
    explicit Hook(void (*callback)(Arguments...), int order = 0) : m_callback(callback), m_order(order) {
        const Hook** place = &s_first;
        while (*place && (*place)->m_order < order) place = &(*place)->m_next;
        m_next = std::exchange(*place, this);
    }
    static void run(Arguments... arguments) {
        forEach([&](auto callback) { callback(arguments...); });
    }
    // Runs callbacks that each fill in a part of a reply. If a callback throws, only its part is missing.
    template <class... More>
    static void fillReply(Context& context, More&... more) {
        forEach([&](auto callback) {
            try {
                callback(context, more...);
            } catch (const std::exception& fault) {
                context.log(std::string("a part of a reply is missing: ") + fault.what());
            }
        });
    }
    // Sends a push to any player, and lets the callbacks fill it in. Meanwhile, `context.player` is this player.
    template <class Push>
    static void pushTo(Context& context, const std::string& playerId) {
        Push& push = context.pushTo<Push>(playerId);
        const RequestingPlayer requesting = context.player;
        context.setPlayer(playerId);
        fillReply(context, push);
        context.player = requesting;
    }
    // Passes each callback to `call`, which can handle the errors of each one separately.
    template <class Call>
    static void forEach(Call call) {
        for (const Hook* one = s_first; one; one = one->m_next) call(one->m_callback);
    }

  private:
    void (*m_callback)(Arguments...);
    int m_order;
    mutable const Hook* m_next;
    inline static const Hook* s_first = nullptr;
};

// Sends all data that the client needs at the start, without requests. Runs after a login, and when pushes may have
// been lost. The player's data (10103) goes first, with order -10. Each callback has its own context, so an error in
// one feature can't prevent the login.
using AtLogin = Hook<struct Login, Context&>;
// Adds pushes to the reply of a heartbeat. The int is the number of this reply. Each callback has its own context.
using AtHeartbeat = Hook<struct Heartbeat, Context&, int>;
// Runs when the server starts, after it has opened the database and before it answers requests.
using AtServerStart = Hook<struct Start, Context&>;
// Runs before each request, in a context without a player, to advance data in memory, such as fights. Use scheduled
// jobs (job.h) for all other work that depends on time.
using BeforeRequest = Hook<struct RequestBegins, Context&>;
// Runs when a player reaches a rank for the first time.
using AtNewRank = Hook<struct NewRank, Context&, Player&>;

// Runs a debug command such as "coin 100". The arguments are the name, the number, and a bool that the callback sets to
// true if it knows the command.
using DebugCommand = Hook<struct Debug, Context&, const std::string&, int, bool&>;

}  // namespace server
