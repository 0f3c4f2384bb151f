/*
 * Plays a looping demonstration of a line on the board: a hand presses, slides from cell to cell
 * and lets go, while the pieces under it are selected and a ribbon follows. SetMove() stores the
 * cells and starts it, then UpdateMouse() has to run once per frame to advance it. Light() keeps
 * the selection in step with the hand, with m_lit as the number of lit cells from the start of
 * m_cells. A touch hides the hand, and the loop begins anew after the release.
 */
#include "client/guide/guide_mouse_control.h"

#include <algorithm>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/line_ribbon.h"
#include "client/battle/board/piecesprite.h"
#include "client/fight/pvp_data_proxy.h"
#include "engine/base/clock.h"
#include "engine/device/device.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"

using engine::Vec3;

// The hand's position relative to the point that it shows. Its distance to the board is small: closer to the camera,
// perspective would shift the hand off the cells.
static constexpr Vec3 handOffset{0.19f, -0.66f, -0.3f};
static constexpr float restSeconds = 0.5f, secondsPerCell = 0.4f;
// The values are indexes into BattleMapsInfo::mouses.
enum HandPicture { Released = 0, Pressing = 2 };

static piecesprite* pieceAt(Vec3 cell) {
    return GameBoardService::inst().GetPiecespriteByPos(static_cast<int>(cell.x), static_cast<int>(cell.y));
}

void GuideMouseControl::SetMove(const std::vector<Vec3>& cells) {
    if (!PvpDataProxy::inst().isSelfCamp() || cells.empty()) return;
    // Must come before m_cells changes, because Light() finds the pieces to deselect through the
    // old cells.
    Light(0);
    m_cells = cells;
    tempVec3.clear();
    for (const Vec3& cell : cells)
        tempVec3.push_back({GameBoardService::getPosintorX(static_cast<int>(cell.x)),
                            GameBoardService::getPosintorY(static_cast<int>(cell.y)), 0});
    m_Time = 0;
    SetMouseEnable(true);
}

void GuideMouseControl::SetMouseEnable(bool on) {
    m_StartMouse = on;
    if (on && !m_hand) {
        engine::Node* hand = engine::Node::create("hand", GameBoardService::inst().node());
        m_hand = hand->addBehaviour<engine::Sprite>();
        m_hand->sortingOrder = 60;
        m_ribbon = LineRibbon::create();
    }
    if (!on) Light(0);
    if (m_hand) m_hand->node()->setActive(on);
}

// Selects the first `pieces` pieces of the line, as if the player had drawn them, and deselects the others.
void GuideMouseControl::Light(size_t pieces) {
    for (; m_lit < pieces; ++m_lit)
        if (piecesprite* view = pieceAt(m_cells[m_lit])) view->Selected(true);
    for (; m_lit > pieces; --m_lit) {
        piecesprite* view = pieceAt(m_cells[m_lit - 1]);
        // Don't deselect pieces of the line that the player is drawing. Of a line that the tutorial has refused, only
        // the first piece is still selected.
        const bool isDrawn = m_lit == 1 || engine::Device::isPointerDown();
        // The loop still lowers m_lit here, so a skipped piece is no longer the demonstration's to
        // deselect.
        if (!view || (isDrawn && GamePlayController::inst().IsOnLine(view))) continue;
        view->Selected(false);
        view->CancelLine();
    }
    if (pieces == 0 && m_ribbon) m_ribbon->hide();
}

void GuideMouseControl::UpdateMouse() {
    if (!m_StartMouse || !m_hand || tempVec3.empty()) return;
    const bool isTouching = engine::Device::isPointerDown();
    if (isTouching && m_hand->node()->active()) Light(0);
    if (isTouching) m_Time = 0;
    m_hand->node()->setActive(!isTouching);
    if (isTouching) return;

    // For 4 cells, drawing takes 1.2 seconds and the whole loop 2.2. The hand presses from 0.25 to
    // 1.95 but moves only from 0.5 to 1.7, so it rests on the first and the last cell.
    const float cells = static_cast<float>(tempVec3.size() - 1), drawing = secondsPerCell * cells;
    m_Time += static_cast<float>(engine::Clock::deltaTime());
    if (m_Time > drawing + 2 * restSeconds) m_Time = 0;
    const bool presses = m_Time > restSeconds / 2 && m_Time < drawing + restSeconds * 1.5f;
    const auto& pictures = BattleMapsInfo::inst().mouses;
    const size_t picture = presses ? Pressing : Released;
    if (picture < pictures.size()) m_hand->picture = pictures[picture];

    const float progress = std::clamp((m_Time - restSeconds) / secondsPerCell, 0.f, cells);
    // At 1.1 seconds progress is 1.5, so the tip is halfway between cells 1 and 2, and two pieces
    // are lit. On the last cell both indexes are the same, which keeps `to` inside the vector.
    const size_t from = std::min(static_cast<size_t>(progress), tempVec3.size() - 1),
                 to = std::min(from + 1, tempVec3.size() - 1);
    const Vec3 tip = tempVec3[from] + (tempVec3[to] - tempVec3[from]) * (progress - static_cast<float>(from));
    m_hand->node()->setLocalPosition(tip + handOffset);
    Light(presses ? from + 1 : 0);
    if (!presses) return;
    std::vector<Vec3> line(tempVec3.begin(), tempVec3.begin() + static_cast<std::ptrdiff_t>(from) + 1);
    line.push_back(tip);
    const piecesprite* first = pieceAt(m_cells.front());
    m_ribbon->setPath(std::move(line), first ? first->type() : PieceType::pieceCommon);
    m_ribbon->markEnd(progress >= cells);
}
