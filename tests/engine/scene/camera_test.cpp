/*
 * Checks how a camera maps the world to the screen, and in which order sprites, camera textures
 * and the UI are drawn. Some tests draw a single camera straight to the canvas. Those that involve
 * the UI or several cameras run a whole frame of the loop and read its pixels. The scene, the UI
 * root and the screen size are shared, so tests remove what they add and the fixture restores a
 * screen of 100 x 100.
 */
#include "engine/scene/camera.h"

#include "engine/base/loop.h"
#include "engine/render/render_texture.h"
#include "engine/scene/node.h"
#include "engine/scene/screen_image.h"
#include "engine/scene/sprite.h"
#include "engine/toolkit/ui.h"
#include "tests/engine/render/drawing_test.h"

using engine::Camera;
using engine::Node;
using engine::Sprite;
using engine::Vec3;

namespace {

class CameraTest : public DrawingTest {
  protected:
    ~CameraTest() override {
        Node::destroyAll();
        setScreenSize(100, 100);
        engine::Object::freeDestroyed();
    }
    static void setScreenSize(int width, int height) {
        engine::Device::setResolution(width, height);
        // The UI has its own scale, so it has to be fitted again whenever the resolution changes.
        ui::Root::inst().fitScreen();
    }
    // Adds a coloured square of 5 x 5 units to the scene.
    Sprite* addSquare(uint32_t color, Vec3 at, int order = 0) {
        Node* node = Node::create("square", scene);
        node->setLocalPosition(at);
        auto* sprite = node->addBehaviour<Sprite>(std::make_shared<engine::Picture>(makePicture({"w"})), order);
        sprite->size = {5, 5};
        // The picture is a single white pixel, so the tint alone decides the colour.
        sprite->tint = engine::Color::rgb(color);
        return sprite;
    }
    // Draws only this camera, without the UI or other cameras. At the depths used here, a square
    // of 5 units covers the middle even if it is one unit higher.
    uint32_t middleColor() {
        draw([&](engine::Canvas& canvas) { camera->draw(canvas); });
        return colorAt(50, 50);
    }

