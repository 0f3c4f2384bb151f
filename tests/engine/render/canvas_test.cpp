/*
 * Checks what Canvas draws by reading the pixels back. Most tests hand their steps to draw(),
 * which renders one frame of 100 x 100 pixels and keeps a copy, and colorAt() and countLit() then
 * look at this copy. The next draw() replaces it, so the checks have to come in between. The last
 * test calls begin(), end() and show() itself, because it is about which frames reach the window.
 */
#include "tests/engine/render/drawing_test.h"

using engine::Affine;
using engine::Blend;
using engine::Canvas;
using engine::Color;
using engine::Material;
using engine::Picture;

namespace {

// Compares red, green and blue one by one and allows a difference of 3 for rounding. For 0x802040
// the shift by 8 leaves 0x20, the green part.
void expectNear(uint32_t color, uint32_t expected, const char* caseName) {
    for (const int shift : {16, 8, 0})
        EXPECT_NEAR(static_cast<int>(color >> shift & 255), static_cast<int>(expected >> shift & 255), 3) << caseName;
}

TEST_F(DrawingTest, MaterialsChangeColours) {
    const Picture red = makePicture({"r"});
    struct Case {
        const char* caseName;
        Material material;
        uint32_t shown;  // expected colour of a red picture on a background of 0x004080
    };
    // The colours follow from the formulas. "half there" is the middle of ff0000 and 004080, so
    // 802040. "grey" weighs red with 0.299, and 0.299 * 255 is 76 or 0x4c. "multiplied" is black,
    // as red and the background share no channel. "screened" gives 1 - (1 - 0.5) * (1 - 0) = 0.5
    // for red and leaves the background's green and blue.
    const Case cases[] = {
        {"plain", {}, 0xff0000},
        {"tint", {.tint = {0.5f, 1, 1, 1}}, 0x800000},
        {"half there", {.tint = {1, 1, 1, 0.5f}}, 0x802040},
        {"grey", {.grey = 1}, 0x4c4c4c},
        {"darker", {.brightness = -0.5f}, 0x800000},
        {"white", {.brightness = 1}, 0xffffff},
        {"flash", {.flash = {0, 1, 0, 0.5f}}, 0x808000},
        {"gone", {.dissolve = 1}, 0x004080},
        {"added", {.blend = Blend::Add}, 0xff4080},
        {"multiplied", {.blend = Blend::Multiply}, 0x000000},
        {"screened", {.tint = {0.5f, 1, 1, 1}, .blend = Blend::Screen}, 0x804080},
    };
    for (const Case& one : cases) {
        draw(
            [&](Canvas& canvas) {
                canvas.setMaterial(one.material);
                canvas.picture(red, {10, 10, 80, 80});
            },
            Color::rgb(0x004080));
        expectNear(colorAt(50, 50), one.shown, one.caseName);
        // x = 5 lies left of the picture, so the material must not have changed the background
        // there.
        expectNear(colorAt(5, 50), 0x004080, one.caseName);
    }
}

TEST_F(DrawingTest, DissolvingRemovesMoreAndMorePixels) {
    // One more than there are pixels, so that the first round passes with all 10000 lit.
    int before = 100 * 100 + 1;
    for (const float gone : {0.f, 0.3f, 0.6f, 0.9f, 1.f}) {
        draw([&](Canvas& canvas) {
            canvas.setMaterial({.dissolve = gone});
            canvas.rectangle({0, 0, 100, 100}, {});
        });
        const int left = countLit({0, 0, 100, 100});
        EXPECT_LT(left, before) << gone;
        before = left;
        if (gone == 0) {
            EXPECT_EQ(left, 100 * 100);
        }
    }
    EXPECT_EQ(before, 0);
}

TEST_F(DrawingTest, BordersKeepTheirSizeAndTheMiddleStretchesOrRepeats) {
    Picture panel = makePicture({"rrrr", "rgbr", "rgbr", "rrrr"});
    // The borders are one pixel wide, which leaves the 2 x 2 pixels in the middle to be stretched.
    // On the canvas the middle spans 40 x 20 pixels from 11, 11, so green takes the columns 11 to
    // 30 and blue 31 to 50. The checks at 29 and 32 stay a pixel away from the seam.
    panel.left = panel.top = panel.right = panel.bottom = 1;
    draw([&](Canvas& canvas) { canvas.picture(panel, {10, 10, 42, 22}); });
    EXPECT_EQ(colorAt(9, 20), 0u);
    EXPECT_EQ(colorAt(10, 20), 0xff0000u);
    EXPECT_EQ(colorAt(11, 11), 0x00ff00u);
    EXPECT_EQ(colorAt(29, 20), 0x00ff00u);
    EXPECT_EQ(colorAt(32, 20), 0x0000ffu);
    EXPECT_EQ(colorAt(51, 31), 0xff0000u);
    EXPECT_EQ(colorAt(52, 20), 0u);

    // Now the middle repeats every two pixels. It begins with green at x = 11, so odd columns are
    // green and even ones blue.
    draw([&](Canvas& canvas) { canvas.picture(panel, {10, 10, 42, 22}, true); });
    for (int x = 11; x < 51; ++x) EXPECT_EQ(colorAt(x, 20), x % 2 ? 0x00ff00u : 0x0000ffu) << x;
}

TEST_F(DrawingTest, NestedClipsIntersectUntilTheyArePopped) {
    draw([&](Canvas& canvas) {
        canvas.pushClip({10, 10, 40, 40});
        canvas.pushClip({30, 0, 100, 100});
        canvas.rectangle({0, 0, 100, 100}, {});
        canvas.popClip();
        canvas.rectangle({0, 0, 20, 100}, {});
        canvas.popClip();
        canvas.rectangle({90, 90, 10, 10}, {});
    });
    // The two clips share x 30 to 50 and y 10 to 50, which is 20 * 40 pixels. After one pop the
    // first clip cuts the next rectangle to 10 * 40, and without a clip the last one shows its
    // 100. None of them overlap, so the sum is 1300.
    EXPECT_EQ(countLit({0, 0, 100, 100}), 20 * 40 + 10 * 40 + 100);
    EXPECT_NE(colorAt(30, 10), 0u);
    EXPECT_EQ(colorAt(29, 10), 0u);
}

TEST_F(DrawingTest, MasksLimitDrawingToAPicture) {
    const Picture left = makePicture({"w."}), top = makePicture({"w", "."});
    draw([&](Canvas& canvas) {
        canvas.pushMask(&left, {0, 0, 80, 80});
        canvas.pushMask(&top, {0, 0, 80, 80});
        canvas.rectangle({0, 0, 80, 80}, {});
        canvas.popMask();
        // The mask `left` still holds here, and the rectangle lies below its area. Outside its
        // area a mask hides everything, so 20, 85 stays dark.
        canvas.rectangle({0, 80, 80, 10}, {});
        canvas.popMask();
        canvas.rectangle({90, 90, 10, 10}, {});
    });
    for (const engine::Vec2 lit : {engine::Vec2{20, 20}, {95, 95}}) EXPECT_NE(colorAt(lit.x, lit.y), 0u);
    // The masks leave the left and the upper half of 80 x 80 pixels, together the quarter up to
    // 40, 40. The first three points each lie outside at least one of them.
    for (const engine::Vec2 dark : {engine::Vec2{60, 20}, {20, 60}, {60, 60}, {20, 85}})
        EXPECT_EQ(colorAt(dark.x, dark.y), 0u);
}

TEST_F(DrawingTest, ShapesFillTheirAreaWithSmoothEdges) {
    // The left edge at 10.5 covers half of column 10, which gives half of the red. The border of 4
    // pixels then reaches to 14.5, and 13, 13 is outside the corner, which is rounded with a
    // radius of 20.
    draw([&](Canvas& canvas) { canvas.rectangle({10.5f, 10, 80, 80}, {}, 20, 4, Color::rgb(0xff0000)); });
    expectNear(colorAt(10, 50), 0x800000, "half covered");
    EXPECT_EQ(colorAt(12, 50), 0xff0000u);
    EXPECT_EQ(colorAt(50, 50), 0xffffffu);
    EXPECT_EQ(colorAt(13, 13), 0u);
}

TEST_F(DrawingTest, ManyTexturesKeepTheirOrderAndColours) {
    std::vector<Picture> all;
    for (int i = 0; i < 40; ++i) all.push_back(makePicture({i % 3 == 0 ? "r" : i % 3 == 1 ? "g" : "b"}));
    draw([&](Canvas& canvas) {
        // Each picture starts two pixels further right and covers the ones before. So column 2 * i
        // shows picture i, unless the order was changed.
        for (int i = 0; i < 40; ++i) canvas.picture(all[static_cast<size_t>(i)], {2.f * i, 0, 100, 100});
    });
    // The shift by 0, 8 or 16 bits turns red into the green or blue of the picture's letter.
    for (int i = 0; i < 40; ++i) EXPECT_EQ(colorAt(2 * i, 50), 0xff0000u >> (8 * (i % 3))) << i;
    // 40 textures in 14 calls means that a call has to take several of them, without mixing up
    // their order.
    EXPECT_LE(Canvas::inst().drawCalls(), 14);
}

TEST_F(DrawingTest, SavesTheWholeFrameAsAPicture) {
    draw([&](Canvas& canvas) { canvas.rectangle({0, 0, 50, 100}, Color::rgb(0x3366cc)); });
    ASSERT_TRUE(Canvas::inst().save(folder + "/saved.png"));
    const auto read = engine::Texture::fromFile(folder + "/saved.png");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->width(), 100);
    Picture saved;
    // A picture made by hand needs its texture and the part of it to show, here the whole file.
    saved.texture = read;
    saved.pixels = {0, 0, 100, 100};
    draw([&](Canvas& canvas) { canvas.picture(saved, {0, 0, 100, 100}); });
    EXPECT_EQ(colorAt(20, 90), 0x3366ccu);
    EXPECT_EQ(colorAt(80, 10), 0u);
}

