#include "engine/script/json.h"

#include <algorithm>
#include <cmath>

#include "engine/script/operation.h"
#include "engine/script/state.h"

namespace engine {

void ScriptConvert<Json>::push(lua_State* lua, const Json& json) {
    luaL_checkstack(lua, 8, "the JSON text is too deep");
    switch (json.kind()) {
        case Json::Kind::Null:
            return lua_pushnil(lua);
        case Json::Kind::Bool:
            return lua_pushboolean(lua, json.text() == "true");
        case Json::Kind::Number:
            if (lua_stringtonumber(lua, json.text().c_str()) == 0) lua_pushnil(lua);
            return;
        case Json::Kind::Text:
            return ScriptStack::pushText(lua, json.text());
        case Json::Kind::Array:
            return ScriptConvert<std::vector<Json>>::push(lua, json.items());
        case Json::Kind::Object:
            lua_newtable(lua);
            for (const auto& [key, value] : json.members()) {
                ScriptStack::pushText(lua, key);
                push(lua, value);
                lua_rawset(lua, -3);
            }
    }
}

constexpr int mostValues = 1 << 20;

static Json readTable(lua_State* lua, int index, int depth, int& values);

// Tables may share others, so that few of them stand for more values than there is memory.
static Json read(lua_State* lua, int index, int depth, int& values) {
    constexpr int deepest = 100;
    if (depth > deepest || ++values > mostValues) throw ScriptError("the table is too deep or too large for JSON");
    luaL_checkstack(lua, 8, nullptr);
    switch (lua_type(lua, index)) {
        case LUA_TNIL:
            return {};
        case LUA_TBOOLEAN:
            return Json(static_cast<bool>(lua_toboolean(lua, index)));
        case LUA_TNUMBER:
            if (lua_isinteger(lua, index)) return Json(static_cast<long>(lua_tointeger(lua, index)));
            if (!std::isfinite(lua_tonumber(lua, index))) throw ScriptError("JSON has no such number");
            return Json(lua_tonumber(lua, index));
        case LUA_TSTRING:
            return Json(ScriptStack::takeText(lua, index));
        case LUA_TTABLE:
            return readTable(lua, lua_absindex(lua, index), depth + 1, values);
        case LUA_TUSERDATA: {
            pushFields(lua, index);
            Json record = readTable(lua, lua_absindex(lua, -1), depth + 1, values);
            lua_pop(lua, 1);
            return record;
        }
        default:
            ScriptStack::refuse(lua, index, "value for JSON");
    }
}

// An empty table is a list: that is what records mostly have.
static Json readTable(lua_State* lua, int index, int depth, int& values) {
    const auto length = static_cast<lua_Integer>(lua_rawlen(lua, index));
    if (length == 0) lua_pushnil(lua);
    if (length > 0 || !lua_next(lua, index)) {
        Json list = Json::array();
        for (lua_Integer place = 1; place <= length; ++place) {
            lua_rawgeti(lua, index, place);
            list.push(read(lua, -1, depth, values));
            lua_pop(lua, 1);
        }
        return list;
    }
    Json object = Json::object();
    do {
        if (lua_type(lua, -2) != LUA_TSTRING) throw ScriptError("a key of a JSON object must be a text");
        object.set(lua_tostring(lua, -2), read(lua, -1, depth, values));
        lua_pop(lua, 1);
    } while (lua_next(lua, index));
    return object;
}

Json* ScriptConvert<Json>::take(lua_State* lua, int index, ScriptKeep& keep) {
    int values = 0;
    return keep.make<Json>(read(lua, index, 0, values));
}

static Json decode(std::string_view text) {
    const auto mayBeginValue = [](char sign) { return sign == ',' || sign == '[' || sign == '{'; };
    if (std::ranges::count_if(text, mayBeginValue) > mostValues) throw ScriptError("the JSON text is too large");
    std::string fault;
    Json json = Json::parse(text, fault);
    if (!fault.empty()) throw ScriptError("this is no JSON: " + fault);
    return json;
}
OFFER_AS("Json::decode", &decode);
OFFER_AS("Json::encode", [](const Json& value) { return value.dump(); });

void offerJson() {}

}  // namespace engine
