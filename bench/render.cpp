// Measures the processor time of drawing: sprites, text layout, new glyphs, and effects.
#include <benchmark/benchmark.h>

#include <cmath>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/render/glyphs.h"
#include "engine/render/text.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "tools/source_dir.h"

using namespace engine;

namespace {

// Can be called by each benchmark: once the device is open, its width is above zero and it isn't
// opened again. Each step of the clock is a sixtieth of a second, however long the drawing takes.
bool openScreen() {
    Clock::stepByHand(1 / 60.0);
    return Device::screenWidth() > 0 || Device::open({"bench", 540, 960, true});
}

// Picture i shows the strip from x = 16 * i, so the last one covers 304 to 320, the end of the
// texture. The strips are the same in both cases; what differs is whether they share a texture.
std::vector<Picture> createPictures(bool oneTexture) {
    const std::vector<uint8_t> pixels(320 * 64 * 4, 255);
    std::vector<Picture> all(20);
    std::shared_ptr<Texture> texture;
    for (int i = 0; i < 20; ++i) {
        // With one texture, this runs for the first picture alone; otherwise each picture gets a
        // new one.
        if (!texture || !oneTexture) texture = Texture::fromPixels(320, 64, pixels.data());
        all[static_cast<size_t>(i)].texture = texture;
        all[static_cast<size_t>(i)].pixels = {static_cast<float>(i * 16), 0, 16, 64};
    }
    return all;
}

const Limit sprites("Sprites5000Of20Pictures/atlas:1", 1 * ms);
// With 5,000 sprites, 20 calls mean that 250 share a call on average.
const Limit spriteCalls("Sprites5000Of20Pictures/atlas:1", "drawCalls", 20);
void Sprites5000Of20Pictures(benchmark::State& state) {
    openScreen();
    const std::vector<Picture> all = createPictures(state.range(0) == 1);
    Canvas& canvas = Canvas::inst();
    for (auto _ : state) {
        canvas.begin(540, 960, {});
        for (int i = 0; i < 5000; ++i) {
            // Spreads the sprites within the screen: the last, 4999, lands at x = 499, y = 833.
            canvas.setTransform(Affine::translation(static_cast<float>(i % 500), static_cast<float>(i / 6)));
            canvas.setMaterial({.tint = {1, 1, 1, 0.9f}});
            // Neighbouring sprites never show the same picture. Without the atlas, the texture
            // thus changes at every sprite.
            canvas.picture(all[static_cast<size_t>(i % 20)], {0, 0, 16, 16});
        }
        canvas.end();
    }
    state.counters["drawCalls"] = canvas.drawCalls();
}
BENCHMARK(Sprites5000Of20Pictures)->ArgName("atlas")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);

// Changes as many texts as a full window has, in one frame.
void Set200Texts(benchmark::State& state) {
    openScreen();
    TextRun run;
    run.text = "Win 3 battles with a 红色 hero 12,345";
    TextBlock block;
    for (auto _ : state)
        for (int i = 0; i < 200; ++i) block.set({run}, 300, TextAlign::Center);
}
BENCHMARK(Set200Texts)->Unit(benchmark::kMillisecond);

// Looks up a Chinese character that isn't in the glyph texture yet. Another thread renders it.
const Limit newGlyph("NewGlyph", 0.03 * ms);
void NewGlyph(benchmark::State& state) {
    openScreen();
    uint32_t glyph = 0;
    // The number of the face fills the upper 16 bits of the key. The lower half runs from 20000 to
    // 24999, which fits into 16 bits and so leaves the face untouched.
    const uint32_t face = facesWithFallbacks({})[1]->number << 16;
    for (auto _ : state) {
        // A failed lookup isn't repeated after making room: the next iteration goes on with the
        // next glyph.
        if (!GlyphAtlas::find(face | (20000 + glyph++ % 5000))) GlyphAtlas::makeRoom();
    }
}
BENCHMARK(NewGlyph)->Unit(benchmark::kMicrosecond);

// Updates and draws forty effects.
void FrameOf40Effects(benchmark::State& state) {
    openScreen();
    Files::setContentFolder(sourceDir() + "/content");
    Node* all = Node::create("all");
    for (const char* name : {"ui_flash_gold", "ui_star_up", "ui_borad_gold", "ui_ray_v"})
        for (int i = 0; i < 10; ++i) Effects::create(name, all);
    // Gives the effects a second to fill up with particles, so the first measured frames aren't
    // nearly empty.
    Loop::runFor(1);
    for (auto _ : state) {
        Clock::nextFrame();
        // Raises this one phase instead of running a whole frame, to keep the loop's other work
        // out of the result.
        Loop::at(Phase::Behaviours).raise();
        Canvas::inst().begin(540, 960, {});
        // Turns y upwards and puts the origin in the middle of the screen: the point (10, 100)
        // lands at (280, 380).
        drawNode(all, Canvas::inst(), {1, 0, 0, -1, 270, 480});
        Canvas::inst().end();
    }
    state.counters["drawCalls"] = Canvas::inst().drawCalls();
    int particles = 0;
    for (Node* node : all->withDescendants())
        if (const auto* system = node->getBehaviour<ParticleSystem>()) particles += system->particleCount();
    state.counters["particles"] = particles;
    // The nodes would otherwise live on into whatever runs next in this process.
    Node::destroyAll();
}
BENCHMARK(FrameOf40Effects)->Unit(benchmark::kMillisecond);

}  // namespace
