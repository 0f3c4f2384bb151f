/*
 * Runs Lua code for the engine within limits of memory and processor time. Running scripts,
 * reading globals and making environments are lambdas passed to State::run(), while runProtected()
 * calls a step inside lua_pcall() and turns a Lua error into a ScriptError. allocate() and
 * checkTime() enforce the limits from inside Lua, with counters kept in the State. The Lua state
 * and the pointer in its extra space must be set before the first step runs.
 */
#include "engine/script/script.h"

#include <ctime>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

constexpr size_t maxMemory = 64 << 20;
constexpr double maxSeconds = 1;  // processor time for one run, including the C++ functions that it calls
constexpr int instructionsPerCheck = 1000;

static double processorSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

static void* allocate(void* user, void* block, size_t oldSize, size_t size) {
    auto& state = *static_cast<State*>(user);
    if (!block) oldSize = 0;  // for a new block, Lua passes the type of the object here
    if (size > oldSize && state.memory + size - oldSize > maxMemory) return nullptr;
    // When a block shrinks, the unsigned difference wraps and the sum wraps back: going from 100
    // to 40 bytes lowers the total by 60.
    state.memory += size - oldSize;
    if (size != 0) return std::realloc(block, size);
    std::free(block);
    return nullptr;
}

void State::checkTime(lua_State* lua, lua_Debug*) {
    State& state = of(lua);
    const double now = processorSeconds();
    // The clock starts at the first check of a run, so the instructions before it don't count.
    if (state.startedAt == 0) state.startedAt = now;
    state.outOfTime = now > state.startedAt + maxSeconds;
    // Once the time is up, fail after each instruction, so that scripts can't catch the error and continue.
    const int next = state.outOfTime ? 1 : instructionsPerCheck;
    // After a stopped run the count is still 1. The first check of the next run puts 1000 back.
    if (lua_gethookcount(lua) != next) lua_sethook(lua, checkTime, LUA_MASKCOUNT, next);
    if (state.outOfTime) luaL_error(lua, "the script ran too long and was stopped");
}

static int addTraceback(lua_State* lua) {
    const char* message = luaL_tolstring(lua, 1, nullptr);
    luaL_traceback(lua, lua, message, 1);
    return 1;
}

static int callFunctionFromLua(lua_State* lua) {
    const auto& step = *static_cast<const std::function<void(lua_State*)>*>(lua_touserdata(lua, 1));
    return withLuaErrors(lua, [&] { return step(lua), 0; });
}

void State::runProtected(const std::function<void(lua_State*)>& step) {
    lua_State* const lua = current;
    if (!lua_checkstack(lua, 8)) throw ScriptError("scripts and the game call each other too deeply");
    // Only the outermost run resets the time, so nested runs share its one second.
    if (runs.empty()) {
        startedAt = 0;
        outOfTime = false;
    }
    // ScriptThread::runToNextWait() relies on this numbering: it stores lastRun + 1 in advance,
    // and canWait() compares that with the newest run.
    runs.push_back(++lastRun);
    const int top = lua_gettop(lua);
    // These calls allocate nothing, so they work even if Lua's memory is used up.
    lua_pushcfunction(lua, addTraceback);
    lua_pushcfunction(lua, callFunctionFromLua);
    lua_pushlightuserdata(lua, const_cast<std::function<void(lua_State*)>*>(&step));
    const int status = lua_pcall(lua, 1, 0, top + 1);
    runs.pop_back();
    std::string fault;
    if (status != LUA_OK) fault = lua_type(lua, -1) == LUA_TSTRING ? lua_tostring(lua, -1) : "an unknown error";
    lua_settop(lua, top);
    if (status != LUA_OK) throw ScriptError(fault);
}

Script::Script(Loader load, Finder find) : m_state(std::make_unique<State>()) {
    m_state->load = std::move(load);
    m_state->find = std::move(find);
    lua_State* lua = m_state->main = m_state->current = lua_newstate(allocate, m_state.get());
    if (!lua) throw ScriptError("there isn't enough memory for scripts");
    *static_cast<State**>(lua_getextraspace(lua)) = m_state.get();
    m_state->runProtected(openLibraries);
    // Coroutines created later inherit this hook, so their instructions are checked too.
    lua_sethook(lua, State::checkTime, LUA_MASKCOUNT, instructionsPerCheck);
}

// A ScriptThread can outlive the Script. It shares the pointer that is cleared here and, finding
// null, leaves the closed Lua state alone.
Script::~Script() {
    *m_state->self = nullptr;
    lua_close(m_state->main);
}

void Script::check(std::string_view text, const std::string& chunk) {
    const std::unique_ptr<lua_State, void (*)(lua_State*)> lua(luaL_newstate(), &lua_close);
    if (!lua) throw ScriptError("there isn't enough memory for scripts");
    if (luaL_loadbufferx(lua.get(), text.data(), text.size(), ("=" + chunk).c_str(), "t") != LUA_OK)
        throw ScriptError(lua_tostring(lua.get(), -1));
}

void Script::run(std::string_view text, const std::string& chunk, const ScriptValue& environment) {
    m_state->run([&](lua_State* lua) {
        if (luaL_loadbufferx(lua, text.data(), text.size(), ("=" + chunk).c_str(), "t") != LUA_OK) lua_error(lua);
        if (environment) {
            ScriptStack::pushValue(lua, environment);
            // The first upvalue of a loaded chunk is _ENV, the table in which it looks up and sets
            // its globals.
            lua_setupvalue(lua, -2, 1);
        }
        lua_call(lua, 0, 0);
    });
}

ScriptValue Script::global(const char* name) {
    ScriptValue found;
    m_state->run([&](lua_State* lua) {
        lua_pushglobaltable(lua);
        lua_pushstring(lua, name);
        lua_rawget(lua, -2);
        found = ScriptStack::readValue(lua, -1);
    });
    return found;
}

ScriptValue Script::makeEnvironment() {
    ScriptValue made;
    m_state->run([&](lua_State* lua) {
        lua_newtable(lua);
        lua_newtable(lua);
        lua_pushglobaltable(lua);
        // Only reads of missing names fall through to the globals. Assignments stay in the new
        // table.
        lua_setfield(lua, -2, "__index");
        lua_setmetatable(lua, -2);
        made = ScriptStack::readValue(lua, -1);
    });
    return made;
}

void Script::collect() {
    m_state->run([](lua_State* lua) { lua_gc(lua, LUA_GCSTEP, 0); });
}

}  // namespace engine
