/*
 * Plays transitions from an XML layout and checks what they leave behind. The fixture builds one
 * component with three transitions: a full one, an empty one and one made of keys. A test starts a
 * play, lets time pass with runFrames, then reads the widget `g` or the text in `passed`. Hooks
 * and completion callbacks append words to `passed`, so comparing this one string checks both
 * which of them ran and in what order.
 */
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

class TransitionTest : public ToolkitTest {
  protected:
    ui::Component* thing = build(R"(
        <component id="a" size="500,500">
          <graph name="g" at="0,0" size="10,10"/>
          <transition name="t">
            <hook label="start" time="0"/>
            <tween target="g" what="at" from="0,0" to="100,-" time="0" duration="1" ease="Linear" label="way"/>
            <hook label="half" time="0.5"/>
            <tween target="g" what="turn" to="90" time="0.2" duration="0.6" label="turned"/>
            <set target="g" time="0.6" alpha="0.5" label="fade"/>
            <hook label="late" time="0.9"/>
            <hook label="end" time="1"/>
          </transition>
          <transition name="empty"/>
          <transition name="keys">
            <tween target="g" what="at" keys="0: 0,10; 0.2: 40,10; 0.6: 0,-30; 0.6: 5,5" time="0.1"/>
          </transition>
        </component>)");
    // Members are initialised in the order of their declaration, so `thing` has to stay above `t`
    // and `g`, which are looked up in it.
    ui::Transition* t = thing->transition("t");
    ui::Widget* g = thing->child("g");
    std::string passed;

    void hookAll() {
        // The labels stand in the order in which they are reached. That of a tween counts at its
        // end, so "turned" comes at 0.2 + 0.6 = 0.8, between "fade" at 0.6 and "late" at 0.9.
        for (const char* label : {"start", "half", "fade", "turned", "late", "end"})
            t->setHook(label, [this, label] { passed += std::string(label) + " "; });
    }
};

TEST_F(TransitionTest, EveryHookRunsInOrderAtAnyTimeScale) {
    hookAll();
    // With `to` at -1 a play runs to the end. At scale 1 a play of one second fits into 60 frames,
    // so at 600 a single frame spans the whole transition several times, and still no hook may be
    // skipped or swapped. Both ends of a range count: 0.5 to 0.9 includes "half" and "late", while
    // 0.55 to 0.65 holds just "fade".
    const struct {
        double scale;
        int times;
        double from, to;
        std::string passed;
    } cases[] = {
        {1, 1, 0, -1, "start half fade turned late end done "},
        {600, 1, 0, -1, "start half fade turned late end done "},
        {600, 3, 0, -1,
         "start half fade turned late end start half fade turned late end start half fade turned late end done "},
        {600, 2, 0.5, 0.9, "half fade turned late half fade turned late done "},
        {7, 2, 0.55, 0.65, "fade fade done "},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.passed);
        passed.clear();
        t->setTimeScale(one.scale);
        t->play([this] { passed += "done "; }, one.times, 0, one.from, one.to);
        // Even the hook at time 0 waits for the first frame; nothing is called from inside play().
        EXPECT_EQ(passed, "");
        runFrames(120);
        EXPECT_EQ(passed, one.passed);
        EXPECT_FALSE(t->playing());
    }
    EXPECT_EQ(g->alpha(), 0.5f);
}

TEST_F(TransitionTest, InterpolatesBetweenAllKeys) {
    ui::Transition* keys = thing->transition("keys");
    // The tween starts at 0.1 and its last key lies 0.6 later.
    EXPECT_NEAR(keys->duration(), 0.7, 1e-5);
    // Key times count from the tween's start at 0.1. So 0.5 is key time 0.4, halfway from 40,10 to
    // 0,-30, which gives 20,-10. The two keys at 0.6 make a jump, and 0.71 lies behind it, at 5,5.
    const struct {
        double time;
        float x, y;
    } cases[] = {{0.15, 10, 10}, {0.2, 20, 10}, {0.3, 40, 10}, {0.5, 20, -10}, {0.71, 5, 5}};
    for (const auto& one : cases) {
        // A range of no length puts the widget at that moment within the call, so no frame has to
        // run before the checks.
        keys->play({}, 1, 0, one.time, one.time);
        EXPECT_NEAR(g->x(), one.x, 0.01) << one.time;
        EXPECT_NEAR(g->y(), one.y, 0.01) << one.time;
    }
}

