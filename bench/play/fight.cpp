// Measures the client's work during a fight.
#include <benchmark/benchmark.h>

#include <array>
#include <ctime>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "tests/play/fight_bot.h"

using engine::Phase;

// Measures how much time the main thread spends in each phase, without Input. Create it after the game, because its
// listeners must be the last of their phases.
class PhaseTimes {
  public:
    // The listener of each phase charges the time since the previous listener to its own phase: if
    // that of phase 1 runs at 2.000 s and that of phase 2 at 2.003 s, phase 2 gains 3 ms. They
    // hold this object's address, so it must neither move nor die while the loop runs.
    PhaseTimes() {
        for (size_t i = 0; i < m_seconds.size(); ++i)
            engine::Loop::at(static_cast<Phase>(i)).add([this, i] {
                const double now = threadTime();
                // Phase 0 just sets the mark, which leaves out its own work and whatever happens
                // between two frames.
                if (i > 0) m_seconds[i] += now - m_last;
                m_last = now;
            });
    }
    void reset() { m_seconds = {}; }
    void report(benchmark::State& state, int frames) const {
        static constexpr const char* names[] = {"",       "requests", "behaviours", "routines", "tweens",
                                                "layout", "draw",     "draw UI",    "present"};
        // The names are found by index, so they must stay in the order of Phase. With 0.012 s in
        // 60 frames, a phase shows 200 us.
        for (size_t i = 1; i < m_seconds.size(); ++i)
            state.counters[std::string(names[i]) + " us"] = m_seconds[i] * 1e6 / frames;
    }

  private:
    static double threadTime() {
        timespec now;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
    }
    std::array<double, static_cast<size_t>(Phase::Count)> m_seconds = {};
    double m_last = 0;
};

static const Limit fight("FiveMinutesOfAFight", 5000 * ms), busiest("FiveMinutesOfAFight", "busiest frame ms", 8);
static void FiveMinutesOfAFight(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        TestGame game({.isDrawn = true});
        if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
        // Static, as the loop keeps the listeners.
        static PhaseTimes phases;
        FightBot player(game);
        if (!player.findRival()) return state.SkipWithError("no fight started");
        game.run(3);
        // Both sums restart together, because the report divides the phases' time by this count of
        // frames.
        game.frameCosts = {};
        phases.reset();
        const double begin = engine::Clock::sinceStart();
        if (!player.playToEnd()) return state.SkipWithError("the fight makes no progress");
        // Scales the cost to 300 s of the clock: 2.4 s of work in a fight of 400 s gives 1.8 s.
        state.SetIterationTime(game.frameCosts.all * 300 / (engine::Clock::sinceStart() - begin));
        state.counters["busiest frame ms"] = game.frameCosts.longestFrame * 1000;
        state.counters["frame us"] = game.frameCosts.all * 1e6 / game.frameCosts.frames;
        phases.report(state, game.frameCosts.frames);
    }
}
BENCHMARK(FiveMinutesOfAFight)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
