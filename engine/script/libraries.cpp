// The global functions and libraries that scripts can use, without those that could break out of the sandbox.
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
        // The loop reads the stack top again each time, so a text left there would count as
        // another argument.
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
    // Fills missing arguments with nil, so that index 4 can be tested below. The mode at index 3
    // is ignored.
    lua_settop(lua, 4);
    if (luaL_loadbufferx(lua, text, size, chunk, "t") != LUA_OK) {
        lua_pushnil(lua);
        lua_insert(lua, -2);
        return 2;
    }
    if (lua_isnil(lua, 4)) return 1;
    lua_pushvalue(lua, 4);
    // The first upvalue of a loaded chunk is _ENV, so this gives the chunk its own globals.
    lua_setupvalue(lua, -2, 1);
    return 1;
}

// Like Lua's setmetatable(), but refuses __gc: Lua would call it when the handles of C++ objects may already be freed.
static int setMetatable(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    if (!lua_isnil(lua, 2)) {
        luaL_checktype(lua, 2, LUA_TTABLE);
        lua_pushstring(lua, "__gc");
        // Checking now is enough, because Lua marks a table for finalizing only if __gc exists
        // when the metatable is set.
        if (lua_rawget(lua, 2) != LUA_TNIL) return luaL_error(lua, "scripts can't use __gc in a metatable");
    }
    lua_settop(lua, 2);
    // A field that is false protects too, as only its absence gives LUA_TNIL. The table of globals
    // relies on that.
    if (luaL_getmetafield(lua, 1, "__metatable") != LUA_TNIL) return luaL_error(lua, "this metatable is protected");
    lua_settop(lua, 2);
    lua_setmetatable(lua, 1);
    return 1;
}

// Runs a module and keeps its result in the registry table `modules`, from which later calls
// return it. The result is stored only after the chunk has returned, so a module that raised an
// error runs again on the next call.
static int require(lua_State* lua) {
    State& state = State::of(lua);
    const char* name = luaL_checkstring(lua, 1);
    lua_rawgeti(lua, LUA_REGISTRYINDEX, state.modules);
    if (lua_getfield(lua, -1, name) != LUA_TNIL) return 1;
    lua_pop(lua, 1);
    withLuaErrors(lua, [&] {
        const std::optional<std::string> text = state.load(name);
        if (!text) throw ScriptError("there is no module " + std::string(name));
        // With "=" in front, Lua shows the name unchanged in its messages.
        const std::string chunk = "=" + std::string(name);
        if (luaL_loadbufferx(lua, text->data(), text->size(), chunk.c_str(), "t") != LUA_OK)
            throw ScriptError(lua_tostring(lua, -1));
        return 0;
    });
    // The compiled chunk is still on the stack from the lambda above. It gets the module's name as
    // its argument.
    lua_pushvalue(lua, 1);
    lua_call(lua, 1, 1);
    // A module without a result counts as true, because a nil entry would look like a module that
    // hasn't been loaded.
    if (lua_isnil(lua, -1)) {
        lua_pop(lua, 1);
        lua_pushboolean(lua, true);
    }
    lua_pushvalue(lua, -1);
    lua_setfield(lua, -3, name);
    return 1;
}

// The local static is created on the first call, so constructors of static objects can register in
// any order before main().
static std::vector<ScriptSingleton*>& singletons() {
    static std::vector<ScriptSingleton*> all;
    return all;
}
ScriptSingleton::ScriptSingleton(const std::type_info& type, void (*push)(lua_State*)) : type(type), push(push) {
    singletons().push_back(this);
}

// The map is built on the first lookup, so singletons that register later aren't found. emplace()
// keeps the first of two with the same name.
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
    // Lua calls this with the table and the key, so the key is on top, and the raw access replaces
    // it with the reader or nil.
    if (lua_rawget(lua, lua_upvalueindex(1)) != LUA_TNIL) lua_call(lua, 0, 1);
    return 1;
}
static int setStaticField(lua_State* lua) {
    lua_pushfstring(lua, "%s=", luaL_tolstring(lua, 2, nullptr));
    if (lua_rawget(lua, lua_upvalueindex(1)) != LUA_TNIL) {
        lua_pushvalue(lua, 3);
        lua_call(lua, 1, 0);
    } else {
        // No field has this name, so the value becomes a plain entry of the class table, where
        // scripts then find it without these functions.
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
        // When lua_rawset() runs, the key and the value lie above both tables: the table of field
        // functions is at -3, the class table at -4.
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
        // Singletons win over what `find` provides, and both win over functions and classes. Their
        // results aren't stored in the globals, so each access asks again.
        if (pushSingleton(lua, name)) return 1;
        if (const State& state = State::of(lua); state.find && state.find(lua, name)) return 1;
        if (!pushFunction(lua, name) && !pushStaticOperations(lua, name)) return 0;
        // Stores the function or class table, so that Lua finds it without calling this again.
        // That also keeps entries that scripts add to a class table, since another lookup would
        // build a new one.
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
    // The libraries must be open before functions are removed. Our own functions follow, because
    // they replace Lua's print, load and setmetatable.
    removeFunctions(lua, "_G", {"dofile", "loadfile", "collectgarbage", "warn"});
    removeFunctions(lua, "string", {"dump"});
    removeFunctions(lua, "os", {"execute", "exit", "getenv", "remove", "rename", "setlocale", "tmpname"});

    static const luaL_Reg own[] = {
        {"print", print},           {"load", load},    {"setmetatable", setMetatable}, {"require", require},
        {"original", callOriginal}, {nullptr, nullptr}};
    lua_pushglobaltable(lua);
    luaL_setfuncs(lua, own, 0);
    lua_newtable(lua);
    lua_pushcfunction(lua, findGlobal);
    lua_setfield(lua, -2, "__index");
    // getmetatable() then returns false, and setMetatable() refuses to replace this metatable.
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_setmetatable(lua, -2);
    lua_pop(lua, 1);

    lua_newtable(lua);
    lua_newtable(lua);
    // With weak values, an entry in this table doesn't keep its object alive.
    lua_pushstring(lua, "v");
    lua_setfield(lua, -2, "__mode");
    lua_setmetatable(lua, -2);
    state.objects = luaL_ref(lua, LUA_REGISTRYINDEX);
    lua_newtable(lua);
    state.modules = luaL_ref(lua, LUA_REGISTRYINDEX);
}

}  // namespace engine
