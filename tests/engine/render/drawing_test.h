/*
 * The base of tests that compare drawn pixels. One off-screen device serves the whole suite, and
 * the constructor and destructor swap the content folder and the log listener in and out around
 * each test. Drawings go from the steps given to draw() through the canvas into m_pixels, which
 * colorAt() and countLit() read. Files from write() land in the temporary folder, where the engine
 * finds them as content.
 */
#pragma once

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"

#include <gtest/gtest.h>

// For tests that draw. They have an off-screen canvas of 100 x 100 pixels, an empty content folder and an empty log.
class DrawingTest : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // The clock is stepped by hand, so the tests don't depend on the speed of the machine.
        engine::Clock::stepByHand(0.02);
        // Opening the device once per suite means that its tests share one canvas, and what one
        // leaves there is still there for the next.
        ASSERT_TRUE(engine::Device::open({"test", 100, 100, true}));
    }
    static void TearDownTestSuite() { engine::Device::close(); }

    DrawingTest() {
        char name[] = "/tmp/drawing_XXXXXX";
        // The array must be writable, because mkdtemp() replaces the six X in place. It ends with
        // the constructor, so the name is copied to `folder`.
        folder = mkdtemp(name);
        m_contentBefore = engine::Files::contentFolder();
        engine::Files::setContentFolder(folder);
        m_listener =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        // From here each log line is added to `log` with a line break, which is why tests compare
        // with "...\n".
        engine::Log::lines().add(m_listener);
    }
    ~DrawingTest() override {
        // The engine must not call the listener any more once `log` is gone, and the old content
        // folder is set again before this one is deleted.
        engine::Log::lines().remove(m_listener);
        engine::Files::setContentFolder(m_contentBefore);
        std::filesystem::remove_all(folder);
    }

    void write(const std::string& name, const std::string& content) {
        // For "atlas/Bad.atlas" this creates the folder "atlas". For a name without folders it
        // finds `folder` itself and changes nothing.
        std::filesystem::create_directories(std::filesystem::path(folder + "/" + name).parent_path());
        std::ofstream(folder + "/" + name) << content;
    }
    void draw(const std::function<void(engine::Canvas&)>& steps, engine::Color background = {0, 0, 0, 1}) {
        engine::Canvas& canvas = engine::Canvas::inst();
        // An empty frame comes first. Otherwise, after a frame that was shown, texts would wait for their glyphs.
        canvas.begin(100, 100, background);
        canvas.end();
        canvas.begin(100, 100, background);
        steps(canvas);
        canvas.end();
        // The pixels are copied, so they stay as they are until the next draw(), whatever the
        // canvas does meanwhile.
        m_pixels = canvas.pixels();
        ASSERT_EQ(m_pixels.size(), 100u * 100 * 4);
    }
    // Returns a pixel of the last drawing as 0xrrggbb.
    uint32_t colorAt(int x, int y) const {
        // Pixel 20, 90 begins at byte (90 * 100 + 20) * 4 = 36080. The position isn't checked, so
        // it has to lie within 0 to 99, and a draw() must have come before.
        const uint8_t* pixel = m_pixels.data() + (y * 100 + x) * 4;
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
    int countLit(engine::Rect area) const {
        int lit = 0;
        for (int y = static_cast<int>(area.y); y < static_cast<int>(area.y + area.height); ++y)
            for (int x = static_cast<int>(area.x); x < static_cast<int>(area.x + area.width); ++x)
                lit += colorAt(x, y) != 0;
        return lit;
    }
    // Makes a picture from rows of letters: r, g, b, w for white, and "." for transparent.
    static engine::Picture makePicture(std::initializer_list<std::string> rows) {
        std::vector<uint8_t> pixels;
        for (const std::string& row : rows) {
            for (const char c : row) {
                // Compares the letter with the channel's own. For "r" that gives 255, 0, 0, and
                // for "w" 255 three times. The fourth byte, the alpha, is 0 for "." alone.
                const auto part = [&](char own) { return static_cast<uint8_t>(c == own || c == 'w' ? 255 : 0); };
                pixels.insert(pixels.end(),
                              {part('r'), part('g'), part('b'), static_cast<uint8_t>(c == '.' ? 0 : 255)});
            }
        }
        // Takes the width from the first row. The list must not be empty, and shorter rows would
        // leave fewer bytes than width * height * 4.
        const int width = static_cast<int>(rows.begin()->size()), height = static_cast<int>(rows.size());
        engine::Picture result;
        result.texture = engine::Texture::fromPixels(width, height, pixels.data(), false);
        result.width = static_cast<float>(width);
        result.height = static_cast<float>(height);
        // The picture shows its whole texture. Tests may still set borders on the result, which is
        // returned by value.
        result.pixels = {0, 0, result.width, result.height};
        return result;
    }

    std::string folder, log;

  private:
    std::vector<uint8_t> m_pixels;
    std::string m_contentBefore;
    engine::Action<const engine::LogLine&> m_listener;
};
