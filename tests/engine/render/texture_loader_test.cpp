// Textures and glyphs that are loaded while the game runs, as the player's window shows them.
#include <GLES3/gl3.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"
#include "engine/render/render_texture.h"
#include "engine/render/text.h"
#include "tests/engine/render/drawing_test.h"

using engine::Canvas;
using engine::Color;

namespace {

// Compares two views of a frame: windowColor() reads what the player sees, where pictures that are
// still loading may be absent, while canvas.pixels() has to contain them all. Each test starts
// with a picture that hasn't been loaded yet. Its timing depends on the step of the clock, which
// tests change with stepByHand().
class TextureLoaderTest : public DrawingTest {
  protected:
    // Makes an atlas with one green picture of 100 x 100 pixels.
    TextureLoaderTest() {
        draw([](Canvas& canvas) { canvas.rectangle({0, 0, 100, 100}, Color::rgb(0x00ff00)); });
        write("atlas/Late.atlas", "field 0 0 0 100 100 100 100\n");
        // The frame that was just drawn becomes the page that Late.atlas describes. Both files
        // have to exist before find() looks for the picture.
        Canvas::inst().save(folder + "/atlas/Late_0.png");
        green = engine::Pictures::find("Late", "field");
    }
    ~TextureLoaderTest() override { engine::Pictures::unloadPackage("Late"); }

