// What the game asks of the processor while nothing happens, and the longest frame on the way there. Run it twice: as
// it is, and with GALLIUM_NOOP=false for drawing without a graphics card.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <ctime>
#include <string_view>

#include "bench/limits/limit.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "tests/play/practice.h"

static double processorSeconds() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

static bool draws() {
    const char* nothing = std::getenv("GALLIUM_NOOP");
    return nothing && std::string_view(nothing) == "false";
}

static const Limit rest("QuietMainFrame", "% of a core at 60 frames", draws() ? 10 : 3);
static const Limit way("QuietMainFrame", "longest frame before, ms", draws() ? 1000 : 8);

static void QuietMainFrame(benchmark::State& state) {
    engine::Log::setQuiet(true);
    Practice game({.width = 1080, .height = 1920, .drawn = true});
    // Up to the first picture nothing can stand still.
    game.run(Practice::Work::limit);
    game.work = {};
    if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
    game.run(5);
    const double onTheWay = game.work.longestFrame;
    constexpr int frames = 600;
    for (auto _ : state) {
        const double before = processorSeconds();
        for (int i = 0; i < frames; ++i) engine::Loop::frame();
        const double used = processorSeconds() - before;
        state.SetIterationTime(used / frames);
        state.counters["% of a core at 60 frames"] = 100 * used / frames * 60;
        state.counters["longest frame before, ms"] = 1000 * onTheWay;
    }
}
BENCHMARK(QuietMainFrame)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
