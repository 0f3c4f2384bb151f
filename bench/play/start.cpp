// Measures how long the game takes from its start to the lobby. The test clock skips the pauses that let players see
// something.
#include <benchmark/benchmark.h>

#include <chrono>
#include <fstream>
#include <string>

#include "bench/limits/limit.h"
#include "engine/base/log.h"
#include "tests/play/test_game.h"

// Returns the resident memory without shared libraries, as the software renderer's compiler alone takes 60 MB.
static double ownMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

// The memory includes the local server, which runs in the same process.
static const Limit start("StartGame", 1000 * ms), memory("StartGame", "MB", 150);
static void StartGame(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        TestGame game({.preloads = true});
        if (!game.enterGame()) state.SkipWithError("the lobby wasn't reached");
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        state.counters["MB"] = ownMegabytes();
    }
}
BENCHMARK(StartGame)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
