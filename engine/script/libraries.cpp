// The global functions and libraries that scripts can use. Lua's own functions are replaced where they could run for
// too long or break out of the sandbox.
#include <algorithm>
#include <iterator>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

static int print(lua_State* lua) {
    std::string line;
    for (int i = 1; i <= lua_gettop(lua); ++i) {
        size_t size = 0;
        const char* text = luaL_tolstring(lua, i, &size);
        line.append(i > 1 ? "\t" : "").append(text, size);
        lua_pop(lua, 1);
    }
    Log::info(line);
    return 0;
}

// Loads only source text, because bytecode could break out of the sandbox.
static int load(lua_State* lua) {
    size_t size = 0;
    const char* text = luaL_checklstring(lua, 1, &size);
    const char* chunk = luaL_optstring(lua, 2, text);
    lua_settop(lua, 4);
    if (luaL_loadbufferx(lua, text, size, chunk, "t") != LUA_OK) {
        lua_pushnil(lua);
        lua_insert(lua, -2);
        return 2;
    }
    if (lua_isnil(lua, 4)) return 1;
    lua_pushvalue(lua, 4);
    lua_setupvalue(lua, -2, 1);
    return 1;
}

// Rejects __gc and __close, because the time limit can't stop them.
static int setMetatable(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    if (!lua_isnil(lua, 2)) {
        luaL_checktype(lua, 2, LUA_TTABLE);
        for (const char* finalizer : {"__gc", "__close"}) {
            lua_pushstring(lua, finalizer);
            if (lua_rawget(lua, 2) != LUA_TNIL)
                return luaL_error(lua, "scripts can't use %s in a metatable", finalizer);
        }
    }
    lua_settop(lua, 2);
    if (luaL_getmetafield(lua, 1, "__metatable") != LUA_TNIL) return luaL_error(lua, "this metatable is protected");
    lua_settop(lua, 2);
    lua_setmetatable(lua, 1);
    return 1;
}

// Implements string.rep. Lua's own version, which is the upvalue, would loop for a long time to repeat an empty text.
static int repeatText(lua_State* lua) {
    size_t text = 0, separator = 0;
    luaL_checklstring(lua, 1, &text);
    luaL_optlstring(lua, 3, "", &separator);
    if (text + separator == 0) return lua_pushliteral(lua, ""), 1;
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, lua_gettop(lua) - 1, 1);
    return 1;
}
// Rejects ranges that are too long. A table with so many items wouldn't fit into memory anyway.
static void checkRange(lua_State* lua, lua_Integer first, lua_Integer last) {
    constexpr lua_Unsigned maxItems = 1 << 22;
    if (first <= last && static_cast<lua_Unsigned>(last) - static_cast<lua_Unsigned>(first) > maxItems)
        luaL_error(lua, "too many elements");
}
static int moveItems(lua_State* lua) {
    checkRange(lua, luaL_checkinteger(lua, 2), luaL_checkinteger(lua, 3));
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, lua_gettop(lua) - 1, 1);
    return 1;
}

static int joinItems(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    lua_settop(lua, 4);
    if (lua_isnil(lua, 4)) {
        lua_pushinteger(lua, luaL_len(lua, 1));
        lua_replace(lua, 4);
    }
    checkRange(lua, luaL_optinteger(lua, 3, 1), luaL_checkinteger(lua, 4));
    return lua_tocfunction(lua, lua_upvalueindex(1))(lua);
}

// Compares two items for table.sort. The upvalue is the script's own comparison function, or nil.
static int isBefore(lua_State* lua) {
    State::of(lua).countSteps(lua, 1 + (lua_type(lua, 1) == LUA_TSTRING ? lua_rawlen(lua, 1) / 64 : 0));
    if (lua_isnil(lua, lua_upvalueindex(1))) return lua_pushboolean(lua, lua_compare(lua, 1, 2, LUA_OPLT)), 1;
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, 2, 1);
    return 1;
}
static int sortItems(lua_State* lua) {
    lua_settop(lua, 2);
    if (lua_isnil(lua, 2) || lua_iscfunction(lua, 2)) lua_pushcclosure(lua, isBefore, 1);
    return lua_tocfunction(lua, lua_upvalueindex(1))(lua);
}

