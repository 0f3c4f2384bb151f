/*
 * Runs coroutines that can pause for time, frames, a condition or each other. startRunning()
 * registers a RunningRoutine and runs it to its first wait. The await_transform() overloads store
 * a condition in it or push an inner routine, and in the Routines phase the scheduler resumes
 * those whose condition is true. Finishing, failing and stopping all lead to end(), which destroys
 * the coroutines and wakes the waiters. While a routine runs, m_running delays that cleanup until
 * it has paused.
 */
#include "engine/scene/routine.h"

#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/node.h"

namespace engine {

// A started routine. `co_await otherRoutine()` pushes the other routine on m_stack. Only the top one runs.
class RunningRoutine : public Object {
  public:
    RunningRoutine(Object* owner, std::string name, Routine routine) : m_owner(owner), m_name(std::move(name)) {
        push(std::move(routine));
    }

    void push(Routine routine) {
        // m_stack owns the coroutine from here on, and resume() or end() destroys it. The promise
        // needs `run` before the first resume, since the await_transform() functions use it.
        Routine::Coroutine coroutine = std::exchange(routine.m_coroutine, {});
        coroutine.promise().run = this;
        m_stack.push_back(coroutine);
    }

    // Runs the routine until it waits or ends.
    void resume() {
        m_running = true;
        m_condition = nullptr;
        while (!m_stack.empty() && !m_stopped) {
            Routine::Coroutine top = m_stack.back();
            top.resume();
            // There are three cases. A finished coroutine is removed, and the one that awaited it
            // goes on at once. If the same one is still on top, it waits for m_condition.
            // Otherwise it has pushed an inner routine, which the next round starts without
            // waiting for a frame.
            if (top.done()) {
                m_stack.pop_back();
                top.destroy();
            } else if (m_stack.back() == top) {
                break;
            }
        }
        m_running = false;
        if (m_stack.empty() || m_stopped) end();
    }

    void stop() {
        m_stopped = true;
        // A coroutine must not be destroyed while it runs, so in that case resume() calls end()
        // once it has paused.
        if (!m_running) end();
    }

    void end();

    // Routines without an owner hold null, so without the first check a null argument would match
    // them all.
    bool belongsTo(const Node* owner) const { return owner && m_owner.get() == owner; }

    Ref<Object> m_owner;
    std::string m_name;
    std::vector<Routine::Coroutine> m_stack;
    std::function<bool()> m_condition;           // the routine waits until it is true
    std::vector<Ref<RunningRoutine>> m_waiters;  // routines that wait until this one ends
    bool m_running = false;
    bool m_stopped = false;  // the routine ends at its next wait
};

namespace {

struct Scheduler {
    std::vector<RunningRoutine*> runs;

    Scheduler() { Loop::at(Phase::Routines).add({this, &Scheduler::resumeReady}); }

