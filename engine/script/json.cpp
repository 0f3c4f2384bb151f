/*
 * Turns parsed JSON into Lua values and Lua values back into JSON. push() walks a JSON tree
 * recursively. In the other direction readJson() and readTable() call each other and share one
 * counter, which limits the values of a whole conversion. Scripts reach both directions through
 * the two operations registered near the end.
 */
#include "engine/script/json.h"

#include <algorithm>
#include <cmath>

#include "engine/script/operation.h"
#include "engine/script/state.h"

namespace engine {

void ScriptConverter<Json>::push(lua_State* lua, const Json& json) {
    // Reserves room at every level, since an enclosing object keeps its table and a key on the
    // stack while its value is pushed.
    luaL_checkstack(lua, 8, "the JSON text is too deep");
    switch (json.kind()) {
        case Json::Kind::Null:
            return lua_pushnil(lua);
        case Json::Kind::Bool:
            return lua_pushboolean(lua, json.text() == "true");
        case Json::Kind::Number:
            // lua_stringtonumber() pushes nothing when it fails, so nil takes the place: callers
            // need exactly one pushed value.
            if (lua_stringtonumber(lua, json.text().c_str()) == 0) lua_pushnil(lua);
            return;
        case Json::Kind::Text:
            return ScriptStack::pushText(lua, json.text());
        case Json::Kind::Array:
            return ScriptConverter<std::vector<Json>>::push(lua, json.items());
        case Json::Kind::Object:
            lua_newtable(lua);
            for (const auto& [key, value] : json.members()) {
                ScriptStack::pushText(lua, key);
                push(lua, value);
                // Assigning nil stores nothing, so a member that is null is absent from the table.
                lua_rawset(lua, -3);
            }
    }
}

constexpr int maxValues = 1 << 20;

static Json readTable(lua_State* lua, int index, int depth, int& values);

// Counts the values, because tables can contain the same table many times. A small script could otherwise create a JSON
// text that doesn't fit into memory.
static Json readJson(lua_State* lua, int index, int depth, int& values) {
    constexpr int maxDepth = 100;
    // The root has depth 0 and each table adds 1, so a value inside 100 nested tables still
    // passes. A table that contains itself also ends here.
    if (depth > maxDepth || ++values > maxValues) throw ScriptError("the table is too deep or too large for JSON");
    luaL_checkstack(lua, 8, nullptr);
    switch (lua_type(lua, index)) {
        case LUA_TNIL:
            return {};
        case LUA_TBOOLEAN:
            return Json(static_cast<bool>(lua_toboolean(lua, index)));
        case LUA_TNUMBER:
            if (lua_isinteger(lua, index)) return Json(static_cast<long>(lua_tointeger(lua, index)));
            if (!std::isfinite(lua_tonumber(lua, index)))
                throw ScriptError("JSON can't hold an infinite number or NaN");
            return Json(lua_tonumber(lua, index));
        case LUA_TSTRING:
            return Json(ScriptStack::readText(lua, index));
        case LUA_TTABLE:
            return readTable(lua, lua_absindex(lua, index), depth + 1, values);
        case LUA_TUSERDATA: {
            pushFields(lua, index);
            Json record = readTable(lua, lua_absindex(lua, -1), depth + 1, values);
            lua_pop(lua, 1);
            return record;
        }
        default:
            ScriptStack::throwTypeError(lua, index, "value for JSON");
    }
}

// Converts an empty table to a list, as most empty tables are lists.
static Json readTable(lua_State* lua, int index, int depth, int& values) {
    const auto length = static_cast<lua_Integer>(lua_rawlen(lua, index));
    if (length == 0) lua_pushnil(lua);
    // For an empty table, lua_next() pops the nil key and pushes nothing. Otherwise it leaves the
    // first key and value for the loop below.
    if (length > 0 || !lua_next(lua, index)) {
        Json list = Json::array();
        for (lua_Integer position = 1; position <= length; ++position) {
            lua_rawgeti(lua, index, position);
            // A hole within the length becomes null. Keys outside 1 to `length` are left out.
            list.push(readJson(lua, -1, depth, values));
            lua_pop(lua, 1);
        }
        return list;
    }
    Json object = Json::object();
    do {
        // Checks the type first, because lua_tostring() would change a number key in place and
        // confuse lua_next().
        if (lua_type(lua, -2) != LUA_TSTRING) throw ScriptError("a key of a JSON object must be a text");
        object.set(lua_tostring(lua, -2), readJson(lua, -1, depth, values));
        lua_pop(lua, 1);
    } while (lua_next(lua, index));
    return object;
}

Json* ScriptConverter<Json>::read(lua_State* lua, int index, ScriptTemporaries& temporaries) {
    int values = 0;
    return temporaries.make<Json>(readJson(lua, index, 0, values));
}

static Json decodeJson(std::string_view text) {
    const auto mayBeginValue = [](char sign) { return sign == ',' || sign == '[' || sign == '{'; };
    // Limits the size before anything is parsed. "[1,2]" has two of these signs and three values.
    // Signs inside quoted texts count too.
    if (std::ranges::count_if(text, mayBeginValue) > maxValues) throw ScriptError("the JSON text is too large");
    std::string fault;
    Json json = Json::parse(text, fault);
    if (!fault.empty()) throw ScriptError("the text isn't valid JSON: " + fault);
    return json;
}
OFFER_AS("Json::decode", &decodeJson);
OFFER_AS("Json::encode", [](const Json& value) { return value.dump(); });

// Does nothing itself, but the call from openLibraries() makes a linker keep this file's
// registrations when it comes from a static library.
void offerJson() {}

}  // namespace engine
