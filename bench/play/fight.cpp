// What a frame of a fight costs.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "tests/play/fight_player.h"

static const Limit fight("FiveMinutesOfAFight", 5000 * ms), busiest("FiveMinutesOfAFight", "busiest frame ms", 8);
static void FiveMinutesOfAFight(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        Practice game({.drawn = true});
        if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
        FightPlayer player(game);
        if (!player.findRival()) return state.SkipWithError("no fight began");
        game.run(3);
        game.work = {};
        const double begin = engine::Clock::sinceStart();
        if (!player.playToEnd()) return state.SkipWithError("the fight stands still");
        state.SetIterationTime(game.work.all * 300 / (engine::Clock::sinceStart() - begin));
        state.counters["busiest frame ms"] = game.work.longestFrame * 1000;
    }
}
BENCHMARK(FiveMinutesOfAFight)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
