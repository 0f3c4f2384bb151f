#include "engine/script/script_routine.h"

#include "engine/base/clock.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

static int goOn(lua_State*, int, lua_KContext) {
    return 0;
}

static Routine takeRoutine(lua_State* lua, int index) {
    const void* thing = ScriptStack::findThing(lua, index, typeid(Routine));
    return std::move(*static_cast<Routine*>(const_cast<void*>(thing)));
}

bool canWait(lua_State* lua) {
    const State& state = State::of(lua);
    return !state.replaced.empty() && state.replaced.back().routine == lua &&
           state.replaced.back().run == state.runs.back() && lua_isyieldable(lua);
}

int playRoutine(lua_State* lua) {
    if (canWait(lua)) {
        lua_pushvalue(lua, 1);
        lua_insert(lua, -2);
        return lua_yieldk(lua, 2, 0, goOn);
    }
    return translated(lua, [&] {
        if (Object* owner = ScriptStack::findObject(lua, 1))
            startRoutine(owner, takeRoutine(lua, -1));
        else
            startRoutine(takeRoutine(lua, -1));
        return 0;
    });
}

// What the limits of a single call can't see, since each step is a call of its own.
constexpr size_t mostRoutines = 500;
constexpr int mostStepsInAFrame = 1000;
constexpr const char* endless = "it runs without end and was stopped";

// A function that goes on from one wait to the next, in a Lua thread of its own.
class ScriptSteps {
  public:
    ScriptSteps(const ScriptValue& function, ScriptOperation& operation, const void* const* values)
        : m_operation(operation), m_self(const_cast<void*>(values[0])) {
        const std::span<const ScriptType* const> types = operation.signature.arguments;
        function.read([&](lua_State* lua) {
            m_state = State::of(lua).self;
            luaL_checkstack(lua, static_cast<int>(types.size()) + 4, nullptr);
            m_thread = lua_newthread(lua);
            lua_insert(lua, -2);
            m_run = State::of(lua).runs.back();
            if (State::of(lua).routines.size() >= mostRoutines) throw ScriptError(endless);
            for (size_t i = 0; i < types.size(); ++i) types[i]->push(lua, values[i]);
            m_object = ScriptStack::findObject(lua, -static_cast<int>(types.size()));
            m_isObject = static_cast<bool>(m_object);
            if (!lua_checkstack(m_thread, static_cast<int>(types.size()) + 4)) throw ScriptError("no memory is left");
            lua_xmove(lua, m_thread, static_cast<int>(types.size()) + 1);
            m_given = static_cast<int>(types.size());
            m_reference = luaL_ref(lua, LUA_REGISTRYINDEX);
        });
        (*m_state)->routines.push_back(m_run);
    }
    ~ScriptSteps() {
        if (!*m_state) return;
        std::erase((*m_state)->routines, m_run);
        luaL_unref((*m_state)->main, LUA_REGISTRYINDEX, m_reference);
    }
    ScriptSteps(const ScriptSteps&) = delete;

    // The object was destroyed meanwhile.
    bool isGone() const { return m_isObject && !m_object; }

    struct Wait {
        Routine routine;
        Ref<Object> owner;       // null: it needs none
        bool isOwnBody = false;  // original() asks for it
    };
    // Runs on to the next wait; none when the function is over or its object gone. Throws ScriptError.
    std::optional<Wait> next() {
        if (isGone()) return {};
        if (!*m_state) throw ScriptError("the scripts are gone");
        if (std::exchange(m_frame, Clock::frame()) != Clock::frame()) m_steps = 0;
        if (++m_steps > mostStepsInAFrame) throw ScriptError(endless);
        State& state = **m_state;
        struct Replacing {
            std::vector<State::Replaced>& all;
            ~Replacing() { all.pop_back(); }
        } const replacing{state.replaced};
        state.replaced.push_back({&m_operation, m_self, nullptr, nullptr, state.lastRun + 1, m_thread});

        std::optional<Wait> wait;
        std::string fault;
        state.run([&](lua_State* lua) {
            int results = 0;
            const int status = lua_resume(m_thread, lua, std::exchange(m_given, 0), &results);
            if (status == LUA_YIELD) {
                wait = take(results);
            } else if (status != LUA_OK) {
                const char* error = lua_type(m_thread, -1) == LUA_TSTRING ? lua_tostring(m_thread, -1) : "an error";
                luaL_traceback(lua, m_thread, error, 0);
                fault = lua_tostring(lua, -1);
            }
        });
        if (!fault.empty()) throw ScriptError(fault);
        if (isGone()) return {};
        if (wait) wait->isOwnBody = state.replaced.back().ownBodyRan;
        return wait;
    }

  private:
    static Routine nextFrame() { co_await NextFrame(); }

    // A script that yields by itself goes on in the next frame.
    Wait take(int results) {
        const bool isCall = results == 2 && ScriptStack::findThing(m_thread, -1, typeid(Routine));
        Wait wait{isCall ? takeRoutine(m_thread, -1) : nextFrame(),
                  isCall ? ScriptStack::findObject(m_thread, -2) : nullptr};
        lua_pop(m_thread, results);
        return wait;
    }

    ScriptOperation& m_operation;
    void* m_self;
    Ref<Object> m_object;  // the same, where it can be destroyed
    bool m_isObject = false;
    std::shared_ptr<State*> m_state;
    lua_State* m_thread = nullptr;
    int m_reference = LUA_NOREF;
    int m_given = 0;  // arguments for the next step
    uint64_t m_run = 0;
    int64_t m_frame = 0;
    int m_steps = 0;  // in this frame
};

Routine playScript(ScriptValue function, ScriptOperation& operation, const void* const* values, ScriptRoutineEnd& end) {
    std::optional<ScriptSteps> steps;
    for (;;) {
        std::optional<ScriptSteps::Wait> wait;
        try {
            if (!steps) steps.emplace(function, operation, values);
            wait = steps->next();
        } catch (const ScriptError& error) {
            end.fault = error.what();
        }
        if (steps && steps->isGone()) end.isOver = true;
        if (!wait) co_return;
        if (wait->isOwnBody) {
            end.isOver = true;
            const OwnBodyNext own(operation);
            co_await std::move(wait->routine);
        } else if (wait->owner) {
            // Ends with its object, and with this one.
            struct Part {
                RoutineHandle handle;
                ~Part() { handle.stop(); }
            } const part{startRoutine(wait->owner.get(), std::move(wait->routine))};
            co_await part.handle;
        } else {
            co_await std::move(wait->routine);
        }
    }
}

}  // namespace engine
