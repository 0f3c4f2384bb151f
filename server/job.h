#pragma once

#include <string>
#include <type_traits>

#include "server/handler.h"

namespace server {

// A scheduled job is a function that the server calls at a certain time, even if no request comes in. Jobs are stored
// in the database, so they also run after a restart. Each run has its own context. If a job throws, its changes are
// discarded, and the server runs it again a minute later.
//
//     static void closeOffer(Context& context, const std::string& playerId) { ... }
//     static const Job<&closeOffer> closeOfferJob{"offer"};
//     context.schedule("offer", context.seconds() + 3600, context.player->id);
//
// A job with a period runs at the beginning of each period, and once when it is new. If several runs were missed while
// the server was down, only the last one is made up for.
//
//     static void endSeason(Context& context, const std::string&, int at) { ... }  // `at`: the planned time
//     static const Job<&endSeason> endSeasonJob{"season", 4 * week};
constexpr int hour = 3600, day = 24 * hour, week = 7 * day;

// Returns the beginning of the period that contains the time `at`. Days begin at midnight UTC. Weeks, and periods of
// several days or weeks, are counted from a Monday.
constexpr int periodStart(int period, int at) {
    constexpr int firstMonday = 4 * day;
    return at - ((at - firstMonday) % period + period) % period;
}

struct JobEntry {
    using Run = void (*)(Context&, const std::string& owner, int at);
    JobEntry(const char* name, int period, Run run) : name(name), period(period), run(run), next(first) {
        first = this;
    }
    static const JobEntry* find(const std::string& name);
    const char* name;
    int period;  // in seconds; 0 for a job that runs only when it is scheduled
    Run run;
    const JobEntry* next;
    static const JobEntry* first;
};

template <auto Function>
struct Job : JobEntry {
    explicit Job(const char* name, int period = 0)
        : JobEntry(name, period, [](Context& context, const std::string& owner, int at) {
              if constexpr (std::is_invocable_v<decltype(Function), Context&, const std::string&, int>)
                  Function(context, owner, at);
              else if constexpr (std::is_invocable_v<decltype(Function), Context&, const std::string&>)
                  Function(context, owner);
              else
                  Function(context);
          }) {}
};

}  // namespace server
