// The longest line of a half: the rival's move in the opening fight, and a hint for a player who hesitates.
#include <algorithm>

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_mouse_control.h"
#include "engine/base/math.h"

using board::columns;
using board::half;

namespace {
// Follows lines of one colour from a cell on, neighbour after neighbour, and keeps the longest.
struct LineSearch {
    const Board& board;
    const int firstRow;
    const int colour;
    std::vector<int> line = {}, longest = {};
    int steps = 0;

    bool joins(int x, int y) const {
        if (x < 0 || x >= columns || y < firstRow || y >= firstRow + half) return false;
        const auto& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
        return cell && (cell->colorType == PieceType::pieceCommon || static_cast<int>(cell->colorType) == colour);
    }
    void follow(int x, int y) {
        // A line this long is a good one, and time is short.
        constexpr int stepsAtMost = 20000;
        const int index = x + columns * y;
        if (++steps > stepsAtMost || !joins(x, y) || std::ranges::count(line, index) > 0) return;
        line.push_back(index);
        if (line.size() > longest.size()) longest = line;
        static constexpr int ways[][2] = {{-1, 0}, {-1, 1}, {-1, -1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}};
        for (const auto& way : ways) follow(x + way[0], y + way[1]);
        line.pop_back();
    }
};
}  // namespace

std::vector<int> LocalplayLogic::FindPieceLine(int type) {
    PATCHABLE(LocalplayLogic::FindPieceLine, type);
    PvpDataProxy& fight = PvpDataProxy::inst();
    const bool own = fight.isSelfCamp();
    std::vector<int> best;
    for (int i = 0; i < columns * half; ++i) {
        const int index = own ? i : 2 * columns * half - 1 - i;
        LineSearch search{fight.currPvpData.board, own ? 0 : half, type};
        search.follow(index % columns, index / columns);
        if (search.longest.size() > best.size()) best.assign(search.longest.rbegin(), search.longest.rend());
    }
    return best;
}

void LocalplayLogic::SelectPieces() {
    PATCHABLE(LocalplayLogic::SelectPieces);
    // The guide shows a line already, and no other one is accepted.
    if (PvpDataProxy::inst().isSelfCamp() && GamePlayController::inst().isPressInGuide) return;
    constexpr size_t shortest = 3;
    std::vector<int> best;
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> line = FindPieceLine(colour);
        if (line.size() >= shortest && line.size() > best.size()) best = line;
    }
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (!fight.isSelfCamp()) {
        // Nothing to draw: the turn passes.
        if (best.empty()) return RoundBegan();
        std::vector<engine::Ref<piecesprite>> views;
        for (const int index : best) views.emplace_back(GameBoardService::inst().GetPiecesprite(index));
        return OnOperating(fight.currPvpData.currCamp, std::move(views));
    }
    std::vector<engine::Vec3> cells;
    for (const int index : best)
        cells.push_back({static_cast<float>(index % columns), static_cast<float>(index / columns), 0});
    if (!cells.empty()) GuideMouseControl::inst().SetMove(cells);
}
