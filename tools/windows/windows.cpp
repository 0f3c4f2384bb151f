/*
 * Gathers the windows of all features and brings the game to a state in which they can be shown.
 * Constructors fill a shared list before main; prepareAll then walks it, and relies on closeAll to
 * clear what the debug commands bring up.
 */
#include "tools/windows/windows.h"

#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/rewards/open_box_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/ui.h"

// The list is created on first use, because static objects in different source files are
// constructed in no fixed order.
std::vector<const FeatureWindows*>& FeatureWindows::all() {
    static std::vector<const FeatureWindows*> list;
    return list;
}

FeatureWindows::FeatureWindows(std::vector<std::string> debugCommands, std::vector<Window> windows)
    : debugCommands(std::move(debugCommands)), windows(std::move(windows)) {
    // Keeps a bare pointer, so the object must stay in place as long as the list is used.
    all().push_back(this);
}

std::vector<FeatureWindows::Window> FeatureWindows::prepareAll(TestGame& game) {
    std::vector<Window> windows;
    for (const FeatureWindows* feature : all()) {
        for (const std::string& gift : feature->debugCommands) game.runDebugCommands({gift});
        windows.insert(windows.end(), feature->windows.begin(), feature->windows.end());
    }
    BattleMainSys::inst().GetBattleChestInfo(0);
    OpenBoxProxy::inst().later.clear();  // drops chests that are shown later, one for each rank reached
    // Windows may turn up late, so closing is repeated: 6 rounds of 4 make 24 seconds, plus the
    // time closeAll runs.
    for (int news = 0; news < 6; ++news) {
        game.run(4);
        closeAll(game);
    }
    return windows;
}

void FeatureWindows::closeAll(TestGame& game) {
    const auto remainsOpen = [&](const ui::Window& window) {
        if (game.shows("MainView")) return window.sortingOrder() <= static_cast<int>(Layer::Frame);
        return window.name == "LoadingView" || window.name == "LoginView";
    };
    OpenBoxProxy::inst().Forget();             // drops the chests for ranks that the debug commands reached
    for (int round = 0; round < 3; ++round) {  // closing a window may open another one
        // Works on a copy of the list, since hiding windows may change the original.
        const std::vector<ui::Widget*> shown = ui::Root::inst().children();
        for (ui::Widget* one : shown)
            if (auto* window = dynamic_cast<ui::Window*>(one); window && !remainsOpen(*window)) window->Hide();
        game.run(0.4);
    }
    if (game.shows("BattleMainView/settingBtn")) game.pressBack();
    if (game.shows("BattleMainView/offersClose")) game.tap("BattleMainView/offersClose");
    // Null when the lobby isn't showing, as at login; then no page is switched.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) {
        frame->ChangeUIView(E_MainViewRelevanceView::BATTLE_MAIN);
        game.run(0.5);
    }
}

std::function<void(TestGame&)> showWindow(const char* window) {
    // Captures only the pointer, so the text must outlive the returned function, as a string
    // literal does.
    return [=](TestGame&) { uiWindowManager::inst().ShowWindow(window); };
}

std::function<void(TestGame&)> tapAll(std::vector<const char*> widgets) {
    return [=](TestGame& game) {
        for (const char* widget : widgets) game.tap(widget);
    };
}
