/*
 * Keeps one view per occupied cell in `slots` and brings the views in line with the board in
 * PvpDataProxy, which is the model. Views come from the pool in CreatePiece() and go back to it
 * when they are replaced or removed. checkMove() fills an empty slot after the model has changed:
 * it moves a view along the column, or lets a new one enter at the edge.
 */
#include "client/battle/board/game_board_service.h"

#include <algorithm>

#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/fight/pvp_data_proxy.h"
#include "engine/scene/node.h"

using engine::Ref;

static constexpr float gapBetweenHalves = 0.5f;

// Moves the board away from the camera. It looks a little smaller, which leaves room for both players' panels.
void GameBoardService::start() {
    node()->setLocalPosition(node()->localPosition() + engine::Vec3{0, 0, 1.08f});
}

float GameBoardService::getPosintorX(int x) {
    return horizontalPieceInterval * static_cast<float>(x);
}
float GameBoardService::getPosintorY(int y) {
    // The upper half starts at row 5 and is shifted by the gap: row 4 lies at 9.2 and row 5 at 12,
    // so they are 2.8 apart instead of 2.3.
    return verticalPieceInterval * static_cast<float>(y) + (y >= vertical_count / 2 ? gapBetweenHalves : 0);
}
void GameBoardService::getPosintor(int x, int y, float& px, float& py) {
    // The limits are the counts, not the last indices, so one column and one row beyond the board
    // still get their own position. Negative values aren't limited.
    px = getPosintorX(std::min(x, horizontal_count));
    py = getPosintorY(std::min(y, vertical_count));
}

static bool isOnBoard(int x, int y) {
    return x >= 0 && x < GameBoardService::horizontal_count && y >= 0 && y < GameBoardService::vertical_count;
}

piecesprite* GameBoardService::GetPiecespriteByPos(int x, int y) const {
    return isOnBoard(x, y) ? slots[x][y].get() : nullptr;
}
piecesprite* GameBoardService::GetPiecesprite(int index) const {
    return index < 0 ? nullptr : GetPiecespriteByPos(index % horizontal_count, index / horizontal_count);
}
CampType GameBoardService::checkpieceCamp(const piecesprite* view) const {
    return view->point_y < vertical_count / 2 ? CampType::Camp_A : CampType::Camp_B;
}

void GameBoardService::initBoard() {
    // Emptied first, so that CreatePiece() finds no views of the previous board to put into the
    // pool.
    slots = {};
    PvpDataProxy& fight = PvpDataProxy::inst();
    for (int y = 0; y < vertical_count; ++y)
        for (int x = 0; x < horizontal_count; ++x) setChangeNewPiece(x, y);
    if (fight.m_ReconnectHeros.empty())
        fight.m_IsResetBoard = false;
    else
        SkillBase::inst().startRoutine(SkillBase::inst().ChangeToHeros(fight.m_ReconnectHeros, 0, 0));
}

piecesprite* GameBoardService::CreatePiece(int x, int y, PieceType type, PieceSkill color) {
    if (piecesprite* before = GetPiecespriteByPos(x, y)) {
        slots[x][y] = nullptr;
        piecesSpawn::inst().addtopool(before);
    }
    // The caller must pass a cell on the board, as the slot is accessed unchecked. GetPiece()
    // takes the skill before the type, the reverse of the order here.
    piecesprite* view = piecesSpawn::inst().GetPiece(color, type, node());
    slots[x][y] = view;
    view->setpoint(x, y);
    view->node()->setActive(true);
    view->Reset();
    return view;
}

piecesprite* GameBoardService::setChangeNewPiece(int x, int y) {
    if (!isOnBoard(x, y)) return nullptr;
    const std::shared_ptr<pieceData>& cell = PvpDataProxy::inst().currPvpData.board[x][y];
    // If the model has no piece here, a view that is already in the slot stays.
    return cell ? CreatePiece(x, y, cell->colorType, cell->m_SkillType) : nullptr;
}

int GameBoardService::checkMove(int x, int y) {
    if (!isOnBoard(x, y) || slots[x][y]) return 0;
    setNetMovePiece(x, y);
    return 1;
}

// Pieces fall towards the base of the player whose turn it is. Moves the nearest view of the column to this cell. If
// there is none, a new piece enters at the far edge.
piecesprite* GameBoardService::setNetMovePiece(int x, int y) {
    if (!GamePlayController::isInBattle) return nullptr;
    const bool own = PvpDataProxy::inst().isSelfCamp();
    const int step = own ? 1 : -1, edge = own ? vertical_count - 1 : 0;
    int from = y;
    while (from != edge && !slots[x][from]) from += step;
    piecesprite* view = slots[x][from];
    if (!view) {
        const std::shared_ptr<pieceData>& cell = PvpDataProxy::inst().currPvpData.board[x][y];
        if (!cell) return nullptr;
        // The view starts at the edge but shows the piece of the target cell, because the model
        // already holds the state after the fall.
        view = CreatePiece(x, edge, cell->colorType, cell->m_SkillType);
    }
    view->isMove = false;
    // The view is already in place, for example when it was just created at an edge that is also
    // the target. Going on would clear the slot that holds it.
    if (view->point_y == y) return view;
    slots[x][y] = view;
    slots[x][from] = nullptr;
    view->Move(y);
    return view;
}

void GameBoardService::Removepiece(int x, int y) {
    piecesprite* view = GetPiecespriteByPos(x, y);
    if (!view) return;
    slots[x][y] = nullptr;
    piecesSpawn::inst().addtopool(view);
}
