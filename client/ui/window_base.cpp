/*
 * Builds windows from script tables and passes their life cycle on to the table's functions. A
 * script creates a window, which is handed to the window manager at once. Its content is made
 * later from the names in the table, and Run() then calls the hooks until ClerLuaFunction()
 * switches them off.
 */
#include "client/ui/window_base.h"

#include "client/core/logger.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/toolkit/package.h"

using engine::ScriptValue;

bool WindowBase::makeContent() {
    return !luaTable || engine::tryOrLog("a window of a script", [this] {
        CreatObject(luaTable["package"].as<std::string>(), luaTable["uiname"].as<std::string>());
    });
}

void WindowBase::CreatObject(const std::string& package, const std::string& comname) {
    Comname = comname;
    UIPackageManager::inst().AddUIPackage(package);
    // Packages are looked up by the last part of the path: "UIRes/MsgBoxUI" gives "MsgBoxUI".
    // Without a slash, npos + 1 wraps to 0 and the whole name is used.
    ui::Component* content = ui::Package::createObject(package.substr(package.rfind('/') + 1), comname);
    if (!content) throw engine::ScriptError("there is no component " + comname + " in " + package);
    setContentPane(content);
    content->makeFullScreen();
    content->center();
    if (!luaTable) return;
    luaTable.set("contentPane", *content);
    luaTable.set("window", *this);
}

void WindowBase::ClerLuaFunction() {
    m_hasFunctions = false;
    Logger::info("Clera Function");
}

bool WindowBase::Run(const char* hook) {
    // Once the functions are off, this is empty and Run() returns false, so the animation hooks
    // fall back to OnShown() and HideImmediately().
    const ScriptValue function = m_hasFunctions ? luaTable[hook] : ScriptValue();
    return function && engine::tryOrLog(hook, [&] { function.call(luaTable); });
}

static WindowBase* createWindow(const ScriptValue& table) {
    auto* window = new WindowBase(table);
    uiWindowManager::inst().Adopt(window);
    return window;
}
OFFER_AS("WindowBase", &createWindow);
OFFER(WindowBase::CreatObject);
OFFER(WindowBase::ClerLuaFunction);
OFFER_FIELD(WindowBase::Comname);
