// Finds the longest line on one half: the rival's move in the tutorial's first fight, or a hint for a player who
// hesitates.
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
// Finds the longest line of one colour that starts at a cell, by trying all neighbours.
struct LineSearch {
    const Board& board;
    const int firstRow;
    const int colour;
    std::vector<int> line = {}, longest = {};
    int steps = 0;

    bool canContinue(int x, int y) const {
        if (x < 0 || x >= columns || y < firstRow || y >= firstRow + half) return false;
        const auto& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
        return cell && (cell->colorType == PieceType::pieceCommon || static_cast<int>(cell->colorType) == colour);
    }
    void extendLine(int x, int y) {
        // Limit the search time. The longest line found until then is good enough.
        constexpr int maxSteps = 20000;
        const int index = x + columns * y;
        if (++steps > maxSteps || !canContinue(x, y) || std::ranges::count(line, index) > 0) return;
        line.push_back(index);
        if (line.size() > longest.size()) longest = line;
        static constexpr int neighbours[][2] = {{-1, 0}, {-1, 1}, {-1, -1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}};
        for (const auto& neighbour : neighbours) extendLine(x + neighbour[0], y + neighbour[1]);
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
        search.extendLine(index % columns, index / columns);
        if (search.longest.size() > best.size()) best.assign(search.longest.rbegin(), search.longest.rend());
    }
    return best;
}

void LocalplayLogic::SelectPieces() {
    PATCHABLE(LocalplayLogic::SelectPieces);
    // The tutorial shows a line already, and accepts no other.
    if (PvpDataProxy::inst().isSelfCamp() && GamePlayController::inst().isPressInGuide) return;
    constexpr size_t shortest = 3;
    std::vector<int> best;
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> line = FindPieceLine(colour);
        if (line.size() >= shortest && line.size() > best.size()) best = line;
    }
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (!fight.isSelfCamp()) {
        // Without a line for the rival, the turn passes to the player.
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
