// What a frame of a fight costs.
#include <benchmark/benchmark.h>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "tests/play/fight_player.h"

// Limits with GALLIUM_NOOP=true: 1 ms for the busiest frame, 1 s for five minutes of a fight.
static void FiveMinutesOfAFight(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        Practice game;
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
