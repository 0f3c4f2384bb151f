// Lines that the tutorial shows. A hand draws the line, and the player has to repeat it.
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/text_id.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_mouse_control.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "common/round/round_events.h"
#include "engine/device/device.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/toolkit/root.h"

using engine::Vec3;

// The four lines of the tutorial's first fight, as columns and rows.
static const std::vector<Vec3> guidedLines[] = {
    {{4, 2}, {3, 2}, {2, 2}, {2, 1}, {2, 0}},
    {{1, 3}, {2, 2}, {2, 1}, {2, 0}, {3, 0}, {4, 0}},
    {{4, 2}, {4, 3}, {4, 4}, {3, 4}, {2, 4}, {2, 3}, {1, 2}, {2, 1}, {3, 0}},
    {{1, 4}, {2, 4}, {2, 3}, {1, 2}, {1, 1}, {2, 1}, {3, 0}, {3, 1}, {4, 1}, {4, 2}, {4, 3}},
};

// A null view is on no cell, so callers can pass the result of a failed lookup. The tables hold
// whole numbers, so the casts lose nothing.
static bool isOnCell(const piecesprite* view, Vec3 cell) {
    return view && view->point_x == static_cast<int>(cell.x) && view->point_y == static_cast<int>(cell.y);
}

// Accepts the first cell of each guided line, not just of the line that the hand is drawing.
// During the opening fight, onPieceMouseDown() refuses presses on other pieces.
bool GamePlayController::GuideMoveTrue(piecesprite* view) {
    for (const auto& line : guidedLines)
        if (isOnCell(view, line.front())) return true;
    return false;
}

// Compares only the two ends, so the player may take another way between them. From {4, 2}, both
// {2, 0} and {3, 0} are accepted as the end, because two lines begin there.
bool GamePlayController::GuideMoveFirstTrue(piecesprite* first, piecesprite* last) {
    for (const auto& line : guidedLines)
        if (isOnCell(first, line.front()) && isOnCell(last, line.back())) return true;
    return false;
}

// The next call of SetGuidePieceLight() in the opening then begins with the first line again.
void GamePlayController::RestGuidePieces() {
    m_GuideLineIndex = 0;
}

// Selects the line's first piece, moves the tutorial's pointer to it, and lets the hand draw the line.
void GamePlayController::ShowGuidedLine(const std::vector<Vec3>& line) {
    piecesprite* first = GameBoardService::inst().GetPiecespriteByPos(static_cast<int>(line.front().x),
                                                                      static_cast<int>(line.front().y));
    const engine::Camera* camera = engine::Camera::main();
    if (!first || !camera) return;
    if (ui) {
        const Vec3 at = camera->worldToScreen(first->node()->position());
        const float height = static_cast<float>(engine::Device::screenHeight());
        // The y axis is flipped between the two calls: on a screen 1000 high, a y of 300 becomes
        // 700.
        const engine::Vec2 place = ui::Root::inst().screenToLocal({at.x, height - at.y});
        ui->mView->m_guidepos->setPosition(place.x - 50, place.y - 100);
    }
    // The press must come before the flag. With isPressInGuide set, onPieceMouseDown() would check
    // the piece against the tempList of an earlier line, and could refuse it. It also hides the
    // hand while the flag is unset, so SetMove() comes last.
    onPieceMouseDown(first);
    isPressInGuide = true;
    GuideMouseControl::inst().SetMove(line);
}

void GamePlayController::SetGuidePieceLight() {
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (!fight.isSelfCamp() || !canInput) return;
    const GuideSys& guide = GuideSys::inst();
    if (!guide.isOpeningOver()) {
        // The index moves on with each line shown. After the fourth it is 4, and the opening shows
        // no more lines.
        if (m_GuideLineIndex < static_cast<int>(std::size(guidedLines)))
            ShowGuidedLine(guidedLines[m_GuideLineIndex++]);
        return;
    }
    if (!fight.GuideMovelists || guide.isPast(GuideStep::lastSuggestedLine)) return;
    std::vector<Vec3> line;
    if (const auto cells = BoardCell::ParseList(fight.GuideMovelists->moveList))
        for (const BoardCell& one : *cells) line.push_back({static_cast<float>(one.x), static_cast<float>(one.y), 0});
    if (line.empty()) return;
    // Each suggestion is shown once. `line` holds its own cells by now, so the list can go.
    fight.GuideMovelists.reset();
    ShowGuidedLine(line);
}

void GamePlayController::CheckSelfGuide(const std::string& text) {
    if (!ui) return;
    using From = pvpplay::UI_play::TipFrom;
    ui->mView->m_tipFrom.show(PvpDataProxy::inst().isSelfCamp() ? From::below : From::above);
    ui->mView->m_guidetipCon.show(true);
    ui->mView->m_guidetip->setText(text);
    ui->mView->m_guidetip->typeOut(0.05);
}

void GamePlayController::ShowFollowHandTip() {
    static const TextId likeTheHand = 70031;
    // While input is closed the player can't follow the hand, so the tip stays away.
    if (canInput) CheckSelfGuide(likeTheHand);
}

void GamePlayController::HideSelfGuide() {
    if (ui) ui->mView->m_guidetipCon.show(false);
}
