#pragma once

#include <coroutine>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/ref.h"

namespace engine {

class Node;
class RoutineRun;  // a started routine, known to the scheduler alone

// Waits for co_await. Seconds are game time (scaled); each wait lasts at least until the next frame.
struct Seconds {
    explicit Seconds(double seconds) : seconds(seconds) {}
    double seconds;
};
struct Frames {
    explicit Frames(int frames) : frames(frames) {}
    int frames;
};
struct NextFrame {};
// Tested each frame, at once too: a condition that already holds doesn't wait.
struct Until {
    explicit Until(std::function<bool()> condition) : condition(std::move(condition)) {}
    std::function<bool()> condition;
};

// Stands for a started routine; tests as not running once it ended.
class RoutineHandle {
  public:
    RoutineHandle() = default;
    explicit RoutineHandle(RoutineRun* run);
    bool isRunning() const;
    // Ends it without its rest. One that stops itself goes on to its next wait.
    void stop();

    RoutineRun* run() const { return m_run.get(); }

  private:
    Ref<RoutineRun> m_run;
};

// Work that waits and goes on in later frames, written as it happens:
//     Routine GameManager::startGame() {
//         co_await Seconds(1);
//         co_await Until([] { return SDKManager::inst().isInit; });
// Starting it runs it up to its first wait. `co_await otherRoutine()` makes the other one a part of this one, which
// stops with it; `co_await handle` waits for one that runs on its own. Either way the waiter goes on in the frame in
// which the other ends, also when that was stopped.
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
    friend class RoutineRun;
    explicit Routine(Coroutine coroutine) : m_coroutine(coroutine) {}
    Coroutine m_coroutine;
};

// Owned by the node: ends when it is destroyed or deactivated. Without an owner it runs until it ends or is stopped.
RoutineHandle startRoutine(Node* owner, Routine routine, std::string name = {});
// Any other object: the routine ends with it.
RoutineHandle startRoutine(Object* owner, Routine routine);
RoutineHandle startRoutine(Routine routine);
void stopRoutines(const Node* owner);
void stopRoutines(const Node* owner, std::string_view name);
// Runs a step once, later; stop the handle to call it off.
RoutineHandle after(double seconds, std::function<void()> step);
RoutineHandle after(Object* owner, double seconds, std::function<void()> step);
RoutineHandle afterFrames(int frames, std::function<void()> step);
// Ends all, before the program does.
void stopAllRoutines();

struct Routine::promise_type {
    RoutineRun* run = nullptr;

    Routine get_return_object() { return Routine(Coroutine::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();

    struct Wait {
        bool ready;
        bool await_ready() const noexcept { return ready; }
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
