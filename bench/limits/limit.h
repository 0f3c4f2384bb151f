#pragma once

#include <string>

constexpr double ms = 1e-3, us = 1e-6, ns = 1e-9;

// How much a benchmark may take. Each program checks its own at the end of a run and exits with 1 when one is broken.
//
//     static const Limit opening("OpenWindowOf300", 5 * ms);
//     static const Limit raising("RaiseTo10Listeners", 3, "PlainCallsOf10Functions");  // three times as long
//     static const Limit calls("BattleFrame", "drawCalls", 20);
//
// A name holds for all arguments, or with some of them for these: "ScrollAList/10000".
struct Limit {
    // Of the processor's time, for each round.
    Limit(std::string benchmark, double seconds);
    Limit(std::string benchmark, double times, std::string other, double more = 0);
    Limit(std::string benchmark, std::string counter, double most);

    std::string benchmark, counter, other;
    double most = 0, times = 0;
};
