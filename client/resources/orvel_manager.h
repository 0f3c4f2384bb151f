#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "client/core/patch.h"
#include "client/core/singleton.h"
#include "client/resources/patch_item.h"
#include "engine/script/script.h"

// One patch that the game knows of: a module that replaces methods of a class when it is loaded.
struct HotfixItem {
    bool enabled = false;
    bool use_script_env = false;
    engine::ScriptValue script_table;  // its own, if it has one
    std::string file;                  // the module
};

// The game's scripts: the entry module, which adds to the game, and patches, which mend its classes. What goes wrong in
// them is logged and costs nothing else. docs/scripts.md tells what scripts can do.
class OrvelManager : public Singleton<OrvelManager> {
  public:
    static constexpr const char* controllerPatches = "luaHotfix/controler/";
    static constexpr const char* windowPatches = "luaHotfix/ui/";

    bool luaStart = false;  // scripts may set it: the environment is then stepped every frame

    // Runs the entry module.
    void Start();
    // Loads a module and calls Init and Run of the global table that bears its last name. Throws ScriptError, as
    // DoString does.
    void RunLua(const std::string& module);
    void DoString(std::string_view text, const std::string& chunk);
    // None without such a global.
    engine::ScriptValue GetGlobal(const std::string& name);
    void Update();
    // The next use begins with a new environment and without patches.
    void Dispose();

    void SetHotfixList(const std::vector<PatchItem>& patches);
    // Installs the patch of that name, if there is one; once in a run. One that fails leaves its class as it was.
    template <class T>
    void Hotfix(const std::string& key, T& target, bool useScriptEnv = false) {
        const engine::ScriptValue::Argument self{&engine::scriptType<T>, &target};
        install(key, useScriptEnv ? &self : nullptr);
    }
    void DisposeHotfix(const std::string& key);
    // The table of a patch that has its own: it finds the globals too, and its target as `self`.
    engine::ScriptValue getNewScriptEnviroment(const engine::ScriptValue::Argument& target);
    // Replaces a method, or gives its body back when `function` is none. Throws when no method has the name.
    void Replace(const std::string& className, const std::string& method, const engine::ScriptValue& function);

  private:
    engine::Script& environment();
    std::optional<std::string> loadModule(const std::string& module);
    void install(const std::string& key, const engine::ScriptValue::Argument* target);

    std::unique_ptr<engine::Script> m_luaEnv;
    std::map<std::string, HotfixItem> m_hotfixMarkDict;
    std::set<std::string> m_hotfixedList;                 // modules of patches that were loaded in this run
    std::vector<PatchSlotBase*>* m_installing = nullptr;  // what the patch that is being loaded has replaced
    double lastGCTime = 0;
};
