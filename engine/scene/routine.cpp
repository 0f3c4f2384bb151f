#include "engine/scene/routine.h"

#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/node.h"

namespace engine {

// A started routine. `co_await otherRoutine()` pushes the other routine on m_stack. Only the top one runs.
class RoutineRun : public Object {
  public:
    RoutineRun(Object* owner, std::string name, Routine routine) : m_owner(owner), m_name(std::move(name)) {
        push(std::move(routine));
    }
    ~RoutineRun() override { clearStack(); }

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

    bool ready() const {
        if (m_waitsForFrame) return Clock::frame() >= m_frame && Clock::time() >= m_time;
        return !m_condition || m_condition();
    }

    void stop() {
        m_stopped = true;
        if (!m_running) end();
    }

    void end();

    bool belongsTo(const Node* owner) const { return m_owned && m_owner.get() == owner; }
    bool ownerIsGone() const { return m_owned && !m_owner; }

    Ref<Object> m_owner;
    bool m_owned = false;
    std::string m_name;
    std::vector<Routine::Coroutine> m_stack;
    std::function<bool()> m_condition;
    std::vector<Ref<RoutineRun>> m_waiters;
    int64_t m_frame = 0;
    double m_time = 0;
    bool m_waitsForFrame = false;
    bool m_waitsForRun = false;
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
    std::vector<RoutineRun*> runs;

    Scheduler() { Loop::at(Phase::Routines).add({this, &Scheduler::step}); }

    void step() {
        // Iterate over a copy, to skip routines that start during this step. They have already run to their first wait.
        std::vector<Ref<RoutineRun>> now(runs.begin(), runs.end());
        for (const Ref<RoutineRun>& run : now) {
            if (!run || run->m_running || run->m_waitsForRun) continue;
            if (run->ownerIsGone()) {
                run->stop();
                continue;
            }
            bool ready = false;
            // If the condition of an Until throws, stop the routine, as for an exception in its own code.
            if (!guarded("routine", [&] { ready = run->ready(); })) run->stop();
            if (ready && run) run->resume();
        }
    }
};

Scheduler& scheduler() {
    static Scheduler* one = new Scheduler;
    return *one;
}

RoutineHandle begin(Object* owner, std::string name, Routine routine) {
    auto* run = new RoutineRun(owner, std::move(name), std::move(routine));
    run->m_owned = owner != nullptr;
    scheduler().runs.push_back(run);
    RoutineHandle handle(run);
    run->resume();
    return handle;
}

}  // namespace

void RoutineRun::end() {
    if (m_ended) return;
    m_ended = true;
    std::erase(scheduler().runs, this);
    clearStack();
    std::vector<Ref<RoutineRun>> waiters = std::move(m_waiters);
    destroy();
    for (const Ref<RoutineRun>& waiter : waiters) {
        if (!waiter) continue;
        waiter->m_waitsForRun = false;
        // Don't resume a waiter that stopWhere() will stop next: its m_stopped is already set.
        if (waiter->ownerIsGone())
            waiter->stop();
        else if (!waiter->m_running && !waiter->m_stopped)
            waiter->resume();
    }
}

RoutineHandle::RoutineHandle(RoutineRun* run) : m_run(run) {}
bool RoutineHandle::isRunning() const {
    return static_cast<bool>(m_run);
}
void RoutineHandle::stop() {
    if (m_run) m_run->stop();
}

void Routine::promise_type::unhandled_exception() {
    run->m_failed = true;
    reportCurrentException(run->m_name.empty() ? "routine" : "routine " + run->m_name);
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
    run->m_waitsForRun = true;
    return {false};
}

RoutineHandle startRoutine(Node* owner, Routine routine, std::string name) {
    if (!owner || owner->isDestroyed() || !owner->activeInScene()) {
        Log::warning("a routine was not started: its object is gone or inactive");
        return {};
    }
    return begin(owner, std::move(name), std::move(routine));
}

RoutineHandle startRoutine(Object* owner, Routine routine) {
    if (!owner || owner->isDestroyed()) {
        Log::warning("a routine was not started: its object is gone");
        return {};
    }
    return begin(owner, {}, std::move(routine));
}

RoutineHandle startRoutine(Routine routine) {
    return begin(nullptr, {}, std::move(routine));
}

static void stopWhere(const std::function<bool(const RoutineRun&)>& chosen) {
    std::vector<Ref<RoutineRun>> now;
    for (RoutineRun* run : scheduler().runs)
        if (chosen(*run)) now.emplace_back(run);
    // Mark all of them before stopping any. Otherwise, stopping one could resume another that waits for it.
    for (const Ref<RoutineRun>& run : now) run->m_stopped = true;
    for (const Ref<RoutineRun>& run : now)
        if (run) run->stop();
}

void stopRoutines(const Node* owner) {
    stopWhere([&](const RoutineRun& run) { return run.belongsTo(owner); });
}

void stopRoutines(const Node* owner, std::string_view name) {
    stopWhere([&](const RoutineRun& run) { return run.belongsTo(owner) && run.m_name == name; });
}

void stopAllRoutines() {
    stopWhere([](const RoutineRun&) { return true; });
}

static Routine stepAfter(double seconds, int frames, std::function<void()> step) {
    if (frames > 0)
        co_await Frames(frames);
    else
        co_await Seconds(seconds);
    step();
}

RoutineHandle after(double seconds, std::function<void()> step) {
    return startRoutine(stepAfter(seconds, 0, std::move(step)));
}
RoutineHandle after(Object* owner, double seconds, std::function<void()> step) {
    return startRoutine(owner, stepAfter(seconds, 0, std::move(step)));
}
RoutineHandle afterFrames(int frames, std::function<void()> step) {
    return startRoutine(stepAfter(0, frames, std::move(step)));
}

}  // namespace engine
