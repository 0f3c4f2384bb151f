#pragma once

#include <string>
#include <type_traits>

#include "engine/base/format.h"
#include "engine/script/operation.h"

// What the operations that are offered to scripts share.

// A path that a script gives. It stays below the data folder, whether it names that or begins there; another one is an
// error of the script.
struct DataPath : std::string {};

template <>
struct engine::ScriptConvert<DataPath> {
    static void push(lua_State* state, const DataPath& path) { ScriptStack::pushText(state, path); }
    static DataPath* take(lua_State* state, int index, ScriptKeep& keep);
};

// A value that a pattern shows: a number or a text.
template <>
struct engine::ScriptConvert<engine::FormatValue> {
    static void push(lua_State* state, const FormatValue& value) { ScriptStack::pushText(state, value.shown({})); }
    static FormatValue* take(lua_State* state, int index, ScriptKeep& keep);
};

// The same function for scripts: what it takes as a const std::string& is a path.
template <auto Function>
struct ForScripts;
template <class R, class... Args, R (*Function)(Args...)>
struct ForScripts<Function> {
    template <class A>
    using Given = std::conditional_t<std::is_same_v<A, const std::string&>, const DataPath&, A>;
    static R call(Given<Args>... args) { return Function(std::forward<Given<Args>>(args)...); }
};
#define OFFER_FILES(function) OFFER_AS(#function, &ForScripts<&function>::call)
