#include "client/resources/orvel_manager.h"

#include <algorithm>

#include "client/core/logger.h"
#include "client/resources/script_source.h"
#include "engine/base/clock.h"
#include "engine/script/script_routine.h"

using engine::ScriptError;
using engine::ScriptValue;

// Removes all patches of a class after one has failed, because they may rely on each other. If a window has closed
// during the call, keeps them for the next window of its class.
static void handleFault(const PatchSlotBase& slot, const std::string& fault, bool isObjectDestroyed) {
    if (isObjectDestroyed)
        return Logger::logException(std::string(slot.name) + " failed, because its object was destroyed: " + fault);
    const std::string className(slot.className());
    Logger::logException("all patches of " + className + " are removed, because " + slot.name + " failed: " + fault);
    PatchSlotBase::clearClass(className);
}

static engine::Routine playScript(ScriptValue function, PatchSlotBase& slot, const void* const* values, bool& done) {
    engine::ScriptRoutineResult end;
    co_await engine::runScriptRoutine(std::move(function), slot, values, end);
    if (!end.fault.empty()) handleFault(slot, end.fault, end.isObjectDestroyed);
    done = end.fault.empty() || end.isMethodDone || end.isObjectDestroyed;
}

struct ScriptReplacement : PatchBody {
    explicit ScriptReplacement(ScriptValue function) : function(std::move(function)) {}
    bool run(PatchSlotBase& slot, const void* const* values, void (*take)(void* from, void* to),
             void* result) const override {
        const bool wasDestroyed = slot.isDestroyed(values[0]);
        try {
            function.callInsteadOf(slot, values, take, result);
            return true;
        } catch (const ScriptError& error) {
            const bool isObjectDestroyed = !wasDestroyed && slot.isDestroyed(values[0]);
            handleFault(slot, error.what(), isObjectDestroyed);
            return isObjectDestroyed || dynamic_cast<const engine::ScriptErrorAfterMethodRan*>(&error);
        }
    }
    engine::Routine play(PatchSlotBase& slot, const void* const* values, bool& done) const override {
        return playScript(function, slot, values, done);
    }
    ScriptValue function;
};

engine::Script& OrvelManager::environment() {
    if (m_luaEnv) return *m_luaEnv;
    m_luaEnv = std::make_unique<engine::Script>([this](const std::string& module) { return loadModule(module); });
    m_luaEnv->run(
        "LuaDefine = {VEXOR_ANDROID = true, VEXOR_EDITOR = false, VEXOR_STANDALONE = false,"
        " VEXOR_IPHONE = false}",
        "LuaDefine");
    return *m_luaEnv;
}

std::optional<std::string> OrvelManager::loadModule(const std::string& module) {
    std::optional<std::string> text = ScriptSource::load(module);
    if (text && module.find("luaHotfix") != std::string::npos) m_hotfixedList.insert(module);
    return text;
}

void OrvelManager::Start() {
    if (!luaStart) engine::tryOrLog("the entry module", [this] { RunLua("Manager.GameStart"); });
}

void OrvelManager::RunLua(const std::string& module) {
    DoString("require '" + module + "'", "chunk");
    const ScriptValue table = GetGlobal(module.substr(module.rfind('.') + 1));
    for (const char* step : {"Init", "Run"})
        if (const ScriptValue function = table[step]) function.call();
}

void OrvelManager::DoString(std::string_view text, const std::string& chunk) {
    environment().run(text, chunk);
}

ScriptValue OrvelManager::GetGlobal(const std::string& name) {
    return m_luaEnv ? m_luaEnv->global(name.c_str()) : ScriptValue();
}

void OrvelManager::Update() {
    constexpr double GCInterval = 1;
    const double now = engine::Clock::sinceStart();
    if (now - lastGCTime <= GCInterval) return;
    lastGCTime = now;
    environment().collect();
}

void OrvelManager::Dispose() {
    for (engine::ScriptOperation* operation : engine::ScriptOperation::all())
        if (auto* slot = dynamic_cast<PatchSlotBase*>(operation)) slot->clear();
    m_hotfixMarkDict.clear();
    m_hotfixedList.clear();
    m_luaEnv.reset();
}

