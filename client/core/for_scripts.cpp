/*
 * Converts values between scripts and the client: file paths, arguments for formatting, and tables
 * that live in game objects. Each read() takes the value at a stack index and returns a pointer to
 * an object made in `keep`, so the caller doesn't own it. A path that breaks the rules ends in a
 * ScriptError.
 */
#include "client/core/for_scripts.h"

#include "engine/files/archive.h"
#include "engine/files/files.h"

#include <filesystem>

using namespace engine;

// Returns whether a file holds the player's logins. Scripts mustn't read them, because they open the player's account.
static bool isLoginFile(const std::string& file) {
    return file.starts_with("native_") || file.starts_with("preferences.json");
}

DataPath* ScriptConverter<DataPath>::read(lua_State* state, int index, ScriptTemporaries& keep) {
    std::string path = ScriptStack::readText(state, index);
    const std::string folder = Files::persistentFolder() + "/";
    if (path.starts_with(folder)) path.erase(0, folder.size());
    if (!isSafeRelativePath(path)) throw ScriptError("scripts can only use files in the data folder, not " + path);
    // The check for login files looks at the start of the path, so "./preferences.json" must
    // become "preferences.json" first.
    const std::string inner = std::filesystem::path(path).lexically_normal().generic_string();
    if (inner.empty() || inner == "." || isLoginFile(inner))
        throw ScriptError("scripts can't use the files with the player's logins: " + path);
    return keep.make<DataPath>(DataPath{folder + path});
}

FormatValue* ScriptConverter<FormatValue>::read(lua_State* state, int index, ScriptTemporaries& keep) {
    const ScriptValue value = ScriptStack::readValue(state, index);
    if (const auto whole = value.asOptional<long long>()) return keep.make<FormatValue>(*whole);
    if (const auto fraction = value.asOptional<double>()) return keep.make<FormatValue>(*fraction);
    if (const auto flag = value.asOptional<bool>(); value && flag)
        return keep.make<FormatValue>(*flag ? "true" : "false");
    // nil becomes an empty text. The string goes into `keep` too, so that it lives as long as the
    // FormatValue made from it.
    return keep.make<FormatValue>(*keep.make<std::string>(value ? value.as<std::string>() : ""));
}

void ScriptConverter<ScriptTable>::push(lua_State* state, const ScriptTable& value) {
    if (value.table) return ScriptStack::pushValue(state, value.table);
    // The first push creates the table and stores it in the object, so later pushes hand out the
    // same one and what scripts put in it stays.
    ScriptStack::pushList(state);
    value.table = ScriptStack::readValue(state, -1);
}

ScriptTable* ScriptConverter<ScriptTable>::read(lua_State* state, int index, ScriptTemporaries& keep) {
    ScriptStack::listLength(state, index);  // throws if it isn't a table
    return keep.make<ScriptTable>(ScriptTable{ScriptStack::readValue(state, index)});
}
