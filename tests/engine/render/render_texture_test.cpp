/*
 * Draws into render textures and checks the canvas pixels that result from showing them. A test
 * records its steps between beginTexture() and endTexture(), inside a frame, and draws the
 * texture's picture like any other. The content stays from frame to frame, so several tests fill
 * the texture once and show it again without steps. Where it is transparent, the blue that show()
 * puts behind it appears.
 */
#include "engine/render/render_texture.h"

#include "engine/render/glyphs.h"
#include "engine/render/text.h"
#include "tests/engine/render/drawing_test.h"

using engine::Canvas;
using engine::Color;
using engine::RenderTexture;

namespace {

class RenderTextureTest : public DrawingTest {
  protected:
    void drawIntoTexture(const std::function<void()>& steps, const std::shared_ptr<RenderTexture>& into) {
        canvas.beginTexture(into);
        steps();
        canvas.endTexture();
    }
    void drawIntoTexture(const std::function<void()>& steps) { drawIntoTexture(steps, texture); }
    // Runs `steps`, and draws the texture over the whole canvas, on blue.
    void show(const std::function<void()>& steps = {}) {
        draw(
            [&](Canvas&) {
                if (steps) steps();
                canvas.picture(*texture->picture(), {0, 0, 100, 100});
            },
            Color::rgb(0x0000ff));
    }

