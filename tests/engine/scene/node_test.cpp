/*
 * Checks how a tree of nodes drives its behaviours, and how nodes are found, moved and destroyed.
 * Recording behaviours append each call they get to one shared string, and a test compares that
 * string with the exact sequence it expects after it has changed the tree or run some frames.
 * Taking the string also empties it, so each comparison covers just the calls since the previous
 * one, and the order of these checks matters. The later tests leave the recorder aside and compare
 * positions and directions computed by hand with the results of the transform functions.
 */
#include "engine/scene/node.h"

#include <stdexcept>

#include "engine/scene/behaviour.h"
#include "tests/engine/engine_test.h"

using engine::Node;
using engine::Ref;
using engine::Vec3;

namespace {

// One string for all recorders, so that it shows the order of calls across behaviours and nodes,
// not just within one.
std::string steps;

// Records the calls of its methods in `steps`, for example "a.awake ". Throws in the step `failingStep`.
struct CallRecorder : engine::Behaviour {
    explicit CallRecorder(std::string name, std::string failingStep = {})
        : name(std::move(name)), failingStep(std::move(failingStep)) {}
    // The step is written down before the throw, so a failing step appears in `steps` exactly like
    // a successful one. The tests with exceptions rely on this.
    void note(const std::string& step) {
        steps += name + "." + step + " ";
        if (step == failingStep) throw std::runtime_error(name + " fails in " + step);
    }
    void awake() override { note("awake"); }
    void start() override { note("start"); }
    void update() override { note("update"); }
    void onEnable() override { note("on"); }
    void onDisable() override { note("off"); }
    // Joins method and text with a colon, so a message can also be named as the failing step, for
    // example "hit:5".
    void onMessage(std::string_view method, std::string_view text) override {
        note(std::string(method) + ":" + std::string(text));
    }
    std::string name, failingStep;
};

class NodeTest : public EngineTest {
  protected:
    // `steps` is global and outlives each test, so leftovers of an earlier test have to go.
    NodeTest() { steps.clear(); }
    static std::string takeSteps() { return std::exchange(steps, {}); }
};

TEST_F(NodeTest, BehavioursAwakeStartAndUpdateInTheirOrder) {
    Node* node = Node::create("node");
    node->addBehaviour<CallRecorder>("a");
    auto* b = Node::create("below", node)->addBehaviour<CallRecorder>("b");
    // Awake and enabling happen inside addBehaviour, before any frame has run. Start waits for the
    // next frame, where all starts come before the first update.
    EXPECT_EQ(takeSteps(), "a.awake a.on b.awake b.on ");
    runFrames(1);
    EXPECT_EQ(takeSteps(), "a.start b.start a.update b.update ");
    // Switching a behaviour off and on reports at once. The frame in between updates only "a", and
    // "b" does not start a second time.
    b->setEnabled(false);
    runFrames(1);
    b->setEnabled(true);
    EXPECT_EQ(takeSteps(), "b.off a.update b.on ");
    // The recorder "b" sits on the child node, yet it gets its "off" and "on" too, after those of
    // the parent.
    node->setActive(false);
    runFrames(1);
    node->setActive(true);
    runFrames(1);
    EXPECT_EQ(takeSteps(), "a.off b.off a.on b.on a.update b.update ");
    node->destroy();
    // The "off" calls come during destroy() itself, not in the next frame.
    EXPECT_EQ(takeSteps(), "a.off b.off ");
    runFrames(1);
    EXPECT_EQ(takeSteps(), "");
}

TEST_F(NodeTest, BehavioursAwakeWhenTheirNodeIsFirstActive) {
    Node* node = Node::create("node");
    node->setActive(false);
    auto* a = node->addBehaviour<CallRecorder>("a");
    // Disabled before the node was ever active. Activation then brings only awake, while "on" and
    // start are held back until the behaviour is enabled as well.
    a->setEnabled(false);
    runFrames(1);
    EXPECT_EQ(takeSteps(), "");
    node->setActive(true);
    runFrames(1);
    EXPECT_EQ(takeSteps(), "a.awake ") << "a disabled behaviour must only awake";
    a->setEnabled(true);
    runFrames(1);
    EXPECT_EQ(takeSteps(), "a.on a.start a.update ");
}

TEST_F(NodeTest, AnExceptionInOneBehaviourDoesNotStopTheOthers) {
    // The expected text is the same for all three steps, because a failure neither skips the later
    // steps of "a" nor disables it. With "update" it fails in both frames and is still called in
    // the second.
    for (const char* step : {"awake", "start", "update"}) {
        Node* node = Node::create("node");
        node->addBehaviour<CallRecorder>("a", step);
        node->addBehaviour<CallRecorder>("b");
        runFrames(2);
        EXPECT_EQ(takeSteps(), "a.awake a.on b.awake b.on a.start b.start a.update b.update a.update b.update ")
            << step;
        EXPECT_TRUE(hasLogged(std::string("a fails in ") + step));
        node->destroy();
        // Drops what destroy() has just recorded, so that the next round begins with an empty
        // string.
        takeSteps();
    }
}

TEST_F(NodeTest, ABehaviourMayDestroyItsNodeAndOthersInUpdate) {
    struct Bomb : engine::Behaviour {
        explicit Bomb(Node* other) : other(other) {}
        void update() override {
            // The node is still used after this call, so it has to stay valid until the update
            // returns, even though it already counts as destroyed.
            node()->destroy();
            if (other) other->destroy();
            Node::create("child", node())
                ->addBehaviour<CallRecorder>("late");  // never awakes, as its parent is destroyed
            node()->addBehaviour<CallRecorder>("later");
        }
        // A Ref turns false once its node is destroyed, so the check before other->destroy() also
        // holds if the victim has gone earlier.
        Ref<Node> other;
    };
    Node* victim = Node::create("victim");
    // The bomb gets its behaviour before the victim does, so its update runs first. The victim has
    // started by then, but it is switched off before its own first update.
    Node::create("bomb")->addBehaviour<Bomb>(victim);
    victim->addBehaviour<CallRecorder>("v");
    takeSteps();
    runFrames(3);
    // Neither "late" nor "later" shows up, so behaviours added below or on a destroyed node never
    // awake, even over three frames.
    EXPECT_EQ(takeSteps(), "v.start v.off ");
    EXPECT_TRUE(Node::roots().empty());
}

TEST_F(NodeTest, ActivatingANodeAwakesItsActiveDescendants) {
    Node* top = Node::create("top");
    top->setActive(false);
    top->addBehaviour<CallRecorder>("a");
    Node* hidden = Node::create("hidden", top);
    hidden->setActive(false);
    hidden->addBehaviour<CallRecorder>("h");
    // The behaviour is disabled while nothing above it is active, so it has no "on" to take back.
    // Later it only awakes.
    Node::create("shown", top)->addBehaviour<CallRecorder>("s")->setEnabled(false);
    EXPECT_EQ(takeSteps(), "");
    top->setActive(true);
    // There is no step of "h": its node is inactive by itself, and activating the parent does not
    // change that.
    EXPECT_EQ(takeSteps(), "a.awake a.on s.awake ");
}

TEST_F(NodeTest, IsFoundByNameAndPath) {
    Node* root = Node::create("root");
    Node* a = Node::create("a", root);
    Node* deep = Node::create("deep", a);
    Node::create("b", root);
    EXPECT_EQ(root->child("a/deep"), deep);
    // A path is followed step by step from the node, so a grandchild's name alone finds nothing.
    // Node::find does search at any depth, but it skips nodes that are inactive through a parent.
    EXPECT_EQ(root->child("deep"), nullptr);
    EXPECT_EQ(Node::find("deep"), deep);
    a->setActive(false);
    EXPECT_EQ(Node::find("deep"), nullptr);
    std::string names;
    for (Node* one : root->withDescendants()) names += one->name() + " ";
    // Each node comes before its children, and a branch is finished before the next begins. The
    // inactive "a" and its child are included.
    EXPECT_EQ(names, "root a deep b ");

    deep->addBehaviour<CallRecorder>("w");
    // The behaviour hangs below the inactive "a", so the search passes over it unless the argument
    // true includes inactive nodes.
    EXPECT_EQ(root->findInTree<CallRecorder>(), nullptr);
    EXPECT_NE(root->findInTree<CallRecorder>(true), nullptr);
    deep->setParent(root);
    EXPECT_EQ(takeSteps(), "w.awake w.on ") << "a behaviour must awake when its node gets an active parent";
    // This would close a loop in the tree. The call leaves the parent as it was and does not
    // throw.
    root->setParent(deep);
    EXPECT_EQ(root->parent(), nullptr) << "a node can't become a child of its descendant";
}

TEST_F(NodeTest, PassesMessagesToAllItsBehaviours) {
    Node* node = Node::create("node");
    node->sendMessage("nobody");
    // "a" throws when it gets the message, which must not keep the message from "b".
    node->addBehaviour<CallRecorder>("a", "hit:5");
    node->addBehaviour<CallRecorder>("b");
    takeSteps();
    node->sendMessage("hit", "5");
    EXPECT_EQ(takeSteps(), "a.hit:5 b.hit:5 ");
}

TEST_F(NodeTest, DestroyAfterWaitsForItsDelay) {
    const Ref<Node> node(Node::create("node"));
    // Frames last 0.1 s, so 0.2 s have passed after two frames and 0.3 s after three, which is the
    // first time past 0.25 s.
    node->destroyAfter(0.25);
    runFrames(2);
    EXPECT_TRUE(node);
    runFrames(1);
    EXPECT_FALSE(node);
}

void expectNear(Vec3 a, Vec3 b, const std::string& label) {
    EXPECT_TRUE((a - b).length() < 1e-3f)
        << label << ": " << a.x << " " << a.y << " " << a.z << " instead of " << b.x << " " << b.y << " " << b.z;
}

TEST_F(NodeTest, CombinesItsTransformWithThatOfItsParents) {
    Node* parent = Node::create("parent");
    parent->setLocalPosition({10, 0, 0});
    parent->setLocalEuler({0, 0, 90});
    parent->setLocalScale({2, 2, 2});
    Node* child = Node::create("child", parent);
    child->setLocalPosition({1, 0, 0});
    // Scale comes first, then rotation, then position: (1, 0, 0) becomes (2, 0, 0), then (0, 2,
    // 0), then (10, 2, 0).
    expectNear(child->position(), {10, 2, 0}, "a quarter turn leads x to y");
    child->setPosition({10, 4, 6});
    // The same steps backwards: (10, 4, 6) less the parent's position is (0, 4, 6), turned back
    // (4, 0, 6), halved (2, 0, 3).
    expectNear(child->localPosition(), {2, 0, 3}, "setting the place in the world");

    // Rotations are applied in the order z, x, y.
    Node* turned = Node::create("turned");
    turned->setLocalEuler({90, 90, 0});
    // The turn about x leads (0, 1, 0) to (0, 0, 1), and the turn about y leads that to (1, 0, 0).
    // The other order would give (0, 0, 1).
    expectNear(turned->worldMatrix() * Vec3{0, 1, 0}, {1, 0, 0}, "up, turned about x, then y");
    turned->moveLocal({0, 0, 2});
    expectNear(turned->position(), {0, -2, 0}, "forward along its own axis");

    for (const Vec3 point : {Vec3{3, 4, 5}, {-1, -2, -3}, {0, 5, 0}, {4, 0, 0}}) {
        Node* eye = Node::create("eye", parent);
        eye->lookAt(point);
        // The parent is turned and doubles all lengths, so lookAt has to allow for its rotation,
        // and both vectors are brought to length 1 before they are compared.
        const Vec3 forward = eye->worldMatrix() * Vec3{0, 0, 1} - eye->position(), direction = point - eye->position();
        expectNear(forward * (1 / forward.length()), direction * (1 / direction.length()), "the way it looks");
    }
}

TEST_F(NodeTest, KeepsItsWorldTransformUnderANewParent) {
    // The negative factors mirror the node, which no rotation can express, so the sign must
    // survive in the scale. The parent's scale is uniform, because an uneven one could cause a
    // skew that position, rotation and scale can't hold.
    for (const Vec3 scale : {Vec3{1, 1, 1}, {2, 3, 4}, {-1, 1, 1}, {1, -2, 1}}) {
        Node* parent = Node::create("parent");
        parent->setLocalPosition({1, 2, 3});
        parent->setLocalEuler({20, -130, 45});
        parent->setLocalScale({2, 2, 2});
        Node* node = Node::create("node");
        node->setLocalPosition({-4, 5, 6});
        node->setLocalEuler({-35, 100, 170});
        node->setLocalScale(scale);
        // A point away from the axes shows an error in position, rotation or scale alike.
        const Vec3 corner = node->worldMatrix() * Vec3{1, 2, 3};
        node->setParent(parent);
        expectNear(node->worldMatrix() * Vec3{1, 2, 3}, corner, "under the parent");
        node->setParent(nullptr);
        expectNear(node->worldMatrix() * Vec3{1, 2, 3}, corner, "free again");
        const Vec3 local = node->localPosition();
        // With false the local values stay, so the node moves in the world instead.
        node->setParent(parent, false);
        EXPECT_EQ(node->localPosition(), local);
    }
}

}  // namespace