TEST_F(TransitionTest, AStoppedOrRestartedPlayNeverCompletes) {
    const auto done = [this](const char* which) { return [this, which] { passed += which; }; };
    t->play(done("first "));
    runFrames(10);
    const float position = g->x();
    EXPECT_GT(position, 0);
    EXPECT_LT(position, 100);
    t->play(done("second "));
    // A restart puts the widget back at the start value within the call, before a frame runs.
    EXPECT_EQ(g->x(), 0);
    runFrames(30);
    t->stop();
    const float stopped = g->x();
    runFrames(60);
    EXPECT_EQ(g->x(), stopped);
    EXPECT_EQ(passed, "");
    t->play(done("third "));
    runFrames(60);
    EXPECT_EQ(passed, "third ");
    EXPECT_EQ(g->x(), 100);
}

TEST_F(TransitionTest, AHookMayStopTheTransitionOrDestroyItsWindow) {
    hookAll();
    t->setTimeScale(600);
    // This replaces the hook set by hookAll, so "half" no longer appears in `passed`. One frame at
    // this scale would reach the later hooks as well, so the stop has to take effect in the middle
    // of a frame.
    t->setHook("half", [this] { t->stop(); });
    t->play([this] { passed += "done "; });
    runFrames(3);
    EXPECT_EQ(passed, "start ");
    // From here on the test reads only `passed`, since `thing`, and `t` and `g` with it, are gone
    // once the hook has run.
    t->setHook("half", [this] { thing->dispose(); });
    t->play([this] { passed += "done "; });
    runFrames(3);
    EXPECT_EQ(passed, "start start ");
}

TEST_F(TransitionTest, ValuesSetByLabelReplaceThoseOfTheLayout) {
    g->setY(33);
    // The label of a tween also gives access to its end value: x ends at 40 instead of the
    // layout's 100, and y at 50 instead of the 33 set above.
    t->setValue("way", {40, 50});
    t->play();
    runFrames(60);
    EXPECT_EQ(g->position(), (engine::Vec2{40, 50}));
}

TEST_F(TransitionTest, PlaysWhileHiddenAndCompletesEvenIfEmpty) {
    thing->setVisible(false);
    t->play([this] { passed += "t "; });
    // The last argument is a delay of half a second, which lies between the 20 and 30 frames
    // checked below. An empty transition completes as soon as its delay is over.
    thing->transition("empty")->play([this] { passed += "empty "; }, 1, 0.5);
    runFrames(20);
    EXPECT_EQ(passed, "");
    runFrames(10);
    EXPECT_EQ(passed, "empty ");
    runFrames(30);
    EXPECT_EQ(passed, "empty t ");
}

TEST_F(TransitionTest, AnAutomaticTransitionPlaysAtEachShow) {
    ui::Component* other = build(R"(
        <component id="b" size="500,500"><graph name="g" size="10,10"/>
          <transition name="t" auto="yes"><tween target="g" what="turn" from="0" to="90" duration="0.1"/></transition>
        </component>)",
                                 "Other");
    runFrames(10);
    EXPECT_EQ(other->child("g")->rotation(), 90);
    other->removeFromParent();
    // A value at which the transition wouldn't end, so it shows that nothing plays while the
    // component is off the stage.
    other->child("g")->setRotation(5);
    runFrames(10);
    EXPECT_EQ(other->child("g")->rotation(), 5);
    ui::Root::inst().addChild(other);
    runFrames(10);
    EXPECT_EQ(other->child("g")->rotation(), 90);
}

}  // namespace
