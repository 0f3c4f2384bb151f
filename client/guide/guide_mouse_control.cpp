#include "client/guide/guide_mouse_control.h"

#include <algorithm>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/fight/pvp_data_proxy.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"

using engine::Vec3;

static constexpr Vec3 fingertip{0.4f, -0.9f, -3};  // from a cell's middle to the hand's
static constexpr float rest = 0.5f, secondsACell = 0.4f;
enum HandPicture { Released = 0, Pressing = 2 };

void GuideMouseControl::SetMove(const std::vector<Vec3>& cells) {
    if (!PvpDataProxy::inst().isSelfCamp() || cells.empty()) return;
    tempVec3.clear();
    for (const Vec3& cell : cells)
        tempVec3.push_back(Vec3{GameBoardService::getPosintorX(static_cast<int>(cell.x)),
                                GameBoardService::getPosintorY(static_cast<int>(cell.y)), 0} +
                           fingertip);
    m_Time = 0;
    SetMouseEnable(true);
}

void GuideMouseControl::SetMouseEnable(bool on) {
    m_StartMouse = on;
    if (on && !m_hand) {
        engine::Node* hand = engine::Node::create("hand", GameBoardService::inst().node());
        m_hand = hand->add<engine::Sprite>();
        m_hand->sortingOrder = 60;
    }
    if (m_hand) m_hand->node()->setActive(on);
}

void GuideMouseControl::UpdateMouse() {
    if (!m_StartMouse || !m_hand || tempVec3.empty()) return;
    const float drawing = secondsACell * static_cast<float>(tempVec3.size() - 1);
    m_Time += static_cast<float>(engine::Clock::deltaTime());
    if (m_Time > drawing + 2 * rest) m_Time = 0;
    const bool presses = m_Time > rest / 2 && m_Time < drawing + rest * 1.5f;
    const auto& pictures = BattleMapsInfo::inst().mouses;
    const size_t picture = presses ? Pressing : Released;
    if (picture < pictures.size()) m_hand->picture = pictures[picture];
    const float way = std::clamp((m_Time - rest) / secondsACell, 0.f, static_cast<float>(tempVec3.size() - 1));
    const size_t from = std::min(static_cast<size_t>(way), tempVec3.size() - 1),
                 to = std::min(from + 1, tempVec3.size() - 1);
    m_hand->node()->setLocalPosition(tempVec3[from] +
                                     (tempVec3[to] - tempVec3[from]) * (way - static_cast<float>(from)));
}
