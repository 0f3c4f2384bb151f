// Measures the UI toolkit: opening a large window, idle widgets, drawing, scrolling.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "bench/limits/limit.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/ui.h"

namespace {

// Writes the layout of a window with `count` children of common kinds. Some have controller pages and relations.
void writeWindow(const std::string& folder, int count) {
    // The folders have to exist first: std::ofstream doesn't create missing ones, and its failure
    // would go unnoticed here.
    std::filesystem::create_directories(folder + "/ui/Bench");
    std::ofstream(folder + "/ui/Bench/package.xml") << R"(<package id="benchpck" name="Bench"/>)";
    std::ofstream(folder + "/ui/Bench/Press.xml") << R"(<component id="p" kind="button" size="100,60">
        <controller name="button" pages="up,down"/><graph name="back" size="100,60" fill="#336699"/></component>)";
    // This stream is closed when the function returns, so the whole layout is on disk before
    // TestPackage adds the package.
    std::ofstream out(folder + "/ui/Bench/Window.xml");
    out << R"(<component id="w" size="1080,1920"><controller name="c" pages="0,1,2"/>)";
    for (int i = 0; i < count; ++i) {
        // Places the children in 20 columns, 50 apart, with rows 40 apart. Child 45 gets x = 45 %
        // 20 * 50 = 250 and y = 45 / 20 * 40 = 80.
        const std::string attributes = "name=\"n" + std::to_string(i) + "\" at=\"" + std::to_string(i % 20 * 50) + "," +
                                       std::to_string(i / 20 * 40) + "\"";
        // The order of these tests decides the mix, because a number such as 20 matches several of
        // them. Of 20 children in a row, 2 are buttons (0, 10), 4 are texts (4, 8, 12, 16), 2 are
        // graphs that depend on the controller's page (5, 15) and 12 are graphs whose width
        // follows the parent.
        if (i % 10 == 0)
            out << "<button " << attributes << " component=\"Bench/Press\"/>";
        else if (i % 4 == 0)
            out << "<text " << attributes << " size=\"200,40\" text=\"Reward " << i << "\" relate=\"parent: right\"/>";
        else if (i % 5 == 0)
            out << "<graph " << attributes
                << " size=\"40,30\" fill=\"#ff8800\"><page of=\"c\" is=\"1\" visible=\"no\"/></graph>";
        else
            out << "<graph " << attributes << " size=\"40,30\" fill=\"#ff8800\" relate=\"parent: width\"/>";
    }
    out << "</component>";
}

// Owns a temporary content folder with the package in it, and the running ui::Root, for as long as
// one benchmark function runs. Widgets created from the package must not be used after it goes out
// of scope.
struct TestPackage {
    explicit TestPackage(int count) {
        // mkdtemp replaces the X's in place, so the name has to be a writable array and not a
        // string literal.
        char name[] = "/tmp/toolkit_bench_XXXXXX";
        folder = mkdtemp(name);
        writeWindow(folder, count);
        engine::Files::setContentFolder(folder);
        ui::Root::start();
        ui::Package::add("Bench");
    }
    // Takes things down in the reverse order of their use: first the widgets under the root, then
    // the packages that they came from, then the destroyed objects, and last the files.
    ~TestPackage() {
        ui::Root::end();
        ui::Package::removeAll();
        engine::Object::freeDestroyed();
        std::filesystem::remove_all(folder);
    }
    std::string folder;
};

