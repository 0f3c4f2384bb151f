#include "engine/scene/camera.h"

#include "engine/base/loop.h"
#include "engine/render/render_texture.h"
#include "engine/scene/node.h"
#include "engine/scene/screen_image.h"
#include "engine/scene/sprite.h"
#include "engine/toolkit/ui.h"
#include "tests/engine/render/drawing.h"

using engine::Camera;
using engine::Node;
using engine::Sprite;
using engine::Vec3;

namespace {

class CameraTest : public DrawingTest {
  protected:
    ~CameraTest() override {
        Node::destroyAll();
        screen(100, 100);
        engine::Object::releaseDestroyed();
    }
    static void screen(int width, int height) {
        engine::Device::setResolution(width, height);
        ui::Root::inst().fitScreen();
    }
    // A square of the scene, as large as a cell of the small test screen, where the camera looks.
    Sprite* square(uint32_t color, Vec3 at, int order = 0) {
        Node* node = Node::create("square", scene);
        node->setLocalPosition(at);
        auto* made = node->add<Sprite>(std::make_shared<engine::Picture>(picture({"w"})), order);
        made->size = {5, 5};
        made->tint = engine::Color::rgb(color);
        return made;
    }
    uint32_t middle() {
        draw([&](engine::Canvas& canvas) { camera->draw(canvas); });
        return at(50, 50);
    }

