// Measures frames while a list of 1,000 players scrolls. Nearly every Chinese name needs glyphs that aren't in the
// texture yet.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/ui.h"

namespace {

// Counts only the calling thread's work, so sleeping and other threads add nothing.
double processorSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// Makes 2 to 6 letters from the 3500 code points that start at 0x4e00. All of them take three
// bytes in UTF-8, with 4, 6 and 6 bits of the letter: 0x4e00 becomes e4 b8 80.
std::string chineseName(std::mt19937& dice) {
    std::string name;
    for (unsigned left = 2 + dice() % 5; left > 0; --left) {
        const unsigned letter = 0x4e00 + dice() % 3500;
        name += {static_cast<char>(0xe0 | letter >> 12), static_cast<char>(0x80 | (letter >> 6 & 63)),
                 static_cast<char>(0x80 | (letter & 63))};
    }
    return name;
}

// Applies to the slowest single frame, at both scrolling speeds.
const Limit longestFrame("ScrollAThousandChineseNames", "longest, ms", 8);
void ScrollAThousandChineseNames(benchmark::State& state) {
    engine::Clock::stepByHand(1.0 / 60);
    if (!engine::Device::open({"bench", 1080, 1920, true}))
        return state.SkipWithError("no OpenGL ES context could be created");
    // mkdtemp() replaces the X's in this array, so `folder` holds the real path from then on.
    char folder[] = "/tmp/names_bench_XXXXXX";
    const std::string package = std::string(mkdtemp(folder)) + "/ui/Bench";
    std::filesystem::create_directories(package);
    std::ofstream(package + "/package.xml") << R"(<package id="benchpck" name="Bench"/>)";
    std::ofstream(package + "/Row.xml") << R"(<component id="r" kind="label" size="1000,150">
        <text name="title" size="1000,150" font-size="44" color="#ffffff"/></component>)";
    std::ofstream(package + "/Rows.xml") << R"(<component id="l" size="1080,1920">
        <list name="list" size="1000,1900" item="Bench/Row" overflow="scroll"/></component>)";
    // Set before the package is added, so that "Bench" is found among the files just written.
    engine::Files::setContentFolder(folder);
    ui::Root::start();
    ui::Package::add("Bench");
    // Draw some frames first, as the game does behind its loading screen.
    ui::Widget* first = ui::Package::createObject("Bench", "Row");
    first->setText("Loading");
    ui::Root::inst().addChild(first);
    for (int frame = 0; frame < 60; ++frame) {
        engine::Loop::frame();
        engine::Canvas::inst().show();
    }
    ui::Component* window = ui::Package::createObject("Bench", "Rows");
    ui::Root::inst().addChild(window);
    auto* list = window->child<ui::List>("list");
    // The fixed seed gives the same names for each run and argument.
    std::mt19937 dice(1);
    std::vector<std::string> names(1000);
    for (std::string& name : names) name = chineseName(dice);
    // Refers to `names` without copying it, so the list must not draw rows after `names` is gone.
    // Root::end() comes before that.
    list->itemRenderer = [&](int index, ui::Widget* row) { row->setText(names[static_cast<size_t>(index)]); };
    list->setVirtual();
    list->setNumItems(static_cast<int>(names.size()));

    double longest = 0;
    int frame = 0;
    for (auto _ : state) {
        const auto next = std::chrono::steady_clock::now() + std::chrono::milliseconds(16);
        const double before = processorSeconds();
        // A row is 150 high, so this moves by whole rows and starts again after 980, which leaves
        // enough rows below to fill the list. At 12 rows a frame, frame 81 is at row 972 and frame
        // 82 at 984 % 980 = 4.
        list->scrollPane()->setPos(0, static_cast<float>(++frame * state.range(0) % 980 * 150));
        engine::Loop::frame();
        engine::Canvas::inst().show();
        const double used = processorSeconds() - before;
        // Reports processor time as the iteration's time, before any sleep below.
        state.SetIterationTime(used);
        longest = std::max(longest, used);
        // While something is loading, the next frame starts no sooner than 16 ms after this one
        // did, which gives the loading real time to proceed.
        if (engine::Canvas::inst().isLoading()) std::this_thread::sleep_until(next);
    }
    state.counters["longest, ms"] = 1000 * longest;
    // The widgets, packages and objects go before the device. The function runs again for the next
    // argument and opens the device anew.
    ui::Root::end();
    ui::Package::removeAll();
    engine::Object::freeDestroyed();
    engine::Device::close();
    std::filesystem::remove_all(folder);
}
// The fixed number of iterations makes the longest frame comparable between runs, as each covers
// the same scroll positions.
BENCHMARK(ScrollAThousandChineseNames)
    ->ArgName("rows a frame")
    ->Arg(1)
    ->Arg(12)
    ->Iterations(1000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
