/*
 * Gives tests a place to draw without a visible window. The device is opened once for a whole
 * suite, while each test gets its own temporary content folder and log. draw() renders a frame and
 * copies its pixels, and at() and countLit() read this copy, so they need a draw() before them.
 * write() puts files where the engine looks for content.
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

// An off-screen picture of 100 x 100 pixels on black, an empty content folder, and the log.
class DrawingTest : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // Time moves by 0.02 seconds per frame, however long the frame really takes, so fades end
        // after a fixed number of frames.
        engine::Clock::stepByHand(0.02);
        ASSERT_TRUE(engine::Device::open({"test", 100, 100, true}));
    }
    static void TearDownTestSuite() { engine::Device::close(); }

    DrawingTest() {
        // mkdtemp() writes the real name over the six X, so this has to be an array that can be
        // changed. `folder` keeps a copy.
        char name[] = "/tmp/drawing_XXXXXX";
        folder = mkdtemp(name);
        m_before = engine::Files::contentFolder();
        engine::Files::setContentFolder(folder);
        m_lines =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_lines);
    }
    ~DrawingTest() override {
        // The listener holds `this` and writes to `log`, so it must be gone before the test object
        // is.
        engine::Log::lines().remove(m_lines);
        engine::Files::setContentFolder(m_before);
        std::filesystem::remove_all(folder);
    }

    void write(const std::string& name, const std::string& content) {
        // Creates the folders in the name as well, such as "atlas" for "atlas/Late.atlas".
        std::filesystem::create_directories(std::filesystem::path(folder + "/" + name).parent_path());
        // The stream is a temporary that closes at the end of this line, so the file is complete
        // when write() returns.
        std::ofstream(folder + "/" + name) << content;
    }
    void draw(const std::function<void(engine::Canvas&)>& steps, engine::Color background = {0, 0, 0, 1}) {
        engine::Canvas& canvas = engine::Canvas::inst();
        canvas.begin(100, 100, background);  // behind a frame that was shown, texts would wait for their letters
        canvas.end();
        canvas.begin(100, 100, background);
        steps(canvas);
        canvas.end();
        m_pixels = canvas.pixels();
        ASSERT_EQ(m_pixels.size(), 100u * 100 * 4);
    }
    // 0xrrggbb of the last drawing.
    uint32_t at(int x, int y) const {
        // Four bytes per pixel, row by row: 75, 50 begins at byte (50 * 100 + 75) * 4 = 20300.
        // Both x and y have to be from 0 to 99.
        const uint8_t* pixel = m_pixels.data() + (y * 100 + x) * 4;
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
    // Counts the pixels that aren't black. The right and lower edges don't belong to the area, so
    // {0, 0, 100, 100} takes in 0 to 99 each way.
    int countLit(engine::Rect area) const {
        int lit = 0;
        for (int y = static_cast<int>(area.y); y < static_cast<int>(area.y + area.height); ++y)
            for (int x = static_cast<int>(area.x); x < static_cast<int>(area.x + area.width); ++x) lit += at(x, y) != 0;
        return lit;
    }
    // A picture out of letters: r, g, b, w and '.' for nothing.
    static engine::Picture picture(std::initializer_list<std::string> rows) {
        std::vector<uint8_t> pixels;
        for (const std::string& row : rows) {
            for (const char c : row) {
                // A colour channel is full for its own letter and for w, so w fills all three and
                // "." none.
                const auto part = [&](char own) { return static_cast<uint8_t>(c == own || c == 'w' ? 255 : 0); };
                pixels.insert(pixels.end(),
                              {part('r'), part('g'), part('b'), static_cast<uint8_t>(c == '.' ? 0 : 255)});
            }
        }
        // The first row sets the width, so there must be at least one row and the others must be
        // as long.
        const int width = static_cast<int>(rows.begin()->size()), height = static_cast<int>(rows.size());
        engine::Picture made;
        made.texture = engine::Texture::fromPixels(width, height, pixels.data(), false);
        made.width = static_cast<float>(width);
        made.height = static_cast<float>(height);
        made.pixels = {0, 0, made.width, made.height};
        return made;
    }

    std::string folder, log;

  private:
    std::vector<uint8_t> m_pixels;
    std::string m_before;
    engine::Action<const engine::LogLine&> m_lines;
};
