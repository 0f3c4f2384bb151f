#include "tools/windows/windows.h"

#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/rewards/open_box_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/ui.h"

std::vector<const Windows*>& Windows::all() {
    static std::vector<const Windows*> list;
    return list;
}

Windows::Windows(std::vector<std::string> gifts, std::vector<Window> windows)
    : gifts(std::move(gifts)), windows(std::move(windows)) {
    all().push_back(this);
}

std::vector<Windows::Window> Windows::prepare(Practice& game) {
    std::vector<Window> windows;
    for (const Windows* feature : all()) {
        for (const std::string& gift : feature->gifts) game.debug({gift});
        windows.insert(windows.end(), feature->windows.begin(), feature->windows.end());
    }
    BattleMainSys::inst().GetBattleChestInfo(0);
    OpenBoxProxy::inst().later.clear();  // the chests of all those ranks
    for (int news = 0; news < 6; ++news) {
        game.run(4);
        closeAll(game);
    }
    return windows;
}

void Windows::closeAll(Practice& game) {
    const auto stays = [&](const ui::Window& window) {
        if (game.shows("MainView")) return window.sortingOrder() <= static_cast<int>(Layer::Frame);
        return window.name == "LoadingView" || window.name == "LoginView";
    };
    OpenBoxProxy::inst().Forget();             // a chest for each rank that the gifts bring
    for (int round = 0; round < 3; ++round) {  // some lead to another one
        const std::vector<ui::Widget*> shown = ui::Root::inst().children();
        for (ui::Widget* one : shown)
            if (auto* window = dynamic_cast<ui::Window*>(one); window && !stays(*window)) window->Hide();
        game.run(0.4);
    }
    if (game.shows("BattleMainView/settingBtn")) game.back();
    if (game.shows("BattleMainView/offersClose")) game.tap("BattleMainView/offersClose");
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) {
        frame->ChangeUIView(E_MainViewRelevanceView::BATTLE_MAIN);
        game.run(0.5);
    }
}

std::function<void(Practice&)> show(const char* window) {
    return [=](Practice&) { uiWindowManager::inst().ShowWindow(window); };
}

std::function<void(Practice&)> tap(std::vector<const char*> places) {
    return [=](Practice& game) {
        for (const char* place : places) game.tap(place);
    };
}