    // Shows one frame: the background, and the green picture on its right half.
    void show(Color background, bool withPicture = true) {
        // Fading, holding a frame and freeing hidden pictures depend on the clock, so each frame
        // has to advance it.
        engine::Clock::nextFrame();
        canvas.begin(100, 100, background);
        if (withPicture) canvas.picture(*green, {50, 0, 50, 100});
        canvas.end();
        canvas.show();
    }
    // Shows one frame with the green picture below a rectangle that fills the screen, as a window does.
    void showCovered(Color window) {
        engine::Clock::nextFrame();
        canvas.begin(100, 100, red);
        canvas.picture(*green, {50, 0, 50, 100});
        // Reaches beyond the screen on all sides, so no part of the picture remains visible at the
        // edges.
        canvas.rectangle({-10, -10, 120, 120}, window);
        canvas.end();
        canvas.show();
    }
    uint32_t windowColor(int x) const {
        uint8_t pixel[4] = {};
        // In OpenGL, framebuffer 0 is the window itself. The pixel is read from row 50, so `x`
        // alone selects the place.
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glReadPixels(x, 50, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
    // Calls `showFrame` until nothing is loading any more. Waits 2 ms each time, so that the loader's thread makes
    // progress. Advances the clock by only 10 µs each time, because after 0.2 seconds a held frame appears even if it
    // is incomplete.
    template <class ShowFrame>
    void repeatUntilLoaded(const ShowFrame& showFrame) {
        // All 20,000 steps together add 0.2 seconds to the clock, but they wait at least 40
        // seconds in real time before the loop gives up.
        engine::Clock::stepByHand(0.2 / 20'000);
        // The first frame is shown in any case, because isLoading() can't report a picture that no
        // frame has asked for yet.
        for (int frame = 0; frame < 20'000 && (frame == 0 || canvas.isLoading()); ++frame) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            showFrame();
        }
        // Frames that follow advance by 0.02 seconds, so ten of them last 0.2 seconds.
        engine::Clock::stepByHand(0.02);
        EXPECT_FALSE(canvas.isLoading());
    }

    Canvas& canvas = Canvas::inst();
    std::shared_ptr<const engine::Picture> green;
    const Color red = Color::rgb(0xff0000), blue = Color::rgb(0x0000ff);
};

TEST_F(TextureLoaderTest, FramesAreShownWithoutAPictureThatFadesInLater) {
    show(red);
    EXPECT_EQ(windowColor(25), 0xff0000u);
    EXPECT_EQ(windowColor(75), 0xff0000u) << "a missing picture must show what is behind it";
    const std::vector<uint8_t> pixels = canvas.pixels();
    // This is the green channel of the pixel at column 75 and row 50: (5000 + 75) * 4 + 1 = 20301.
    EXPECT_EQ(pixels[(50 * 100 + 75) * 4 + 1], 255) << "a screenshot must contain pictures that are still loading";

    // The screenshot needed the picture, so it may be loaded by now. Dropping the pointer and the
    // package makes find() start with an unloaded one.
    green = nullptr;
    engine::Pictures::unloadPackage("Late");
    green = engine::Pictures::find("Late", "field");
    show(red);
    repeatUntilLoaded([&] { show(red); });
    show(red);
    EXPECT_NE(windowColor(75), 0x00ff00u) << "a picture that was loaded late must fade in";
    // Gives the fade 0.2 seconds to finish.
    for (int frame = 0; frame < 10; ++frame) show(red);
    EXPECT_EQ(windowColor(75), 0x00ff00u);
}

TEST_F(TextureLoaderTest, AFrameIsCompleteEvenIfItsRenderTextureIsNot) {
    const auto texture = std::make_shared<engine::RenderTexture>(50, 50);
    canvas.begin(100, 100, red);
    canvas.beginTexture(texture);
    canvas.picture(*green, {0, 0, 50, 50});
    canvas.endTexture();
    canvas.picture(*texture->picture(), {0, 0, 50, 100});
    canvas.rectangle({50, 0, 50, 100}, blue);
    canvas.end();
    canvas.show();
    // The texture's picture is still loading, so the background shows in its place, while the
    // rectangle drawn after it is already there.
    EXPECT_EQ(windowColor(25), 0xff0000u);
    EXPECT_EQ(windowColor(75), 0x0000ffu);
}

TEST_F(TextureLoaderTest, AHeldFrameAppearsOnlyWithAllItsPictures) {
    show(red, false);
    // The window has to keep the old red frame until the blue one has its picture.
    canvas.holdFrame();
    show(blue);
    EXPECT_EQ(windowColor(25), 0xff0000u);
    repeatUntilLoaded([&] {
        show(blue);
        // Compares two conditions with each other, so it holds while both halves are old and once
        // both are new.
        EXPECT_EQ(windowColor(25) == 0x0000ff, windowColor(75) == 0x00ff00)
            << "both pictures must appear in the same frame";
    });
    show(blue);
    EXPECT_EQ(windowColor(25), 0x0000ffu);
    EXPECT_EQ(windowColor(75), 0x00ff00u);
}

TEST_F(TextureLoaderTest, AHeldFrameAppearsAfterAShortTimeAtLatest) {
    show(red, false);
    for (int frame = 0; frame < 12; ++frame) {
        canvas.holdFrame();  // as if a new window opened in each frame
        // Unload the picture, so that each frame has to load it again.
        engine::Pictures::unloadPackage("Late");
        green = engine::Pictures::find("Late", "field");
        show(blue);
    }
    // Holding again in each frame must not start the wait anew. Otherwise the window would still
    // be red.
    EXPECT_EQ(windowColor(25), 0x0000ffu);
}

TEST_F(TextureLoaderTest, APictureThatIsNotDrawnIsFreedAndLoadedAgainLater) {
    show(red, false);
    const size_t before = engine::Gpu::usedBytes();
    repeatUntilLoaded([&] { show(red); });
    EXPECT_GE(engine::Gpu::usedBytes(), before + 100 * 100 * 4);
    // Each frame now lasts one second. The picture has to survive 50 hidden seconds and to be gone
    // after 70.
    engine::Clock::stepByHand(1);
    for (int second = 0; second < 50; ++second) show(red, false);
    EXPECT_GT(engine::Gpu::usedBytes(), before) << "a hidden picture must stay in memory for a while";
    for (int second = 0; second < 20; ++second) show(red, false);
    EXPECT_EQ(engine::Gpu::usedBytes(), before);
    repeatUntilLoaded([&] { show(red); });
    for (int frame = 0; frame < 10; ++frame) show(red);
    EXPECT_EQ(windowColor(75), 0x00ff00u);
}

TEST_F(TextureLoaderTest, APictureBehindAWindowIsNotLoaded) {
    showCovered(blue);
    EXPECT_FALSE(canvas.isLoading());
    EXPECT_EQ(windowColor(75), 0x0000ffu);
    // A half transparent window lets the picture show through, so now it has to be loaded.
    showCovered({0, 0, 1, 0.5F});
    EXPECT_TRUE(canvas.isLoading());
}

TEST_F(TextureLoaderTest, APictureThatWasHiddenForLongAppearsWithItsFrame) {
    repeatUntilLoaded([&] { show(red); });
    engine::Clock::stepByHand(1);
    // A covered picture counts as hidden, and 70 seconds are enough to free it. When it returns,
    // it has to appear together with the background instead of fading in over it.
    for (int second = 0; second < 70; ++second) showCovered(blue);
    repeatUntilLoaded([&] {
        show(red);
        EXPECT_EQ(windowColor(25) == 0xff0000, windowColor(75) == 0x00ff00)
            << "both pictures must appear in the same frame";
    });
    show(red);
    EXPECT_EQ(windowColor(25), 0xff0000u);
}

TEST_F(TextureLoaderTest, AFullGraphicsCardKeepsPreloadedPicturesLongerThanDrawnOnes) {
    // The texture takes 4608 x 4608 x 4 = 84,934,656 bytes, so that memory counts as scarce and
    // hidden pictures are freed earlier.
    constexpr int side = 4608;
    const auto large = engine::Texture::fromPixels(side, side, std::vector<uint8_t>(side * side * 4).data());
    show(red);
    repeatUntilLoaded([&] { show(red); });
    // If the large texture weren't on the graphics card, the byte counts below would prove
    // nothing.
    ASSERT_NE(large->id(), 0u);
    const size_t withAll = engine::Gpu::usedBytes();
    const auto showWithoutPicture = [&](int seconds) {
        engine::Clock::stepByHand(1);
        for (int second = 0; second < seconds; ++second) show(red, false);
        engine::Clock::stepByHand(0.02);
    };
    green->texture->preload();
    showWithoutPicture(10);
    EXPECT_EQ(engine::Gpu::usedBytes(), withAll) << "a preloaded picture must stay in memory for longer";
    // Drawing the picture again ends its longer stay as a preloaded one. After that, 15 hidden
    // seconds are enough to free it, although it survives 50 without the large texture.
    repeatUntilLoaded([&] { show(red); });
    showWithoutPicture(15);
    EXPECT_LT(engine::Gpu::usedBytes(), withAll);
}

TEST_F(TextureLoaderTest, ATextAppearsOrChangesOnlyOnceAllItsGlyphsAreDrawn) {
    engine::TextBlock text;
    // Shows a text until all its glyphs are drawn. Returns the different frames that were shown, each as one row of
    // pixels, such as "..##.#..".
    const auto showText = [&](const char* words, float x = 0) {
        engine::TextRun run{words, {}};
        run.style.size = 30;
        run.style.color = {};
        text.set({run}, 0, engine::TextAlign::Left);
        std::vector<std::string> frames;
        repeatUntilLoaded([&] {
            engine::Clock::nextFrame();
            canvas.begin(100, 100, {0, 0, 0, 1});
            canvas.setTransform(engine::Affine::translation(x, 0));
            canvas.text(text, {0, 30});
            canvas.end();
            canvas.show();
            std::string line;
            for (int x = 0; x < 100; ++x) line += windowColor(x) != 0 ? '#' : '.';
            // Equal frames in a row are stored once, so a text that appears in one go gives two
            // entries: before and after.
            if (frames.empty() || frames.back() != line) frames.push_back(line);
        });
        return frames;
    };
    const std::string nothing(100, '.');
    for (int empty = 0; empty < 3; ++empty) show({0, 0, 0, 1}, false);
    // The first text has to wait for its glyph. If the atlas still had it, the text would appear
    // at once and give only one entry.
    engine::GlyphAtlas::makeRoom();
    const std::vector<std::string> one = showText("龘");
    ASSERT_EQ(one.size(), 2u);
    EXPECT_EQ(one[0], nothing);

    text = {};
    // The first character is in the atlas by now and the second isn't, so a text that showed
    // finished glyphs early would give a third entry.
    const std::vector<std::string> two = showText("龘齉");
    ASSERT_EQ(two.size(), 2u) << "a text must not appear with only some of its glyphs";
    EXPECT_EQ(two[0], nothing);

    // The block isn't reset here, unlike before, so it still has an old text to show.
    const std::vector<std::string> more = showText("龘齉爨");
    ASSERT_EQ(more.size(), 2u);
    EXPECT_EQ(more[0], two[1]) << "the old text must stay until the new one is complete";

    EXPECT_EQ(showText("麤", 50)[0], nothing) << "a text elsewhere must not show the old text meanwhile";

    text = {};
    // U+10FFFD is in a private use area of Unicode, so ordinary fonts have no glyph for it.
    EXPECT_NE(showText("\U0010FFFD").back(), nothing) << "a character that no font has must show as a box";
}

}  // namespace
