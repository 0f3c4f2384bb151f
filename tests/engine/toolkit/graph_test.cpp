/*
 * Checks how scene nodes and UI widgets are tied together, in both directions: a graph carries a
 * node, and a node's panel shows a component. The engine::Ref handles become false when their
 * object is destroyed, which is how the tests see who owns what.
 */
#include "engine/scene/node.h"
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

using GraphTest = ToolkitTest;

TEST_F(GraphTest, ItsSceneObjectMovesAndIsDestroyedWithIt) {
    ui::Component* thing =
        build(R"(<component id="a" size="500,500"><graph name="g" at="192,384" size="10,10"/></component>)");
    auto* graph = thing->child<ui::Graph>("g");
    EXPECT_FALSE(graph->hasSceneObject());
    const engine::Ref<engine::Node> first = engine::Node::create("first"), second = engine::Node::create("second");
    first->setLocalPosition({0, 96, 5});
    graph->setSceneObject(first);
    // The scene is 10 units high, and the UI 1920. So one unit of the scene is 192 units of the UI.
    EXPECT_NEAR(first->position().x, 1, 0.001f);
    EXPECT_NEAR(first->position().y, -1.5, 0.001f);
    first->setPosition({2, -2, 0});
    EXPECT_NEAR(first->localPosition().x, 192, 0.01f);
    graph->setSceneObject(second);
    // Setting another object destroys the one before it.
    EXPECT_FALSE(first);
    EXPECT_EQ(graph->sceneObject(), second.get());
    thing->dispose();
    EXPECT_FALSE(second);
}

TEST_F(GraphTest, APanelShowsItsComponentBelowTheWindowsWhileItsObjectIsActive) {
    write("Thing", R"(<component id="a" size="1080,1920" opaque="yes"/>)");
    ui::Root& root = ui::Root::inst();
    ui::Graph* above = keep(new ui::Graph);
    above->setSize(100, 100);
    root.addChild(above);

    const engine::Ref<engine::Node> object = engine::Node::create("UIPanel");
    auto* panel = object->addBehaviour<ui::Panel>("Test", "Thing");
    runFrames(1);
    const engine::Ref<ui::Component> screen = panel->ui();
    ASSERT_TRUE(screen);
    EXPECT_EQ(root.numChildren(), 2);
    // Both widgets cover this point. The graph wins although it was added before the panel's
    // component.
    EXPECT_EQ(root.touchTarget({50, 50}), above);
    EXPECT_EQ(root.touchTarget({500, 500}), screen.get());
    object->setActive(false);
    EXPECT_EQ(root.touchTarget({500, 500}), nullptr);
    object->destroy();
    EXPECT_FALSE(screen);
}

}  // namespace
