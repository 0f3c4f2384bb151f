#pragma once

#include <coroutine>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/ref.h"

namespace engine {

class Node;
class RunningRoutine;  // a started routine, internal to the scheduler

// Waits for seconds of Clock::time(), at least until the next frame. Example: `co_await Seconds(1)`.
struct Seconds {
    explicit Seconds(double seconds) : seconds(seconds) {}
    double seconds;
};
struct Frames {
    explicit Frames(int frames) : frames(frames) {}
    int frames;
};
struct NextFrame {};
// Waits until the condition is true. Checks it at once, then each frame.
struct Until {
    explicit Until(std::function<bool()> condition) : condition(std::move(condition)) {}
    std::function<bool()> condition;
};

// Checks or stops a started routine. The routine continues if all its handles are destroyed.
class RoutineHandle {
  public:
    RoutineHandle() = default;
    explicit RoutineHandle(RunningRoutine* run);
    bool isRunning() const;
    // Stops a waiting routine at once. A routine that stops itself runs on until its next co_await.
    void stop();

    RunningRoutine* run() const { return m_run.get(); }

  private:
    Ref<RunningRoutine> m_run;
};

// A coroutine that runs over several frames:
//     Routine GameManager::startGame() {
//         co_await Seconds(1);
//         co_await Until([] { return SDKManager::inst().isInit; });
//     }
// startRoutine() runs it up to its first wait. `co_await otherRoutine()` runs another routine as a part of this one, so
// stopping this one stops both. `co_await handle` waits for a routine that was started on its own. In both cases, this
// routine continues in the same frame in which the other one ends.
class Routine {
  public:
    struct promise_type;
    using Coroutine = std::coroutine_handle<promise_type>;

    Routine(Routine&& other) noexcept : m_coroutine(std::exchange(other.m_coroutine, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(m_coroutine, other.m_coroutine);
        return *this;
    }
    ~Routine() {
        if (m_coroutine) m_coroutine.destroy();
    }

  private:
    friend class RunningRoutine;
    explicit Routine(Coroutine coroutine) : m_coroutine(coroutine) {}
    Coroutine m_coroutine;
};

// Starts a routine that ends when its owner is destroyed or, if it is a node, deactivated.
RoutineHandle startRoutine(Node* owner, Routine routine, std::string name = {});
RoutineHandle startRoutine(Object* owner, Routine routine);
RoutineHandle startRoutine(Routine routine);
void stopRoutines(const Node* owner);
void stopRoutines(const Node* owner, std::string_view name);
// Calls `step` once, after a delay. To cancel it, call stop() on the returned handle.
RoutineHandle runAfter(double seconds, std::function<void()> step);
RoutineHandle runAfter(Object* owner, double seconds, std::function<void()> step);
RoutineHandle runAfterFrames(int frames, std::function<void()> step);
// Stops all routines. Call it before the program exits.
void stopAllRoutines();

struct Routine::promise_type {
    RunningRoutine* run = nullptr;

    Routine get_return_object() { return Routine(Coroutine::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();

    struct Wait {
        bool isReady;
        bool await_ready() const noexcept { return isReady; }
        void await_suspend(std::coroutine_handle<>) const noexcept {}
        void await_resume() const noexcept {}
    };
    Wait await_transform(Seconds wait);
    Wait await_transform(Frames wait);
    Wait await_transform(NextFrame) { return await_transform(Frames(1)); }
    Wait await_transform(Until wait);
    Wait await_transform(Routine&& inner);
    Wait await_transform(const RoutineHandle& other);
};

}  // namespace engine
