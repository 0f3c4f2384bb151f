#pragma once

#include <exception>
#include <string>
#include <utility>

#include "server/context.h"

namespace server {

// A list of callbacks that other files add to, so that the caller needn't know them:
//
//     using AtNewRank = Hook<struct NewRank, Context&, Player&>;  // in a header
//     AtNewRank::run(context, player);                             // where it happens
//     static const AtNewRank chests{&unlockAll};                 // in any other file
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
        each([&](auto callback) { callback(arguments...); });
    }
    // For callbacks that each fill in a part of a reply. If one throws, only its part is missing.
    template <class... More>
    static void fill(Context& context, More&... more) {
        each([&](auto callback) {
            try {
                callback(context, more...);
            } catch (const std::exception& fault) {
                context.log(std::string("a part of a reply: ") + fault.what());
            }
        });
    }
    // Passes each callback to `call`, which can handle its errors apart from the others.
    template <class Call>
    static void each(Call call) {
        for (const Hook* one = s_first; one; one = one->m_next) call(one->m_callback);
    }

  private:
    void (*m_callback)(Arguments...);
    int m_order;
    mutable const Hook* m_next;
    inline static const Hook* s_first = nullptr;
};

// Sends what the client needs without asking for it: after a login, and when the server no longer knows what a
// returning player has missed. The player's data (10103) goes first, with order -10. Each callback has its own context,
// so an error in one feature can't prevent the login.
using AtLogin = Hook<struct Login, Context&>;
// Adds news to the reply of a heartbeat, which has this number. Each callback has its own context here, too.
using AtHeartbeat = Hook<struct Heartbeat, Context&, int>;
// Runs when the server starts: the database is open, and no request has been answered yet.
using AtStart = Hook<struct Start, Context&>;
// Runs before each request, in a context without a player, to advance what is kept in memory, such as fights. Use
// scheduled jobs (job.h) for everything else.
using AsTimePasses = Hook<struct TimePasses, Context&>;
// Runs when a player reaches a rank for the first time.
using AtNewRank = Hook<struct NewRank, Context&, Player&>;

// Asks whether a player has a subscriber's privileges. A feature that grants them sets the bool to true.
using AskPrivilege = Hook<struct Privilege, Context&, const Player&, bool&>;
// A debug command such as "coin 100". The callback that knows its name carries it out and sets the bool to true.
using DebugCommand = Hook<struct Debug, Context&, const std::string&, int, bool&>;

}  // namespace server