static bool hasPatchSlots(std::string_view name) {
    return std::ranges::any_of(engine::ScriptOperation::all(), [&](engine::ScriptOperation* operation) {
        return operation->className() == name && dynamic_cast<PatchSlotBase*>(operation);
    });
}

void OrvelManager::SetHotfixList(const std::vector<PatchItem>& patches) {
    for (const PatchItem& patch : patches) {
        m_hotfixMarkDict[patch.path] = {true, false, {}, patch.path};
        if (!hasPatchSlots(patch.path.substr(patch.path.rfind('/') + 1)))
            Logger::error("there is no patchable class with the name of the patch " + patch.path);
    }
}

void OrvelManager::install(const std::string& key, const ScriptValue::Argument* target) {
    const auto found = m_hotfixMarkDict.find(key);
    if (found == m_hotfixMarkDict.end()) return Logger::info("[OrvelManager] Hotfix not found :" + key);
    HotfixItem& item = found->second;
    if (!item.enabled || m_hotfixedList.contains(item.file))
        return Logger::info("[OrvelManager] Hotfix disabled :" + key);
    Logger::info("[OrvelManager] Hotfix applied :" + key);

    std::vector<PatchSlotBase*> replaced;
    const auto outer = std::exchange(m_installing, &replaced);
    const bool isComplete = engine::tryOrLog(key, [&] {
        item.use_script_env = target != nullptr;
        item.script_table = target ? getNewScriptEnviroment(*target) : ScriptValue();
        environment().run("require('" + item.file + "')", key, item.script_table);
    });
    if (!isComplete)
        for (PatchSlotBase* slot : replaced) slot->clear();
    m_installing = outer;
}

ScriptValue OrvelManager::getNewScriptEnviroment(const ScriptValue::Argument& target) {
    const ScriptValue table = environment().makeEnvironment();
    table.set("self", target);
    return table;
}

void OrvelManager::DisposeHotfix(const std::string& key) {
    const auto found = m_hotfixMarkDict.find(key);
    if (found == m_hotfixMarkDict.end()) return Logger::info("[OrvelManager] DisposeHotfix not found :" + key);
    if (!found->second.use_script_env)
        return Logger::info("[OrvelManager] DisposeHotfix didnot use script env :" + key);
    Logger::info("[OrvelManager] DisposeHotfix applied :" + key);
    found->second.script_table = {};
}

void OrvelManager::Replace(const std::string& className, const std::string& method, const ScriptValue& function) {
    const std::vector<PatchSlotBase*> slots = PatchSlotBase::find(className + "::" + method);
    if (slots.empty()) throw ScriptError(className + " has no method " + method + " that scripts can replace");
    for (PatchSlotBase* slot : slots) {
        if (function)
            slot->fill(std::make_shared<ScriptReplacement>(function));
        else
            slot->clear();
        if (m_installing) m_installing->push_back(slot);
    }
}

static void patch(const std::string& className, const std::string& method, const ScriptValue& function) {
    OrvelManager::inst().Replace(className, method, function);
}
OFFER(patch);
OFFER_FIELD(OrvelManager::luaStart);
OFFER(OrvelManager::Start);
OFFER(OrvelManager::RunLua);
OFFER(OrvelManager::DoString);
OFFER(OrvelManager::GetGlobal);
OFFER(OrvelManager::Update);
OFFER(OrvelManager::SetHotfixList);
OFFER_METHOD("OrvelManager::Hotfix", [](OrvelManager& scripts, const std::string& key, ScriptValue target, bool own) {
    scripts.Hotfix(key, target, own);
});
OFFER(OrvelManager::DisposeHotfix);
OFFER_METHOD("OrvelManager::getNewScriptEnviroment", [](OrvelManager& scripts, const ScriptValue& chunkName,
                                                        const ScriptValue& env, const ScriptValue& target) {
    return scripts.getNewScriptEnviroment({&engine::scriptType<ScriptValue>, &target});
});
