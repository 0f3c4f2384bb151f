// From the icon to the main frame, with the clock by hand: what remains is the work, without the waits that the
// start-up routine makes for the player's eyes.
#include <benchmark/benchmark.h>

#include <chrono>
#include <fstream>
#include <string>

#include "bench/limits/limit.h"
#include "engine/base/log.h"
#include "tests/play/practice.h"

// Resident memory without shared libraries: the software renderer's compiler alone has 60 MB.
static double ownMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

// The local server runs in the same process.
static const Limit start("FromTheIconToTheMainFrame", 1000 * ms), memory("FromTheIconToTheMainFrame", "MB", 150);
static void FromTheIconToTheMainFrame(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        Practice game({.ahead = true});
        if (!game.enterGame()) state.SkipWithError("the main frame wasn't reached");
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        state.counters["MB"] = ownMegabytes();
    }
}
BENCHMARK(FromTheIconToTheMainFrame)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
