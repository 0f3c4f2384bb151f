#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_ExitBattleView.h"

// The button with which players leave a training fight.
class ExitBattleView : public UIWindowBase<BattleMainUI::UI_ExitBattleView> {
  protected:
    void OnInit() override;
    void OnHide() override;

  private:
    void LeaveTraining();
};
