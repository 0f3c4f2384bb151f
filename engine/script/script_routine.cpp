#include "engine/script/script_routine.h"

#include "engine/base/clock.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

static int continueAfterWait(lua_State*, int, lua_KContext) {
    return 0;
}

static Routine takeRoutine(lua_State* lua, int index) {
    const void* routine = ScriptStack::findPlainObject(lua, index, typeid(Routine));
    return std::move(*static_cast<Routine*>(const_cast<void*>(routine)));
}

bool canWait(lua_State* lua) {
    const State& state = State::of(lua);
    return !state.replacedMethods.empty() && state.replacedMethods.back().routine == lua &&
           state.replacedMethods.back().run == state.runs.back() && lua_isyieldable(lua);
}

int awaitRoutine(lua_State* lua) {
    if (canWait(lua)) {
        lua_pushvalue(lua, 1);
        lua_insert(lua, -2);
        return lua_yieldk(lua, 2, 0, continueAfterWait);
    }
    return withLuaErrors(lua, [&] {
        if (Object* owner = ScriptStack::findObject(lua, 1))
            startRoutine(owner, takeRoutine(lua, -1));
        else
            startRoutine(takeRoutine(lua, -1));
        return 0;
    });
}

// The limits for a single run don't apply to a routine, as each of its steps is a new run. So limit the number of
// routines and of their steps.
constexpr size_t maxRoutines = 500;
constexpr int maxStepsPerFrame = 1000;
constexpr const char* endlessError = "the script ran too long and was stopped";

// A Lua function that replaces a routine. It runs in its own Lua thread, step by step, from one wait to the next.
class ScriptThread {
  public:
    ScriptThread(const ScriptValue& function, ScriptOperation& operation, const void* const* values)
        : m_operation(operation), m_self(const_cast<void*>(values[0])) {
        const std::span<const ScriptType* const> types = operation.signature.arguments;
        function.withValueOnStack([&](lua_State* lua) {
            m_state = State::of(lua).self;
            luaL_checkstack(lua, static_cast<int>(types.size()) + 4, nullptr);
            m_thread = lua_newthread(lua);
            lua_insert(lua, -2);
            m_run = State::of(lua).runs.back();
            if (State::of(lua).routines.size() >= maxRoutines) throw ScriptError(endlessError);
            for (size_t i = 0; i < types.size(); ++i) types[i]->push(lua, values[i]);
            m_object = ScriptStack::findObject(lua, -static_cast<int>(types.size()));
            if (!lua_checkstack(m_thread, static_cast<int>(types.size()) + 4))
                throw ScriptError("there isn't enough memory for the script");
            lua_xmove(lua, m_thread, static_cast<int>(types.size()) + 1);
            m_argumentCount = static_cast<int>(types.size());
            m_reference = luaL_ref(lua, LUA_REGISTRYINDEX);
        });
        (*m_state)->routines.push_back(m_run);
    }
    ~ScriptThread() {
        if (!*m_state) return;
        std::erase((*m_state)->routines, m_run);
        luaL_unref((*m_state)->main, LUA_REGISTRYINDEX, m_reference);
    }
    ScriptThread(const ScriptThread&) = delete;

    bool isObjectDestroyed() const { return m_object.hasLostTarget(); }

    struct Wait {
        Routine routine;
        Ref<Object> owner;        // the object whose method returned the routine, or null
        bool isOriginal = false;  // the routine comes from original()
    };
    // Runs the function until it waits again. Returns std::nullopt if it has ended or its object is destroyed. Throws
    // ScriptError if it fails.
    std::optional<Wait> runToNextWait() {
        if (isObjectDestroyed()) return {};
        if (!*m_state) throw ScriptError("the scripts have been unloaded");
        if (std::exchange(m_frame, Clock::frame()) != Clock::frame()) m_stepsThisFrame = 0;
        if (++m_stepsThisFrame > maxStepsPerFrame) throw ScriptError(endlessError);
        State& state = **m_state;
        struct Replacing {
            std::deque<State::ReplacedMethod>& all;
            ~Replacing() { all.pop_back(); }
        } const replacing{state.replacedMethods};
        state.replacedMethods.push_back({&m_operation, m_self, nullptr, nullptr, state.lastRun + 1, m_thread});

        std::optional<Wait> wait;
        std::string fault;
        state.run([&](lua_State* lua) {
            int results = 0;
            const int status = lua_resume(m_thread, lua, std::exchange(m_argumentCount, 0), &results);
            if (status == LUA_YIELD) {
                wait = popYieldedWait(results);
            } else if (status != LUA_OK) {
                const char* error = lua_type(m_thread, -1) == LUA_TSTRING ? lua_tostring(m_thread, -1) : "an error";
                luaL_traceback(lua, m_thread, error, 0);
                fault = lua_tostring(lua, -1);
            }
        });
        if (!fault.empty()) throw ScriptError(fault);
        if (isObjectDestroyed()) return {};
        if (wait) wait->isOriginal = state.replacedMethods.back().originalRan;
        return wait;
    }

  private:
    static Routine nextFrame() { co_await NextFrame(); }

    // Removes the yielded values from the stack and returns the routine to wait for. If the script called
    // coroutine.yield() itself, that routine ends in the next frame.
    Wait popYieldedWait(int results) {
        const bool isCall = results == 2 && ScriptStack::findPlainObject(m_thread, -1, typeid(Routine));
        Wait wait{isCall ? takeRoutine(m_thread, -1) : nextFrame(),
                  isCall ? ScriptStack::findObject(m_thread, -2) : nullptr};
        lua_pop(m_thread, results);
        return wait;
    }

    ScriptOperation& m_operation;
    void* m_self;
    Ref<Object> m_object;  // the object if it is an engine object, otherwise null
    std::shared_ptr<State*> m_state;
    lua_State* m_thread = nullptr;
    int m_reference = LUA_NOREF;
    int m_argumentCount = 0;  // for the next step
    uint64_t m_run = 0;
    int64_t m_frame = 0;
    int m_stepsThisFrame = 0;
};

Routine runScriptRoutine(ScriptValue function, ScriptOperation& operation, const void* const* values,
                         ScriptRoutineResult& result) {
    std::optional<ScriptThread> thread;
    for (;;) {
        std::optional<ScriptThread::Wait> wait;
        try {
            if (!thread) thread.emplace(function, operation, values);
            wait = thread->runToNextWait();
        } catch (const ScriptError& error) {
            result.fault = error.what();
        }
        if (thread && thread->isObjectDestroyed()) result.isObjectDestroyed = true;
        if (!wait) co_return;
        if (wait->isOriginal) {
            result.isMethodDone = true;
            const SkipReplacementOnce skip(operation);
            co_await std::move(wait->routine);
        } else if (wait->owner) {
            // Start the other routine with its own object as the owner. Stop it if this routine is stopped.
            struct StopAtEnd {
                RoutineHandle handle;
                ~StopAtEnd() { handle.stop(); }
            } const started{startRoutine(wait->owner.get(), std::move(wait->routine))};
            co_await started.handle;
        } else {
            co_await std::move(wait->routine);
        }
    }
}

}  // namespace engine
