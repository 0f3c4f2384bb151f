// Measures frames of the shop page while it scrolls from top to bottom, again and again.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <map>

#include "bench/limits/limit.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/test_game.h"

static double threadSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// Other programs can delay a frame, but not at the same position each time: so take the fastest time of each.
static const Limit scrolling("ScrollShopPage", "slowest place, ms", 2);
static void ScrollShopPage(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame game({.isDrawn = true});
    if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
    game.runDebugCommands({"cup 900", "coin 100000", "gem 5000"});
    ShopView* page = uiWindowManager::inst().ShowWindow<ShopView>();
    game.run(3);
    ui::ScrollPane& pane = *page->mContentPane()->m_content->scrollPane();
    std::map<float, double> fastest;
    float position = 0;
    for (auto _ : state) {
        position = position > pane.contentHeight() - pane.viewHeight() ? 0 : position + 30;
        pane.setPos(0, position);
        const double before = threadSeconds();
        game.run(1.0 / 60);
        const double used = threadSeconds() - before;
        fastest[position] = fastest.contains(position) ? std::min(fastest[position], used) : used;
        state.SetIterationTime(used);
    }
    double slowest = 0;
    for (const auto& [position, seconds] : fastest) slowest = std::max(slowest, seconds);
    state.counters["slowest place, ms"] = 1000 * slowest;
}
BENCHMARK(ScrollShopPage)->Iterations(3000)->UseManualTime()->Unit(benchmark::kMillisecond);
