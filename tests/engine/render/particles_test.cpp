/*
 * Runs particle effects from small text files that the tests write, and checks particle counts,
 * states and drawn pixels. A test writes an effect, creates its node tree with Effects::create()
 * and advances the loop by a fixed time, so that particles appear and age. Pixel tests then draw
 * the tree with y pointing up and sample single points. Nodes and cached effects outlive a test,
 * so the fixture clears both at the end.
 */
#include "engine/scene/particles.h"

#include "engine/base/loop.h"
#include "engine/scene/node.h"
#include "tests/engine/render/drawing_test.h"
#include "tools/source_dir.h"

using engine::Canvas;
using engine::Color;
using engine::Effects;
using engine::Node;
using engine::ParticleSystem;

namespace {

class ParticlesTest : public DrawingTest {
  protected:
    // Tests reuse the effect name "one" with different contents, so a cached effect must not reach
    // the next test.
    ~ParticlesTest() override {
        Node::destroyAll();
        engine::Object::freeDestroyed();
        Effects::clearCache();
    }
    // Starts an effect with one white square, which stays in place for a second. `more` are further lines of its file.
    ParticleSystem* startEffect(const std::string& more = "") {
        write("effects/one.txt", "emitter a\n picture square\n burst 0 1\n duration 0.5\n life 1\n size 20\n" + more);
        m_effect = Effects::create("one");
        return m_effect->findInTree<ParticleSystem>();
    }
    static void runFor(double seconds) { engine::Loop::runFor(seconds); }
    Node* m_effect = nullptr;
};

TEST_F(ParticlesTest, PlaysOnceAndAgainWhenReactivated) {
    ParticleSystem* one = startEffect();
    runFor(0.1);
    EXPECT_EQ(one->particleCount(), 1);
    // At 0.8 seconds the emitter's duration of 0.5 has passed, but its particle lives for 1
    // second, so the system isn't stopped yet. At 1.3 seconds the particle is gone, too.
    runFor(0.7);
    EXPECT_FALSE(one->isStopped());
    runFor(0.5);
    EXPECT_TRUE(one->isStopped());
    EXPECT_EQ(one->particleCount(), 0);

    m_effect->setActive(false);
    m_effect->setActive(true);
    runFor(0.1);
    EXPECT_FALSE(one->isStopped());
    EXPECT_EQ(one->particleCount(), 1);
}

TEST_F(ParticlesTest, PlayAndStopIncludeTheSystemsBelowItsNode) {
    ParticleSystem* upper = startEffect(" loop yes\n");
    // This effect hangs below the node of the first system, so stop() and play() on the upper one
    // have to reach it.
    ParticleSystem* lower = Effects::create("one", upper->node())->findInTree<ParticleSystem>();
    upper->stop();
    EXPECT_TRUE(lower->isStopped());
    upper->play();
    EXPECT_FALSE(lower->isStopped());
}

TEST_F(ParticlesTest, YPointsUpAndHigherOrdersAreDrawnAbove) {
    startEffect(
        " at 0 30\n colour #ff0000\nemitter b\n picture square\n burst 0 1\n size 20\n at 0 25\n colour #00ff00\n");
    runFor(0.1);
    const auto shown = [&] {
        // The matrix maps x to 50 + x and y to 50 - y. The red square at height 30 covers rows 10
        // to 30, the green one at 25 covers rows 15 to 35. Row 22 lies in both and tells which is
        // above. Row 75 would be lit if y pointed down.
        draw([&](Canvas& canvas) { engine::drawNode(m_effect, canvas, {1, 0, 0, -1, 50, 50}); });
        return std::vector<uint32_t>{colorAt(50, 12), colorAt(50, 22), colorAt(50, 31), colorAt(50, 75)};
    };
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0x00ff00, 0x00ff00, 0}));
    m_effect->children()[0]->getBehaviour<ParticleSystem>()->sortingOrder = 5;
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0xff0000, 0x00ff00, 0}));
    m_effect->children()[0]->getBehaviour<ParticleSystem>()->sortingOrder = 0;
    m_effect->children()[0]->children()[0]->setLocalPosition({0, 0, 3});
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0xff0000, 0x00ff00, 0}));
}

TEST_F(ParticlesTest, HeadingEffectsPointForwardAndLeaveAnEvenTrail) {
    write("effects/shot.txt",
          "heading yes\nemitter trail\n picture square\n stay yes\n trail 0.1\n life 1\n size 4\n colour #0000ff\n"
          "emitter shot\n picture square\n burst 0 1\n life 1\n size 4\n aspect 5\n at 10 0\n colour #ff0000\n");
    Node* shot = Effects::create("shot");
    const auto show = [&] { draw([&](Canvas& canvas) { engine::drawNode(shot, canvas, {1, 0, 0, -1, 50, 50}); }); };
    // The shot flies 80 units upwards in one frame.
    shot->setLocalPosition({0, -40, 0});
    shot->lookAt({0, 100, 0});
    runFor(0.02);
    shot->setLocalPosition({0, 40, 0});
    runFor(0.02);
    show();
    // The particle sits 10 units ahead of the shot, around row 0, and is 4 x 5 = 20 units long, so
    // it reaches row 10. If it pointed to the right instead, it would cover column 58 of row 10.
    EXPECT_EQ(colorAt(50, 2), 0xff0000u) << "a fast particle must be stretched in the direction of its flight";
    EXPECT_EQ(colorAt(58, 10), 0u);
    int trailParticles = 0;
    // Counts each square of the trail once, at its upper edge, where a blue pixel has a black one
    // above it. Row 15 is below the red particle.
    for (int y = 15; y < 90; ++y) trailParticles += colorAt(50, y) == 0x0000ff && colorAt(50, y - 1) == 0;
    EXPECT_EQ(trailParticles, 7);

    // Particles of the trail stay in place while the shot turns and flies on.
    const uint32_t before = colorAt(50, 60);
    shot->lookAt({100, 40, 0});
    shot->setLocalPosition({30, 40, 0});
    runFor(0.02);
    show();
    EXPECT_EQ(colorAt(50, 60), before);
    EXPECT_EQ(colorAt(92, 10), 0xff0000u);
}

TEST_F(ParticlesTest, ErrorsInEffectFilesAreLoggedAndTheRestIsShown) {
    // Two requests for the same missing effect must leave only one message in the log.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(Effects::create("nothing")->children().empty());
    EXPECT_EQ(log, "There is no effect nothing\n");
    log.clear();
    EXPECT_TRUE(Effects::create("../one")->children().empty());
    ParticleSystem* one = startEffect(" size many\n wings 2\n life 0\n like one\n");
    runFor(0.1);
    EXPECT_EQ(one->particleCount(), 1);
    for (const char* line : {"line 7", "line 8", "line 9", "line 10"})
        EXPECT_NE(log.find(line), std::string::npos) << line;
}

TEST_F(ParticlesTest, AllEffectsOfTheGameLoadWithoutErrors) {
    engine::Files::setContentFolder("");  // the default folder, which has the packed pictures
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(sourceDir() + "/content/effects")) {
        Node* effect = Effects::create(file.path().stem().string());
        EXPECT_TRUE(effect->findInTree<ParticleSystem>()) << file.path();
        ++count;
    }
    // Without this check, an empty folder would pass.
    EXPECT_GT(count, 0);
    EXPECT_EQ(log, "");
}

}  // namespace