    // Members are initialised in the order of their declaration, so `scene` has to stay above
    // `camera`, whose node is created in it.
    Node* scene = Node::create("scene");
    Camera* camera = Node::create("camera", scene)->addBehaviour<Camera>();
};

TEST_F(CameraTest, CentresTheBoardOnEveryScreen) {
    // The lower left and the upper right cell of the board.
    const Vec3 first{-5.2f, -10.6f, 25.08f}, last{5.2f, 10.6f, 25.08f};
    // The view of 1080 x 1920 is scaled to fit and centred. On 1080 x 2400 the scale stays the
    // same and y grows by (2400 - 1920) / 2 = 240, from 270 to 510. On 1440 x 1920, x grows by
    // 180, from 202 to 382. On 540 x 960 all positions are halved. The third value is the distance
    // from the camera.
    const struct {
        int width, height;
        Vec3 first, last;
    } cases[] = {{1080, 1920, {202, 270, 25.08f}, {878, 1650, 25.08f}},
                 {1080, 2400, {202, 510, 25.08f}, {878, 1890, 25.08f}},
                 {1440, 1920, {382, 270, 25.08f}, {1058, 1650, 25.08f}},
                 {540, 960, {101, 135, 25.08f}, {439, 825, 25.08f}}};
    for (const auto& one : cases) {
        SCOPED_TRACE(std::to_string(one.width) + " x " + std::to_string(one.height));
        setScreenSize(one.width, one.height);
        EXPECT_LT((camera->worldToScreen(first) - one.first).length(), 1);
        EXPECT_LT((camera->worldToScreen(last) - one.last).length(), 1);
        const Vec3 onScreen = camera->worldToScreen({3, -4, 20});
        EXPECT_LT((camera->screenToWorld(onScreen) - Vec3{3, -4, 20}).length(), 0.001f);
    }
    setScreenSize(1080, 1920);
    camera->node()->setPosition({1, 2, 3});
    // The conversion has to be reversible for a camera away from the origin, too.
    EXPECT_LT((camera->screenToWorld(camera->worldToScreen(last)) - last).length(), 0.001f);
    // The view moved to the right and up, as when the board shakes.
    camera->node()->setPosition({});
    camera->viewport = {0.05f, 0.02f, 1, 1};
    // The viewport's offsets are fractions of the screen: 0.05 x 1080 = 54 and 0.02 x 1920 = 38.4
    // pixels.
    EXPECT_LT((camera->worldToScreen(first) - Vec3{202 + 54, 270 + 38.4f, 25.08f}).length(), 1);
}

TEST_F(CameraTest, TheFirstEnabledCameraIsTheMainOne) {
    auto* second = Node::create("second", scene)->addBehaviour<Camera>();
    EXPECT_EQ(Camera::main(), camera);
    // An inactive node and a disabled behaviour both take the camera out of the choice.
    camera->node()->setActive(false);
    EXPECT_EQ(Camera::main(), second);
    second->setEnabled(false);
    EXPECT_EQ(Camera::main(), nullptr);
    second->setEnabled(true);
    second->node()->destroy();
    // A destroyed camera has to be out of the choice at once, before freeDestroyed() runs.
    EXPECT_EQ(Camera::main(), nullptr);
}

TEST_F(CameraTest, DrawsItsTreeSortedByOrderThenDepthThenHeight) {
    Sprite* red = addSquare(0xff0000, {0, 0.5f, 24});
    addSquare(0x00ff00, {0, 0.6f, 24.001f});
    EXPECT_EQ(middleColor(), 0xff0000u) << "at almost equal depth, the lower sprite must be above";
    Sprite* blue = addSquare(0x0000ff, {0, 1, 23});
    EXPECT_EQ(middleColor(), 0x0000ffu) << "a nearer sprite must be above";
    red->sortingOrder = 1;
    EXPECT_EQ(middleColor(), 0xff0000u) << "a sprite with a higher order must be above all others";
    engine::setSortingOrder(scene, 7);
    // All sprites have the same order again, so depth decides and the nearest one is above.
    EXPECT_EQ(middleColor(), 0x0000ffu);
    blue->node()->setActive(false);
    engine::setSortingOrder(scene, 0);
    EXPECT_EQ(blue->sortingOrder, 0) << "inactive sprites must get the order, too";
    blue->node()->setActive(true);

    // Sprites behind the camera, in another tree or without a picture aren't drawn.
    blue->node()->setLocalPosition({0, 0, -24});
    // Blue is behind the camera now and red has no picture, which leaves only green.
    red->picture = nullptr;
    EXPECT_EQ(middleColor(), 0x00ff00u);
    // The children are the camera, red, green and blue in this order, so index 2 is the green
    // square. Without a parent it is outside the camera's tree.
    scene->children()[2]->setParent(nullptr);
    EXPECT_EQ(middleColor(), 0u);
}

TEST_F(CameraTest, TheUiIsDrawnAboveTheScene) {
    addSquare(0xff0000, {0, 0, 24});
    ui::Root::start();
    auto* cover = new ui::Graph;
    // The UI's height of 1920 is scaled to 100 pixels, so a width of 960 becomes 50 pixels and the
    // cover hides just the left half.
    cover->setSize(960, 1920);
    cover->drawRect(engine::Color::rgb(0x0000ff));
    ui::Root::inst().addChild(cover);
    engine::Loop::frame();
    const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
    // The cover is removed before the first check, because a failed ASSERT leaves the test and
    // would keep it on the shared root.
    cover->dispose();
    ASSERT_EQ(pixels.size(), 40000u);
    // The red square is about 18 pixels wide, so both columns, 45 and 55, lie inside it. Only the
    // left one is below the cover.
    const uint8_t *left = &pixels[(50 * 100 + 45) * 4], *right = &pixels[(50 * 100 + 55) * 4];
    EXPECT_EQ(left[2], 255);
    EXPECT_EQ(right[0], 255);
}

TEST_F(CameraTest, DrawsIntoItsTextureThatTheSceneCanShow) {
    ui::Root::start();
    const auto colorAtColumn = [](int x) {
        engine::Loop::frame();
        const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
        const uint8_t* at = &pixels[static_cast<size_t>(50 * 100 + x) * 4];
        return static_cast<uint32_t>(at[0] << 16 | at[1] << 8 | at[2]);
    };
    const Sprite* hero = addSquare(0xff0000, {0, 0, 24});
    addSquare(0x00ff00, {0, 0, 24}, 1);
    auto* observer = Node::create("observer", scene)->addBehaviour<Camera>();
    observer->targetTexture = std::make_shared<engine::RenderTexture>(50, 50);
    // Only the hero gets into the texture. The green square in front of it is left out, and so is
    // the image added below, which shows this same texture.
    observer->rendererFilter = [=](const engine::Renderer& one) { return &one == hero; };
    EXPECT_EQ(colorAtColumn(50), 0x00ff00u);

    Node* shown = Node::create("shown", scene);
    shown->setLocalPosition({0, 0, 24});
    auto* image = shown->addBehaviour<engine::ScreenImage>();
    image->texture = observer->targetTexture;
    image->size = {100, 100};
    // The image is above the green square with order 1, so the middle turns red through the
    // texture.
    image->sortingOrder = 2;
    EXPECT_EQ(colorAtColumn(50), 0xff0000u);
    // Moves the view by 0.3 x 100 = 30 pixels, so what was in column 50 is in column 80 now.
    camera->viewport = {0.3f, 0, 1, 1};
    EXPECT_EQ(colorAtColumn(80), 0xff0000u) << "the image must move with the camera's viewport";
    EXPECT_EQ(colorAtColumn(50), 0u);
    camera->viewport = {0, 0, 1, 1};

    // The only enabled camera draws into its texture, so the screen stays empty.
    camera->setEnabled(false);
    EXPECT_EQ(Camera::main(), observer);
    EXPECT_EQ(colorAtColumn(50), 0u);
}

TEST_F(CameraTest, SpritesWithAHighOrderAreDrawnAboveAPanel) {
    ui::Root::start();
    const auto middleOfScreen = [] {
        engine::Loop::frame();
        const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
        const uint8_t* at = &pixels[(50 * 100 + 50) * 4];
        return static_cast<uint32_t>(at[0] << 16 | at[1] << 8 | at[2]);
    };
    const engine::Ref<Node> holder = Node::create("UIPanel");
    write("ui/Test/package.xml", R"(<package id="testpack" name="Test"/>)");
    // The component has the full design size of 1080 x 1920, which becomes about 56 x 100 pixels
    // here and covers the middle of the screen.
    write("ui/Test/Screen.xml",
          R"(<component id="a" size="1080,1920"><graph size="1080,1920" fill="#0000ff"/></component>)");
    holder->addBehaviour<ui::Panel>("Test", "Screen");
    // One below the limit, the sprite is still hidden by the panel. At the limit itself it has to
    // be above.
    Sprite* effect = addSquare(0xff0000, {0, 0, 24}, engine::Renderer::abovePanels - 1);
    EXPECT_EQ(middleOfScreen(), 0x0000ffu);
    effect->sortingOrder = engine::Renderer::abovePanels;
    EXPECT_EQ(middleOfScreen(), 0xff0000u);
    holder->setActive(false);
    EXPECT_EQ(middleOfScreen(), 0xff0000u) << "without a panel, the effect must be drawn with the scene";
    // The panel's node isn't part of `scene`, so it is destroyed separately.
    holder->destroy();
}

}  // namespace
