// Measures the client's infrastructure: methods that scripts can replace, the event bus, the update of all features,
// tables and translations.
#include <benchmark/benchmark.h>

#include <functional>
#include <vector>

#include "bench/limits/limit.h"
#include "client/app/game_manager.h"
#include "client/config/csv_config_proxy.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/patch.h"
#include "client/core/system_registry.h"
#include "client/resources/orvel_manager.h"
#include "client/ui/ui_hepler.h"
#include "engine/base/csv.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/toolkit/root.h"

// Both methods do the same work, except that patchable first passes through the PATCHABLE macro,
// so the difference between their times is the cost of that macro. They must not be inlined, or
// the loops would measure an addition instead of a call.
struct Counter {
    long sum = 0;
    [[gnu::noinline]] void plain(int value) { sum += value; }
    [[gnu::noinline]] void patchable(int value) {
        PATCHABLE(Counter::patchable, value);
        sum += value;
    }
};

// A singleton with replaceable methods, like models and controllers.
struct ScriptedCounter : TSingletonHotfix<ScriptedCounter> {
    int sum = 0;
    [[gnu::noinline]] int add(int value) {
        PATCHABLE(ScriptedCounter::add, value);
        return sum += value;
    }
};

namespace {

void PlainMethod(benchmark::State& state) {
    Counter counter;
    for (auto _ : state) {
        counter.plain(1);
        // Makes the compiler treat memory as used here, so it can't combine the additions of
        // several iterations into one.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainMethod);

// This limit is relative to PlainMethod, so the loops of both benchmarks must differ only in the
// method they call.
const Limit patchable("PatchableMethod", 1, "PlainMethod", 1 * ns);
void PatchableMethod(benchmark::State& state) {
    Counter counter;
    for (auto _ : state) {
        counter.patchable(1);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PatchableMethod);

const Limit replaced("MethodReplacedByScript", 1 * us);
void MethodReplacedByScript(benchmark::State& state) {
    // The patch names the class and the method as texts, so they must match ScriptedCounter::add.
    // It is installed before the loop, which leaves loading the script out of the measured time.
    OrvelManager::inst().DoString("patch('ScriptedCounter', 'add', function(self, value) return value + 1 end)",
                                  "bench");
    for (auto _ : state) benchmark::DoNotOptimize(ScriptedCounter::inst().add(1));
    // The script returns 1 + 1 = 2 for each call and leaves sum alone, while the C++ method would
    // return a sum that grows with each call.
    if (ScriptedCounter::inst().add(1) != 2) state.SkipWithError("the script didn't run");
    OrvelManager::inst().Dispose();
}
BENCHMARK(MethodReplacedByScript);

void PlainCallsOf10Functions(benchmark::State& state) {
    std::vector<Counter> all(10);
    std::vector<std::function<void(int)>> functions;
    // Each function refers to an element of the vector, so the vector must not grow or shrink from
    // here on.
    for (Counter& one : all) functions.emplace_back([&one](int value) { one.plain(value); });
    for (auto _ : state)
        for (const auto& function : functions) function(1);
}
BENCHMARK(PlainCallsOf10Functions);

const Limit raising("RaiseTo10Listeners", 3, "PlainCallsOf10Functions");
void RaiseTo10Listeners(benchmark::State& state) {
    // The listeners are registered by address. They are declared before the bus and therefore
    // destroyed after it, so it never outlives them.
    std::vector<Counter> all(10);
    EventCtrl bus;
    for (Counter& one : all) bus.AddEventListener("EVENT_BATTLEOVER", &one, &Counter::plain);
    for (auto _ : state) bus.TriggerEvent("EVENT_BATTLEOVER", 1);
}
BENCHMARK(RaiseTo10Listeners);

const Limit updates("UpdateAllFeatures", 0.05 * ms);
void UpdateAllFeatures(benchmark::State& state) {
    engine::Log::setQuiet(true);
    engine::Files::setPersistentFolder("/tmp/halfboard_bench");
    engine::ui::Root::start();
    // Called only for its effect: the manager is created before the loop, so that the first update
    // doesn't include this.
    GameManager::inst();
    for (auto _ : state) SystemRegistry::inst().OnUpdate();
}
BENCHMARK(UpdateAllFeatures);

// Returns the texts in the order of TableNames(). A table that can't be loaded gives an empty text
// instead of being left out, because LoadAllTables finds the name of a text by its position.
std::vector<std::string> readTableTexts() {
    std::vector<std::string> all;
    for (const std::string& name : CsvConfigProxy::inst().TableNames())
        all.push_back(engine::loadTextAsset("Config/" + name).value_or(""));
    return all;
}

// Stores all cells, for comparison with LoadAllTables, which does so, too.
void SplitAllTables(benchmark::State& state) {
    const std::vector<std::string> all = readTableTexts();
    for (auto _ : state)
        for (const std::string& text : all) {
            // The rows are created anew for each table, so allocating and freeing the cells is
            // part of the measured time.
            std::vector<std::vector<std::string>> rows;
            for (engine::CsvReader reader(text); reader.next();)
                rows.emplace_back(reader.cells().begin(), reader.cells().end());
            benchmark::DoNotOptimize(rows);
        }
}
BENCHMARK(SplitAllTables)->Unit(benchmark::kMicrosecond);

const Limit loading("LoadAllTables", 3.5, "SplitAllTables");
void LoadAllTables(benchmark::State& state) {
    // The texts are read before the loop, so that only parsing is measured, not file access.
    // all[i] is the text of the table names[i].
    const std::vector<std::string> all = readTableTexts(), names = CsvConfigProxy::inst().TableNames();
    for (auto _ : state)
        for (size_t i = 0; i < all.size(); ++i) CsvConfigProxy::inst().GetCfgManangerByName(names[i])->ReadText(all[i]);
}
// Old rows stay in memory, so limit the number of iterations.
BENCHMARK(LoadAllTables)->Unit(benchmark::kMicrosecond)->Iterations(100);

const Limit translation("TranslateAText", 100 * ns);
void TranslateAText(benchmark::State& state) {
    GameConfig::LanguageId = 10001;
    // Each iteration asks for the same text, so this measures repeated lookups; the cost of a
    // first one disappears in the average.
    for (auto _ : state) benchmark::DoNotOptimize(UIHepler::GetString("A card of a legend."));
}
BENCHMARK(TranslateAText);

}  // namespace
