/*
 * Keeps the windows by name: GetWindow() creates one from its registered class when it is first
 * asked for, ShowWindow() puts it on its layer, and HideWindow() or ForceClose() closes it.
 * Replies of the server can arrive after the player has gone on, so opening times and the time of
 * the last change are compared with the time of the request. Windows report back through
 * NoteChange() and NoteClosed() while they open and close. The list may hold null references to
 * deleted windows, so look at the reference before using it.
 */
#include "client/ui/ui_window_manager.h"

#include <algorithm>
#include <vector>

#include "client/net/net_manager.h"
#include "client/resources/orvel_manager.h"
#include "client/ui/float_tips_view.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/root.h"

using engine::Ref;
using ui::Window;

// What is registered under a window's name. The flag is set while `create` runs and stops a nested
// creation of the same window.
struct WindowClass {
    Layer layer;
    std::function<Window*()> create;
    bool isBeingCreated = false;
};

// Windows keep the selected pages of these controllers for their next opening, until the player logs out.
static struct {
    std::string window, controller;
    int page = -1;  // -1: the first one of the layout
} rememberedPages[] = {
    {"GuildCreateView", "jointypeCon"},  // who can join the guild
    {"HeadView", "selectedCtrl"},        // the tab: avatars or frames
    {"LuckyWheelView", "skipCOn"},       // the check box that skips the spin
    {"RegisterView", "selectCtrl"},      // the consent to the terms
    {"TaskView", "showTypeCtrl"},        // the tab
};
// Windows also keep the texts that the player has written in these fields, because a tap beside the window closes it.
static struct {
    std::string window, field, text = "";
} rememberedTexts[] = {
    {"BindView", "phoneInput"},
    {"GuildCreateView", "desc_input"},
    {"GuildReviewView", "recruitInput"},
    {"RegisterView", "accountInput"},
};

static std::map<std::string, WindowClass>& windowClasses() {
    // Created at the first call, because windows register from other source files during static
    // initialization, whose order across files isn't fixed.
    static std::map<std::string, WindowClass> classes;
    return classes;
}

bool uiWindowManager::Register(const char* name, Layer layer, std::function<Window*()> create) {
    // A name that is already taken keeps its first class, and the result is false.
    return windowClasses().emplace(name, WindowClass{layer, std::move(create)}).second;
}

// Creates the window if needed, but doesn't show it or build its content.
Window* uiWindowManager::GetWindow(const std::string& name) {
    if (const auto known = windowList.find(name); known != windowList.end()) {
        if (known->second) return known->second;
        // The window has been deleted since; drop the dead entry and create a new one.
        windowList.erase(known);
    }
    const auto known = windowClasses().find(name);
    // Return null if a script asks for the window while it is being created.
    if (known == windowClasses().end() || std::exchange(known->second.isBeingCreated, true)) return nullptr;
    Window* window = nullptr;
    // An exception must not skip the next line, or the name would count as being created forever
    // and give null from then on.
    engine::tryOrLog(name, [&] { window = known->second.create(); });
    known->second.isBeingCreated = false;
    if (window) {
        window->name = name;
        // By default a window lives for one opening. This is why the input worth keeping is stored
        // in the tables above.
        window->disposeWhenHidden = true;
        windowList.emplace(name, window);
    }
    return window;
}

// Returns the window to show, or null if there is none. Also puts the main window back on its own layer.
Window* uiWindowManager::prepare(const std::string& name) {
    // Searches the list directly, because GetWindow() would create a main window that doesn't
    // exist yet.
    if (const auto frame = windowList.find("MainView"); frame != windowList.end() && frame->second)
        if (frame->second->isShowing()) frame->second->setSortingOrder(100);
    Window* window = GetWindow(name);
    if (!window) engine::Log::warningOnce("there is no window " + name);
    return window;
}

Window* uiWindowManager::ShowWindow(const std::string& name, const UIShowCallback& OnUIShow) {
    Ref<Window> window = prepare(name);
    // Noted even if the window is already open: asking for it again protects it from a
    // HideWindow() that belongs to an older request.
    m_openedAt[name] = engine::Clock::sinceStart();
    // `OnUIShow` runs only for a window that opens now, not for one that is already showing.
    if (!window || window->isShowing()) return window;
    // Must precede Show(), because NoteChange() reads the order during the opening to recognise
    // waiting windows.
    window->setSortingOrder(static_cast<int>(windowClasses()[name].layer));
    window->Show();
    if (!window) return nullptr;  // the window has deleted itself while it opened
    if (!window->isInitialized()) {
        window->dispose();  // its content couldn't be created
        return nullptr;
    }
    window->Center();
    if (FloatTipsView* tips = Showing<FloatTipsView>()) tips->MakeRoom();
    if (OnUIShow) OnUIShow();
    return window;
}

Window* uiWindowManager::ShowWindow(const std::string& name, Layer layer) {
    Window* window = ShowWindow(name);
    // Applies to a window that was already open too. During the opening itself the window still
    // has its registered layer.
    if (window) window->setSortingOrder(static_cast<int>(layer));
    return window;
}

