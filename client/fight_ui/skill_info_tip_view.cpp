#include "client/fight_ui/skill_info_tip_view.h"

#include "client/battle/board/piecesprite.h"
#include "client/config/skill_config.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "engine/scene/camera.h"

REGISTER_WINDOW(SkillInfoTipView, Layer::Result);

void SkillInfoTipView::SetSkillInfo(int skillid, piecesprite* piece) {
    PATCHABLE(SkillInfoTipView::SetSkillInfo, skillid, piece);
    const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(skillid);
    Tell(skill ? UIHepler::GetString(skill->describle) : "", piece);
}

// Places the text above the piece, because the finger covers what is below. In the last rows, the text is below the
// piece. It is also shifted towards the middle of the board.
void SkillInfoTipView::Tell(const std::string& text, piecesprite* piece) {
    PATCHABLE(SkillInfoTipView::Tell, text, piece);
    m_end.stop();
    const engine::Camera* camera = engine::Camera::main();
    if (text.empty() || !camera || !piece || !piece->iconTransform) return Hide();
    BattleMainUI::UI_SkillTipView& view = *mContentPane();
    const engine::Vec3 seen = camera->worldToScreen(piece->iconTransform->position());
    const engine::Vec2 at = view.screenToLocal({seen.x, static_cast<float>(engine::Device::screenHeight()) - seen.y});
    const float column = static_cast<float>(2 - piece->point_x);
    constexpr int lastWithRoomAbove = 7;
    const float shift = piece->point_y <= lastWithRoomAbove ? -400 : 100;
    view.m_n9->setPosition(at.x + column * 100 - 150, at.y + shift);
    view.m_skillinfotxt->setText(text);
}

void SkillInfoTipView::StayForAWhile() {
    PATCHABLE(SkillInfoTipView::StayForAWhile);
    constexpr double toReadIt = 2.5;
    m_end.stop();
    m_end = engine::runAfter(this, toReadIt, [this] { Hide(); });
}
