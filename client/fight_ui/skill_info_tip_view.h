#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_SkillTipView.h"

class piecesprite;

// What a skill piece does, while a finger rests on it, and who or what another one is that was tapped.
class SkillInfoTipView : public UIWindowBase<BattleMainUI::UI_SkillTipView> {
  public:
    void SetSkillInfo(int skillid, piecesprite* piece);
    void Tell(const std::string& text, piecesprite* piece);
    // Long enough to read it, unless something else is asked for.
    void StayForAWhile();

  protected:
    void OnHide() override;

  private:
    engine::RoutineHandle m_end;
};
