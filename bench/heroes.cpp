// Measures heroes on the board: a frame with twenty animated ones, and the creation of one.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "bench/limits/limit.h"
#include "common/tables/hero_rows.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/root.h"

using namespace engine;

namespace {

// Both benchmarks call this, in whichever order they run. The screen is opened only once, and the
// fixed step makes animations advance equally however long a frame takes.
void openScreen() {
    Clock::stepByHand(1 / 60.0);
    if (Device::screenWidth() > 0) return;
    Device::open({"bench", 1080, 1920, true});
    ui::Root::start();
}

// The table is read on the first call only and then kept. Heroes stand in rows of four: number 5
// is in column 1 of row 1, at x = 2.6 - 4 = -1.4 and y = 2.3 - 5 = -2.7.
Node* createHero(Node* parent, size_t number) {
    static const std::vector<Heroconfig> heroes = readRows<Heroconfig>(loadTextAsset("hero_mobile").value());
    Node* made = Node::create("hero", parent);
    made->setLocalPosition({static_cast<float>(number % 4) * 2.6f - 4, static_cast<float>(number / 4) * 2.3f - 5, 24});
    made->addBehaviour<Figure>("heroes", std::to_string(heroes[number % heroes.size()].ID));
    return made;
}

const Limit motion("TwentyHeroesInMotion", 0.5 * ms), motionCalls("TwentyHeroesInMotion", "drawCalls", 10);
void TwentyHeroesInMotion(benchmark::State& state) {
    openScreen();
    Node* scene = Node::create("scene");
    scene->addBehaviour<Camera>();
    for (size_t i = 0; i < 20; ++i) createHero(scene, i)->addBehaviour<Animator>()->play(i % 2 ? "idle" : "run");
    // The heroes are created before the loop, so only frames are timed. The counter below holds
    // the draw calls of the last frame.
    for (auto _ : state) Loop::frame();
    state.counters["drawCalls"] = Canvas::inst().drawCalls();
    Node::destroyAll();
    Object::freeDestroyed();
}
BENCHMARK(TwentyHeroesInMotion)->Unit(benchmark::kMicrosecond);

// A slow creation would delay the loading screen, which creates the heroes of a fight.
const Limit making("CreateHero", 1 * ms);
void CreateHero(benchmark::State& state) {
    openScreen();
    Node* scene = Node::create("scene");
    size_t number = 0;
    // The time includes destroy(), but not freeDestroyed(), which runs once after the loop.
    for (auto _ : state) createHero(scene, number++)->destroy();
    Node::destroyAll();
    Object::freeDestroyed();
}
BENCHMARK(CreateHero)->Unit(benchmark::kMicrosecond);

}  // namespace
