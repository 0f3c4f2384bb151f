#pragma once

// Not lua.hpp, which takes all names for those of C: in this build they may be C++ names, and these headers know.
#include <lauxlib.h>
#include <lualib.h>

#include <cstdint>
#include <deque>
#include <map>

#include "engine/script/script.h"

// What the bridge's source files share.

namespace engine {

// An object in the hands of a script.
struct ScriptThing {
    const ScriptClass* kind = nullptr;  // null for engine objects
    Ref<Object> object;
    const void* plain = nullptr;
    std::shared_ptr<const void> owner;
    uint64_t run = 0;  // the one that it is good for; 0: it lasts
};

struct Script::State {
    Loader load;
    Finder find;
    lua_State* main = nullptr;
    lua_State* current = nullptr;  // main, or the coroutine that runs
    size_t memory = 0;

    uint64_t lastRun = 0;
    std::vector<uint64_t> runs;  // those under way, the innermost last
    // Of the outermost one: this thread's processor time and the clock when it began, 0 before its first long step, and
    // what the game had in use then.
    double workBegan = 0, began = 0, lastLook = 0;
    size_t memoryBefore = 0;
    size_t steps = 0;  // of long calls, since they last looked
    bool outOfTime = false;

    // The methods whose bodies a script replaces at the moment.
    struct Replaced {
        ScriptOperation* operation;
        void* self;
        void (*take)(void* from, void* to);  // puts a result into `result`
        void* result;
        uint64_t run;                  // of the function that stands in for the body
        lua_State* routine = nullptr;  // that function, when it can wait
        bool ownBodyRan = false;
    };
    std::vector<Replaced> replaced;
    std::vector<uint64_t> routines;  // their first runs: what these were given is good until they end

    int objects = 0, modules = 0;                                   // tables in the registry
    std::shared_ptr<State*> self = std::make_shared<State*>(this);  // for what outlives the environment
    std::deque<std::vector<const ScriptOperation*>> overloads;      // by one name, for one class

    static State& of(lua_State* state) { return **static_cast<State**>(lua_getextraspace(state)); }
    bool isGood(const ScriptThing& thing) const;
    void countOperation(lua_State* lua);
    // For what does much in one call: looks at the time now and then.
    void countSteps(lua_State* lua, size_t count) {
        if ((steps += count) < 10000) return;
        steps = 0;
        lookAtTime(lua);
    }
    void beginToCount();
    bool takesTooMuch();
    // Stops what has run for too long, or had the game make too much.
    void lookAtTime(lua_State* lua);

    // Runs a step that may fail in Lua; throws ScriptError then.
    void protect(const std::function<void(lua_State*)>& step);
    template <class F>
    void run(F&& step) {
        protect(std::ref(step));  // takes no memory
    }
};

struct ScriptValue::Held {
    std::shared_ptr<Script::State*> state;  // to null once the environment is gone
    int reference;
    bool stopped = false;  // it ran out of time
    ~Held();
};

// Of the things of a class.
void pushMetatable(lua_State* lua, const std::type_info& type);
// Pushes a table with the fields of the thing that stands there.
void pushFields(lua_State* lua, int index);
// Pushes the function that calls the one of these that fits the arguments.
void pushOperations(lua_State* lua, std::vector<const ScriptOperation*> overloads);
// Bring their files' operations into the program: nobody else names them.
void offerToolkit();
void offerScene();
void offerJson();
// Puts searches that can be stopped in place of the string library's.
void openPatterns(lua_State* lua);
// What scripts find without defining it.
void openLibraries(lua_State* lua);
// original(...): the body of the method that the running function replaces.
int callOwnBody(lua_State* lua);
// While it lives, the operation's next call runs its own body.
struct OwnBodyNext {
    explicit OwnBodyNext(ScriptOperation& operation) : operation(operation) { operation.ownBodyNext(true); }
    ~OwnBodyNext() { operation.ownBodyNext(false); }
    ScriptOperation& operation;
};
// Whether the function that runs stands in for a routine.
bool canWait(lua_State* lua);
// Waits for the routine that was pushed last, or starts it where nothing can wait. The first value is its object.
int playRoutine(lua_State* lua);

// What C++ throws becomes an error of the script that called.
template <class F>
int translated(lua_State* lua, F&& step) {
    try {
        return step();
    } catch (const std::exception& error) {
        lua_pushstring(lua, error.what());
    }
    return lua_error(lua);
}

}  // namespace engine
