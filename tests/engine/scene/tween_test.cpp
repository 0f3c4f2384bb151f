/*
 * Checks the course of tweens over time, from their delay to their completion. Frames last 0.1 s,
 * so the value after a given number of frames can be worked out by hand, mostly with linear
 * easing. Completion callbacks append to `events`, and the number of running tweens shows whether
 * finished, killed and failed ones are really removed.
 */
#include "engine/scene/tween.h"

#include <stdexcept>

#include "tests/engine/engine_test.h"

using engine::Ease;
using engine::Node;
using engine::Tween;
using engine::Vec3;

namespace {

class TweenTest : public EngineTest {
  protected:
    std::string events;
};

TEST_F(TweenTest, RunsAfterItsDelayAndCompletesOnce) {
    std::vector<float> values;
    // There is no target, so nothing but its own end can stop this tween.
    Tween::value(nullptr, 10, 20, 0.4, [&](float value) { values.push_back(value); })
        ->ease(Ease::Linear)
        ->delay(0.15)
        ->onComplete([&] { events += "done "; });
    runFrames(1);
    EXPECT_TRUE(values.empty());
    // The second frame is 0.05 s past the delay, an eighth of the duration, which gives 11.25. The
    // sixth frame reaches the end with the fifth value. The remaining frames would show a second
    // completion or extra values.
    runFrames(8);
    ASSERT_EQ(values.size(), 5u);
    EXPECT_NEAR(values.front(), 11.25f, 1e-3);
    // Compared exactly, because the last step must set the goal itself and not a rounded value
    // close to it.
    EXPECT_EQ(values.back(), 20);
    EXPECT_EQ(events, "done ");
    EXPECT_EQ(Tween::runningCount(), 0);
}

TEST_F(TweenTest, NeverCompletesIfItOrItsTargetIsRemoved) {
    // A hidden target doesn't stop a tween, unlike a routine, which ends when its node is
    // deactivated. At 600 times the speed one frame counts as 60 s, far beyond the end, and must
    // still complete once.
    const struct {
        const char* caseName;
        std::function<void(Node*, Tween*)> act;
        bool completes;
    } cases[] = {
        {"killed", [](Node*, Tween* tween) { tween->kill(); }, false},
        {"all of the node killed", [](Node* node, Tween*) { Tween::killAll(node); }, false},
        {"target destroyed", [](Node* node, Tween*) { node->destroy(); }, false},
        {"target hidden", [](Node* node, Tween*) { node->setActive(false); }, true},
        {"another one's killed", [](Node*, Tween*) { Tween::killAll(Node::create("other")); }, true},
        {"600 times as fast", [](Node*, Tween* tween) { tween->timeScale(600); }, true},
    };
    for (const auto& one : cases) {
        Node* node = Node::create("node");
        events.clear();
        Tween* tween = Tween::moveLocalTo(node, {1, 0, 0}, 0.3)->onComplete([&] { events += "done "; });
        // A third of the duration passes first, so each action meets a tween that is under way.
        runFrames(1);
        one.act(node, tween);
        runFrames(4);
        EXPECT_EQ(events, one.completes ? "done " : "") << one.caseName;
        EXPECT_EQ(Tween::runningCount(), 0) << one.caseName;
    }
}

TEST_F(TweenTest, TwoTweensOfOnePropertyBothCompleteAndTheLaterOneWins) {
    Node* node = Node::create("node");
    // Both write the same position in each frame, in the order of their creation, so the value of
    // the second remains.
    for (const float x : {5.f, 7.f})
        Tween::moveLocalTo(node, {x, 0, 0}, 0.2)->onComplete([this, x] { events += std::to_string(int(x)) + " "; });
    runFrames(3);
    EXPECT_EQ(events, "5 7 ");
    EXPECT_EQ(node->localPosition().x, 7);
}

TEST_F(TweenTest, MovesScalesAndTurnsANodeToItsGoal) {
    Node* parent = Node::create("parent");
    // The offset makes world and local positions differ. The first case starts at 100 in the
    // world, so half way is 50.
    parent->setLocalPosition({100, 0, 0});
    const struct {
        const char* caseName;
        std::function<Tween*(Node*)> begin;
        std::function<Vec3(Node*)> read;
        Vec3 half, goal;
    } cases[] = {
        {"in the world",
         [](Node* n) {
             return Tween::moveTo(n, {0, 4, 0}, 0.2);
         },
         [](Node* n) { return n->position(); },
         {50, 2, 0},
         {0, 4, 0}},
        {"local",
         [](Node* n) {
             return Tween::moveLocalTo(n, {0, 4, 2}, 0.2);
         },
         [](Node* n) { return n->localPosition(); },
         {0, 2, 1},
         {0, 4, 2}},
        {"local y",
         [](Node* n) { return Tween::moveLocalYTo(n, 8, 0.2); },
         [](Node* n) { return n->localPosition(); },
         {0, 4, 0},
         {0, 8, 0}},
        {"scale",
         [](Node* n) {
             return Tween::scaleTo(n, {3, 1, 0}, 0.2);
         },
         [](Node* n) { return n->localScale(); },
         {2, 1, 0.5f},
         {3, 1, 0}},
        {"the short way round",
         [](Node* n) {
             // From 350 to 10 the short way is 20 degrees upwards, not 340 back. The angles are
             // read as 360 and 370, as they are not wrapped.
             n->setLocalEuler({0, 350, 0});
             return Tween::turnLocalTo(n, {0, 10, 0}, 0.2);
         },
         [](Node* n) { return n->localEuler(); },
         {0, 360, 0},
         {0, 370, 0}},
    };
    for (const auto& one : cases) {
        Node* node = Node::create("node", parent);
        // Linear easing makes half the time equal half the way. With 0.2 s that is after one
        // frame.
        one.begin(node)->ease(Ease::Linear);
        runFrames(1);
        EXPECT_LT((one.read(node) - one.half).length(), 1e-3f) << one.caseName;
        // One frame more than needed, which must not carry the value past its goal.
        runFrames(2);
        EXPECT_LT((one.read(node) - one.goal).length(), 1e-3f) << one.caseName;
    }
}

TEST_F(TweenTest, EasingCurvesBeginAt0AndEndAt1) {
    // The loop ends at ElasticOut, so a curve with a higher value in the enum would need a new
    // limit here.
    for (int i = 0; i <= static_cast<int>(Ease::ElasticOut); ++i) {
        EXPECT_NEAR(engine::ease(static_cast<Ease>(i), 0), 0, 1e-3) << i;
        EXPECT_NEAR(engine::ease(static_cast<Ease>(i), 1), 1, 1e-3) << i;
    }
    // One minus the square of the remaining half: 1 - 0.25 = 0.75.
    EXPECT_NEAR(engine::ease(Ease::QuadOut, 0.5f), 0.75f, 1e-4);
    EXPECT_GT(engine::ease(Ease::OutBack, 0.8f), 1) << "this curve must go beyond 1";
}

TEST_F(TweenTest, AnExceptionEndsOnlyThatTween) {
    // Its duration of 1 s is longer than the three frames, so the count of 0 at the end can only
    // come from the exception.
    Tween::run(nullptr, 1, [](float) { throw std::runtime_error("a broken step"); });
    Tween::run(nullptr, 0.2, [](float) {})->onComplete([&] { events += "done"; });
    runFrames(3);
    EXPECT_EQ(events, "done");
    EXPECT_TRUE(hasLogged("a broken step"));
    EXPECT_EQ(Tween::runningCount(), 0);
}

}  // namespace
