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
    ~RunningRoutine() override { clearStack(); }

    void push(Routine routine) {
        Routine::Coroutine coroutine = std::exchange(routine.m_coroutine, {});
        coroutine.promise().run = this;
        m_stack.push_back(coroutine);
    }

    // Runs the routine until it waits or ends.
    void resume() {
        m_running = true;
        m_condition = nullptr;
        m_waitsForFrame = false;
        while (!m_stack.empty()) {
            Routine::Coroutine top = m_stack.back();
            top.resume();
            if (m_failed) break;
            if (top.done()) {
                m_stack.pop_back();
                top.destroy();
            } else if (m_stack.back() == top) {
                break;
            }
            if (m_stopped) break;
        }
        m_running = false;
        if (m_stack.empty() || m_failed || m_stopped) end();
    }

    bool isReady() const {
        if (m_waitsForFrame) return Clock::frame() >= m_frame && Clock::time() >= m_time;
        return !m_condition || m_condition();
    }

    void stop() {
        m_stopped = true;
        if (!m_running) end();
    }

    void end();

    bool belongsTo(const Node* owner) const { return m_hasOwner && m_owner.get() == owner; }
    bool isOwnerGone() const { return m_hasOwner && !m_owner; }

    Ref<Object> m_owner;
    bool m_hasOwner = false;
    std::string m_name;
    std::vector<Routine::Coroutine> m_stack;
    std::function<bool()> m_condition;
    std::vector<Ref<RunningRoutine>> m_waiters;
    int64_t m_frame = 0;
    double m_time = 0;
    bool m_waitsForFrame = false;
    bool m_waitsForRoutine = false;
    bool m_running = false;
    bool m_stopped = false;
    bool m_failed = false;
    bool m_ended = false;

  private:
    void clearStack() {
        while (!m_stack.empty()) {
            Routine::Coroutine top = m_stack.back();
            m_stack.pop_back();
            top.destroy();
        }
    }
};

namespace {

struct Scheduler {
    std::vector<RunningRoutine*> runs;

    Scheduler() { Loop::at(Phase::Routines).add({this, &Scheduler::resumeReady}); }

    void resumeReady() {
        // Iterate over a copy, to skip routines that start during this step. They have already run to their first wait.
        std::vector<Ref<RunningRoutine>> now(runs.begin(), runs.end());
        for (const Ref<RunningRoutine>& run : now) {
            if (!run || run->m_running || run->m_waitsForRoutine) continue;
            if (run->isOwnerGone()) {
                run->stop();
                continue;
            }
            bool isReady = false;
            // Stop the routine if the condition that it waits for throws an exception.
            if (!tryOrLog("routine", [&] { isReady = run->isReady(); })) run->stop();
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
    run->m_hasOwner = owner != nullptr;
    scheduler().runs.push_back(run);
    RoutineHandle handle(run);
    run->resume();
    return handle;
}

}  // namespace

void RunningRoutine::end() {
    if (m_ended) return;
    m_ended = true;
    std::erase(scheduler().runs, this);
    clearStack();
    std::vector<Ref<RunningRoutine>> waiters = std::move(m_waiters);
    destroy();
    for (const Ref<RunningRoutine>& waiter : waiters) {
        if (!waiter) continue;
        waiter->m_waitsForRoutine = false;
        // Don't resume a waiter that stopMatching() will stop next: its m_stopped is already set.
        if (waiter->isOwnerGone())
            waiter->stop();
        else if (!waiter->m_running && !waiter->m_stopped)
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
    run->m_failed = true;
    logCurrentException(run->m_name.empty() ? "routine" : "routine " + run->m_name);
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Seconds wait) {
    run->m_waitsForFrame = true;
    run->m_frame = Clock::frame() + 1;
    run->m_time = Clock::time() + wait.seconds;
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Frames wait) {
    if (wait.frames <= 0) return {true};
    run->m_waitsForFrame = true;
    run->m_frame = Clock::frame() + wait.frames;
    run->m_time = 0;
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Until wait) {
    if (wait.condition()) return {true};
    run->m_condition = std::move(wait.condition);
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(Routine&& inner) {
    run->push(std::move(inner));
    return {false};
}

Routine::promise_type::Wait Routine::promise_type::await_transform(const RoutineHandle& other) {
    if (!other.isRunning() || other.run() == run) return {true};
    other.run()->m_waiters.push_back(run);
    run->m_waitsForRoutine = true;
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
RoutineHandle runAfter(Object* owner, double seconds, std::function<void()> step) {
    return startRoutine(owner, callAfterDelay(seconds, 0, std::move(step)));
}
RoutineHandle runAfterFrames(int frames, std::function<void()> step) {
    return startRoutine(callAfterDelay(0, frames, std::move(step)));
}

}  // namespace engine
