// Measures the processor load of the idle lobby, and the longest frame until then. Run it twice: as it is, and with
// GALLIUM_NOOP=false to render without a graphics card.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <ctime>
#include <string_view>

#include "bench/limits/limit.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "tests/play/test_game.h"

static double processorSeconds() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

static bool isRendering() {
    const char* setting = std::getenv("GALLIUM_NOOP");
    return setting && std::string_view(setting) == "false";
}

static const Limit idleLoad("IdleLobby", "% of a core at 60 FPS", isRendering() ? 10 : 3);
static const Limit longestStartFrame("IdleLobby", "longest frame before, ms", isRendering() ? 1000 : 8);

static void IdleLobby(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame game({.width = 1080, .height = 1920, .isDrawn = true});
    // Ignore the time until the first frame is shown, as no animation can stutter then.
    game.run(TestGame::FrameCosts::limit);
    game.frameCosts = {};
    if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
    game.run(5);
    const double longestFrame = game.frameCosts.longestFrame;
    constexpr int frames = 600;
    for (auto _ : state) {
        const double before = processorSeconds();
        for (int i = 0; i < frames; ++i) engine::Loop::frame();
        const double used = processorSeconds() - before;
        state.SetIterationTime(used / frames);
        state.counters["% of a core at 60 FPS"] = 100 * used / frames * 60;
        state.counters["longest frame before, ms"] = 1000 * longestFrame;
    }
}
BENCHMARK(IdleLobby)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