// Moves the items after `from`, up to the one at `to`, one position towards `from`. `step` is 1 or -1.
static void shiftItems(lua_State* lua, lua_Integer from, lua_Integer to, lua_Integer step) {
    for (; from != to; from += step) {
        State::of(lua).countSteps(lua, 1);
        lua_geti(lua, 1, from + step);
        lua_seti(lua, 1, from);
    }
}
static int insertItem(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    const int arguments = lua_gettop(lua);
    if (arguments != 2 && arguments != 3) return luaL_error(lua, "wrong number of arguments to 'insert'");
    const lua_Integer end = std::min(luaL_len(lua, 1), LUA_MAXINTEGER - 1) + 1;
    const lua_Integer index = arguments == 2 ? end : luaL_checkinteger(lua, 2);
    luaL_argcheck(lua, index == end || (index > 0 && index < end), 2, "position out of bounds");
    shiftItems(lua, end, index, -1);
    lua_seti(lua, 1, index);
    return 0;
}
static int removeItem(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    const lua_Integer last = luaL_len(lua, 1);
    const lua_Integer index = luaL_optinteger(lua, 2, last);
    luaL_argcheck(lua, index == last || (index > 0 && index - 1 <= last), 2, "position out of bounds");
    lua_geti(lua, 1, index);
    if (index < last) shiftItems(lua, index, last, 1);
    lua_pushnil(lua);
    lua_seti(lua, 1, std::max(index, last));
    return 1;
}

// Calls the error handler of xpcall. Skips it if the script has exceeded its time limit, because nothing could stop the
// handler any more.
static int handleError(lua_State* lua) {
    if (State::of(lua).outOfTime) return 1;
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, 1, 1);
    return 1;
}
static int returnAllResults(lua_State* lua, int, lua_KContext) {
    return lua_gettop(lua);
}
static int protectedCall(lua_State* lua) {
    luaL_checktype(lua, 2, LUA_TFUNCTION);
    lua_pushvalue(lua, 2);
    lua_pushcclosure(lua, handleError, 1);
    lua_replace(lua, 2);
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_callk(lua, lua_gettop(lua) - 1, LUA_MULTRET, 0, returnAllResults);
    return lua_gettop(lua);
}

// Replaces coroutine.wrap. Lua's version closes a failed coroutine, which may run code that the time limit can't stop.
static constexpr const char* coroutineWrap = R"(
local create, resume, error = coroutine.create, coroutine.resume, error
local function results(works, ...)
    if works then return ... end
    error(..., 0)
end
function coroutine.wrap(body)
    local routine = create(body)
    return function(...) return results(resume(routine, ...)) end
end
)";

// Replaces a library function. The old function becomes the new one's upvalue.
static void wrapFunction(lua_State* lua, const char* library, const char* name, lua_CFunction replacement) {
    lua_getglobal(lua, library);
    lua_getfield(lua, -1, name);
    lua_pushcclosure(lua, replacement, 1);
    lua_setfield(lua, -2, name);
    lua_pop(lua, 1);
}

static int require(lua_State* lua) {
    State& state = State::of(lua);
    const char* name = luaL_checkstring(lua, 1);
    lua_rawgeti(lua, LUA_REGISTRYINDEX, state.modules);
    if (lua_getfield(lua, -1, name) != LUA_TNIL) return 1;
    lua_pop(lua, 1);
    withLuaErrors(lua, [&] {
        const std::optional<std::string> text = state.load(name);
        if (!text) throw ScriptError("there is no module " + std::string(name));
        const std::string chunk = "=" + std::string(name);
        if (luaL_loadbufferx(lua, text->data(), text->size(), chunk.c_str(), "t") != LUA_OK)
            throw ScriptError(lua_tostring(lua, -1));
        return 0;
    });
    lua_pushvalue(lua, 1);
    lua_call(lua, 1, 1);
    if (lua_isnil(lua, -1)) {
        lua_pop(lua, 1);
        lua_pushboolean(lua, true);
    }
    lua_pushvalue(lua, -1);
    lua_setfield(lua, -3, name);
    return 1;
}

static std::vector<ScriptSingleton*>& singletons() {
    static std::vector<ScriptSingleton*> all;
    return all;
}
ScriptSingleton::ScriptSingleton(const std::type_info& type, void (*push)(lua_State*)) : type(type), push(push) {
    singletons().push_back(this);
}

static bool pushSingleton(lua_State* lua, const std::string& name) {
    static const std::map<std::string, const ScriptSingleton*> byName = [] {
        std::map<std::string, const ScriptSingleton*> all;
        for (const ScriptSingleton* one : singletons()) all.emplace(ScriptStack::typeName(one->type), one);
        return all;
    }();
    const auto found = byName.find(name);
    if (found == byName.end()) return false;
    found->second->push(lua);
    return true;
}

// Reads a static field of a class. The upvalue is a table of functions: "NAME" reads a field, "NAME=" sets it.
static int readStaticField(lua_State* lua) {
    if (lua_rawget(lua, lua_upvalueindex(1)) != LUA_TNIL) lua_call(lua, 0, 1);
    return 1;
}
static int setStaticField(lua_State* lua) {
    lua_pushfstring(lua, "%s=", luaL_tolstring(lua, 2, nullptr));
    if (lua_rawget(lua, lua_upvalueindex(1)) != LUA_TNIL) {
        lua_pushvalue(lua, 3);
        lua_call(lua, 1, 0);
    } else {
        lua_settop(lua, 3);
        lua_rawset(lua, 1);
    }
    return 0;
}

using OperationsByName = std::map<std::string_view, std::vector<const ScriptOperation*>, std::less<>>;