Window* uiWindowManager::AutoPopWindow(const std::string& name) {
    Window* window = GetWindow(name);
    // Set before the show, so that NoteChange() doesn't take the opening for an action of the
    // player. A window that is already open keeps its flag.
    if (window && !window->isShowing()) window->isAutoPop = true;
    return ShowWindow(name);
}

Window* uiWindowManager::PopupWindow(const std::string& name, const UIShowCallback& OnUIShow) {
    Ref<Window> window = prepare(name);
    // Unlike ShowWindow(), this neither sets a layer nor notes an opening time.
    if (!window || window->isShowing()) return window;
    ui::Root::inst().showPopup(window);
    if (OnUIShow) OnUIShow();
    return window;
}

void uiWindowManager::HideWindow(const std::string& name, bool dispose) {
    // Always close windows from Layer::Matching on: the game opens them by itself, not the player.
    const auto known = windowClasses().find(name);
    const bool isPlayersChoice = known != windowClasses().end() && known->second.layer < Layer::Matching;
    // Leaves a window open that the player opened after the request was sent: with a request at 10
    // s and an opening at 12 s, the call does nothing. While CloseNow() is closing a window, the
    // age doesn't matter, so a window can close others along with itself.
    if (!isPlayersChoice || !IsNewerThanRequest(name) || m_isClosingWindow) ForceClose(name, dispose);
}

bool uiWindowManager::IsNewerThanRequest(const std::string& name) const {
    const auto opened = m_openedAt.find(name);
    // Equal times count as not newer, and so does a window without a noted opening.
    return opened != m_openedAt.end() && opened->second > NetManager::inst().RequestTime();
}

void uiWindowManager::ForceClose(const std::string& name, bool dispose) {
    Window* window = GetWindow(name);
    if (!window || !window->isShowing()) return;
    if (dispose) {
        // The window is still showing here, so this only takes it off the list and marks it; the
        // Hide() below leads to its disposal.
        DestroyWindow(name);
        OrvelManager::inst().DisposeHotfix(OrvelManager::windowPatches + name);
    }
    window->Hide();
}

void uiWindowManager::DestroyWindow(const std::string& name) {
    // The entry goes at once, so the next GetWindow() creates a fresh window even while the old
    // one is still closing.
    const auto known = windowList.extract(name);
    if (!known || !known.mapped()) return;
    if (known.mapped()->isShowing())
        known.mapped()->disposeWhenHidden = true;
    else
        known.mapped()->dispose();
}

bool uiWindowManager::IsAlreadyShowed(const std::string& name) {
    const auto known = windowList.find(name);
    return known != windowList.end() && known->second && known->second->isShowing();
}

bool uiWindowManager::HasPlayerMovedOn() const {
    return HasPlayerMovedOn(NetManager::inst().RequestTime());
}

void uiWindowManager::RestoreInput(const Window& window) {
    // Page -1 leaves the choice to the layout. Texts are written back even if empty.
    for (const auto& one : rememberedPages)
        if (window.name == one.window && one.page >= 0)
            window.contentPane()->controller(one.controller)->setSelectedIndex(one.page);
    for (const auto& one : rememberedTexts)
        if (window.name == one.window) window.contentPane()->child(one.field)->setText(one.text);
}

void uiWindowManager::CloseNow(Window& window) {
    // Keeps the former value for nested closings: if window A closes B from its hook, the flag is
    // still true for A after B is done.
    const bool isInner = std::exchange(m_isClosingWindow, true);
    window.HideImmediately();
    m_isClosingWindow = isInner;
}

void uiWindowManager::NoteClosed(const Window& window) {
    if (!window.isInitialized()) return;  // it has never opened
    for (auto& one : rememberedPages)
        if (window.name == one.window) one.page = window.contentPane()->controller(one.controller)->selectedIndex();
    for (auto& one : rememberedTexts)
        if (window.name == one.window) one.text = window.contentPane()->child(one.field)->text();
    // Compares addresses, not names, since a new window may already have this name. Windows that
    // aren't disposed stay listed and keep their content.
    std::erase_if(windowList, [&](const auto& entry) { return entry.second == &window && window.disposeWhenHidden; });
}

void uiWindowManager::NoteChange(const Window& window) {
    const bool isForWaiting = window.sortingOrder() >= static_cast<int>(Layer::Waiting);
    // Changes made while replies are handled, waiting windows and automatic pop-ups don't count as
    // the player moving on.
    const bool isPlayersChoice = !NetManager::inst().isHandlingReplies() && !isForWaiting && !window.isAutoPop;
    if (isPlayersChoice) m_changedAt = engine::Clock::sinceStart();
}

bool uiWindowManager::IsOnTop(const std::string& name) {
    if (!IsAlreadyShowed(name)) return false;
    const int order = windowList[name]->sortingOrder();
    // Windows that let taps through don't cover others, nor do those of equal order: two windows
    // at 100 are both on top.
    return std::ranges::none_of(windowList, [order](const auto& entry) {
        const Ref<Window>& window = entry.second;
        return window && window->isShowing() && window->touchable() && window->sortingOrder() > order;
    });
}

