// Measures the client's work during a fight.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "tests/play/fight_bot.h"

static const Limit fight("FiveMinutesOfAFight", 5000 * ms), busiest("FiveMinutesOfAFight", "busiest frame ms", 8);
static void FiveMinutesOfAFight(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        TestGame game({.isDrawn = true});
        if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
        FightBot player(game);
        if (!player.findRival()) return state.SkipWithError("no fight started");
        game.run(3);
        game.frameCosts = {};
        const double begin = engine::Clock::sinceStart();
        if (!player.playToEnd()) return state.SkipWithError("the fight makes no progress");
        state.SetIterationTime(game.frameCosts.all * 300 / (engine::Clock::sinceStart() - begin));
        state.counters["busiest frame ms"] = game.frameCosts.longestFrame * 1000;
    }
}
BENCHMARK(FiveMinutesOfAFight)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
