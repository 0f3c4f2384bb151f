// What a player waits for on the way into a fight and out of it, with the clock by hand: the work alone, without the
// waits that the game makes for his eyes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "tests/play/fight_player.h"

using Time = std::chrono::steady_clock;

static double secondsSince(Time::time_point begin) {
    return std::chrono::duration<double>(Time::now() - begin).count();
}

// Limits: 500 ms up to the board; 16 ms for each frame of its first second; the longest up to the result 50 ms.
static void IntoAFightAndOutOfIt(benchmark::State& state) {
    engine::Log::setQuiet(true);
    for (auto _ : state) {
        Practice game;
        if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
        const Time::time_point tap = Time::now();
        BattleMainSys::inst().ShowBattleMatchingView();
        if (!game.waitFor([] { return GamePlayController::isInBattle; })) return state.SkipWithError("no fight began");
        state.SetIterationTime(secondsSince(tap));
        game.work = {};
        game.run(1);
        state.counters["first frames ms"] = game.work.longestFrame * 1000;

        const PvpDataProxy& fight = PvpDataProxy::inst();
        // Nobody may give up in the first round, nor between two of them.
        const RoundData& round = fight.RefreshData.roundData;
        const auto mayGiveUp = [&] {
            return fight.isSelfCamp() && round.roundId > 1 && round.roundState == ERoundState::Rounding;
        };
        if (!game.waitFor(mayGiveUp, 200)) return state.SkipWithError("the player's turn didn't come");
        PvpDataProxy::inst().GiveUpToFight();
        if (!game.waitFor([&] { return fight.isOver; })) return state.SkipWithError("the fight went on");
        double longest = 0;
        for (int frame = 0; frame < 600 && !game.shows("GameOverView"); ++frame) {
            const Time::time_point begin = Time::now();
            game.run(1.0 / 30);
            longest = std::max(longest, secondsSince(begin));
        }
        state.counters["result ms"] = longest * 1000;
    }
}
BENCHMARK(IntoAFightAndOutOfIt)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