void uiWindowManager::HideAllWindow(bool dispose) {
    isHideAllWindow = true;
    // Works on a copy, because closing a window erases its entry through NoteClosed(). References
    // to windows deleted along the way turn null in the copy.
    const std::map<std::string, Ref<Window>> allWindows = windowList;
    // Emptied before the hooks run, so a window that a hook asks for is a new one, which the loop
    // below doesn't touch.
    if (dispose) windowList.clear();
    for (const auto& [name, window] : allWindows) {
        if (!window) continue;
        const bool showing = window->isShowing();
        if (dispose) window->disposeWhenHidden = true;
        // Hidden windows must be disposed by hand, as no hide will follow for them. An error in
        // one window doesn't keep the others open.
        if (showing)
            engine::tryOrLog(name, [&] { window->Hide(); });
        else if (dispose)
            window->dispose();
    }
    isHideAllWindow = false;
}

void uiWindowManager::InstallPatches() {
    const std::map<std::string, Ref<Window>> allWindows = windowList;
    // Windows without content are left out, because makeContent() installs their patches later.
    for (const auto& [name, window] : allWindows)
        if (window && window->isInitialized()) OrvelManager::inst().Hotfix(OrvelManager::windowPatches + name, *window);
}

void uiWindowManager::RemoveAllUI() {
    const std::map<std::string, Ref<Window>> allWindows = std::move(windowList);
    // A moved-from map has no guaranteed content, so it is cleared explicitly.
    windowList.clear();
    for (const auto& [name, window] : allWindows)
        if (window) window->dispose();
    // Comes after the disposal, so that no input noted while the windows close reaches the next
    // player.
    for (auto& one : rememberedPages) one.page = -1;
    for (auto& one : rememberedTexts) one.text.clear();
}

void uiWindowManager::Adopt(Window* window) {
    static int count = 0;
    // GetWindow() drops a dead entry only when its name is asked for again. The numbered names
    // given here don't repeat, so dead entries are removed at each adoption.
    std::erase_if(windowList, [](const auto& entry) { return !entry.second; });
    window->name = "script window " + std::to_string(++count);
    windowList.emplace(window->name, window);
}

void uiWindowManager::ShowLuaWindowView(const std::string& viewType, int param) {
    const engine::ScriptValue scripts = OrvelManager::inst().GetGlobal("GameCtrlManager");
    // The table is passed as the first argument, as a script method expects. Without this function
    // nothing opens.
    if (const engine::ScriptValue open = scripts["EnterMediator"])
        engine::tryOrLog(viewType, [&] { open.call(scripts, viewType, param); });
}

using Callback = uiWindowManager::UIShowCallback;
OFFER_METHOD("uiWindowManager::ShowWindow", [](uiWindowManager& windows, const std::string& name, Callback OnUIShow) {
    return windows.ShowWindow(name, OnUIShow);
});
OFFER_METHOD("uiWindowManager::ShowWindow",
             [](uiWindowManager& windows, const std::string& name, bool autoPop, Callback OnUIShow) {
                 Window* window = windows.GetWindow(name);
                 // Sets the flag either way, whereas AutoPopWindow() only turns it on. It must be
                 // set before the show, which reads it.
                 if (window && !window->isShowing()) window->isAutoPop = autoPop;
                 return windows.ShowWindow(name, OnUIShow);
             });
OFFER_METHOD("uiWindowManager::PopupWindow", [](uiWindowManager& windows, const std::string& name, Callback OnUIShow) {
    return windows.PopupWindow(name, OnUIShow);
});
// Creates the content too, because a window's methods rely on it.
OFFER_METHOD("uiWindowManager::GetWindow", [](uiWindowManager& windows, const std::string& name) -> Window* {
    Window* window = windows.GetWindow(name);
    return window && window->Init() ? window : nullptr;
});
// Scripts close a window even while an older reply is handled.
OFFER_METHOD("uiWindowManager::HideWindow", [](uiWindowManager& windows, const std::string& name, bool dispose) {
    windows.ForceClose(name, dispose);
});
OFFER_METHOD("uiWindowManager::IsAlreadyShowed",
             [](uiWindowManager& windows, const std::string& name) { return windows.IsAlreadyShowed(name); });
OFFER(uiWindowManager::DestroyWindow);
OFFER(uiWindowManager::HideAllWindow);
OFFER(uiWindowManager::RemoveAllUI);
OFFER_FIELD(uiWindowManager::isHideAllWindow);
OFFER(uiWindowManager::ShowLuaWindowView);
// Accepts the call but does nothing, since makeContent() installs the patches of a window itself.
OFFER_METHOD("uiWindowManager::checkNeedHotfix", [](uiWindowManager&, const std::string&, Window*) {});
OFFER_METHOD("uiWindowManager::checkNeedDisposeHotfix",
             [](uiWindowManager&, const std::string& name) { OrvelManager::inst().DisposeHotfix(name); });
