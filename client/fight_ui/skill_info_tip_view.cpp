#include "client/fight_ui/skill_info_tip_view.h"

#include "client/battle/board/piecesprite.h"
#include "client/config/skill_config.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "engine/scene/camera.h"

REGISTER_WINDOW(SkillInfoTipView, Layer::Result);

// Above the finger in the lower half, below it in the upper one, and towards the middle.
void SkillInfoTipView::SetSkillInfo(int skillid, piecesprite* piece) {
    PATCHABLE(SkillInfoTipView::SetSkillInfo, skillid, piece);
    const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(skillid);
    const engine::Camera* camera = engine::Camera::main();
    if (!skill || !camera || !piece || !piece->iconTransform) return Hide();
    BattleMainUI::UI_SkillTipView& view = *mContentPane();
    const engine::Vec3 seen = camera->worldToScreen(piece->iconTransform->position());
    const engine::Vec2 at = view.screenToLocal({seen.x, static_cast<float>(engine::Device::screenHeight()) - seen.y});
    const float column = static_cast<float>(2 - piece->point_x);
    view.m_n9->setPosition(at.x + column * 100 - 150, at.y + (piece->point_y <= 3 ? -400.f : 100.f));
    view.m_skillinfotxt->setText(UIHepler::GetString(skill->describle));
}