    void resumeReady() {
        // Iterate over a copy, to skip routines that start during this step. They have already run to their first wait.
        std::vector<Ref<RunningRoutine>> now(runs.begin(), runs.end());
        for (const Ref<RunningRoutine>& run : now) {
            if (!run || run->m_running) continue;
            if (run->m_owner.hasLostTarget()) {
                run->stop();
                continue;
            }
            bool isReady = false;
            // Stop the routine if the condition that it waits for throws an exception.
            if (!tryOrLog("routine", [&] { isReady = run->m_condition(); })) run->stop();
            // The condition itself may have ended the routine, so `run` is checked again.
            if (isReady && run) run->resume();
        }
    }
};

Scheduler& scheduler() {
    static Scheduler* one = new Scheduler;
    return *one;
}

RoutineHandle startRunning(Object* owner, std::string name, Routine routine) {
    auto* run = new RunningRoutine(owner, std::move(name), std::move(routine));
    scheduler().runs.push_back(run);
    // The handle is made before the first resume(), because a routine that never waits ends there.
    // The handle then reports that it isn't running.
    RoutineHandle handle(run);
    run->resume();
    return handle;
}

}  // namespace

void RunningRoutine::end() {
    if (isDestroyed()) return;
    // destroy() comes first, so that a nested call of end() returns at once and handles no longer
    // report this routine as running when its waiters go on. The members are still used below, so
    // the object has to outlive this call.
    destroy();
    std::erase(scheduler().runs, this);
    for (; !m_stack.empty(); m_stack.pop_back()) m_stack.back().destroy();
    for (const Ref<RunningRoutine>& waiter : m_waiters) {
        if (!waiter) continue;
        // Don't resume a waiter that stopMatching() will stop next: its m_stopped is already set.
        if (waiter->m_owner.hasLostTarget())
            waiter->stop();
        else if (!waiter->m_stopped)
            waiter->resume();
    }
}

RoutineHandle::RoutineHandle(RunningRoutine* run) : m_run(run) {}
bool RoutineHandle::isRunning() const {
    return static_cast<bool>(m_run);
}
void RoutineHandle::stop() {
    if (m_run) m_run->stop();
}

void Routine::promise_type::unhandled_exception() {
    // An exception in an inner routine also ends the outer ones, which can't catch it: resume()
    // leaves its loop and end() destroys the whole stack.
    run->m_stopped = true;
    logCurrentException(run->m_name.empty() ? "routine" : "routine " + run->m_name);
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Seconds wait) {
    // Waits for the next frame at least: Seconds(0) in frame 10 goes on in frame 11 at the
    // earliest, whereas Frames(0) doesn't wait.
    run->m_condition = [frame = Clock::frame() + 1, time = Clock::time() + wait.seconds] {
        return Clock::frame() >= frame && Clock::time() >= time;
    };
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Frames wait) {
    if (wait.frames <= 0) return {true};
    run->m_condition = [frame = Clock::frame() + wait.frames] { return Clock::frame() >= frame; };
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Until wait) {
    if (wait.condition()) return {true};
    run->m_condition = std::move(wait.condition);
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Routine&& inner) {
    // Suspends the outer coroutine without a new condition; resume() then finds the inner one on
    // top and runs it.
    run->push(std::move(inner));
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(const RoutineHandle& other) {
    if (!other.isRunning() || other.run() == run) return {true};
    other.run()->m_waiters.push_back(run);
    run->m_condition = [] { return false; };  // end() of the other routine resumes this one
    return {false};
}

RoutineHandle startRoutine(Node* owner, Routine routine, std::string name) {
    if (!owner || owner->isDestroyed() || !owner->isActiveInScene()) {
        Log::warning("a routine was not started: its object is destroyed or inactive");
        return {};
    }
    return startRunning(owner, std::move(name), std::move(routine));
}

RoutineHandle startRoutine(Object* owner, Routine routine) {
    if (!owner || owner->isDestroyed()) {
        Log::warning("a routine was not started: its object is destroyed");
        return {};
    }
    return startRunning(owner, {}, std::move(routine));
}

RoutineHandle startRoutine(Routine routine) {
    return startRunning(nullptr, {}, std::move(routine));
}

static void stopMatching(const std::function<bool(const RunningRoutine&)>& matches) {
    std::vector<Ref<RunningRoutine>> now;
    for (RunningRoutine* run : scheduler().runs)
        if (matches(*run)) now.emplace_back(run);
    // Mark all of them before stopping any. Otherwise, stopping one could resume another that waits for it.
    for (const Ref<RunningRoutine>& run : now) run->m_stopped = true;
    for (const Ref<RunningRoutine>& run : now)
        if (run) run->stop();
}

void stopRoutines(const Node* owner) {
    stopMatching([&](const RunningRoutine& run) { return run.belongsTo(owner); });
}

void stopRoutines(const Node* owner, std::string_view name) {
    stopMatching([&](const RunningRoutine& run) { return run.belongsTo(owner) && run.m_name == name; });
}

void stopAllRoutines() {
    stopMatching([](const RunningRoutine&) { return true; });
}

// `step` is taken by value, so that the coroutine keeps it alive after runAfter() has returned. If
// `frames` is 0, the seconds count, so runAfterFrames(0) calls `step` in the next frame at the
// earliest.
static Routine callAfterDelay(double seconds, int frames, std::function<void()> step) {
    if (frames > 0)
        co_await Frames(frames);
    else
        co_await Seconds(seconds);
    step();
}

RoutineHandle runAfter(double seconds, std::function<void()> step) {
    return startRoutine(callAfterDelay(seconds, 0, std::move(step)));
}
// `step` isn't called if the owner is destroyed before the time is over.
RoutineHandle runAfter(Object* owner, double seconds, std::function<void()> step) {
    return startRoutine(owner, callAfterDelay(seconds, 0, std::move(step)));
}
RoutineHandle runAfterFrames(int frames, std::function<void()> step) {
    return startRoutine(callAfterDelay(0, frames, std::move(step)));
}

}  // namespace engine
