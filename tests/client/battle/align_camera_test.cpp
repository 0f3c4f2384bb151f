/*
 * Steps the battle camera's static flights, its shake and its frame rate by hand, with frames of
 * chosen length. Expected positions follow from adding up the frame times.
 */
#include "client/battle/align_camera.h"

#include "engine/scene/camera.h"
#include "tests/client/client_test.h"

namespace {

class BattleCamera : public ClientTest {
  protected:
    // Runs before ClientTest's destructor, so the flights are dropped before their nodes are
    // destroyed.
    ~BattleCamera() override { AlignCamera::ClearAll(); }
    static engine::Node* fly(engine::Node* object, engine::Vec3 from, engine::Vec3 to) {
        AlignCamera::AddToBezier(object, from, to, 0.5f, BezierMoveType::moveStright);
        return object;
    }
};

TEST_F(BattleCamera, FliesObjectsAlongTheirCurves) {
    const engine::Vec3 start{0, 0, 0}, end{8, 0, 0};
    engine::Vec3 c0, c1;
    AlignCamera::GetMCtrl(start, end, c0, c1, BezierMoveType::moveStright);
    // Halfway from x 0 to 8 is 4. Both ends have z 0, so the -3 comes from the control points
    // alone.
    EXPECT_EQ(AlignCamera::GetBezierPos(0.5f, start, end, c0, c1), (engine::Vec3{4, 0, -3}));

    AlignCamera::inst();
    engine::Node* hero = fly(engine::Node::create("hero"), start, end);
    engine::Node* lost = fly(engine::Node::create("lost"), start, end);
    runFrame(0.05);
    // Destroyed in mid-flight: the next frame must cope with that and still move the other object.
    lost->destroy();
    runFrame(0.05);
    EXPECT_GT(hero->position().x, 0);
    // A new flight replaces the one under way, and puts the object at its start without waiting
    // for a frame.
    fly(hero, {0, 5, 0}, {0, 9, 0});
    EXPECT_EQ(hero->position(), (engine::Vec3{0, 5, 0}));
    // Ten frames of 0.05 s make up the 0.5 that fly() passes.
    for (int i = 0; i < 10; ++i) runFrame(0.05);
    EXPECT_EQ(hero->position(), (engine::Vec3{0, 9, 0}));
}

TEST_F(BattleCamera, TheViewReturnsToItsPlaceAfterAShake) {
    engine::Node* scene = engine::Node::create("scene");
    auto* picture = engine::Node::create("GameCamera", scene)->addBehaviour<engine::Camera>();
    auto* camera = engine::Node::create("camera", scene)->addBehaviour<AlignCamera>();
    runFrame(0.01);
    camera->StartShakeCamera();
    runFrame(0.03);
    EXPECT_NE(picture->viewport.x, 0);
    for (int i = 0; i < 4; ++i) runFrame(0.03);
    EXPECT_EQ(picture->viewport.x, 0);
    EXPECT_EQ(picture->viewport.y, 0);
}

TEST_F(BattleCamera, APauseDoesNotCountAsASlowFrame) {
    AlignCamera& camera = AlignCamera::inst();
    for (int i = 0; i < 40; ++i) runFrame(1 / 60.0);
    EXPECT_NEAR(AlignCamera::f_Fps, 60, 3);
    camera.setEnabled(false);
    // Counted as a frame, these 30 s would pull the rate far below 50. The loop below checks after
    // each frame, so that a late drop shows too.
    runFrame(30);
    camera.setEnabled(true);
    for (int i = 0; i < 40; ++i) {
        runFrame(1 / 60.0);
        EXPECT_GT(AlignCamera::f_Fps, 50);
    }
}

}  // namespace
