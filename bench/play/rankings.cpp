// Measures scrolling through long lists: a ranking of 1,000 players, and the whole road of cups.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "bench/limits/limit.h"
#include "client/core/event_ctrl.h"
#include "client/lobby/battle_main_sys.h"
#include "common/messages/ranking.h"
#include "engine/base/log.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/test_game.h"

// Scrolls a list to its end, as fast as a quick finger, and returns the longest frame in milliseconds.
static double longestScrollFrame(TestGame& game, const char* path) {
    auto* list = dynamic_cast<engine::ui::List*>(game.find(path));
    if (!list) return 1000;
    engine::ui::ScrollPane& pane = *list->scrollPane();
    constexpr float step = 120;  // units a frame
    const float end = pane.contentHeight() - pane.viewHeight();
    // Scroll through the list once, to load its pictures and glyphs.
    for (int i = 0; i < 40; ++i) {
        pane.setFractionY(static_cast<float>(i) / 39);
        game.run(0.05);
    }
    // Other programs can delay a frame, but not the same one each time: so take the fastest of five passes.
    std::vector<double> frames(static_cast<size_t>(end / step) + 1, 1);
    for (int pass = 0; pass < 5; ++pass) {
        for (size_t i = 0; i < frames.size(); ++i) {
            game.frameCosts = {};
            pane.setPos(0, static_cast<float>(i) * step);
            game.run(1.0 / 120);
            frames[i] = std::min(frames[i], game.frameCosts.all);
        }
    }
    return 1000 * std::ranges::max(frames);
}

static GC_RankList_Data_Rspd rankingOf1000() {
    GC_RankList_Data_Rspd reply;
    for (int i = 0; i < 1000; ++i) {
        RankListItem& row = reply.rankList.emplace_back();
        row.nickName = "Player" + std::to_string(i);
        row.head = 50001 + i % 20;
        row.rank = 18 - i / 60;
        row.cup = 6000 - i;
        row.activePassport = i % 5 == 0;
        if (i % 3 == 0) continue;
        row.guildName = "Moss & Sons";
        row.guildBadge = std::to_string(1001 + i % 10);
    }
    return reply;
}

static const Limit ranking("ScrollThroughRanks", "1000 players, ms", 2);
static const Limit road("ScrollThroughRanks", "the road of cups, ms", 2);
static void ScrollThroughRanks(benchmark::State& state) {
    engine::Log::setQuiet(true);
    TestGame game({.isDrawn = true});
    if (!game.enterGame()) return state.SkipWithError("the lobby wasn't reached");
    game.run(2);
    for (auto _ : state) {
        BattleMainSys::inst().ShowRankingView(E_RankingType::CupRanking);
        game.run(1);
        EventCtrl::inst().ServerRspd(rankingOf1000());
        state.counters["1000 players, ms"] = longestScrollFrame(game, "RankingView/rankList");
        game.pressBack();
        game.run(1);
        BattleMainSys::inst().ShowRankInfoView();
        game.run(2);
        state.counters["the road of cups, ms"] = longestScrollFrame(game, "RankInfoView/content/RnakInfoList");
    }
}
BENCHMARK(ScrollThroughRanks)->Iterations(1)->Unit(benchmark::kMillisecond);
