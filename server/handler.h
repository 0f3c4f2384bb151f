#pragma once

#include <string>

#include "common/wire/message.h"
#include "server/context.h"
#include "server/hook.h"

namespace server {

using Handler = void (*)(Context& context, const HttpMsgRqstBase& request);

// A handler carries out one type of request. It is registered in its own file:
//
//     static void setLanguage(Context& context, const CG_User_SetLang_Rqst& request) { ... }
//     static const RegisterHandler<&setLanguage> setLanguageHandler;
//
// Requests of players who aren't logged in are refused, unless the handler is registered with Access::Guests.
enum class Access { LoggedIn, Guests };

struct HandlerEntry {
    static HandlerEntry* first;
    HandlerEntry(int command, Access access, Handler run) : command(command), access(access), run(run), next(first) {
        first = this;
    }
    static const HandlerEntry* find(int command) {
        for (const HandlerEntry* one = first; one; one = one->next)
            if (one->command == command) return one;
        return nullptr;
    }
    int command;
    Access access;
    Handler run;
    HandlerEntry* next;
};

// Returns a name that two book classes, jobs or handlers share, or an empty text if there is none.
std::string findDuplicateName();

template <class Function>
struct RequestTypeOf;
template <class Request>
struct RequestTypeOf<void (*)(Context&, const Request&)> {
    using Type = Request;
};

template <auto Function, Access Allowed = Access::LoggedIn>
struct RegisterHandler : HandlerEntry {
    using Request = typename RequestTypeOf<decltype(Function)>::Type;
    RegisterHandler()
        : HandlerEntry(Request::wCmd, Allowed, [](Context& context, const HttpMsgRqstBase& request) {
              Function(context, static_cast<const Request&>(request));
          }) {}
};

// Returns whether the request is based on data that the client received before `changedAt`, a Unix second. Requests
// without `lastTs`, such as those of scripts, are never outdated. If `changedAt` is in the future, the clock was set
// back since then. Accept the request in this case, as the player would otherwise be refused for hours.
inline bool isOutdated(const Context& context, const HttpMsgRqstBase& request, int changedAt) {
    return request.lastTs != 0 && request.lastTs < changedAt && changedAt <= context.seconds();
}

// Refuses an outdated request, so that players don't pay for what they haven't seen. Returns false if it is up to date.
// After a refusal, the client requests its data again.
template <class Reply>
bool refuseIfOutdated(Context& context, const HttpMsgRqstBase& request, int changedAt) {
    if (!isOutdated(context, request, changedAt)) return false;
    context.refuse<Reply>(EServerError::Refused, "This has just changed. Please look again");
    return true;
}

}  // namespace server
