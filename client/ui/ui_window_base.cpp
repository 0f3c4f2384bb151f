/*
 * Drives a feature window through its life: makeContent() builds the content once,
 * DoShowAnimation() and DoHideAnimation() frame each opening, and onScreenChanged() finishes the
 * closing. At each stage the hook in the scripts' table runs before the window's own. The window
 * manager is told of openings and closings, which it needs to judge late replies and to keep the
 * player's input.
 */
#include "client/ui/ui_window_base.h"

#include "client/core/event_ctrl.h"
#include "client/core/for_scripts.h"
#include "client/core/game_event_type.h"
#include "client/resources/orvel_manager.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"

using engine::Log;

std::string FeatureWindow::packagename() const {
    const std::string url = URL();
    const size_t begin = url.find("//");
    if (begin == std::string::npos) return {};
    const size_t slash = url.find('/', begin + 2);
    if (slash != std::string::npos) return url.substr(begin + 2, slash - begin - 2);
    if (url.size() <= 13) return {};
    const ui::Package* package = ui::Package::byId(url.substr(5, 8));
    return package ? package->name() : "";
}

std::string FeatureWindow::componentname() const {
    const ui::PackageComponent* item = ui::Package::componentByUrl(URL());
    return item ? item->name : "";
}

bool FeatureWindow::makeContent() {
    // Patches come first, so that they already apply to OnInit.
    OrvelManager::inst().Hotfix(OrvelManager::windowPatches + name, *this);
    const std::string package = packagename();
    // The package must be there before componentname() looks up its item.
    if (!package.empty()) UIPackageManager::inst().AddPackages(package);
    const std::string component = componentname();
    ui::Component* content = component.empty() ? nullptr : ui::Package::createObject(package, component);
    if (!content) {
        Log::error("componentname 创建失败： " + name + " " + URL());
        return false;
    }
    setContentPane(content);
    content->setPosition(0, 0, -500);
    content->makeFullScreen();
    content->center();
    // Needs the content pane, and comes before the script's OnInit, which thus sees the restored
    // pages and texts.
    uiWindowManager::RestoreInput(*this);
    luaWindow = OrvelManager::inst().GetGlobal(name);
    if (luaWindow) luaWindow.set("mContentPane", *content);
    callScriptHook("OnInit");
    return true;
}

void FeatureWindow::callScriptHook(const char* hook) {
    // A window without a script table, or a table without this hook, is skipped. An error in a
    // script is logged and doesn't stop the native steps.
    if (luaWindow)
        engine::tryOrLog(name + "." + hook, [&] {
            if (const engine::ScriptValue function = luaWindow[hook]) function.call(luaWindow);
        });
}

void FeatureWindow::DoShowAnimation() {
    uiWindowManager::inst().NoteChange(*this);
    callScriptHook("AddListeners");
    engine::tryOrLog(name, [this] { AddListeners(); });
    // Comes after AddListeners(), which may call CloseOnEscape(). The subscription ends with
    // m_listening at the hide, so each show makes it again.
    if (m_closesOnEscape) m_listening.to(GameEventType::EVENT_CLICK_ESCAPE, this, &FeatureWindow::hideByKey);
    // OnShown() doesn't wait for this transition; OpenAnimComplete() marks its end.
    if (m_WindowOpen) m_WindowOpen->play({this, &FeatureWindow::OpenAnimComplete});
    callScriptHook("OnShown");
    engine::tryOrLog(name, [this] { OnShown(); });
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWWINDOW);
}

void FeatureWindow::DoHideAnimation() {
    // A page of the lobby is hidden only after the next one has slid in. That one was noted when the player chose it.
    if (sortingOrder() != static_cast<int>(Layer::Page)) uiWindowManager::inst().NoteChange(*this);
    callScriptHook("RemoveListeners");
    // Listeners go before the close transition, so a window that is still fading out no longer
    // reacts to events.
    RemoveListeners();
    if (m_WindowClose)
        m_WindowClose->play({this, &FeatureWindow::HideImmediately});
    else
        uiWindowManager::inst().CloseNow(*this);
}

void FeatureWindow::onScreenChanged(bool onScreen) {
    Window::onScreenChanged(onScreen);
    engine::Canvas::inst().holdFrame();
    // With a parent the window has only come on screen or is covered along with it; the steps
    // below are for a real close.
    if (parent()) return;
    // Reads the input from the content, and takes a window that will be disposed off the manager's
    // list, before the script's OnHide runs.
    uiWindowManager::inst().NoteClosed(*this);
    callScriptHook("OnHide");
}

void FeatureWindow::CloseBy(std::initializer_list<ui::Widget*> widgets) {
    for (ui::Widget* widget : widgets) widget->onClick.set({this, &FeatureWindow::Hide});
    CloseOnEscape();
}

OFFER(FeatureWindow::URL);
OFFER(FeatureWindow::packagename);
OFFER(FeatureWindow::componentname);
OFFER_FIELD(FeatureWindow::isBase);
OFFER_FIELD(FeatureWindow::m_WindowOpen);
OFFER_FIELD(FeatureWindow::m_WindowClose);
OFFER_FIELD(FeatureWindow::CoverBg);
OFFER_FIELD(FeatureWindow::luaWindow);
OFFER_READER("FeatureWindow::mContentPane", [](const FeatureWindow& window) { return window.contentPane(); });
