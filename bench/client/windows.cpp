// Measures how long it takes to open a window.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "client/core/game_config.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/root.h"

namespace {

// Opens a message box and draws it once, as the player waits for that, too.
void openMessageBox() {
    MsgBoxContent box;
    box.title = "Quit";
    box.content = "Do you want to leave the game?";
    box.btnText = "Yes";
    box.cancelBtnText = "No";
    box.okBtnClick = [] {};
    MsgBoxController::inst().ShowMsgBox(std::move(box));
    // Skip the fade-in, because only then everything is drawn.
    engine::Clock::stepByHand(0.5);
    // These steps depend on each other: the clock has to move before the tweens can advance by the
    // half second, and the layout has to follow them before the widgets are drawn. Only these
    // phases of a frame are raised, so the time excludes the others.
    engine::Clock::nextFrame();
    engine::Loop::at(engine::Phase::Tweens).raise();
    engine::Loop::at(engine::Phase::Layout).raise();
    engine::ui::Root::drawWidget(&engine::ui::Root::inst(), engine::Canvas::inst(),
                                 engine::Affine::scaling(0.5f, 0.5f));
}

// If destroys is true, each iteration has to build the window anew. Otherwise the hidden window is
// shown again, and only the first iteration may have to build it. The set-up runs once, in the
// first call, and both benchmarks share its result, including a failure.
void openAndHide(benchmark::State& state, bool destroys) {
    static const bool isReady = [] {
        engine::Log::setQuiet(true);
        engine::Files::setPersistentFolder("/tmp/halfboard_bench");
        GameConfig::LanguageId = 10002;
        if (!engine::Device::open({"bench", 540, 960, true})) return false;
        engine::ui::Root::start();
        for (const char* package : {"common", "MsgBoxUI"}) UIPackageManager::inst().AddPackages(package);
        return true;
    }();
    if (!isReady) return state.SkipWithError("no OpenGL ES context could be created");
    engine::Canvas& canvas = engine::Canvas::inst();
    for (auto _ : state) {
        state.PauseTiming();
        // The canvas must have begun its frame before openMessageBox draws to it, but beginning
        // and ending the frame aren't part of opening a window, so the timer is paused for both.
        canvas.begin(540, 960, {0, 0, 0, 1});
        state.ResumeTiming();
        openMessageBox();
        state.PauseTiming();
        canvas.end();
        const MsgBoxView* view = uiWindowManager::inst().Showing<MsgBoxView>();
        if (!view || !view->mContentPane()) return state.SkipWithError("the box didn't open");
        uiWindowManager::inst().HideWindow<MsgBoxView>(destroys);
        // Frees the destroyed windows while the timer is paused, so that this is neither measured
        // nor left to a later iteration.
        engine::Object::freeDestroyed();
        state.ResumeTiming();
    }
}

const Limit newBox("OpenMessageBox", 2 * ms);
void OpenMessageBox(benchmark::State& state) {
    openAndHide(state, true);
}
BENCHMARK(OpenMessageBox)->Unit(benchmark::kMicrosecond)->Iterations(200);

const Limit reopenedBox("ReopenMessageBox", 0.5 * ms);
void ReopenMessageBox(benchmark::State& state) {
    openAndHide(state, false);
}
BENCHMARK(ReopenMessageBox)->Unit(benchmark::kMicrosecond)->Iterations(200);

}  // namespace
