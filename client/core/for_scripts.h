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

// What a pattern or the log shows: a number, a text, a flag or nothing.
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

constexpr engine::ScriptOperation::Signature asField(engine::ScriptOperation::Signature signature) {
    signature.isField = true;
    return signature;
}
// A field of an object that only a function can tell: it takes the object.
#define OFFER_READER(name, ...) OFFER_ONE(name, fieldReader<+(__VA_ARGS__)>, __COUNTER__)
template <auto Function>
inline constexpr engine::ScriptOperation::Signature fieldReader = asField(engine::scriptMethod<Function>);

// A value of a class itself, from a variable or from what a function gives: PathUtil.HeadIconPath. One that scripts may
// set, too: Logger.ENABLED = true.
#define OFFER_VALUE(source) OFFER_VALUE_AS(#source, &source)
#define OFFER_VALUE_AS(name, ...) OFFER_ONE(name, valueField<&valueForScripts<+(__VA_ARGS__)>>, __COUNTER__)
#define OFFER_VARIABLE(variable) \
    OFFER_VALUE(variable);       \
    OFFER_ONE(#variable "=", valueField<&setByScripts<&variable>>, __COUNTER__)
template <auto Source>
auto valueForScripts() {
    if constexpr (std::is_invocable_v<decltype(Source)>)
        return Source();
    else
        return *Source;
}
template <auto Variable>
void setByScripts(decltype(valueForScripts<Variable>()) value) {
    *Variable = std::move(value);
}
template <auto Function>
inline constexpr engine::ScriptOperation::Signature valueField = asField(engine::scriptSignature<Function>);

// A table that scripts keep at an object of the game; empty until they fill it.
struct ScriptTable {
    mutable engine::ScriptValue table;
};
template <>
struct engine::ScriptConvert<ScriptTable> {
    static void push(lua_State* state, const ScriptTable& value);
    static ScriptTable* take(lua_State* state, int index, ScriptKeep& keep);
};
