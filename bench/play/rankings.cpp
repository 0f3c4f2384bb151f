// What scrolling costs where there is much to see: a ranking of 1,000 players, and the whole road of cups.
#include <benchmark/benchmark.h>

#include "bench/limits/limit.h"
#include "client/core/event_ctrl.h"
#include "client/lobby/battle_main_sys.h"
#include "common/messages/ranking.h"
#include "engine/base/log.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/practice.h"

// From the top to the end, at the speed of a quick finger: so many units a frame.
static void scroll(benchmark::State& state, Practice& game, const char* path, float step) {
    auto* list = dynamic_cast<engine::ui::List*>(game.find(path));
    if (!list) return state.SkipWithError("the list doesn't show");
    engine::ui::ScrollPane& pane = *list->scrollPane();
    const float end = pane.contentHeight() - pane.viewHeight();
    // Pictures and letters are there after the first time.
    for (int i = 0; i < 40; ++i) {
        pane.setPercY(static_cast<float>(i) / 39);
        game.run(0.05);
    }
    for (auto _ : state) {
        game.work = {};
        for (float at = 0; at < end; at += step) {
            pane.setPos(0, at);
            game.run(1.0 / 120);
        }
        state.SetIterationTime(game.work.all / game.work.frames);
        state.counters["longest, ms"] = 1000 * game.work.longestFrame;
    }
}

static const Limit ranking("ScrollARankingOf1000", "longest, ms", 2);
static void ScrollARankingOf1000(benchmark::State& state) {
    engine::Log::setQuiet(true);
    Practice game({.drawn = true});
    if (!game.enterGame()) return state.SkipWithError("the main frame wasn't reached");
    game.run(2);
    BattleMainSys::inst().ShowRankingView(E_RankingType::CupRanking);
    game.run(1);
    GC_RankList_Data_Rspd reply;
    for (int i = 0; i < 1000; ++i) {
        RankListItem& row = reply.rankList.emplace_back();
        row.nickName = "Player" + std::to_string(i);
        row.rank = 18 - i / 60;
        row.cup = 6000 - i;
    }
    EventCtrl::inst().ServerRspd(reply);
    scroll(state, game, "RankingView/rankList", 120);
}
BENCHMARK(ScrollARankingOf1000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
