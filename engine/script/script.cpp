#include "engine/script/script.h"

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

constexpr size_t maxScriptMemory = 64 << 20;
constexpr size_t maxGameMemory = 128 << 20;  // for the game's C++ objects, for one run
constexpr double maxCpuSeconds = 1;          // for one run, including the C++ functions that it calls
constexpr double maxElapsedSeconds = 3;     // for one run, including the time that it waits for the disk or the network
constexpr int instructionsPerCheck = 1000;  // normal number of Lua instructions between two checks of the limits
constexpr int fewerInstructionsPerCheck = 50;  // used from `largeMemory` on: one instruction can then take long
constexpr size_t largeMemory = 4 << 20;

static double readClock(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

// Returns a time that stands still while this thread waits for a free processor. A busy computer must not stop scripts.
static double readClockWithoutCpuWaits() {
    static const int file = ::open("/proc/thread-self/schedstat", O_RDONLY | O_CLOEXEC);
    char text[64]{};
    unsigned long long ran = 0, waited = 0;  // nanoseconds
    if (::pread(file, text, sizeof(text) - 1, 0) > 0) std::sscanf(text, "%llu %llu", &ran, &waited);
    return readClock(CLOCK_MONOTONIC) - static_cast<double>(waited) / 1e9;
}

static size_t gameMemory() {
    const struct mallinfo2 now = mallinfo2();
    return now.uordblks + now.hblkhd;
}

static void* allocate(void* user, void* block, size_t oldSize, size_t size) {
    auto& state = *static_cast<State*>(user);
    if (!block) oldSize = 0;  // for a new block, Lua passes the type of the object here
    if (size > oldSize && state.memory + size - oldSize > maxScriptMemory) return nullptr;
    state.memory += size - oldSize;
    if (size != 0) return std::realloc(block, size);
    std::free(block);
    return nullptr;
}

// Lua calls this after every few instructions. Once the time is up, it fails after each instruction, so that scripts
// can't catch the error and continue.
static void countInstructions(lua_State* lua, lua_Debug*) {
    State& state = State::of(lua);
    const int next = state.memory > largeMemory ? fewerInstructionsPerCheck : instructionsPerCheck;
    if (!state.outOfTime && lua_gethookcount(lua) != next) lua_sethook(lua, countInstructions, LUA_MASKCOUNT, next);
    state.checkLimits(lua);
}

// Checks the limits if the last check was long ago. A C++ function can take as long as thousands of instructions.
void State::checkBeforeOperation(lua_State* lua) {
    constexpr double maxInterval = 0.02;
    if (cpuTimeAtStart == 0) return startMeasuring();
    if (outOfTime || readClock(CLOCK_MONOTONIC) > lastCheckAt + maxInterval) checkLimits(lua);
}

void State::startMeasuring() {
    cpuTimeAtStart = readClock(CLOCK_THREAD_CPUTIME_ID);
    startedAt = readClockWithoutCpuWaits();
    lastCheckAt = readClock(CLOCK_MONOTONIC);
    gameMemoryAtStart = 0;
}

bool State::usesTooMuchMemory() {
    if (gameMemoryAtStart == 0) gameMemoryAtStart = gameMemory();
    return gameMemory() > gameMemoryAtStart + maxGameMemory;
}

void State::checkLimits(lua_State* lua) {
    if (cpuTimeAtStart == 0) return startMeasuring();
    if (!outOfTime) {
        constexpr double checkInterval = 0.005;  // measuring memory is slower than reading the clock
        const double now = readClock(CLOCK_MONOTONIC);
        if (now > lastCheckAt + checkInterval) {
            lastCheckAt = now;
            if (usesTooMuchMemory()) luaL_error(lua, "the script used too much memory and was stopped");
            outOfTime = readClockWithoutCpuWaits() > startedAt + maxElapsedSeconds;
        }
        if (!outOfTime && readClock(CLOCK_THREAD_CPUTIME_ID) < cpuTimeAtStart + maxCpuSeconds) return;
        outOfTime = true;
    }
    lua_sethook(lua, countInstructions, LUA_MASKCOUNT, 1);
    luaL_error(lua, "the script ran too long and was stopped");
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
    if (runs.empty()) {
        cpuTimeAtStart = 0;
        outOfTime = false;
    }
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
    lua_sethook(lua, countInstructions, LUA_MASKCOUNT, instructionsPerCheck);
}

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
