/*
 * Builds a small animated character from an XML layout and checks how animator triggers play that
 * layout's transitions on its widgets. SetUp writes the layout, makes a scene node from it and
 * keeps raw pointers to its Figure, its Animator and the two graphs that the clips change. A test
 * then fires a trigger, lets frames pass with runFrames() and reads the pose back from those
 * graphs. The pointers are valid until TearDown destroys the nodes.
 */
#include "engine/toolkit/figure.h"

#include "engine/render/canvas.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/scene/templates.h"
#include "tests/engine/toolkit/toolkit_test.h"

using engine::Animator;
using engine::Figure;
using engine::Node;

namespace {

// The clips touch different things: idle moves the body, attack turns and reorders the arm, death
// turns the body and open fades it. So a single property shows which clip has changed the pose.
const char* const hero = R"(
    <component id="h" size="100,200" pivot="0.5,1">
      <controller name="side" pages="back,front"/>
      <graph name="arm" at="10,20" size="10,10"/>
      <graph name="body" at="30,40" size="50,50"/>
      <transition name="idle"><tween target="body" what="at" to="30,44" duration="1" yoyo="yes" repeat="1"/></transition>
      <transition name="attack">
        <tween target="arm" what="turn" from="0" to="90" duration="0.4" ease="Linear"/>
        <set target="arm" time="0.1" order="3"/>
        <hook label="onShoot" time="0.2"/>
      </transition>
      <transition name="death"><tween target="body" what="turn" from="0" to="80" duration="0.2"/></transition>
      <transition name="open"><tween target="body" what="alpha" from="1" to="0" duration="0.2"/></transition>
    </component>)";

class FigureTest : public ToolkitTest {
  protected:
    struct MessageRecorder : engine::Behaviour {
        void onMessage(std::string_view method, std::string_view) override { messages += std::string(method) + " "; }
        std::string messages;
    };
    void SetUp() override {
        write("Hero", hero);
        ui::Package::removeAll();
        node = engine::Templates::make("Test/Hero");
        figure = node->getBehaviour<Figure>();
        animator = node->getBehaviour<Animator>();
        // A fatal failure in SetUp keeps the test body from running with null pointers.
        ASSERT_TRUE(figure && figure->body() && animator);
        arm = figure->body()->child("arm");
        body = figure->body()->child("body");
    }
    void TearDown() override {
        Node::destroyAll();
        ToolkitTest::TearDown();
    }

    Node* node = nullptr;
    Figure* figure = nullptr;
    Animator* animator = nullptr;
    ui::Widget *arm = nullptr, *body = nullptr;
};

TEST_F(FigureTest, ClipsBeginFromTheLayoutsPoseAndLeadBackToIdle) {
    auto* recorder = node->addBehaviour<MessageRecorder>();
    EXPECT_TRUE(animator->isPlaying("idle"));
    runFrames(25);
    EXPECT_GT(body->y(), 40);

    animator->setTrigger("IsAtk");
    // No frame has passed since the trigger. The offset left by idle is gone at once, because a
    // clip starts from the pose in the layout, where y is 40.
    EXPECT_EQ(body->y(), 40);
    runFrames(15);
    EXPECT_EQ(recorder->messages, "onShoot ");
    EXPECT_GT(arm->rotation(), 45);
    EXPECT_EQ(arm->sortingOrder(), 3);
    // The second trigger arrives while the arm is turned and has order 3. Both must be undone
    // immediately, before the clip sets them again.
    animator->setTrigger("IsAtk");
    EXPECT_EQ(arm->rotation(), 0);
    EXPECT_EQ(arm->sortingOrder(), 0);
    runFrames(30);
    EXPECT_TRUE(animator->isPlaying("idle"));

    animator->setTrigger("IsDie");
    runFrames(100);
    // Death holds its last pose of 80 degrees, while attack went back to idle by itself. Clearing
    // the bool is what ends it.
    EXPECT_TRUE(animator->isPlaying("death"));
    EXPECT_EQ(body->rotation(), 80);
    animator->setBool("Death", false);
    EXPECT_EQ(body->rotation(), 0);
    EXPECT_TRUE(animator->isPlaying("idle"));
    animator->setTrigger("IsRun");
    EXPECT_TRUE(animator->isPlaying("idle")) << "a missing clip must not stop the current one";
    EXPECT_NEAR(animator->length("attack"), 0.4, 1e-4);
}

TEST_F(FigureTest, KeepsItsPoseWhileDisabledAndIsIdleWhenReactivated) {
    animator->setTrigger("IsAtk");
    runFrames(5);
    animator->setEnabled(false);
    const float frozen = arm->rotation();
    runFrames(50);
    EXPECT_EQ(arm->rotation(), frozen);
    animator->setEnabled(true);
    runFrames(5);
    EXPECT_GT(arm->rotation(), frozen);

    // A disabled figure goes into a pool and is used again.
    animator->setEnabled(false);
    // Leaves a half-played attack and a full dissolve behind. Deactivating and activating the node
    // must clear both, even though the animator is disabled at that moment.
    figure->setFloat("_DissolveAmount", 1);
    node->setActive(false);
    node->setActive(true);
    animator->setEnabled(true);
    EXPECT_TRUE(animator->isPlaying("idle"));
    EXPECT_EQ(arm->rotation(), 0);
    EXPECT_EQ(figure->body()->dissolve(), 0);

    // The arm turns 90 degrees in 0.4 s, so at 0.2 s it stands at 45. The exact comparison after
    // 50 frames shows that time has stopped.
    animator->freezeAt(1, 0.2);
    runFrames(50);
    EXPECT_EQ(arm->rotation(), 45);
}

TEST_F(FigureTest, AcceptsKnownShadersAndShowsTheSideItFaces) {
    EXPECT_TRUE(figure->setShader("Card/c_ice"));
    EXPECT_GT(figure->body()->flash().a, 0);
    // A refused shader leaves the flash of the previous one in place.
    EXPECT_FALSE(figure->setShader("Card/c_fire"));
    EXPECT_GT(figure->body()->flash().a, 0);
    EXPECT_TRUE(figure->setShader("DG/toon"));
    EXPECT_EQ(figure->body()->flash().a, 0);

    const ui::Controller* side = figure->body()->controller("side");
    // The page is read after drawing, with the node turned by 0 or 180 degrees. Going back to 0
    // shows that the side can change in both directions.
    for (const auto& [turn, page] : {std::pair{0.f, "back"}, {180.f, "front"}, {0.f, "back"}}) {
        node->setLocalEuler({0, turn, 0});
        engine::drawNode(node, engine::Canvas::inst(), {1, 0, 0, -1, 0, 0});
        EXPECT_EQ(side->selectedPage(), page);
    }
}

TEST_F(FigureTest, TemplatesMakeFiguresAndRegisteredObjects) {
    EXPECT_TRUE(node->child("shadow"));
    engine::Templates::add("cell", [](Node* parent) { return Node::create("built", parent); });
    EXPECT_EQ(engine::Templates::make("cell", node)->name(), "built");
    EXPECT_EQ(log, "");
    // An unknown name still gives a node under the given parent, so callers get an object, and the
    // name goes to the log.
    Node* unknown = engine::Templates::make("nothing", node);
    EXPECT_EQ(unknown->parent(), node);
    EXPECT_NE(log.find("nothing"), std::string::npos);
}

}  // namespace
