#pragma once

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_RoundChangeView.h"

// Says for a moment whose turn it is. The battle's screen has a banner of its own; this one is for scripts.
class RoundTipView : public UIWindowBase<BattleMainUI::UI_RoundChangeView> {
  public:
    void SetTipTxt(bool isCampA);

  protected:
    void OnShown() override;
    void OnHide() override;

  private:
    void HideAni();

    engine::RoutineHandle m_ReduceTime;
};
