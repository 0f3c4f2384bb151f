#pragma once

#include "engine/base/json.h"
#include "engine/script/values.h"

namespace engine {

// JSON as tables. A record of the game becomes an object of its fields.
template <>
struct ScriptConvert<Json> {
    static void push(lua_State* state, const Json& json);
    static Json* take(lua_State* state, int index, ScriptKeep& keep);
};

}  // namespace engine