    Node* scene = Node::create("scene");
    Camera* camera = Node::create("camera", scene)->add<Camera>();
};

TEST_F(CameraTest, ShowsTheBoardInTheMiddleOfEveryScreen) {
    // Lower left and upper right cell.
    const Vec3 first{-5.2f, -10.6f, 25.08f}, last{5.2f, 10.6f, 25.08f};
    const struct {
        int width, height;
        Vec3 first, last;
    } cases[] = {{1080, 1920, {202, 270, 25.08f}, {878, 1650, 25.08f}},
                 {1080, 2400, {202, 510, 25.08f}, {878, 1890, 25.08f}},
                 {1440, 1920, {382, 270, 25.08f}, {1058, 1650, 25.08f}},
                 {540, 960, {101, 135, 25.08f}, {439, 825, 25.08f}}};
    for (const auto& one : cases) {
        SCOPED_TRACE(std::to_string(one.width) + " x " + std::to_string(one.height));
        screen(one.width, one.height);
        EXPECT_LT((camera->worldToScreen(first) - one.first).length(), 1);
        EXPECT_LT((camera->worldToScreen(last) - one.last).length(), 1);
        const Vec3 seen = camera->worldToScreen({3, -4, 20});
        EXPECT_LT((camera->screenToWorld(seen) - Vec3{3, -4, 20}).length(), 0.001f);
    }
    screen(1080, 1920);
    camera->node()->setPosition({1, 2, 3});
    EXPECT_LT((camera->screenToWorld(camera->worldToScreen(last)) - last).length(), 0.001f);
    // A shake to the right and up.
    camera->node()->setPosition({});
    camera->viewport = {0.05f, 0.02f, 1, 1};
    EXPECT_LT((camera->worldToScreen(first) - Vec3{202 + 54, 270 + 38.4f, 25.08f}).length(), 1);
}

TEST_F(CameraTest, TheFirstThatIsOnIsTheMainOne) {
    auto* second = Node::create("second", scene)->add<Camera>();
    EXPECT_EQ(Camera::main(), camera);
    camera->node()->setActive(false);
    EXPECT_EQ(Camera::main(), second);
    second->setEnabled(false);
    EXPECT_EQ(Camera::main(), nullptr);
    second->setEnabled(true);
    second->node()->destroy();
    EXPECT_EQ(Camera::main(), nullptr);
}

TEST_F(CameraTest, DrawsItsOwnTreeByOrderThenDepthThenHeightOnTheScreen) {
    Sprite* red = square(0xff0000, {0, 0.5f, 24});
    square(0x00ff00, {0, 0.6f, 24.001f});
    EXPECT_EQ(middle(), 0xff0000u) << "the lower one lies above, whatever came first";
    Sprite* blue = square(0x0000ff, {0, 1, 23});
    EXPECT_EQ(middle(), 0x0000ffu) << "a nearer one lies above those";
    red->sortingOrder = 1;
    EXPECT_EQ(middle(), 0xff0000u) << "a higher order lies above all";
    engine::setSortingOrder(scene, 7);
    EXPECT_EQ(middle(), 0x0000ffu);
    blue->node()->setActive(false);
    engine::setSortingOrder(scene, 0);
    EXPECT_EQ(blue->sortingOrder, 0) << "inactive ones too";
    blue->node()->setActive(true);

    // What stands behind the camera, in another tree, or without a picture isn't seen.
    blue->node()->setLocalPosition({0, 0, -24});
    red->picture = nullptr;
    EXPECT_EQ(middle(), 0x00ff00u);
    scene->children()[2]->setParent(nullptr);
    EXPECT_EQ(middle(), 0u);
}

TEST_F(CameraTest, TheSceneLiesBelowTheUi) {
    square(0xff0000, {0, 0, 24});
    ui::Root::start();
    auto* cover = new ui::Graph;
    cover->setSize(960, 1920);
    cover->drawRect(engine::Color::rgb(0x0000ff));
    ui::Root::inst().addChild(cover);
    engine::Loop::frame();
    const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
    cover->dispose();
    ASSERT_EQ(pixels.size(), 40000u);
    const uint8_t *left = &pixels[(50 * 100 + 45) * 4], *right = &pixels[(50 * 100 + 55) * 4];
    EXPECT_EQ(left[2], 255);
    EXPECT_EQ(right[0], 255);
}

TEST_F(CameraTest, DrawsIntoItsTextureAndThatIsShownInTheScene) {
    ui::Root::start();
    const auto seen = [](int x) {
        engine::Loop::frame();
        const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
        const uint8_t* at = &pixels[static_cast<size_t>(50 * 100 + x) * 4];
        return static_cast<uint32_t>(at[0] << 16 | at[1] << 8 | at[2]);
    };
    const Sprite* hero = square(0xff0000, {0, 0, 24});
    square(0x00ff00, {0, 0, 24}, 1);
    auto* observer = Node::create("observer", scene)->add<Camera>();
    observer->targetTexture = std::make_shared<engine::RenderTexture>(50, 50);
    observer->sees = [=](const engine::Renderer& one) { return &one == hero; };
    EXPECT_EQ(seen(50), 0x00ff00u);

    Node* shown = Node::create("shown", scene);
    shown->setLocalPosition({0, 0, 24});
    auto* image = shown->add<engine::ScreenImage>();
    image->texture = observer->targetTexture;
    image->size = {100, 100};
    image->sortingOrder = 2;
    EXPECT_EQ(seen(50), 0xff0000u);
    camera->viewport = {0.3f, 0, 1, 1};
    EXPECT_EQ(seen(80), 0xff0000u) << "it shakes with the rest";
    EXPECT_EQ(seen(50), 0u);
    camera->viewport = {0, 0, 1, 1};

    // The only camera that is left draws into its texture, and the screen stays empty.
    camera->setEnabled(false);
    EXPECT_EQ(Camera::main(), observer);
    EXPECT_EQ(seen(50), 0u);
}

TEST_F(CameraTest, WhatIsInFrontLiesAboveAPanel) {
    ui::Root::start();
    const auto seen = [] {
        engine::Loop::frame();
        const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
        const uint8_t* at = &pixels[(50 * 100 + 50) * 4];
        return static_cast<uint32_t>(at[0] << 16 | at[1] << 8 | at[2]);
    };
    const engine::Ref<Node> holder = Node::create("UIPanel");
    write("ui/Test/package.xml", R"(<package id="testpack" name="Test"/>)");
    write("ui/Test/Screen.xml",
          R"(<component id="a" size="1080,1920"><graph size="1080,1920" fill="#0000ff"/></component>)");
    holder->add<ui::Panel>("Test", "Screen");
    Sprite* blow = square(0xff0000, {0, 0, 24}, engine::Renderer::abovePanels - 1);
    EXPECT_EQ(seen(), 0x0000ffu);
    blow->sortingOrder = engine::Renderer::abovePanels;
    EXPECT_EQ(seen(), 0xff0000u);
    holder->setActive(false);
    EXPECT_EQ(seen(), 0xff0000u) << "without a panel it is a part of the scene as any other";
    holder->destroy();
}

}  // namespace
