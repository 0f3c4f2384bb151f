#pragma once

#include "engine/base/json.h"
#include "engine/script/values.h"

namespace engine {

// Converts between JSON and Lua tables. An object of a class becomes a JSON object with its fields.
template <>
struct ScriptConverter<Json> {
    static void push(lua_State* state, const Json& json);
    static Json* read(lua_State* state, int index, ScriptTemporaries& temporaries);
};

}  // namespace engine
