// Pictures and letters that come while the game goes on, as the player's window shows them.
#include <GLES3/gl3.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"
#include "engine/render/text.h"
#include "tests/engine/render/drawing.h"

using engine::Canvas;
using engine::Color;

namespace {

// Shows frame after frame and reads the window itself, since what a player sees may differ from
// the finished picture that canvas.pixels() returns.
class ArrivalsTest : public DrawingTest {
  protected:
    // An atlas with one green picture, on a page that takes some room.
    ArrivalsTest() {
        // The green drawing becomes page 0 of the atlas, so it has to be on the canvas when save()
        // is called. write() comes before save() because it creates the atlas folder.
        draw([](Canvas& canvas) { canvas.rectangle({0, 0, 100, 100}, Color::rgb(0x00ff00)); });
        write("atlas/Late.atlas", "field 0 0 0 100 100 100 100\n");
        Canvas::inst().save(folder + "/atlas/Late_0.png");
        field = engine::Pictures::find("Late", "field");
    }
    // The package outlives the test object, and the next test writes its own Late atlas to another
    // folder.
    ~ArrivalsTest() override { engine::Pictures::unloadPackage("Late"); }

    // One frame of the game, with the left half as it was and the picture on the right.
    void show(Color ground, bool withField = true) {
        engine::Clock::nextFrame();
        canvas.begin(100, 100, ground);
        if (withField) canvas.picture(*field, {50, 0, 50, 100});
        canvas.end();
        canvas.show(100, 100);
    }
    // The same below a window that fills the screen.
    void showBelow(Color window) {
        engine::Clock::nextFrame();
        canvas.begin(100, 100, red);
        canvas.picture(*field, {50, 0, 50, 100});
        // The rectangle reaches 10 pixels past each side of the screen, so an opaque colour hides
        // all that was drawn before it.
        canvas.rectangle({-10, -10, 120, 120}, window);
        canvas.end();
        canvas.show(100, 100);
    }
    // Framebuffer 0 is the window. With the frames above, x = 25 lies on the ground and x = 75 on
    // the picture.
    uint32_t inWindow(int x) const {
        uint8_t pixel[4] = {};
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glReadPixels(x, 50, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
    // Each frame takes its time, as it does for a player.
    template <class Step>
    void untilAllIsThere(const Step& step) {
        // The first step always runs, because isWaiting() can tell about the new content only
        // after a frame with it. 500 frames of at least 2 ms give the loading one second or more
        // before the test fails.
        for (int frame = 0; frame < 500 && (frame == 0 || canvas.isWaiting()); ++frame) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            step();
        }
        EXPECT_FALSE(canvas.isWaiting());
    }

    Canvas& canvas = Canvas::inst();
    std::shared_ptr<const engine::Picture> field;
    const Color red = Color::rgb(0xff0000), blue = Color::rgb(0x0000ff);
};

TEST_F(ArrivalsTest, TheGameGoesOnWithoutAPictureThatFadesInLater) {
    show(red);
    EXPECT_EQ(inWindow(25), 0xff0000u);
    EXPECT_EQ(inWindow(75), 0xff0000u) << "what isn't there leaves no hole";
    // Unlike the window, pixels() has to contain the picture. The index is (50 * 100 + 75) * 4 + 1
    // = 20301, the green byte of the pixel at 75, 50.
    const std::vector<uint8_t> pixels = canvas.pixels();
    EXPECT_EQ(pixels[(50 * 100 + 75) * 4 + 1], 255) << "a saved picture is complete";

    // pixels() needed the whole picture, so it is dropped and looked up again to start once more
    // without it.
    field = nullptr;
    engine::Pictures::unloadPackage("Late");
    field = engine::Pictures::find("Late", "field");
    show(red);
    untilAllIsThere([&] { show(red); });
    show(red);
    EXPECT_NE(inWindow(75), 0x00ff00u) << "it doesn't flash up";
    // Ten frames of 0.02 seconds are 0.2 seconds of game time, by which the fading must be over.
    for (int frame = 0; frame < 10; ++frame) show(red);
    EXPECT_EQ(inWindow(75), 0x00ff00u);
}

TEST_F(ArrivalsTest, WhatComesIntoSightAtOnceIsSeenWhenAllOfItIsThere) {
    show(red, false);
    // From here the window keeps showing the red frame until the blue ground and the picture can
    // appear together.
    canvas.keepPicture();
    show(blue);
    EXPECT_EQ(inWindow(25), 0xff0000u);
    untilAllIsThere([&] {
        show(blue);
        // Both comparisons must be true or both false, so neither half may change before the
        // other.
        EXPECT_EQ(inWindow(25) == 0x0000ff, inWindow(75) == 0x00ff00) << "one without the other";
    });
    show(blue);
    EXPECT_EQ(inWindow(25), 0x0000ffu);
    EXPECT_EQ(inWindow(75), 0x00ff00u);
}

TEST_F(ArrivalsTest, ButNobodyWaitsForLong) {
    show(red, false);
    // Twelve frames are 0.24 seconds of game time. Although every frame asks to keep the old
    // picture and brings one that isn't loaded, the blue ground has to get through by then.
    for (int frame = 0; frame < 12; ++frame) {
        canvas.keepPicture();  // one window after the other
        // Each time another one that nobody has read yet.
        engine::Pictures::unloadPackage("Late");
        field = engine::Pictures::find("Late", "field");
        show(blue);
    }
    EXPECT_EQ(inWindow(25), 0x0000ffu);
}

TEST_F(ArrivalsTest, APictureThatNobodySeesGivesItsMemoryBackAndComesAgain) {
    show(red, false);
    const size_t before = engine::Gpu::bytes();
    untilAllIsThere([&] { show(red); });
    // The picture takes 100 * 100 pixels of 4 bytes, so 40000 bytes at least.
    EXPECT_GE(engine::Gpu::bytes(), before + 100 * 100 * 4);
    // Now each frame counts as one second. After 50 seconds out of sight the memory must still be
    // held, after 70 it must be free, so the limit lies in between.
    engine::Clock::stepByHand(1);
    for (int second = 0; second < 50; ++second) show(red, false);
    EXPECT_GT(engine::Gpu::bytes(), before) << "it may be seen again soon";
    for (int second = 0; second < 20; ++second) show(red, false);
    EXPECT_EQ(engine::Gpu::bytes(), before);
    // With the short steps back, the picture has to load and fade in as it did the first time.
    engine::Clock::stepByHand(0.02);
    untilAllIsThere([&] { show(red); });
    for (int frame = 0; frame < 10; ++frame) show(red);
    EXPECT_EQ(inWindow(75), 0x00ff00u);
}

TEST_F(ArrivalsTest, WhatAWindowHidesNeedntCome) {
    showBelow(blue);
    EXPECT_FALSE(canvas.isWaiting());
    EXPECT_EQ(inWindow(75), 0x0000ffu);
    // At an alpha of 0.5 the picture shows through the window, so now it is worth waiting for.
    showBelow({0, 0, 1, 0.5F});
    EXPECT_TRUE(canvas.isWaiting());
}

TEST_F(ArrivalsTest, WhatAWindowHasHiddenForLongComesBackWhole) {
    untilAllIsThere([&] { show(red); });
    engine::Clock::stepByHand(1);
    // 70 seconds are as long as the memory test above takes to free an unseen picture, so this one
    // has to be loaded again when the window goes.
    for (int second = 0; second < 70; ++second) showBelow(blue);
    engine::Clock::stepByHand(0.02);
    untilAllIsThere([&] {
        show(red);
        EXPECT_EQ(inWindow(25) == 0xff0000, inWindow(75) == 0x00ff00) << "one without the other";
    });
    show(red);
    EXPECT_EQ(inWindow(25), 0xff0000u);
}

TEST_F(ArrivalsTest, OnAFullCardWhatIsPreparedWaitsAndWhatWasSeenGoes) {
    constexpr int side = 4608;
    // This texture takes 4608 * 4608 * 4 = 84934656 bytes, or 81 MiB, and stays alive through the
    // test, so that room on the card is short.
    const auto large = engine::Texture::fromPixels(side, side, std::vector<uint8_t>(side * side * 4).data());
    show(red);
    untilAllIsThere([&] { show(red); });
    ASSERT_NE(large->id(), 0u);
    const size_t withAll = engine::Gpu::bytes();
    // Lets so many seconds go by with the picture out of sight, one per frame, and then returns to
    // the usual steps.
    const auto pass = [&](int seconds) {
        engine::Clock::stepByHand(1);
        for (int second = 0; second < seconds; ++second) show(red, false);
        engine::Clock::stepByHand(0.02);
    };
    field->texture->prepare();
    pass(10);
    EXPECT_EQ(engine::Gpu::bytes(), withAll) << "a search for a rival takes its time";
    untilAllIsThere([&] { show(red); });
    // Here 15 seconds out of sight are enough to lose memory, while in the memory test above a
    // picture is still held after 50.
    pass(15);
    EXPECT_LT(engine::Gpu::bytes(), withAll);
}

TEST_F(ArrivalsTest, ATextIsSeenOrChangesOnceAllItsLettersAreDrawn) {
    engine::TextBlock text;
    // What was seen until all was there, each as the lit pixels of a line through the letters.
    const auto say = [&](const char* words, float x = 0) {
        engine::TextRun run{words, {}};
        run.style.size = 30;
        run.style.color = {};
        text.set({run}, 0, engine::TextAlign::Left);
        std::vector<std::string> seen;
        untilAllIsThere([&] {
            engine::Clock::nextFrame();
            canvas.begin(100, 100, {0, 0, 0, 1});
            canvas.setTransform(engine::Affine::translation(x, 0));
            canvas.text(text, {0, 30});
            canvas.end();
            canvas.show(100, 100);
            std::string line;
            for (int x = 0; x < 100; ++x) line += inWindow(x) != 0 ? '#' : '.';
            // Frames that look like the one before add nothing, so the number of entries doesn't
            // depend on how long the letters take.
            if (seen.empty() || seen.back() != line) seen.push_back(line);
        });
        return seen;
    };
    const std::string nothing(100, '.');
    for (int empty = 0; empty < 3; ++empty) show({0, 0, 0, 1}, false);
    engine::GlyphAtlas::makeRoom();
    const std::vector<std::string> one = say("龘");
    ASSERT_EQ(one.size(), 2u);
    EXPECT_EQ(one[0], nothing);

    // A new block has no earlier words to go on showing. So nothing may be seen until both letters
    // are there, although the first was drawn before.
    text = {};
    const std::vector<std::string> two = say("龘齉");
    ASSERT_EQ(two.size(), 2u) << "a letter that was there already doesn't stand alone";
    EXPECT_EQ(two[0], nothing);

    // The block is kept this time, so the two old letters must stay until all three can be shown.
    const std::vector<std::string> more = say("龘齉爨");
    ASSERT_EQ(more.size(), 2u);
    EXPECT_EQ(more[0], two[1]) << "what one reads doesn't blink when it changes";

    EXPECT_EQ(say("麤", 50)[0], nothing) << "what stood in another row isn't this one's";

    text = {};
    // U+10FFFD is a code point for private use, so no font is expected to have a letter for it.
    EXPECT_NE(say("\U0010FFFD").back(), nothing) << "what no font has is a box";
}

}  // namespace
