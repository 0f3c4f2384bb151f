// What the game asks of the processor while nothing happens, and the longest frame on the way there. Run it twice: as it
// is for drawing without a graphics card, and with GALLIUM_NOOP=true for all but the drawing.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "tests/play/practice.h"

static double processorSeconds(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// Limits: 3 % of one core with GALLIUM_NOOP=true and 10 % without; no frame over 8 ms on the way, once the first picture
// stands.
static void QuietMainFrame(benchmark::State& state) {
    engine::Log::setQuiet(true);
    double began = 0, longest = 0;
    engine::Loop::at(engine::Phase::Input).add([&] { began = processorSeconds(CLOCK_THREAD_CPUTIME_ID); });
    Practice::Options options;
    options.width = 1080;
    options.height = 1920;
    Practice game(options);
    int drawn = 0, shown = 0;
    engine::Loop::at(engine::Phase::Present).add([&] {
        drawn += engine::Canvas::inst().show(engine::Device::screenWidth(), engine::Device::screenHeight());
        if (++shown > 1) longest = std::max(longest, processorSeconds(CLOCK_THREAD_CPUTIME_ID) - began);
    });
    if (!game.enterGame()) state.SkipWithError("the main frame wasn't reached");
    const double onTheWay = longest;
    game.run(5);
    constexpr int frames = 600;
    for (auto _ : state) {
        drawn = 0;
        const double before = processorSeconds(CLOCK_PROCESS_CPUTIME_ID);
        for (int i = 0; i < frames; ++i) engine::Loop::frame();
        const double used = processorSeconds(CLOCK_PROCESS_CPUTIME_ID) - before;
        state.SetIterationTime(used / frames);
        state.counters["% of a core at 60 frames"] = 100 * used / frames * 60;
        state.counters["frames drawn"] = drawn;
        state.counters["longest frame before, ms"] = 1000 * onTheWay;
    }
}
BENCHMARK(QuietMainFrame)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