TEST_F(DrawingTest, BrokenPictureFilesShowNothingAndAreLoggedOnce) {
    write("broken.png", "no picture");
    EXPECT_FALSE(engine::Texture::fromFile(folder + "/broken.png"));
    EXPECT_FALSE(engine::Texture::fromFile(folder + "/missing.png"));
    EXPECT_NE(log.find("broken.png"), std::string::npos);
    EXPECT_NE(log.find("missing.png"), std::string::npos);

    write("atlas/Bad.atlas",
          "# picture page x y w h  width height  left top right bottom\n"
          "good 0 0 0 10 10  10 10  0 0 0 0\nodd 0 0 zero\n");
    write("atlas/Bad_0.png", "no picture");
    const auto good = engine::Pictures::find("Bad", "good");
    ASSERT_TRUE(good);
    draw([&](Canvas& canvas) { canvas.picture(*good, {0, 0, 100, 100}); });
    EXPECT_EQ(countLit({0, 0, 100, 100}), 0);
    EXPECT_NE(log.find("Bad_0.png"), std::string::npos);
    // The log is emptied so that it can be compared as a whole: three searches must leave a single
    // line.
    log.clear();
    for (int i = 0; i < 3; ++i) EXPECT_FALSE(engine::Pictures::find("Bad", "odd"));
    EXPECT_EQ(log, "There is no picture Bad/odd\n");
    EXPECT_FALSE(engine::Pictures::find("../Bad", "good"));
    EXPECT_FALSE(engine::Pictures::fromFile("../broken"));
    engine::Pictures::unloadPackage("Bad");
}

