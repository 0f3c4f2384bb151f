// What heroes on the board cost: all of them in motion, and one that comes to it.
#include <benchmark/benchmark.h>

#include <string>

#include "bench/limits/limit.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/root.h"

using namespace engine;

namespace {

void openScreen() {
    Clock::stepByHand(1 / 60.0);
    if (Device::screenWidth() > 0) return;
    Device::open({"bench", 1080, 1920, true});
    ui::Root::start();
}

Node* hero(Node* parent, int number) {
    Node* made = Node::create("hero", parent);
    made->setLocalPosition({static_cast<float>(number % 4) * 2.6f - 4, static_cast<float>(number / 4) * 2.3f - 5, 24});
    made->add<Figure>("heroes", std::to_string(20001 + number % 24));
    return made;
}

const Limit motion("TwentyHeroesInMotion", 0.5 * ms), motionCalls("TwentyHeroesInMotion", "drawCalls", 10);
void TwentyHeroesInMotion(benchmark::State& state) {
    openScreen();
    Node* scene = Node::create("scene");
    scene->add<Camera>();
    for (int i = 0; i < 20; ++i) hero(scene, i)->add<Animator>()->play(i % 2 ? "idle" : "run");
    for (auto _ : state) Loop::frame();
    state.counters["drawCalls"] = Canvas::inst().drawCalls();
    Node::destroyAll();
    Object::releaseDestroyed();
}
BENCHMARK(TwentyHeroesInMotion)->Unit(benchmark::kMicrosecond);

// The loading screen makes those of a fight beforehand.
const Limit making("AHeroIsMade", 1 * ms);
void AHeroIsMade(benchmark::State& state) {
    openScreen();
    Node* scene = Node::create("scene");
    int number = 0;
    for (auto _ : state) hero(scene, number++ % 24)->destroy();
    Node::destroyAll();
    Object::releaseDestroyed();
}
BENCHMARK(AHeroIsMade)->Unit(benchmark::kMicrosecond);

}  // namespace
