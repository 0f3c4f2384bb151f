#pragma once

#include <string>
#include <type_traits>

#include "server/handler.h"

namespace server {

// What happens by time, whether anybody asks or not. It is written down, so it also happens when the server has started
// anew in between, and each time in a context of its own: one that fails takes nothing from anybody, and comes again in
// a minute.
//
//     static void closeOffer(Context& context, const std::string& playerId) { ... }
//     static const Due<&closeOffer> offers{"offer"};
//     context.due("offer", context.seconds() + 3600, context.player->id);
//
// With a period it comes by itself, first as soon as the server knows it, then whenever a period begins. Of those that
// went by while the server was down it makes up for the last one.
//
//     static void endSeason(Context& context, const std::string&, int at) { ... }  // when it was due
//     static const Due<&endSeason> seasons{"season", 4 * week};
constexpr int hour = 3600, day = 24 * hour, week = 7 * day;

// Days begin at midnight UTC, weeks on Monday; so do periods of several.
constexpr int beginOf(int period, int at) {
    constexpr int firstMonday = 4 * day;
    return at - ((at - firstMonday) % period + period) % period;
}

struct DueEntry {
    using Run = void (*)(Context&, const std::string& owner, int at);
    DueEntry(const char* what, int period, Run run) : what(what), period(period), run(run), next(first) {
        first = this;
    }
    static const DueEntry* find(const std::string& what);
    const char* what;
    int period;  // 0: once
    Run run;
    const DueEntry* next;
    static const DueEntry* first;
};

template <auto Function>
struct Due : DueEntry {
    explicit Due(const char* what, int period = 0)
        : DueEntry(what, period, [](Context& context, const std::string& owner, int at) {
              if constexpr (std::is_invocable_v<decltype(Function), Context&, const std::string&, int>)
                  Function(context, owner, at);
              else if constexpr (std::is_invocable_v<decltype(Function), Context&, const std::string&>)
                  Function(context, owner);
              else
                  Function(context);
          }) {}
};

}  // namespace server
