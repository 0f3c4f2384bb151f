#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_SkillTipView.h"

class piecesprite;

// Explains a skill piece while the player holds a finger on it, or any other piece that they have tapped.
class SkillInfoTipView : public UIWindowBase<BattleMainUI::UI_SkillTipView> {
  public:
    void SetSkillInfo(int skillid, piecesprite* piece);
    void Tell(const std::string& text, piecesprite* piece);
    // Hides the text after a few seconds.
    void StayForAWhile();

  protected:
  private:
    engine::RoutineHandle m_end;
};
