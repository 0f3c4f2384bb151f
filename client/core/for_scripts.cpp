#include "client/core/for_scripts.h"

#include "engine/files/archive.h"
#include "engine/files/files.h"

#include <filesystem>

using namespace engine;

// Where the player's logins stand: whoever reads them plays in his name.
static bool holdsLogins(const std::string& file) {
    return file.starts_with("native_") || file.starts_with("preferences.json");
}

DataPath* ScriptConvert<DataPath>::take(lua_State* state, int index, ScriptKeep& keep) {
    std::string path = ScriptStack::takeText(state, index);
    const std::string folder = Files::persistentFolder() + "/";
    if (path.starts_with(folder)) path.erase(0, folder.size());
    if (!staysInside(path)) throw ScriptError("scripts reach no file outside the data folder: " + path);
    const std::string inner = std::filesystem::path(path).lexically_normal().generic_string();
    if (inner.empty() || inner == "." || holdsLogins(inner))
        throw ScriptError("scripts don't reach the player's logins: " + path);
    return keep.make<DataPath>(DataPath{folder + path});
}

FormatValue* ScriptConvert<FormatValue>::take(lua_State* state, int index, ScriptKeep& keep) {
    const ScriptValue value = ScriptStack::takeValue(state, index);
    if (const auto whole = value.maybe<long long>()) return keep.make<FormatValue>(*whole);
    if (const auto fraction = value.maybe<double>()) return keep.make<FormatValue>(*fraction);
    if (const auto flag = value.maybe<bool>(); value && flag) return keep.make<FormatValue>(*flag ? "true" : "false");
    return keep.make<FormatValue>(*keep.make<std::string>(value ? value.as<std::string>() : ""));
}

void ScriptConvert<ScriptTable>::push(lua_State* state, const ScriptTable& value) {
    if (value.table) return ScriptStack::pushValue(state, value.table);
    ScriptStack::pushList(state);
    value.table = ScriptStack::takeValue(state, -1);
}

ScriptTable* ScriptConvert<ScriptTable>::take(lua_State* state, int index, ScriptKeep& keep) {
    ScriptStack::listLength(state, index);  // refuses what is no table
    return keep.make<ScriptTable>(ScriptTable{ScriptStack::takeValue(state, index)});
}