// Includes the first time that the window is drawn.
const Limit opening("OpenWindowOf300", 5 * ms);
void OpenWindowOf300(benchmark::State& state) {
    // Checked before the content is created, so a skipped run leaves no temporary folder behind.
    if (!engine::Device::open({"bench", 540, 960, true}))
        return state.SkipWithError("no OpenGL ES context could be created");
    TestPackage content(300);
    engine::Canvas& canvas = engine::Canvas::inst();
    for (auto _ : state) {
        // Beginning and ending the canvas stays outside the measured time, both here and below.
        state.PauseTiming();
        canvas.begin(540, 960, {0, 0, 0, 1});
        state.ResumeTiming();
        auto* window = new ui::Window;
        window->setContentPane(ui::Package::createObject("Bench", "Window"));
        window->Show();
        window->contentPane()->makeFullScreen();
        // Half scale fits the layout of 1080 x 1920 into the canvas of 540 x 960.
        ui::Root::drawWidget(window, canvas, engine::Affine::scaling(0.5f, 0.5f));
        state.PauseTiming();
        canvas.end();
        // Without this, the windows of all 200 rounds would pile up and later rounds would run
        // under other conditions than the first.
        window->dispose();
        engine::Object::freeDestroyed();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenWindowOf300)->Unit(benchmark::kMillisecond)->Iterations(200);

// Runs all phases of a frame except drawing.
const Limit idleWidgets("FrameOf2000IdleWidgets", 0.5 * ms);
// Needs no graphics device, because nothing is drawn. The window is created once before the loop,
// so its construction isn't measured.
void FrameOf2000IdleWidgets(benchmark::State& state) {
    TestPackage content(2000);
    ui::Root::inst().addChild(ui::Package::createObject("Bench", "Window"));
    for (auto _ : state)
        for (const engine::Phase phase : {engine::Phase::Input, engine::Phase::Behaviours, engine::Phase::Routines,
                                          engine::Phase::Tweens, engine::Phase::Layout})
            engine::Loop::at(phase).raise();
}
BENCHMARK(FrameOf2000IdleWidgets)->Unit(benchmark::kMillisecond);

// Measures the processor's work only, not that of the graphics card.
void Draw2000Widgets(benchmark::State& state) {
    if (!engine::Device::open({"bench", 540, 960, true}))
        return state.SkipWithError("no OpenGL ES context could be created");
    TestPackage content(2000);
    // Added to the root once. The loop then draws the root with everything below it, so the rounds
    // repeat the same work.
    ui::Root::inst().addChild(ui::Package::createObject("Bench", "Window"));
    engine::Canvas& canvas = engine::Canvas::inst();
    for (auto _ : state) {
        state.PauseTiming();
        canvas.begin(540, 960, {0, 0, 0, 1});
        state.ResumeTiming();
        ui::Root::drawWidget(&ui::Root::inst(), canvas, engine::Affine::scaling(0.5f, 0.5f));
        state.PauseTiming();
        canvas.end();
        state.ResumeTiming();
    }
}
BENCHMARK(Draw2000Widgets)->Unit(benchmark::kMillisecond)->Iterations(200);

// A list of 10,000 rows must scroll about as fast as one of 100.
const Limit scrolling("ScrollAList/10000", 1.5, "ScrollAList/100");
// Scrolls by less than one row per round and lays the list out again. The number of rows comes
// from the benchmark's argument.
void ScrollAList(benchmark::State& state) {
    TestPackage content(1);
    // TestPackage serves here for its folder and its cleanup; its own window isn't used. These
    // unnamed streams close at the end of their statements, so both files are complete before the
    // package is added again.
    std::ofstream(content.folder + "/ui/Bench/Row.xml")
        << R"(<component id="r" size="400,60"><text name="title" size="400,60"/></component>)";
    std::ofstream(content.folder + "/ui/Bench/Rows.xml") << R"(<component id="l" size="400,900">
        <list name="list" size="400,900" item="Bench/Row" overflow="scroll"/></component>)";
    // The constructor of TestPackage added the package before Row.xml and Rows.xml existed, so it
    // has to be loaded anew.
    ui::Package::removeAll();
    ui::Package::add("Bench");
    ui::Component* window = ui::Package::createObject("Bench", "Rows");
    ui::Root::inst().addChild(window);
    auto* list = window->child<ui::List>("list");
    // Set before the number of items, so that the list can fill its rows as soon as it knows how
    // many there are.
    list->itemRenderer = [](int index, ui::Widget* row) { row->setText(std::to_string(index)); };
    list->setVirtual();
    list->setNumItems(static_cast<int>(state.range(0)));
    float position = 0;
    for (auto _ : state) {
        // Runs through 25, 50 and so on up to 4025, then starts again at 0. With 100 rows of 60,
        // the content is 6000 high and the view 900, so even the short list can scroll that far.
        position = position > 4000 ? 0 : position + 25;
        list->scrollPane()->setPos(0, position);
        engine::Loop::at(engine::Phase::Layout).raise();
    }
    // A view of 900 shows about 15 rows of 60. A list that created a widget for each item would
    // have at least 100 children, and its times would say nothing about virtual scrolling.
    if (list->children().empty() || list->children().size() > 50) state.SkipWithError("the list isn't virtual");
}
// The arguments become part of the names, ScrollAList/100 and ScrollAList/10000, by which the
// limit above refers to them.
BENCHMARK(ScrollAList)->Arg(100)->Arg(10000)->Unit(benchmark::kMicrosecond);

}  // namespace
