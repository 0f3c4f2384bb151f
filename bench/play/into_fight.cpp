// Measures how long it takes to start a fight from the lobby, and to leave it. Counts the main thread's work, without
// the pauses that let players see something.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "engine/base/log.h"
#include "tests/play/fight_bot.h"

static const Limit total("StartAndLeaveFight", 500 * ms);
static const Limit longestStartFrame("StartAndLeaveFight", "longest frame at start, ms", 8);
static const Limit longestLeaveFrame("StartAndLeaveFight", "longest frame at end, ms", 8);

static void StartAndLeaveFight(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        TestGame game({.width = 1080, .height = 1920, .isDrawn = true});
        if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
        // Drops the cost of starting the client and entering the lobby, so that the counting
        // begins with the matching window.
        game.frameCosts = {};
        BattleMainSys::inst().ShowBattleMatchingView();
        if (!game.waitFor([] { return GamePlayController::isInBattle; }))
            return state.SkipWithError("no fight started");
        // Taken before the next run, so the time ends where the fight begins. The longest frame is
        // read a second later and so covers the first second of the fight too.
        state.SetIterationTime(game.frameCosts.all);
        game.run(1);
        state.counters["longest frame at start, ms"] = game.frameCosts.longestFrame * 1000;

        const PvpDataProxy& fight = PvpDataProxy::inst();
        // Players can't give up in the first round or between rounds.
        const RoundData& round = fight.RefreshData.roundData;
        // Reads the round through a reference, so each call sees the current state as the game
        // goes on. All three conditions must hold at once.
        const auto mayGiveUp = [&] {
            return fight.isSelfCamp() && round.roundId > 1 && round.roundState == ERoundState::Rounding;
        };
        if (!game.waitFor(mayGiveUp, 200)) return state.SkipWithError("the player's turn didn't come");
        PvpDataProxy::inst().GiveUpToFight();
        if (!game.waitFor([&] { return fight.isOver; })) return state.SkipWithError("giving up did not end the fight");
        // A fresh start once the fight is over: the longest frame at the end then covers the
        // opening of the result window and the second after it, but nothing from the fight.
        game.frameCosts = {};
        if (!game.waitFor("GameOverView", 20)) return state.SkipWithError("the result window didn't open");
        game.run(1);
        state.counters["longest frame at end, ms"] = game.frameCosts.longestFrame * 1000;
    }
}
BENCHMARK(StartAndLeaveFight)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
