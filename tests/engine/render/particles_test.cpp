#include "engine/scene/particles.h"

#include "engine/base/loop.h"
#include "engine/scene/node.h"
#include "tests/engine/render/drawing.h"
#include "tools/source_dir.h"

using engine::Canvas;
using engine::Color;
using engine::Effects;
using engine::Node;
using engine::ParticleSystem;

namespace {

class ParticlesTest : public DrawingTest {
  protected:
    ~ParticlesTest() override {
        Node::destroyAll();
        engine::Object::releaseDestroyed();
        Effects::reload();
    }
    // One white square a run, that stands still for a second.
    ParticleSystem* system(const std::string& more = "") {
        write("effects/one.txt", "emitter a\n picture square\n burst 0 1\n duration 0.5\n life 1\n size 20\n" + more);
        m_effect = Effects::create("one");
        return m_effect->getInChildren<ParticleSystem>();
    }
    static void run(double seconds) { engine::Loop::runFor(seconds); }
    Node* m_effect = nullptr;
};

TEST_F(ParticlesTest, PlaysToItsEndAndAgainWhenSwitchedOn) {
    ParticleSystem* one = system();
    run(0.1);
    EXPECT_EQ(one->particleCount(), 1);
    run(0.7);
    EXPECT_FALSE(one->isStopped());
    run(0.5);
    EXPECT_TRUE(one->isStopped());
    EXPECT_EQ(one->particleCount(), 0);

    m_effect->setActive(false);
    m_effect->setActive(true);
    run(0.1);
    EXPECT_FALSE(one->isStopped());
    EXPECT_EQ(one->particleCount(), 1);
}

TEST_F(ParticlesTest, ChangesWhileStoppedOnly) {
    ParticleSystem* one = system();
    run(0.1);
    one->setLooping(true);
    one->stop();
    EXPECT_TRUE(one->isStopped());
    run(2);
    EXPECT_EQ(one->particleCount(), 0);

    one->setDuration(1);
    one->setLooping(true);
    one->setStartColor(Color::rgb(0xff0000));
    one->play();
    run(5.5);
    EXPECT_EQ(one->particleCount(), 1);
    draw([&](Canvas& canvas) { engine::drawNode(m_effect, canvas, {1, 0, 0, -1, 50, 50}); });
    EXPECT_EQ(at(50, 50), 0xff0000u);
}

TEST_F(ParticlesTest, PlaysAndStopsTheSystemsBelowItsNode) {
    ParticleSystem* upper = system(" loop yes\n");
    ParticleSystem* lower = Effects::create("one", upper->node())->getInChildren<ParticleSystem>();
    upper->stop();
    EXPECT_TRUE(lower->isStopped());
    upper->play();
    EXPECT_FALSE(lower->isStopped());
}

TEST_F(ParticlesTest, StandsYUpAndLaterOrdersLieAbove) {
    system(" at 0 30\n colour #ff0000\nemitter b\n picture square\n burst 0 1\n size 20\n at 0 25\n colour #00ff00\n");
    run(0.1);
    const auto shown = [&] {
        draw([&](Canvas& canvas) { engine::drawNode(m_effect, canvas, {1, 0, 0, -1, 50, 50}); });
        return std::vector<uint32_t>{at(50, 12), at(50, 22), at(50, 31), at(50, 75)};
    };
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0x00ff00, 0x00ff00, 0}));
    m_effect->children()[0]->get<ParticleSystem>()->sortingOrder = 5;
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0xff0000, 0x00ff00, 0}));
    m_effect->children()[0]->get<ParticleSystem>()->sortingOrder = 0;
    m_effect->children()[0]->children()[0]->setLocalPosition({0, 0, 3});
    EXPECT_EQ(shown(), (std::vector<uint32_t>{0xff0000, 0xff0000, 0x00ff00, 0}));
}

TEST_F(ParticlesTest, ShotsPointWhereTheyFlyAndLeaveAnEvenTrail) {
    write("effects/shot.txt",
          "heading yes\nemitter trail\n picture square\n stay yes\n trail 0.1\n life 1\n size 4\n colour #0000ff\n"
          "emitter shot\n picture square\n burst 0 1\n life 1\n size 4\n aspect 5\n at 10 0\n colour #ff0000\n");
    Node* shot = Effects::create("shot");
    const auto show = [&] { draw([&](Canvas& canvas) { engine::drawNode(shot, canvas, {1, 0, 0, -1, 50, 50}); }); };
    // Up, as seen from its edge, and 80 units in one frame.
    shot->setLocalPosition({0, -40, 0});
    shot->lookAt({0, 100, 0});
    run(0.02);
    shot->setLocalPosition({0, 40, 0});
    run(0.02);
    show();
    EXPECT_EQ(at(50, 2), 0xff0000u) << "long upwards, and ahead of its middle";
    EXPECT_EQ(at(58, 10), 0u);
    int births = 0;
    for (int y = 15; y < 90; ++y) births += at(50, y) == 0x0000ff && at(50, y - 1) == 0;
    EXPECT_EQ(births, 7);

    // What was born stays while the shot turns and flies on.
    const uint32_t before = at(50, 60);
    shot->lookAt({100, 40, 0});
    shot->setLocalPosition({30, 40, 0});
    run(0.02);
    show();
    EXPECT_EQ(at(50, 60), before);
    EXPECT_EQ(at(92, 10), 0xff0000u);
}

TEST_F(ParticlesTest, WrongFilesAreNamedAndShowWhatTheyCan) {
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(Effects::create("nothing")->children().empty());
    EXPECT_EQ(log, "No effect nothing\n");
    log.clear();
    EXPECT_TRUE(Effects::create("../one")->children().empty());
    ParticleSystem* one = system(" size many\n wings 2\n life 0\n like one\n");
    run(0.1);
    EXPECT_EQ(one->particleCount(), 1);
    for (const char* line : {"line 7", "line 8", "line 9", "line 10"})
        EXPECT_NE(log.find(line), std::string::npos) << line;
}

TEST_F(ParticlesTest, AllEffectsOfTheGameReadWithoutComplaint) {
    engine::Files::setContentFolder("");  // the packed one, with its pictures
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(sourceDir() + "/content/effects")) {
        Node* effect = Effects::create(file.path().stem().string());
        EXPECT_TRUE(effect->getInChildren<ParticleSystem>()) << file.path();
        ++count;
    }
    EXPECT_GT(count, 0);
    EXPECT_EQ(log, "");
}

}  // namespace
