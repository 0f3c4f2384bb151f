#pragma once

#include <string>

#include "common/wire/message.h"
#include "server/context.h"
#include "server/hook.h"

namespace server {

using Handler = void (*)(Context& context, const HttpMsgRqstBase& request);

// A handler is registered in its own file, by the type of its request:
//
//     static void setLanguage(Context& context, const CG_User_SetLang_Rqst& request) { ... }
//     static const Handles<&setLanguage> entry;
//
// Only logged-in players reach a handler, unless it is registered with Who::Guests.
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

// Returns a name that two features use for a record class, a scheduled job or a handled request; empty if there is
// none. The server doesn't start with such a conflict.
std::string duplicateName();

template <class Function>
struct RequestOf;
template <class Request>
struct RequestOf<void (*)(Context&, const Request&)> {
    using Type = Request;
};

template <auto Function, Who Allowed = Who::Players>
struct Handles : HandlerEntry {
    using Request = typename RequestOf<decltype(Function)>::Type;
    Handles()
        : HandlerEntry(Request::wCmd, Allowed, [](Context& context, const HttpMsgRqstBase& request) {
              Function(context, static_cast<const Request&>(request));
          }) {}
};

}  // namespace server
