// Measures the heroes page of a player who owns all heroes: opening it, and a frame while it scrolls.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "bench/limits/limit.h"
#include "client/config/hero_config.h"
#include "client/core/event_ctrl.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/rewards.h"
#include "engine/base/log.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/test_game.h"

static double processorSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// The client can only be started once in a process.
static TestGame& sharedGame() {
    static TestGame game({.isDrawn = true});
    return game;
}

// Both benchmarks call this. The game is entered once and the result kept, even a failure, while
// the heroes are handed in at each call.
static bool enterWithAllHeroes(TestGame& game) {
    static const bool hasEntered = game.enterGame();
    if (!hasEntered) return false;
    GC_Item_Data_Rspd inventory;
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig())
        inventory.itemList.push_back({hero->ID, 10, 5});
    // The reply is made up here and passed in directly, without a request for it.
    EventCtrl::inst().ServerRspd(inventory);
    return true;
}

// The limit includes the first opening.
static const Limit opening("OpenHeroPage", "longest, ms", 5);
static void OpenHeroPage(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame& game = sharedGame();
    if (!enterWithAllHeroes(game)) return state.SkipWithError("the lobby wasn't reached");
    double first = 0, longest = 0;
    for (auto _ : state) {
        // Counts the work done inside ShowWindow itself. What the page puts off to later frames
        // falls into the run below, which isn't measured.
        const double before = processorSeconds();
        uiWindowManager::inst().ShowWindow("HeroView");
        const double used = processorSeconds() - before;
        // Zero means that nothing was measured yet. The first opening is reported apart, as it may
        // have to load what later ones find ready.
        if (first == 0) first = used;
        longest = std::max(longest, used);
        state.SetIterationTime(used);
        game.run(0.5);
        uiWindowManager::inst().HideWindow("HeroView");
        // Lets the closing run its course, so that its work doesn't fall into the next
        // measurement.
        game.run(0.2);
    }
    state.counters["first, ms"] = 1000 * first;
    state.counters["longest, ms"] = 1000 * longest;
}
BENCHMARK(OpenHeroPage)->Iterations(20)->UseManualTime()->Unit(benchmark::kMillisecond);

static const Limit scrolling("ScrollHeroPage", 0.5 * ms);
static void ScrollHeroPage(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame& game = sharedGame();
    if (!enterWithAllHeroes(game)) return state.SkipWithError("the lobby wasn't reached");
    uiWindowManager::inst().ShowWindow("HeroView");
    // Leaves the work of opening behind before the first measured frame.
    game.run(2);
    auto* page = dynamic_cast<ui::List*>(game.find("HeroView/ui_box"));
    float position = 0;
    for (auto _ : state) {
        // Runs through 0, 20, 40 and so on up to 1520, as 1500 still gets another step, and then
        // starts again at 0. The 600 iterations pass over the list almost eight times.
        position = position > 1500 ? 0 : position + 20;
        page->scrollPane()->setPos(0, position);
        // The clock starts after the position is set, so what setPos does at once isn't counted,
        // but the frame that follows is.
        const double before = processorSeconds();
        game.run(1.0 / 60);
        state.SetIterationTime(processorSeconds() - before);
    }
}
BENCHMARK(ScrollHeroPage)->Iterations(600)->UseManualTime()->Unit(benchmark::kMillisecond);
