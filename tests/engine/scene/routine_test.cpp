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

// Lives in a coroutine's frame, so its end shows that of the frame.
struct Ended {
    std::string& seen;
    ~Ended() { seen += "ended "; }
};

class RoutineTest : public EngineTest {
  protected:
    std::string take() { return std::exchange(seen, {}); }
    Routine wait(std::string name, int count) {
        seen += name + " ";
        co_await Frames(count);
        seen += name + "! ";
    }
    Routine outer(int count) {
        const Ended ended{seen};
        seen += "outer ";
        co_await wait("inner", count);
        seen += "outer! ";
    }
    Routine waitFor(RoutineHandle other) {
        co_await other;
        seen += "waiter! ";
        co_await NextFrame();
        seen += "waiter!! ";
    }
    std::string seen;
};

TEST_F(RoutineTest, EachWaitLastsAsLongAsItSays) {
    bool open = false;
    const struct {
        const char* what;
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
        for (; handle.isRunning() && passed < 20; ++passed) {
            open = passed == 3;
            frames(1);
        }
        EXPECT_EQ(passed, one.frames) << one.what;
    }
}

TEST_F(RoutineTest, SecondsFollowTheTimeScale) {
    engine::Clock::setTimeScale(0);
    const RoutineHandle handle = startRoutine([]() -> Routine { co_await Seconds(0.15); }());
    frames(20);
    EXPECT_TRUE(handle.isRunning());
    engine::Clock::setTimeScale(2);
    frames(1);
    EXPECT_FALSE(handle.isRunning());
    engine::Clock::setTimeScale(1);
}

TEST_F(RoutineTest, OneAwaitedInlineBelongsToItsCaller) {
    startRoutine(outer(2));
    EXPECT_EQ(take(), "outer inner ") << "it runs at once up to its first wait";
    frames(2);
    EXPECT_EQ(take(), "inner! outer! ended ") << "the caller goes on in the same frame";

    RoutineHandle handle = startRoutine(outer(2));
    frames(1);
    handle.stop();
    EXPECT_FALSE(handle.isRunning());
    frames(3);
    EXPECT_EQ(take(), "outer inner ended ");
}

TEST_F(RoutineTest, AWaiterGoesOnWhenTheOtherEndsOrIsStopped) {
    RoutineHandle other = startRoutine(wait("other", 2));
    startRoutine(waitFor(other));
    frames(2);
    EXPECT_EQ(take(), "other other! waiter! ");
    frames(1);
    EXPECT_EQ(take(), "waiter!! ");

    other = startRoutine(wait("other", 9));
    startRoutine(waitFor(other));
    frames(1);
    other.stop();
    EXPECT_EQ(take(), "other waiter! ");
    frames(1);

    take();
    startRoutine(waitFor(other));
    EXPECT_EQ(take(), "waiter! ") << "one that has ended isn't waited for";
}

TEST_F(RoutineTest, EndsWithAnOwnerThatIsNoNode) {
    struct Window : engine::Object {};
    auto* window = new Window;
    startRoutine(window, outer(2));
    engine::after(window, 0.01, [this] { seen += "later "; });
    EXPECT_EQ(take(), "outer inner ");
    window->destroy();
    frames(5);
    EXPECT_EQ(take(), "ended ");
}

TEST_F(RoutineTest, EndsWithItsOwner) {
    struct Plain : engine::Behaviour {};
    const struct {
        const char* what;
        std::function<void(Node*)> act;
        bool ends;
    } cases[] = {
        {"destroyed", [](Node* node) { node->destroy(); }, true},
        {"deactivated", [](Node* node) { node->setActive(false); }, true},
        {"parent deactivated", [](Node* node) { node->parent()->setActive(false); }, true},
        {"parent destroyed", [](Node* node) { node->parent()->destroy(); }, true},
        {"behaviour disabled", [](Node* node) { node->get<Plain>()->setEnabled(false); }, false},
        {"all stopped", [](Node* node) { node->get<Plain>()->stopAllRoutines(); }, true},
        {"stopped by name", [](Node* node) { node->get<Plain>()->stopRoutine("work"); }, true},
        {"another name stopped", [](Node* node) { node->get<Plain>()->stopRoutine("play"); }, false},
    };
    for (const auto& one : cases) {
        Node* node = Node::create("node", Node::create("parent"));
        auto* behaviour = node->add<Plain>();
        // Both belong to the object: neither may run on because the other one ended.
        const RoutineHandle first = behaviour->startRoutine(outer(1), "work");
        const RoutineHandle second = behaviour->startRoutine(waitFor(first), "work");
        one.act(node);
        EXPECT_EQ(first.isRunning(), !one.ends) << one.what;
        EXPECT_EQ(second.isRunning(), !one.ends) << one.what;
        frames(2);
        EXPECT_EQ(take(), one.ends ? "outer inner ended " : "outer inner inner! outer! ended waiter! waiter!! ")
            << one.what;
    }
    Node* inactive = Node::create("node");
    inactive->setActive(false);
    EXPECT_FALSE(startRoutine(inactive, outer(1)).isRunning());
}

TEST_F(RoutineTest, StoppedWhileItRunsItGoesOnToItsNextWait) {
    RoutineHandle self;
    const auto work = [&]() -> Routine {
        const Ended ended{seen};
        co_await NextFrame();
        self.stop();
        seen += "after ";
        co_await wait("inner", 1);
        seen += "never ";
    };
    self = startRoutine(work());
    frames(3);
    EXPECT_EQ(take(), "after ended ");
}

TEST_F(RoutineTest, AnErrorEndsItAndNothingElse) {
    const struct {
        const char* what;
        std::function<Routine()> routine;
    } cases[] = {
        {"at once",
         []() -> Routine {
             throw std::runtime_error("broken at once");
             co_return;
         }},
        {"later",
         []() -> Routine {
             co_await NextFrame();
             throw std::runtime_error("broken later");
         }},
        {"in a condition",
         []() -> Routine {
             int asked = 0;
             co_await Until(
                 [&]() -> bool { return ++asked > 1 ? throw std::runtime_error("broken in a condition") : false; });
         }},
    };
    for (const auto& one : cases) {
        log.clear();
        const RoutineHandle broken = startRoutine(one.routine());
        startRoutine(waitFor(broken));
        frames(2);
        EXPECT_FALSE(broken.isRunning()) << one.what;
        EXPECT_EQ(take().substr(0, 8), "waiter! ") << one.what;
        EXPECT_TRUE(logged(std::string("broken ") + one.what));
    }
}

TEST_F(RoutineTest, ASingleStepRunsLaterOrIsCalledOff) {
    engine::after(0.2, [&] { seen += "seconds "; });
    engine::afterFrames(1, [&] { seen += "frame "; });
    engine::after(0.1, [&] { seen += "never "; }).stop();
    EXPECT_EQ(take(), "");
    frames(4);
    EXPECT_EQ(take(), "frame seconds ");
}

}  // namespace