    Canvas& canvas = Canvas::inst();
    // Half as wide and high as the canvas, so show() doubles all positions: the texture's pixel
    // (20, 12) appears at (40, 24).
    std::shared_ptr<RenderTexture> texture = std::make_shared<RenderTexture>(50, 50);
};

TEST_F(RenderTextureTest, SupportsClipsMasksAndTransparency) {
    const engine::Picture left = makePicture({"w."});
    show([&] {
        canvas.pushClip({0, 0, 50, 100});
        drawIntoTexture([&] {
            canvas.rectangle({0, 0, 50, 5}, Color::rgb(0xff0000));
            canvas.pushClip({0, 10, 25, 5});
            canvas.rectangle({0, 0, 50, 50}, Color::rgb(0x00ff00));
            canvas.popClip();
            // The picture is opaque only in its left half, so white gets through in columns 0 to
            // 24 and rows 20 to 29 of the texture. On the canvas, (40, 50) is therefore white and
            // (60, 50) stays blue.
            canvas.pushMask(&left, {0, 20, 50, 10});
            canvas.rectangle({0, 0, 50, 50}, {});
            canvas.popMask();
            canvas.rectangle({0, 40, 50, 10}, Color::rgb(0xff0000, 0.5f));
        });
        canvas.popClip();
    });
    EXPECT_EQ(colorAt(80, 5), 0xff0000u) << "the clip of the frame must not affect the texture";
    EXPECT_EQ(colorAt(40, 25), 0x00ff00u);
    EXPECT_EQ(colorAt(60, 25), 0x0000ffu);
    EXPECT_EQ(colorAt(40, 50), 0xffffffu);
    EXPECT_EQ(colorAt(60, 50), 0x0000ffu);
    EXPECT_EQ(colorAt(50, 70), 0x0000ffu);
    // Half of red over half of blue gives 0x80 and 0x7f. If the alpha were applied twice, only
    // about 0x40 of the red would be left.
    EXPECT_EQ(colorAt(50, 90), 0x80007fu);
}

TEST_F(RenderTextureTest, IsEmptyUntilDrawnIntoAndAfterEachResize) {
    // The rectangle is larger than the texture at either of its sizes, so the same steps fill it
    // before and after setSize().
    const auto red = [&] { drawIntoTexture([&] { canvas.rectangle({0, 0, 500, 500}, Color::rgb(0xff0000)); }); };
    show();
    EXPECT_EQ(colorAt(50, 50), 0x0000ffu);
    show(red);
    EXPECT_EQ(colorAt(99, 99), 0xff0000u);
    show();
    EXPECT_EQ(colorAt(99, 99), 0xff0000u);
    texture->setSize(20, 80);
    show();
    EXPECT_EQ(colorAt(50, 50), 0x0000ffu);
    show(red);
    EXPECT_EQ(colorAt(99, 99), 0xff0000u);
    texture->release();
    show();
    EXPECT_EQ(colorAt(50, 50), 0x0000ffu);
}

TEST_F(RenderTextureTest, KeepsItsContentWhenTheDeviceIsReopened) {
    show([&] { drawIntoTexture([&] { canvas.rectangle({0, 0, 50, 50}, Color::rgb(0xff0000)); }); });
    // The show() after this has no steps, so the red can come only from content that was kept
    // while the device was opened anew.
    ASSERT_TRUE(engine::Device::open({"test", 100, 100, true}));
    show();
    EXPECT_EQ(colorAt(50, 50), 0xff0000u);
}

TEST_F(RenderTextureTest, CanShowOtherTexturesButNotItself) {
    auto other = std::make_shared<RenderTexture>(50, 50);
    const auto both = [&] {
        drawIntoTexture([&] { canvas.picture(*texture->picture(), {0, 0, 50, 50}); }, other);
        drawIntoTexture([&] {
            canvas.picture(*other->picture(), {0, 0, 25, 50});
            canvas.picture(*texture->picture(), {0, 0, 50, 25});
            canvas.rectangle({25, 25, 25, 25}, Color::rgb(0x00ff00));
        });
    };
    show(both);
    // The second frame starts with what the first one left in both textures.
    show(both);
    EXPECT_EQ(colorAt(25, 75), 0x0000ffu);
    EXPECT_EQ(colorAt(75, 75), 0x00ff00u);

    const std::weak_ptr<RenderTexture> left = other, right = texture;
    texture = other = nullptr;
    // The previous frame may still refer to the textures, so another one has to replace it before
    // they can expire.
    draw([](Canvas&) {});
    EXPECT_TRUE(left.expired() && right.expired()) << "the textures must not keep each other alive";
}

TEST_F(RenderTextureTest, AFrameIsSkippedOnlyWhileItsTexturesStayTheSame) {
    // Returns the result of canvas.show(), which is false if the frame was skipped because it
    // equals the one before. With `late`, the texture is filled after its picture was drawn. The
    // last check expects both orders to give the same frame.
    const auto showFrame = [&](float x, bool late = false) {
        const auto red = [&] { drawIntoTexture([&] { canvas.rectangle({x, 0, 10, 10}, Color::rgb(0xff0000)); }); };
        canvas.begin(100, 100, {0, 0, 0, 1});
        if (!late) red();
        canvas.picture(*texture->picture(), {0, 0, 100, 100});
        if (late) red();
        canvas.end();
        return canvas.show();
    };
    EXPECT_TRUE(showFrame(0));
    EXPECT_FALSE(showFrame(0));
    EXPECT_TRUE(showFrame(20));
    EXPECT_TRUE(showFrame(0, true));
    EXPECT_FALSE(showFrame(0));
}

// A full glyph atlas moves its glyphs. A texture that shows some of them must be painted before that.
TEST_F(RenderTextureTest, KeepsItsTextsWhenTheGlyphsMove) {
    engine::TextRun run;
    run.text = "WWWW";
    run.style.size = 30;
    run.style.color = {};
    engine::TextBlock text, others;
    text.set({run}, 100, engine::TextAlign::Left);
    const auto writeText = [&] { drawIntoTexture([&] { canvas.text(text, {0, 0}); }); };
    show(writeText);
    const std::vector<uint8_t> before = canvas.pixels();

    texture->release();
    // Writes the text into the emptied texture without showing the texture, so no picture on the
    // canvas asks for its content before the glyphs move.
    draw([&](Canvas&) { writeText(); });
    const int revision = engine::GlyphAtlas::revision();
    // Draws 50 new characters in each frame until the atlas moves its glyphs. The limit ends the
    // loop if that doesn't happen, and the check behind the loop then fails.
    for (int i = 0; i < 20000 && engine::GlyphAtlas::revision() == revision; i += 50) {
        run.text.clear();
        for (int k = 0; k < 50; ++k) {
            const int character = 0x4e00 + i + k;
            // Encodes the character as UTF-8. Three bytes are enough, because the highest one is
            // 0x4e00 + 19999 = 0x9c1f. For example, 0x4e00 becomes e4 b8 80.
            run.text += {static_cast<char>(0xe0 | character >> 12), static_cast<char>(0x80 | (character >> 6 & 63)),
                         static_cast<char>(0x80 | (character & 63))};
        }
        others.set({run}, 5000, engine::TextAlign::Left);
        draw([&](Canvas&) { canvas.text(others, {0, 0}); });
    }
    EXPECT_NE(engine::GlyphAtlas::revision(), revision);
    show();
    EXPECT_EQ(canvas.pixels(), before);
}

TEST_F(RenderTextureTest, AnOutlineSurroundsTheShapeAndLeavesItEmpty) {
    draw([&](Canvas&) {
        drawIntoTexture([&] { canvas.rectangle({20, 20, 10, 10}, {}); });
        canvas.setMaterial({.tint = Color::rgb(0xff0000)});
        canvas.outline(*texture->picture(), {0, 0, 50, 50}, 3);
    });
    EXPECT_EQ(colorAt(25, 25), 0u);
    EXPECT_EQ(colorAt(18, 25), 0xff0000u);
    EXPECT_EQ(colorAt(25, 31), 0xff0000u);
    EXPECT_EQ(colorAt(25, 35), 0u);
    // The sides have 4 x 10 x 3 = 120 pixels and the corners at most 4 x 9 = 36, which makes 156.
    // The integer division accepts 150 to 159, so the corners may be slightly rounded.
    EXPECT_EQ(countLit({0, 0, 100, 100}) / 10, 15) << "the outline must be three pixels wide";
}

}  // namespace
