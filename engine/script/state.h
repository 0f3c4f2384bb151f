#pragma once

// Don't include lua.hpp: it declares the functions as extern "C", but Lua may have been compiled as C++ here. These
// headers are right in both cases.
#include <lauxlib.h>
#include <lualib.h>

#include <cstdint>
#include <deque>
#include <map>

#include "engine/script/script.h"

namespace engine {

// The userdata that represents a C++ object in Lua.
struct ScriptHandle {
    const ScriptClass* classInfo = nullptr;  // null for engine objects
    Ref<Object> object;
    const void* address = nullptr;
    std::shared_ptr<const void> owner;
    uint64_t run = 0;  // the run (see State::runs) in which it is valid; 0: not limited to one
};

struct Script::State {
    Loader load;
    Finder find;
    lua_State* main = nullptr;
    lua_State* current = nullptr;  // the main thread, or the coroutine that is running
    size_t memory = 0;

    // A run is one call from C++ into Lua. Runs are numbered.
    uint64_t lastRun = 0;
    std::vector<uint64_t> runs;  // the current ones, innermost last
    double startedAt = 0;        // processor time at the first check of the outermost run, 0 until then
    bool outOfTime = false;
    unsigned operationCount = 0;

    // The methods that are being replaced by Lua functions at the moment, innermost last.
    struct ReplacedMethod {
        ScriptOperation* operation;
        void* self;
        void (*storeResult)(void* from, void* to);  // copies a result to `result`
        void* result;
        uint64_t run;                  // the run of the Lua function
        lua_State* routine = nullptr;  // the function's coroutine if it replaces a routine, otherwise null
        bool originalRan = false;
    };
    std::deque<ReplacedMethod> replacedMethods;  // a deque, because pointers to its elements must stay valid
    std::vector<uint64_t> routines;              // the first run of each function that replaces a routine

    int objects = 0, modules = 0;                                   // references to tables in the Lua registry
    std::shared_ptr<State*> self = std::make_shared<State*>(this);  // set to null when the environment is destroyed
    std::deque<std::vector<const ScriptOperation*>> overloads;      // lists of operations of the same class and name

    static State& of(lua_State* state) { return **static_cast<State**>(lua_getextraspace(state)); }
    bool isValid(const ScriptHandle& handle) const;
    // Raises a Lua error if the current run takes too long. Lua calls this after every few instructions.
    static void checkTime(lua_State* lua, lua_Debug* = nullptr);

    // Runs a function that may raise Lua errors, and converts them to ScriptError.
    void runProtected(const std::function<void(lua_State*)>& step);
    template <class F>
    void run(F&& step) {
        runProtected(std::ref(step));  // std::ref() avoids an allocation
    }
};

struct ScriptValue::LuaReference {
    std::shared_ptr<Script::State*> state;  // points to null once the environment is gone
    int registryKey;
    bool stopped = false;  // the function ran out of time
    ~LuaReference();
};

void pushMetatable(lua_State* lua, const std::type_info& type);
// Pushes a table with copies of the object's fields.
void pushFields(lua_State* lua, int index);
// Pushes a Lua function that calls the overload with the matching number of arguments.
void pushOperations(lua_State* lua, std::vector<const ScriptOperation*> overloads);
// These functions are empty. Calling them makes the linker include their files, which register operations.
void offerToolkit();
void offerScene();
void offerJson();
void openLibraries(lua_State* lua);
// Implements original(...), which runs the method that the current Lua function replaces.
int callOriginal(lua_State* lua);
// While an object of this type exists, the operation's next call runs the method itself, even if a script replaces it.
struct SkipReplacementOnce {
    explicit SkipReplacementOnce(ScriptOperation& operation) : operation(operation) {
        operation.skipReplacementOnce(true);
    }
    ~SkipReplacementOnce() { operation.skipReplacementOnce(false); }
    ScriptOperation& operation;
};
// Returns whether the running Lua function replaces a routine, and can therefore wait for others.
bool canWait(lua_State* lua);
// Waits for the routine on top of the stack. If the caller can't wait, starts the routine and returns at once. Argument
// 1 is the object that owns the routine.
int awaitRoutine(lua_State* lua);

// Calls `step` and converts its C++ exceptions to Lua errors.
template <class F>
int withLuaErrors(lua_State* lua, F&& step) {
    try {
        return step();
    } catch (const std::exception& error) {
        lua_pushstring(lua, error.what());
    }
    return lua_error(lua);
}

}  // namespace engine
