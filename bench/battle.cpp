// Measures a frame of a battle: a full board with animated heroes and flying shots.
#include <benchmark/benchmark.h>

#include "bench/full_board.h"
#include "bench/limits/limit.h"
#include "engine/base/loop.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/root.h"

using namespace engine;

namespace {

// The second limit refers to the counter that BattleFrame stores under the same name, "drawCalls",
// so both texts must stay equal.
const Limit battle("BattleFrame", 1 * ms), battleCalls("BattleFrame", "drawCalls", 20);
void BattleFrame(benchmark::State& state) {
    Clock::stepByHand(1 / 60.0);
    if (!Device::open({"bench", 1080, 1920, true})) return state.SkipWithError("no OpenGL ES context could be created");
    ui::Root::start();
    FullBoard board(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    int calls = 0;
    for (auto _ : state) {
        board.advance();
        Loop::frame();
        // Keeps the highest count of the frames so far, so that a single expensive frame isn't
        // hidden by cheaper ones, as it would be in an average.
        calls = std::max(calls, Canvas::inst().drawCalls());
    }
    state.counters["drawCalls"] = calls;
}
BENCHMARK(BattleFrame)
    ->ArgNames({"heroes", "shots"})
    ->Args({0, 0})
    ->Args({20, 0})
    ->Args({20, 10})
    ->Unit(benchmark::kMicrosecond);

}  // namespace
