#pragma once

#include <string>

constexpr double ms = 1e-3, us = 1e-6, ns = 1e-9;

// The largest allowed result of a benchmark. Each benchmark program checks its limits at the end, and exits with 1 if
// one is exceeded.
//
//     static const Limit opening("OpenWindowOf300", 5 * ms);
//     static const Limit raising("RaiseTo10Listeners", 3, "PlainCallsOf10Functions");  // at most 3 times as long
//     static const Limit calls("BattleFrame", "drawCalls", 20);  // of a counter
//
// A limit holds for all arguments of the benchmark, or for the given ones: "ScrollAList/10000".
struct Limit {
    // Limits the processor time of one iteration: in seconds, or as `times` the time of another benchmark plus `more`
    // seconds.
    Limit(std::string benchmark, double seconds);
    Limit(std::string benchmark, double times, std::string other, double more = 0);
    Limit(std::string benchmark, std::string counter, double most);

    std::string benchmark, counter, other;
    double most = 0, times = 0;
};
