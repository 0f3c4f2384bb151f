// What stands between a tap on "Fight" and the board, and what the way out costs: the game's own work in drawn frames,
// without the waits that it makes for the player's eyes.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "engine/base/log.h"
#include "tests/play/fight_player.h"

static const Limit way("IntoAFightAndOutOfIt", 500 * ms);
static const Limit into("IntoAFightAndOutOfIt", "longest frame into it, ms", 8);
static const Limit out("IntoAFightAndOutOfIt", "longest frame out of it, ms", 8);

static void IntoAFightAndOutOfIt(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        Practice game({.width = 1080, .height = 1920, .drawn = true});
        if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
        game.work = {};
        BattleMainSys::inst().ShowBattleMatchingView();
        if (!game.waitFor([] { return GamePlayController::isInBattle; })) return state.SkipWithError("no fight began");
        state.SetIterationTime(game.work.all);
        game.run(1);
        state.counters["longest frame into it, ms"] = game.work.longestFrame * 1000;

        const PvpDataProxy& fight = PvpDataProxy::inst();
        // Nobody may give up in the first round, nor between two of them.
        const RoundData& round = fight.RefreshData.roundData;
        const auto mayGiveUp = [&] {
            return fight.isSelfCamp() && round.roundId > 1 && round.roundState == ERoundState::Rounding;
        };
        if (!game.waitFor(mayGiveUp, 200)) return state.SkipWithError("the player's turn didn't come");
        PvpDataProxy::inst().GiveUpToFight();
        if (!game.waitFor([&] { return fight.isOver; })) return state.SkipWithError("the fight went on");
        game.work = {};
        if (!game.waitFor([&] { return game.shows("GameOverView"); }, 20))
            return state.SkipWithError("no result shows");
        game.run(1);
        state.counters["longest frame out of it, ms"] = game.work.longestFrame * 1000;
    }
}
BENCHMARK(IntoAFightAndOutOfIt)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
