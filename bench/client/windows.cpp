// What a player waits for when a window opens.
#include <benchmark/benchmark.h>

#include "client/core/game_config.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/toolkit/root.h"

namespace {

void open() {
    MsgBoxContent box;
    box.title = "Quit";
    box.content = "Do you want to leave the game?";
    box.btnText = "Yes";
    box.cancelBtnText = "No";
    box.okBtnClick = [] {};
    MsgBoxController::inst().ShowMsgBox(std::move(box));
    engine::Loop::at(engine::Phase::Layout).raise();
}

void start() {
    static const bool once = [] {
        engine::Log::setQuiet(true);
        engine::Files::setPersistentFolder("/tmp/halfboard_bench");
        GameConfig::LanguageId = 10002;
        engine::ui::Root::start();
        UIPackageManager::inst().AddPackages("MsgBoxUI");
        return true;
    }();
    (void)once;
}

// Limit: 2 ms.
void OpenANewMessageBox(benchmark::State& state) {
    start();
    for (auto _ : state) {
        open();
        state.PauseTiming();
        uiWindowManager::inst().HideWindow<MsgBoxView>(true);
        engine::Object::releaseDestroyed();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenANewMessageBox)->Unit(benchmark::kMicrosecond);

// Limit: 0.5 ms.
void OpenAKeptMessageBox(benchmark::State& state) {
    start();
    for (auto _ : state) {
        open();
        state.PauseTiming();
        uiWindowManager::inst().HideWindow<MsgBoxView>();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenAKeptMessageBox)->Unit(benchmark::kMicrosecond);

}  // namespace
