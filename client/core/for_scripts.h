#pragma once

#include <string>
#include <type_traits>

#include "engine/base/format.h"
#include "engine/script/operation.h"

// A path that a script passes, relative to the data folder or with that folder's full path. Any other path is an error
// of the script.
struct DataPath : std::string {};

template <>
struct engine::ScriptConverter<DataPath> {
    static void push(lua_State* state, const DataPath& path) { ScriptStack::pushText(state, path); }
    static DataPath* read(lua_State* state, int index, ScriptTemporaries& keep);
};

// Converts a number, text, bool or nil of a script to an argument for engine::format().
template <>
struct engine::ScriptConverter<engine::FormatValue> {
    static void push(lua_State* state, const FormatValue& value) { ScriptStack::pushText(state, value.toText({})); }
    static FormatValue* read(lua_State* state, int index, ScriptTemporaries& keep);
};

// Wraps a function for scripts: its parameters of type const std::string& are treated as paths.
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
// Offers a field that a function computes from its object.
#define OFFER_READER(name, ...) OFFER_ONE(name, fieldReader<+(__VA_ARGS__)>, __COUNTER__)
template <auto Function>
inline constexpr engine::ScriptOperation::Signature fieldReader = asField(engine::scriptMethod<Function>);

// OFFER_VALUE offers a static value, from a variable or a function: PathUtil.HeadIconPath. OFFER_VARIABLE lets scripts
// set the variable, too: Logger.ENABLED = true.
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

// A table that scripts store in an object of the game. Empty until they fill it.
struct ScriptTable {
    mutable engine::ScriptValue table;
};
template <>
struct engine::ScriptConverter<ScriptTable> {
    static void push(lua_State* state, const ScriptTable& value);
    static ScriptTable* read(lua_State* state, int index, ScriptTemporaries& keep);
};
