/*
 * Checks how long routines wait, who ends them and in which order they continue. The coroutines of
 * the fixture write words to `events` before and after their waits, and the tests run frames of
 * 0.1 s and compare the text. A recorder on the stack of a coroutine adds "ended" when the
 * coroutine is freed, which tells a stopped routine from one that merely hangs. Taking the text
 * empties it, so each check covers what happened since the last one.
 */
#include "engine/scene/routine.h"

#include <stdexcept>

#include "engine/scene/behaviour.h"
#include "tests/engine/engine_test.h"

using engine::Frames;
using engine::NextFrame;
using engine::Node;
using engine::Routine;
using engine::RoutineHandle;
using engine::Seconds;
using engine::startRoutine;
using engine::Until;

namespace {

// A local variable of a coroutine. Its destructor shows when the coroutine is freed.
struct EndRecorder {
    std::string& events;
    ~EndRecorder() { events += "ended "; }
};

class RoutineTest : public EngineTest {
  protected:
    std::string takeEvents() { return std::exchange(events, {}); }
    // The name is taken by value, because a coroutine keeps its own copy of such a parameter
    // across waits. A reference to a temporary string would dangle after the first one.
    Routine wait(std::string name, int count) {
        events += name + " ";
        co_await Frames(count);
        events += name + "! ";
    }
    Routine outer(int count) {
        // The destructor runs on a normal end and also when the routine is stopped in the middle,
        // where "outer! " is missing.
        const EndRecorder recorder{events};
        events += "outer ";
        co_await wait("inner", count);
        events += "outer! ";
    }
    Routine waitFor(RoutineHandle other) {
        co_await other;
        events += "waiter! ";
        // A second wait shows that the waiter goes on as a normal routine after it was woken by
        // the end of another.
        co_await NextFrame();
        events += "waiter!! ";
    }
    std::string events;
};

TEST_F(RoutineTest, EachKindOfWaitLastsAsLongAsItShould) {
    bool open = false;
    // Frames(0) and a condition that already holds don't wait at all, while Seconds(0) still takes
    // one frame. For 0.25 s the time passes the mark in the third frame, at 0.3 s.
    const struct {
        const char* caseName;
        std::function<Routine()> routine;
        int frames;
    } cases[] = {
        {"next frame", []() -> Routine { co_await NextFrame(); }, 1},
        {"frames", []() -> Routine { co_await Frames(3); }, 3},
        {"no frames", []() -> Routine { co_await Frames(0); }, 0},
        {"0.25 s in frames of 0.1 s", []() -> Routine { co_await Seconds(0.25); }, 3},
        {"0 s", []() -> Routine { co_await Seconds(0); }, 1},
        {"two waits",
         []() -> Routine {
             co_await NextFrame();
             co_await Frames(2);
         },
         3},
        {"a condition that holds", []() -> Routine { co_await Until([] { return true; }); }, 0},
        {"a condition", [&]() -> Routine { co_await Until([&] { return open; }); }, 4},
    };
    for (const auto& one : cases) {
        open = false;
        const RoutineHandle handle = startRoutine(one.routine());
        int passed = 0;
        // The limit of 20 turns a routine that never ends into a failed comparison instead of an
        // endless loop.
        for (; handle.isRunning() && passed < 20; ++passed) {
            // True during the fourth frame only, so the condition must be asked in each frame.
            // `passed` is 3 before that frame and 4 after it.
            open = passed == 3;
            runFrames(1);
        }
        EXPECT_EQ(passed, one.frames) << one.caseName;
    }
}

TEST_F(RoutineTest, SecondsFollowTheTimeScale) {
    engine::Clock::setTimeScale(0);
    // The lambda object is gone after this statement while the coroutine lives on. That works
    // because it captures nothing: captures live in the lambda, not in the coroutine.
    const RoutineHandle handle = startRoutine([]() -> Routine { co_await Seconds(0.15); }());
    // At scale 0 no time passes, however many frames run. At scale 2 a single frame counts as 0.2
    // s, which is more than 0.15 s.
    runFrames(20);
    EXPECT_TRUE(handle.isRunning());
    engine::Clock::setTimeScale(2);
    runFrames(1);
    EXPECT_FALSE(handle.isRunning());
    engine::Clock::setTimeScale(1);
}

TEST_F(RoutineTest, AnAwaitedRoutineIsPartOfItsCaller) {
    startRoutine(outer(2));
    EXPECT_EQ(takeEvents(), "outer inner ") << "a routine must run at once up to its first wait";
    runFrames(2);
    EXPECT_EQ(takeEvents(), "inner! outer! ended ") << "the caller must continue in the same frame";

    RoutineHandle handle = startRoutine(outer(2));
    runFrames(1);
    // Stopping the caller takes the routine it awaits along, so "inner! " never appears in the
    // three frames that follow.
    handle.stop();
    EXPECT_FALSE(handle.isRunning());
    runFrames(3);
    EXPECT_EQ(takeEvents(), "outer inner ended ");
}

TEST_F(RoutineTest, AwaitingAHandleEndsWhenThatRoutineEndsOrIsStopped) {
    RoutineHandle other = startRoutine(wait("other", 2));
    // The returned handle is dropped, and the routine still runs to its end.
    startRoutine(waitFor(other));
    runFrames(2);
    // The waiter continues in the very frame in which the other routine ends, and its own
    // NextFrame then counts from there.
    EXPECT_EQ(takeEvents(), "other other! waiter! ");
    runFrames(1);
    EXPECT_EQ(takeEvents(), "waiter!! ");

    other = startRoutine(wait("other", 9));
    startRoutine(waitFor(other));
    runFrames(1);
    other.stop();
    // No frame has run since stop(), so stopping wakes the waiter immediately.
    EXPECT_EQ(takeEvents(), "other waiter! ");
    runFrames(1);

    // Removes the "waiter!! " of the previous waiter. `other` still refers to the stopped routine.
    takeEvents();
    startRoutine(waitFor(other));
    EXPECT_EQ(takeEvents(), "waiter! ") << "a routine that has ended must not be waited for";
}

TEST_F(RoutineTest, EndsWithItsOwnerEvenIfThatIsNoNode) {
    struct Window : engine::Object {};
    auto* window = new Window;
    startRoutine(window, outer(2));
    // The delay would be over in the first frame, so the missing "later " shows that a delayed
    // call is dropped with its owner too.
    engine::runAfter(window, 0.01, [this] { events += "later "; });
    EXPECT_EQ(takeEvents(), "outer inner ");
    window->destroy();
    runFrames(5);
    EXPECT_EQ(takeEvents(), "ended ");
}

TEST_F(RoutineTest, EndsWhenItsNodeIsDestroyedOrDeactivated) {
    struct Plain : engine::Behaviour {};
    const struct {
        const char* caseName;
        std::function<void(Node*)> act;
        bool ends;
    } cases[] = {
        {"destroyed", [](Node* node) { node->destroy(); }, true},
        {"deactivated", [](Node* node) { node->setActive(false); }, true},
        {"parent deactivated", [](Node* node) { node->parent()->setActive(false); }, true},
        {"parent destroyed", [](Node* node) { node->parent()->destroy(); }, true},
        {"behaviour disabled", [](Node* node) { node->getBehaviour<Plain>()->setEnabled(false); }, false},
        {"all stopped", [](Node* node) { node->getBehaviour<Plain>()->stopAllRoutines(); }, true},
        {"stopped by name", [](Node* node) { node->getBehaviour<Plain>()->stopRoutine("work"); }, true},
        {"another name stopped", [](Node* node) { node->getBehaviour<Plain>()->stopRoutine("play"); }, false},
    };
    for (const auto& one : cases) {
        Node* node = Node::create("node", Node::create("parent"));
        auto* behaviour = node->addBehaviour<Plain>();
        // Both routines belong to the node, and the second waits for the first. When the node goes, the second must end
        // instead of continuing because the first has ended.
        const RoutineHandle first = behaviour->startRoutine(outer(1), "work");
        const RoutineHandle second = behaviour->startRoutine(waitFor(first), "work");
        one.act(node);
        // Checked before any frame runs, as the routines have to end during the action itself.
        // Disabling the behaviour is no such action, because the routines follow their node.
        EXPECT_EQ(first.isRunning(), !one.ends) << one.caseName;
        EXPECT_EQ(second.isRunning(), !one.ends) << one.caseName;
        runFrames(2);
        // If they go on, the first frame ends `first` and wakes `second`, and the second frame
        // brings "waiter!! ".
        EXPECT_EQ(takeEvents(), one.ends ? "outer inner ended " : "outer inner inner! outer! ended waiter! waiter!! ")
            << one.caseName;
    }
    Node* inactive = Node::create("node");
    inactive->setActive(false);
    // On an inactive node a routine isn't kept running, and the caller gets a handle that says so.
    EXPECT_FALSE(startRoutine(inactive, outer(1)).isRunning());
}

TEST_F(RoutineTest, ARoutineThatStopsItselfRunsUntilItsNextWait) {
    // Filled only after startRoutine returns, and by then the routine has already run to its first
    // wait. It must therefore wait once before it uses `self`.
    RoutineHandle self;
    const auto work = [&]() -> Routine {
        const EndRecorder recorder{events};
        co_await NextFrame();
        // Code that is running can't be freed under its own feet, so the stop takes effect at the
        // next co_await.
        self.stop();
        events += "after ";
        // Not even "inner " is recorded, so calling a coroutine doesn't run its body. That begins
        // when the routine is awaited or started.
        co_await wait("inner", 1);
        events += "never ";
    };
    self = startRoutine(work());
    runFrames(3);
    EXPECT_EQ(takeEvents(), "after ended ");
}

TEST_F(RoutineTest, AnExceptionEndsOnlyThatRoutine) {
    const struct {
        const char* caseName;
        std::function<Routine()> routine;
    } cases[] = {
        {"at once",
         []() -> Routine {
             throw std::runtime_error("broken at once");
             // Never reached, but the keyword makes the lambda a coroutine. Without it the
             // exception would leave the call itself, before startRoutine could catch it.
             co_return;
         }},
        {"later",
         []() -> Routine {
             co_await NextFrame();
             throw std::runtime_error("broken later");
         }},
        {"in a condition",
         []() -> Routine {
             // The first question is answered with false, so the routine does wait, and the
             // exception comes from a later question.
             int asked = 0;
             co_await Until(
                 [&]() -> bool { return ++asked > 1 ? throw std::runtime_error("broken in a condition") : false; });
         }},
    };
    for (const auto& one : cases) {
        // Each case looks for its own message, so entries of the earlier cases are cleared.
        log.clear();
        const RoutineHandle broken = startRoutine(one.routine());
        startRoutine(waitFor(broken));
        runFrames(2);
        EXPECT_FALSE(broken.isRunning()) << one.caseName;
        // Only the first 8 characters, the length of "waiter! ", are compared, since the waiter's
        // second wait may have added more by now.
        EXPECT_EQ(takeEvents().substr(0, 8), "waiter! ") << one.caseName;
        EXPECT_TRUE(hasLogged(std::string("broken ") + one.caseName));
    }
}

TEST_F(RoutineTest, RunAfterCallsAFunctionLaterUnlessItIsStopped) {
    engine::runAfter(0.2, [&] { events += "seconds "; });
    engine::runAfterFrames(1, [&] { events += "frame "; });
    engine::runAfter(0.1, [&] { events += "never "; }).stop();
    EXPECT_EQ(takeEvents(), "");
    runFrames(4);
    // The calls come when they are due, after one frame and after 0.2 s, and not in the order in
    // which they were requested.
    EXPECT_EQ(takeEvents(), "frame seconds ");
}

}  // namespace