// The window is drawn again only if something has changed. pixels() works after a skipped frame, too.
TEST_F(DrawingTest, AFrameThatEqualsTheLastOneIsSkipped) {
    Canvas& canvas = Canvas::inst();
    const Picture dot = makePicture({"r"});
    // Draws a green square at x, perhaps with a picture, and returns whether show() drew the
    // window again.
    const auto shows = [&](float x, const Picture* also = nullptr, bool force = false) {
        canvas.begin(100, 100, {0, 0, 0, 1});
        canvas.rectangle({x, 10, 20, 20}, {0, 1, 0, 1});
        if (also) canvas.picture(*also, {50, 50, 10, 10});
        canvas.end();
        return canvas.show(force);
    };
    // The green byte of the pixel at x, 20. The square covers x = 20 when it starts at 10, but not
    // when it starts at 40.
    const auto green = [&](int x) { return canvas.pixels()[static_cast<size_t>(20 * 100 + x) * 4 + 1]; };
    EXPECT_TRUE(shows(10));
    EXPECT_EQ(green(20), 255);
    EXPECT_FALSE(shows(10));
    EXPECT_EQ(green(20), 255);
    EXPECT_TRUE(shows(10, nullptr, true));
    EXPECT_TRUE(shows(40));
    EXPECT_EQ(green(20), 0);
    EXPECT_TRUE(shows(40, &dot));
    EXPECT_FALSE(shows(40, &dot));
    // It looks the same as `dot` but has a texture of its own, and that already counts as a
    // change.
    const Picture other = makePicture({"r"});
    EXPECT_TRUE(shows(40, &other));
}

}  // namespace