// Pushes a table with the static functions and fields of a class.
static bool pushStaticOperations(lua_State* lua, const std::string& name) {
    static const std::map<std::string_view, OperationsByName, std::less<>> byClass = [] {
        std::map<std::string_view, OperationsByName, std::less<>> all;
        for (const ScriptOperation* one : ScriptOperation::all())
            if (!one->signature.isMethod) all[one->className()][one->nameInClass()].push_back(one);
        return all;
    }();
    const auto found = byClass.find(name);
    if (found == byClass.end()) return false;
    lua_newtable(lua);
    lua_newtable(lua);
    for (const auto& [own, overloads] : found->second) {
        const int table = overloads[0]->signature.isField ? -3 : -4;
        ScriptStack::pushText(lua, own);
        pushOperations(lua, overloads);
        lua_rawset(lua, table);
    }
    lua_newtable(lua);
    lua_pushvalue(lua, -2);
    lua_pushcclosure(lua, readStaticField, 1);
    lua_setfield(lua, -2, "__index");
    lua_pushvalue(lua, -2);
    lua_pushcclosure(lua, setStaticField, 1);
    lua_setfield(lua, -2, "__newindex");
    lua_setmetatable(lua, -3);
    lua_pop(lua, 1);
    return true;
}

static bool pushFunction(lua_State* lua, const std::string& name) {
    static const OperationsByName all = [] {
        OperationsByName all;
        for (const ScriptOperation* one : ScriptOperation::all()) all[one->name].push_back(one);
        return all;
    }();
    const auto found = all.find(name);
    if (found == all.end()) return false;
    pushOperations(lua, found->second);
    return true;
}

// Looks up a global that no script has defined.
static int findGlobal(lua_State* lua) {
    if (lua_type(lua, 2) != LUA_TSTRING) return 0;
    return withLuaErrors(lua, [&] {
        const std::string name = lua_tostring(lua, 2);
        if (pushSingleton(lua, name)) return 1;
        if (const State& state = State::of(lua); state.find && state.find(lua, name)) return 1;
        if (!pushFunction(lua, name) && !pushStaticOperations(lua, name)) return 0;
        lua_pushvalue(lua, 2);
        lua_pushvalue(lua, -2);
        lua_rawset(lua, 1);
        return 1;
    });
}

static void removeFunctions(lua_State* lua, const char* library, std::initializer_list<const char*> names) {
    lua_getglobal(lua, library);
    for (const char* name : names) {
        lua_pushnil(lua);
        lua_setfield(lua, -2, name);
    }
    lua_pop(lua, 1);
}

void openLibraries(lua_State* lua) {
    offerToolkit();
    offerScene();
    offerJson();
    State& state = State::of(lua);
    static const luaL_Reg libraries[] = {
        {"_G", luaopen_base},   {"table", luaopen_table}, {"string", luaopen_string},      {"math", luaopen_math},
        {"utf8", luaopen_utf8}, {"os", luaopen_os},       {"coroutine", luaopen_coroutine}};
    for (const luaL_Reg& library : libraries) {
        luaL_requiref(lua, library.name, library.func, 1);
        lua_pop(lua, 1);
    }
    openPatternFunctions(lua);
    removeFunctions(lua, "_G", {"dofile", "loadfile", "collectgarbage", "warn"});
    removeFunctions(lua, "string", {"dump"});
    removeFunctions(lua, "coroutine", {"close"});
    removeFunctions(lua, "os", {"execute", "exit", "getenv", "remove", "rename", "setlocale", "tmpname"});

    wrapFunction(lua, "string", "rep", repeatText);
    wrapFunction(lua, "table", "move", moveItems);
    wrapFunction(lua, "table", "concat", joinItems);
    wrapFunction(lua, "table", "sort", sortItems);
    wrapFunction(lua, "table", "insert", insertItem);
    wrapFunction(lua, "table", "remove", removeItem);
    wrapFunction(lua, "_G", "xpcall", protectedCall);
    if (luaL_dostring(lua, coroutineWrap) != LUA_OK) lua_error(lua);

    static const luaL_Reg own[] = {
        {"print", print},           {"load", load},    {"setmetatable", setMetatable}, {"require", require},
        {"original", callOriginal}, {nullptr, nullptr}};
    lua_pushglobaltable(lua);
    luaL_setfuncs(lua, own, 0);
    lua_newtable(lua);
    lua_pushcfunction(lua, findGlobal);
    lua_setfield(lua, -2, "__index");
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_setmetatable(lua, -2);
    lua_pop(lua, 1);

    lua_newtable(lua);
    lua_newtable(lua);
    lua_pushstring(lua, "v");
    lua_setfield(lua, -2, "__mode");
    lua_setmetatable(lua, -2);
    state.objects = luaL_ref(lua, LUA_REGISTRYINDEX);
    lua_newtable(lua);
    state.modules = luaL_ref(lua, LUA_REGISTRYINDEX);
}

}  // namespace engine
