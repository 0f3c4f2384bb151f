// Measures how long it takes to open the lobby again, as after a fight.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "bench/limits/limit.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "tests/play/test_game.h"

static double processorSeconds() {
    timespec now{};
    // Counts this thread alone, and no time in which it waits.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

static const Limit longestFrame("ReopenLobby", "longest, ms", 5);
static void ReopenLobby(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame game({.isDrawn = true});
    if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
    double longest = 0;
    for (auto _ : state) {
        // Each round must start without windows, or the calls below would find the lobby already
        // open. Hiding stays outside the measured time.
        uiWindowManager::inst().HideAllWindow(false);
        game.run(0.2);
        const double before = processorSeconds();
        uiWindowManager::inst().ShowWindow("MainView");
        BattleMainSys::inst().ShowBattleMianView();
        const double used = processorSeconds() - before;
        // The limit applies to the slowest of the 20 openings, so one slow opening can't hide
        // behind a good average.
        longest = std::max(longest, used);
        state.SetIterationTime(used);
        game.run(0.5);
    }
    state.counters["longest, ms"] = 1000 * longest;
}
BENCHMARK(ReopenLobby)->Iterations(20)->UseManualTime()->Unit(benchmark::kMillisecond);
