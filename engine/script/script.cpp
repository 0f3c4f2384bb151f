#include "engine/script/script.h"

#include <malloc.h>

#include <algorithm>
#include <ctime>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

constexpr size_t mostMemory = 64 << 20;
constexpr size_t mostMadeByTheGame = 128 << 20;  // for one call: widgets, nodes, windows with their pictures
constexpr double patience = 1;                   // seconds of work, whoever does it
constexpr double longestWait = 3;      // seconds that may go by meanwhile: for a disk, the network, or other programs
constexpr int instructions = 1000;     // between two looks at the time, if none of them can take long
constexpr int heavyInstructions = 50;  // one may work on all that a script has in memory
constexpr size_t littleMemory = 4 << 20;

static double secondsOf(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

static size_t memoryOfTheGame() {
    const struct mallinfo2 now = mallinfo2();
    return now.uordblks + now.hblkhd;
}

static void* allocate(void* user, void* block, size_t oldSize, size_t size) {
    auto& state = *static_cast<State*>(user);
    if (!block) oldSize = 0;  // then it is the kind of what is made
    if (size > oldSize && state.memory + size - oldSize > mostMemory) return nullptr;
    state.memory += size - oldSize;
    if (size != 0) return std::realloc(block, size);
    std::free(block);
    return nullptr;
}

// Once the time is over every further instruction fails, so no pcall can go on.
static void countInstructions(lua_State* lua, lua_Debug*) {
    State& state = State::of(lua);
    const int next = state.memory > littleMemory ? heavyInstructions : instructions;
    if (!state.outOfTime && lua_gethookcount(lua) != next) lua_sethook(lua, countInstructions, LUA_MASKCOUNT, next);
    state.lookAtTime(lua);
}

// One of them may take as long as all the script's own steps.
void State::countOperation(lua_State* lua) {
    constexpr double aWhile = 0.02;
    if (workBegan == 0) return beginToCount();
    if (outOfTime || secondsOf(CLOCK_MONOTONIC) > lastLook + aWhile) lookAtTime(lua);
}

// Most runs are over before it matters.
void State::beginToCount() {
    workBegan = secondsOf(CLOCK_THREAD_CPUTIME_ID);
    began = lastLook = secondsOf(CLOCK_MONOTONIC);
    memoryBefore = 0;
}

bool State::takesTooMuch() {
    if (memoryBefore == 0) memoryBefore = memoryOfTheGame();
    return memoryOfTheGame() > memoryBefore + mostMadeByTheGame;
}

void State::lookAtTime(lua_State* lua) {
    if (workBegan == 0) return beginToCount();
    if (!outOfTime) {
        constexpr double interval = 0.005;  // finding out what is in use takes longer than a look at the clock
        const double now = secondsOf(CLOCK_MONOTONIC);
        if (now > lastLook + interval) {
            lastLook = now;
            if (takesTooMuch()) luaL_error(lua, "it takes too much memory and was stopped");
        }
        if (secondsOf(CLOCK_THREAD_CPUTIME_ID) < workBegan + patience && now < began + longestWait) return;
        outOfTime = true;
    }
    lua_sethook(lua, countInstructions, LUA_MASKCOUNT, 1);
    luaL_error(lua, "it runs without end and was stopped");
}

static int describe(lua_State* lua) {
    const char* message = luaL_tolstring(lua, 1, nullptr);
    luaL_traceback(lua, lua, message, 1);
    return 1;
}

static int runStep(lua_State* lua) {
    const auto& step = *static_cast<const std::function<void(lua_State*)>*>(lua_touserdata(lua, 1));
    return translated(lua, [&] { return step(lua), 0; });
}

void State::protect(const std::function<void(lua_State*)>& step) {
    lua_State* const lua = current;
    if (!lua_checkstack(lua, 8)) throw ScriptError("scripts and the game call each other without end");
    if (runs.empty()) {
        workBegan = 0;
        outOfTime = false;
    }
    runs.push_back(++lastRun);
    const int top = lua_gettop(lua);
    // None of these takes memory, which may have run out.
    lua_pushcfunction(lua, describe);
    lua_pushcfunction(lua, runStep);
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
    if (!lua) throw ScriptError("there is no memory for scripts");
    *static_cast<State**>(lua_getextraspace(lua)) = m_state.get();
    m_state->protect(openLibraries);
    lua_sethook(lua, countInstructions, LUA_MASKCOUNT, instructions);
}

Script::~Script() {
    *m_state->self = nullptr;
    lua_close(m_state->main);
}

void Script::check(std::string_view text, const std::string& chunk) {
    const std::unique_ptr<lua_State, void (*)(lua_State*)> lua(luaL_newstate(), &lua_close);
    if (!lua) throw ScriptError("there is no memory for scripts");
    if (luaL_loadbufferx(lua.get(), text.data(), text.size(), ("=" + chunk).c_str(), "t") != LUA_OK)
        throw ScriptError(lua_tostring(lua.get(), -1));
}

void Script::run(std::string_view text, const std::string& chunk, const ScriptValue& environment) {
    m_state->run([&](lua_State* lua) {
        if (luaL_loadbufferx(lua, text.data(), text.size(), ("=" + chunk).c_str(), "t") != LUA_OK) lua_error(lua);
        if (environment) {
            ScriptStack::pushValue(lua, environment);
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
        found = ScriptStack::takeValue(lua, -1);
    });
    return found;
}

ScriptValue Script::makeEnvironment() {
    ScriptValue made;
    m_state->run([&](lua_State* lua) {
        lua_newtable(lua);
        lua_newtable(lua);
        lua_pushglobaltable(lua);
        lua_setfield(lua, -2, "__index");
        lua_setmetatable(lua, -2);
        made = ScriptStack::takeValue(lua, -1);
    });
    return made;
}

void Script::collect() {
    m_state->run([](lua_State* lua) { lua_gc(lua, LUA_GCSTEP, 0); });
}

}  // namespace engine
