#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_SkillTipView.h"

class piecesprite;

// What the skill on a piece does, beside it.
class SkillInfoTipView : public UIWindowBase<BattleMainUI::UI_SkillTipView> {
  public:
    void SetSkillInfo(int id, piecesprite* piece);
};
