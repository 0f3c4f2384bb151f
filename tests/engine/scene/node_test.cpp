#include "engine/scene/node.h"

#include <stdexcept>

#include "engine/scene/behaviour.h"
#include "tests/engine/engine_test.h"

using engine::Node;
using engine::Ref;
using engine::Vec3;

namespace {

std::string steps;

// Writes down what happens to it.
struct Witness : engine::Behaviour {
    explicit Witness(std::string name, std::string fails = {}) : name(std::move(name)), fails(std::move(fails)) {}
    void note(const std::string& step) {
        steps += name + "." + step + " ";
        if (step == fails) throw std::runtime_error(name + " fails in " + step);
    }
    void awake() override { note("awake"); }
    void start() override { note("start"); }
    void update() override { note("update"); }
    void onEnable() override { note("on"); }
    void onDisable() override { note("off"); }
    void onMessage(std::string_view method, std::string_view text) override {
        note(std::string(method) + ":" + std::string(text));
    }
    Behaviour* copy() const override { return new Witness(name + "'", fails); }
    std::string name, fails;
};

class NodeTest : public EngineTest {
  protected:
    NodeTest() { steps.clear(); }
    static std::string take() { return std::exchange(steps, {}); }
};

TEST_F(NodeTest, BehavioursWakeThenStartThenUpdateInTheirOrder) {
    Node* node = Node::create("node");
    node->add<Witness>("a");
    auto* b = Node::create("below", node)->add<Witness>("b");
    EXPECT_EQ(take(), "a.awake a.on b.awake b.on ");
    frames(1);
    EXPECT_EQ(take(), "a.start b.start a.update b.update ");
    b->setEnabled(false);
    frames(1);
    b->setEnabled(true);
    EXPECT_EQ(take(), "b.off a.update b.on ");
    node->setActive(false);
    frames(1);
    node->setActive(true);
    frames(1);
    EXPECT_EQ(take(), "a.off b.off a.on b.on a.update b.update ");
    node->destroy();
    EXPECT_EQ(take(), "a.off b.off ");
    frames(1);
    EXPECT_EQ(take(), "");
}

TEST_F(NodeTest, NothingWakesBeforeItIsFirstActive) {
    Node* node = Node::create("node");
    node->setActive(false);
    auto* a = node->add<Witness>("a");
    a->setEnabled(false);
    frames(1);
    EXPECT_EQ(take(), "");
    node->setActive(true);
    frames(1);
    EXPECT_EQ(take(), "a.awake ") << "a disabled one wakes, no more";
    a->setEnabled(true);
    frames(1);
    EXPECT_EQ(take(), "a.on a.start a.update ");
}

TEST_F(NodeTest, AnErrorEndsOneStepOfOneBehaviour) {
    for (const char* step : {"awake", "start", "update"}) {
        Node* node = Node::create("node");
        node->add<Witness>("a", step);
        node->add<Witness>("b");
        frames(2);
        EXPECT_EQ(take(), "a.awake a.on b.awake b.on a.start b.start a.update b.update a.update b.update ") << step;
        EXPECT_TRUE(logged(std::string("a fails in ") + step));
        node->destroy();
        take();
    }
}

TEST_F(NodeTest, MayDestroyItselfAndOthersInItsOwnStep) {
    struct Bomb : engine::Behaviour {
        explicit Bomb(Node* other) : other(other) {}
        void update() override {
            node()->destroy();
            if (other) other->destroy();
            Node::create("child", node())->add<Witness>("late");  // comes to nothing
            node()->add<Witness>("later");
        }
        Ref<Node> other;
    };
    Node* victim = Node::create("victim");
    Node::create("bomb")->add<Bomb>(victim);
    victim->add<Witness>("v");
    take();
    frames(3);
    EXPECT_EQ(take(), "v.start v.off ");
    EXPECT_TRUE(Node::roots().empty());
}

TEST_F(NodeTest, CopiesEverythingBelowAndWakesItWhenItStands) {
    Node* model = Node::create("model");
    model->setActive(false);
    model->add<Witness>("a");
    Node* hidden = Node::create("hidden", model);
    hidden->setActive(false);
    hidden->add<Witness>("h");
    Node::create("shown", model)->add<Witness>("s")->setEnabled(false);
    model->setLocalPosition({1, 2, 3});

    Node* twin = model->copy(nullptr);
    EXPECT_FALSE(twin->active()) << "the active flag is copied too";
    EXPECT_EQ(take(), "");
    twin->setActive(true);
    EXPECT_EQ(take(), "a'.awake a'.on s'.awake ");
    EXPECT_EQ(twin->localPosition(), (Vec3{1, 2, 3}));
    EXPECT_FALSE(twin->child("hidden")->active());
}

TEST_F(NodeTest, IsFoundByNameAndPath) {
    Node* root = Node::create("root");
    Node* a = Node::create("a", root);
    Node* deep = Node::create("deep", a);
    Node::create("b", root);
    EXPECT_EQ(root->child("a/deep"), deep);
    EXPECT_EQ(root->child("deep"), nullptr);
    EXPECT_EQ(Node::find("deep"), deep);
    a->setActive(false);
    EXPECT_EQ(Node::find("deep"), nullptr);
    std::string names;
    for (Node* one : root->withDescendants()) names += one->name() + " ";
    EXPECT_EQ(names, "root a deep b ");

    deep->add<Witness>("w");
    EXPECT_EQ(root->getInChildren<Witness>(), nullptr);
    EXPECT_NE(root->getInChildren<Witness>(true), nullptr);
    deep->setParent(root);
    EXPECT_EQ(take(), "w.awake w.on ") << "it came under an active parent";
    root->setParent(deep);
    EXPECT_EQ(root->parent(), nullptr) << "no circles";
}

TEST_F(NodeTest, PassesMessagesToAllItsBehaviours) {
    Node* node = Node::create("node");
    node->sendMessage("nobody");
    node->add<Witness>("a", "hit:5");
    node->add<Witness>("b");
    take();
    node->sendMessage("hit", "5");
    EXPECT_EQ(take(), "a.hit:5 b.hit:5 ");
}

TEST_F(NodeTest, IsDestroyedLater) {
    const Ref<Node> node(Node::create("node"));
    node->destroyAfter(0.25);
    frames(2);
    EXPECT_TRUE(node);
    frames(1);
    EXPECT_FALSE(node);
}

void expectNear(Vec3 a, Vec3 b, const std::string& what) {
    EXPECT_TRUE((a - b).length() < 1e-3f)
        << what << ": " << a.x << " " << a.y << " " << a.z << " instead of " << b.x << " " << b.y << " " << b.z;
}

TEST_F(NodeTest, StandsWhereItsParentsPutIt) {
    Node* parent = Node::create("parent");
    parent->setLocalPosition({10, 0, 0});
    parent->setLocalEuler({0, 0, 90});
    parent->setLocalScale({2, 2, 2});
    Node* child = Node::create("child", parent);
    child->setLocalPosition({1, 0, 0});
    expectNear(child->position(), {10, 2, 0}, "a quarter turn leads x to y");
    child->setPosition({10, 4, 6});
    expectNear(child->localPosition(), {2, 0, 3}, "setting the place in the world");

    // x first, then y would differ: z, x, y is the order.
    Node* turned = Node::create("turned");
    turned->setLocalEuler({90, 90, 0});
    expectNear(turned->worldMatrix() * Vec3{0, 1, 0}, {1, 0, 0}, "up, turned about x, then y");
    turned->moveLocal({0, 0, 2});
    expectNear(turned->position(), {0, -2, 0}, "forward along its own axis");

    for (const Vec3 point : {Vec3{3, 4, 5}, {-1, -2, -3}, {0, 5, 0}, {4, 0, 0}}) {
        Node* eye = Node::create("eye", parent);
        eye->lookAt(point);
        const Vec3 ahead = eye->worldMatrix() * Vec3{0, 0, 1} - eye->position(), way = point - eye->position();
        expectNear(ahead * (1 / ahead.length()), way * (1 / way.length()), "the way it looks");
    }
}

TEST_F(NodeTest, KeepsItsPlaceInTheWorldUnderANewParent) {
    for (const Vec3 scale : {Vec3{1, 1, 1}, {2, 3, 4}, {-1, 1, 1}, {1, -2, 1}}) {
        Node* parent = Node::create("parent");
        parent->setLocalPosition({1, 2, 3});
        parent->setLocalEuler({20, -130, 45});
        parent->setLocalScale({2, 2, 2});
        Node* node = Node::create("node");
        node->setLocalPosition({-4, 5, 6});
        node->setLocalEuler({-35, 100, 170});
        node->setLocalScale(scale);
        const Vec3 corner = node->worldMatrix() * Vec3{1, 2, 3};
        node->setParent(parent);
        expectNear(node->worldMatrix() * Vec3{1, 2, 3}, corner, "under the parent");
        node->setParent(nullptr);
        expectNear(node->worldMatrix() * Vec3{1, 2, 3}, corner, "free again");
        const Vec3 local = node->localPosition();
        node->setParent(parent, false);
        EXPECT_EQ(node->localPosition(), local);
    }
}

}  // namespace
