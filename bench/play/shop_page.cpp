// The shop page with all its stalls: what a frame costs while it scrolls from end to end, again and again.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <map>

#include "bench/limits/limit.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/practice.h"

static double threadSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// Other programs make single frames longer, but not the same one each time.
static const Limit scrolling("ScrollShopPage", "slowest place, ms", 2);
static void ScrollShopPage(benchmark::State& state) {
    engine::Log::setQuiet(true);
    Practice game({.drawn = true});
    if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
    game.debug({"cup 900", "coin 100000", "gem 5000"});
    ShopView* page = uiWindowManager::inst().ShowWindow<ShopView>();
    game.run(3);
    ui::ScrollPane& pane = *page->mContentPane()->m_content->scrollPane();
    std::map<float, double> least;
    float way = 0;
    for (auto _ : state) {
        way = way > pane.contentHeight() - pane.viewHeight() ? 0 : way + 30;
        pane.setPos(0, way);
        const double before = threadSeconds();
        game.run(1.0 / 60);
        const double used = threadSeconds() - before;
        least[way] = least.contains(way) ? std::min(least[way], used) : used;
        state.SetIterationTime(used);
    }
    double slowest = 0;
    for (const auto& [place, seconds] : least) slowest = std::max(slowest, seconds);
    state.counters["slowest place, ms"] = 1000 * slowest;
}
BENCHMARK(ScrollShopPage)->Iterations(3000)->UseManualTime()->Unit(benchmark::kMillisecond);
