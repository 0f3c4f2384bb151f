#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/wire/message.h"
#include "server/player.h"
#include "server/server.h"
#include "server/tables.h"

namespace server {

// The kinds of amounts that pushes name (EUserDataChangeType).
enum class Amount { Exp = 1, Level = 2, Rank = 3, Coin = 4, Gem = 5, Cup = 6 };

// One request on its way: who asks, what the answer may use, and what goes back.
class Visit {
  public:
    const Options& options;
    Tables& tables;
    Players& players;
    const std::string serverUrl;  // "http://127.0.0.1:8620"
    // Null before the login. Saved after the handler when it was changed.
    Player* player = nullptr;
    std::vector<std::unique_ptr<HttpMsgRspdBase>> answers;

    // Adds a reply or a push; they arrive in this order.
    template <class T>
    T& answer(int errorCode = 0, std::string message = {}) {
        auto made = std::make_unique<T>();
        made->errorCode = errorCode;
        made->message = std::move(message);
        T& reply = *made;
        answers.push_back(std::move(made));
        return reply;
    }
    // Changes an amount of the player's and pushes it. False, without a change, when there is too little.
    bool change(Amount kind, int by, int reason = 0);
    void log(const std::string& text) const;
};

using Handler = void (*)(Visit& visit, const HttpMsgRqstBase& request);

// A handler makes itself known where it is written:
//
//     static void setLanguage(Visit& visit, const CG_User_SetLang_Rqst& request) { ... }
//     static const Handles<&setLanguage> entry;
//
// Requests of a player who isn't logged in never reach it, unless it says Guests.
enum class Who { Players, Guests };

struct HandlerEntry {
    static HandlerEntry* first;
    HandlerEntry(int command, Who who, Handler run) : command(command), who(who), run(run), next(first) {
        first = this;
    }
    static const HandlerEntry* find(int command) {
        for (const HandlerEntry* one = first; one; one = one->next)
            if (one->command == command) return one;
        return nullptr;
    }
    int command;
    Who who;
    Handler run;
    HandlerEntry* next;
};

template <class Function>
struct RequestOf;
template <class Request>
struct RequestOf<void (*)(Visit&, const Request&)> {
    using Type = Request;
};

template <auto Function, Who Allowed = Who::Players>
struct Handles : HandlerEntry {
    using Request = typename RequestOf<decltype(Function)>::Type;
    Handles()
        : HandlerEntry(Request::wCmd, Allowed, [](Visit& visit, const HttpMsgRqstBase& request) {
              Function(visit, static_cast<const Request&>(request));
          }) {}
};

}  // namespace server
