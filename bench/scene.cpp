// Measures the engine's own cost in each frame and event, and for reading tables.
#include <benchmark/benchmark.h>

#include <functional>
#include <string>
#include <vector>

#include "bench/limits/limit.h"
#include "engine/base/action.h"
#include "engine/base/clock.h"
#include "engine/base/csv.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/node.h"
#include "tools/source_dir.h"

using namespace engine;

namespace {

// Does next to nothing in its update, so what gets measured is the cost of reaching it.
struct Idle : Behaviour {
    void update() override { ++updates; }
    static long updates;
};
long Idle::updates = 0;

const Limit idleNodes("FrameOf10000IdleNodes", 0.5 * ms);
void FrameOf10000IdleNodes(benchmark::State& state) {
    Clock::stepByHand(1 / 60.0);
    // A hundred parents with a hundred children each; the parents carry no behaviour.
    for (int i = 0; i < 100; ++i) {
        Node* parent = Node::create("parent");
        for (int k = 0; k < 100; ++k) Node::create("node", parent)->addBehaviour<Idle>();
    }
    for (auto _ : state) Loop::frame();
    Node::destroyAll();
    Object::freeDestroyed();
}
BENCHMARK(FrameOf10000IdleNodes)->Unit(benchmark::kMicrosecond);

struct Listener : Object {
    void add(int value) { sum += value; }
    long sum = 0;
};

// Measured against plain calls instead of a fixed time, so the speed of the machine matters
// little.
const Limit raising("RaiseTo10Listeners", 3, "PlainCallsOf10Functions");
void RaiseTo10Listeners(benchmark::State& state) {
    // The event keeps the address of each listener, so the vector has its full size from the start
    // and must not grow.
    std::vector<Listener> all(10);
    Event<int> event;
    for (Listener& one : all) event.add({&one, &Listener::add});
    for (auto _ : state) event.raise(1);
    // Keeps the compiler from dropping the sums, and with them the calls.
    benchmark::DoNotOptimize(all);
}
BENCHMARK(RaiseTo10Listeners);

void PlainCallsOf10Functions(benchmark::State& state) {
    std::vector<Listener> all(10);
    std::vector<std::function<void(int)>> functions;
    // A std::function makes the call indirect, which is a fairer comparison than a call the
    // compiler could inline.
    for (Listener& one : all) functions.emplace_back([&one](int value) { one.add(value); });
    for (auto _ : state)
        for (const auto& function : functions) function(1);
    benchmark::DoNotOptimize(all);
}
BENCHMARK(PlainCallsOf10Functions);

std::vector<std::string> readTableTexts() {
    const std::string folder = sourceDir() + "/content/tables";
    std::vector<std::string> texts;
    for (const std::string& name : Files::list(folder, "*.csv"))
        texts.push_back(Files::read(folder + "/" + name).value_or(""));
    return texts;
}

const Limit reading("ReadAllTables", 3, "SplitAllTables");
void ReadAllTables(benchmark::State& state) {
    const std::vector<std::string> texts = readTableTexts();
    size_t cells = 0;
    for (auto _ : state)
        for (const std::string& text : texts)
            for (CsvReader reader(text); reader.next();) cells += reader.cells().size();
    benchmark::DoNotOptimize(cells);
}
BENCHMARK(ReadAllTables)->Unit(benchmark::kMicrosecond);

// The yardstick for ReadAllTables: it cuts at each comma and line break and knows no quotes, so
// a,"b,c" gives three pieces.
void SplitAllTables(benchmark::State& state) {
    const std::vector<std::string> texts = readTableTexts();
    size_t cells = 0;
    std::vector<std::string_view> record;
    for (auto _ : state)
        for (const std::string_view text : texts)
            for (size_t begin = 0; begin < text.size();) {
                // Clearing keeps the memory, so not every line has to allocate.
                record.clear();
                // A last line without a line break ends with the text.
                size_t lineEnd = std::min(text.find('\n', begin), text.size());
                // The equal sign keeps an empty last cell: in "a," the second round starts at the
                // line's end and records an empty piece. Afterwards begin stands behind the line
                // break, at the next line.
                while (begin <= lineEnd) {
                    const size_t end = std::min(text.find(',', begin), lineEnd);
                    record.push_back(text.substr(begin, end - begin));
                    begin = end + 1;
                }
                cells += record.size();
            }
    benchmark::DoNotOptimize(cells);
}
BENCHMARK(SplitAllTables)->Unit(benchmark::kMicrosecond);

}  // namespace
