// Measures the cost of rendering into textures, in processor time of all threads. Run it twice: as it is, and with
// GALLIUM_NOOP=false to render without a graphics card.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/screen_effects.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/root.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"

// The client can only be started once in a process.
static TestGame& sharedGame() {
    static TestGame game({.width = 1080, .height = 1920});
    return game;
}

static void drawFrames(benchmark::State& state) {
    const auto draw = [] {
        engine::Loop::frame();
        engine::Canvas::inst().show(true);
    };
    // The first frames still include loading and other threads' work: skip them.
    for (int i = 0; i < 60; ++i) draw();
    for (auto _ : state) draw();
}

// With argument 1, shows the whole screen again in a small picture.
static void Lobby(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame& game = sharedGame();
    engine::Loop::setDrawInterval(1);
    static const bool hasEntered = game.enterGame();
    if (!hasEntered) return state.SkipWithError("the lobby wasn't reached");
    game.run(5);
    auto* loader = new ui::Loader;
    loader->setSize(1080, 1920);
    loader->setScale(0.25f, 0.25f);
    ui::Root::inst().addChild(loader);
    if (state.range(0) == 1) CurScreenRender::ShowIn(*loader, "Stage Camera");
    game.run(0.1);
    drawFrames(state);
    loader->dispose();
    game.run(0.1);
}
BENCHMARK(Lobby)
    ->ArgName("screen in a texture")
    ->DenseRange(0, 1)
    ->Iterations(100)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

static const Limit outlines("Fight/outlines:1", 1, "Fight/outlines:0", 0.3 * ms);
static void Fight(benchmark::State& state) {
    TestGame& game = sharedGame();
    static std::unique_ptr<ScriptedFight> fight;
    if (!fight) {
        fight::FightSetup setup{.seed = 11};
        for (fight::FightParticipant& participant : setup.participants) {
            participant.baseHp = 6000;
            for (const int hero : {20002, 20003, 20010, 20016})
                participant.heroes.push_back({.heroId = hero, .level = 9});
        }
        fight = std::make_unique<ScriptedFight>(game, std::make_shared<fight::Rulebook>(readRules()), setup);
        fight::Dice dice(5);
        for (int turn = 0; turn < 6; ++turn) {
            fight->playLine(randomLine(fight->fight(), dice));
            fight->waitForPlayback();
        }
        game.run(3);
    }
    GamePlayController& battle = GamePlayController::inst();
    state.range(0) == 1 ? battle.OpenBattleShadow() : battle.CloseBattleShadow();
    drawFrames(state);
}
BENCHMARK(Fight)
    ->ArgName("outlines")
    ->DenseRange(0, 1)
    ->Iterations(100)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
