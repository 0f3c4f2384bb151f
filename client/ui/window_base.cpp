#include "client/ui/window_base.h"

#include "client/resources/ui_package_manager.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/toolkit/package.h"

using engine::ScriptValue;

bool WindowBase::makeContent() {
    ui::Component* content = nullptr;
    const bool isWhole = engine::guarded("a window of a script", [&] {
        const auto package = luaTable["package"].as<std::string>(), component = luaTable["uiname"].as<std::string>();
        UIPackageManager::inst().AddUIPackage(package);
        content = ui::Package::createObject(package.substr(package.rfind('/') + 1), component);
        if (!content) throw engine::ScriptError("there is no component " + component + " in " + package);
        setContentPane(content);
        content->makeFullScreen();
        content->center();
        luaTable.set("contentPane", *content);
        luaTable.set("window", *this);
    });
    return isWhole;
}

bool WindowBase::Run(const char* hook) {
    const ScriptValue function = luaTable[hook];
    return function && engine::guarded(hook, [&] { function.call(luaTable); });
}

static WindowBase* make(const ScriptValue& table) {
    auto* window = new WindowBase(table);
    uiWindowManager::inst().Adopt(window);
    return window;
}
OFFER_AS("WindowBase", &make);
