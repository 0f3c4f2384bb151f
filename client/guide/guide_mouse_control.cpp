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

// From the middle of what the finger points at to the hand's. It stands hardly before the board: nearer to the camera
// it would drift off its cells.
static constexpr Vec3 fingertip{0.19f, -0.66f, -0.3f};
static constexpr float rest = 0.5f, secondsACell = 0.4f;
enum HandPicture { Released = 0, Pressing = 2 };

static piecesprite* pieceAt(Vec3 cell) {
    return GameBoardService::inst().GetPiecespriteByPos(static_cast<int>(cell.x), static_cast<int>(cell.y));
}

void GuideMouseControl::SetMove(const std::vector<Vec3>& cells) {
    if (!PvpDataProxy::inst().isSelfCamp() || cells.empty()) return;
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
        m_hand = hand->add<engine::Sprite>();
        m_hand->sortingOrder = 60;
        m_ribbon = LineRibbon::create();
    }
    if (!on) Light(0);
    if (m_hand) m_hand->node()->setActive(on);
}

// So many pieces of the way are on its line.
void GuideMouseControl::Light(size_t pieces) {
    for (; m_lit < pieces; ++m_lit)
        if (piecesprite* view = pieceAt(m_cells[m_lit])) view->Selected(true);
    for (; m_lit > pieces; --m_lit) {
        piecesprite* view = pieceAt(m_cells[m_lit - 1]);
        // A line that was refused stays on the board, but only its first piece stays lit.
        const bool isDrawn = m_lit == 1 || engine::Device::pointerHeld();
        if (!view || (isDrawn && GamePlayController::inst().IsOnLine(view))) continue;
        view->Selected(false);
        view->CancelLine();
    }
    if (pieces == 0 && m_ribbon) m_ribbon->hide();
}

void GuideMouseControl::UpdateMouse() {
    if (!m_StartMouse || !m_hand || tempVec3.empty()) return;
    const bool draws = engine::Device::pointerHeld();
    if (draws && m_hand->node()->active()) Light(0);
    if (draws) m_Time = 0;
    m_hand->node()->setActive(!draws);
    if (draws) return;

    const float cells = static_cast<float>(tempVec3.size() - 1), drawing = secondsACell * cells;
    m_Time += static_cast<float>(engine::Clock::deltaTime());
    if (m_Time > drawing + 2 * rest) m_Time = 0;
    const bool presses = m_Time > rest / 2 && m_Time < drawing + rest * 1.5f;
    const auto& pictures = BattleMapsInfo::inst().mouses;
    const size_t picture = presses ? Pressing : Released;
    if (picture < pictures.size()) m_hand->picture = pictures[picture];

    const float way = std::clamp((m_Time - rest) / secondsACell, 0.f, cells);
    const size_t from = std::min(static_cast<size_t>(way), tempVec3.size() - 1),
                 to = std::min(from + 1, tempVec3.size() - 1);
    const Vec3 tip = tempVec3[from] + (tempVec3[to] - tempVec3[from]) * (way - static_cast<float>(from));
    m_hand->node()->setLocalPosition(tip + fingertip);
    Light(presses ? from + 1 : 0);
    if (!presses) return;
    std::vector<Vec3> line(tempVec3.begin(), tempVec3.begin() + static_cast<std::ptrdiff_t>(from) + 1);
    line.push_back(tip);
    const piecesprite* first = pieceAt(m_cells.front());
    m_ribbon->lead(std::move(line), first ? first->type() : PieceType::pieceCommon);
    m_ribbon->markEnd(way >= cells);
}
