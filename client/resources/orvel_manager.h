#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "client/core/patch.h"
#include "client/core/singleton.h"
#include "client/resources/patch_item.h"
#include "engine/script/script.h"

// A patch: a script module that replaces methods of a class when it is loaded.
struct HotfixItem {
    bool enabled = false;
    bool use_script_env = false;
    engine::ScriptValue script_table;  // the patch's own environment; empty if it uses the global one
    std::string file;                  // the module
};

// Runs the game's scripts: the entry module, which adds features, and patches, which replace methods of C++ classes.
// Errors in scripts are logged, and the game goes on. See docs/scripts.md.
class OrvelManager : public Singleton<OrvelManager> {
  public:
    static constexpr const char* controllerPatches = "luaHotfix/controler/";
    static constexpr const char* windowPatches = "luaHotfix/ui/";

    bool luaStart = false;  // scripts set it so that Update() runs in each frame

    // Runs the entry module.
    void Start();
    // Loads a module such as "Manager.GameStart", and calls Init and Run of its global table GameStart. Like
    // DoString(), throws ScriptError if the script fails.
    void RunLua(const std::string& module);
    void DoString(std::string_view text, const std::string& chunk);
    // Returns an empty value if there is no such global.
    engine::ScriptValue GetGlobal(const std::string& name);
    void Update();
    // Removes all patches and ends the script environment. The next use creates a new one.
    void Dispose();

    void SetHotfixList(const std::vector<PatchItem>& patches);
    // Installs the patch with this name, such as "luaHotfix/ui/MailView", at most once in a run. Does nothing if there
    // is none. If the patch fails, the methods that it has replaced are restored.
    template <class T>
    void Hotfix(const std::string& key, T& target, bool useScriptEnv = false) {
        const engine::ScriptValue::Argument self{&engine::scriptType<T>, &target};
        install(key, useScriptEnv ? &self : nullptr);
    }
    void DisposeHotfix(const std::string& key);
    // Returns an environment for one patch: a table that also finds the globals, and has the patched object as `self`.
    engine::ScriptValue getNewScriptEnviroment(const engine::ScriptValue::Argument& target);
    // Replaces a method by a script function, or restores it if `function` is empty. Throws if there is no such method.
    void Replace(const std::string& className, const std::string& method, const engine::ScriptValue& function);

  private:
    engine::Script& environment();
    std::optional<std::string> loadModule(const std::string& module);
    void install(const std::string& key, const engine::ScriptValue::Argument* target);

    std::unique_ptr<engine::Script> m_luaEnv;
    std::map<std::string, HotfixItem> m_hotfixMarkDict;
    std::set<std::string> m_hotfixedList;                 // modules of patches that were loaded in this run
    std::vector<PatchSlotBase*>* m_installing = nullptr;  // replaced by the patch that is being loaded
    double lastGCTime = 0;
};
