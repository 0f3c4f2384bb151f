#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_LackOfPowerUI.h"

// Warns the player once a day that the rivals of their rank are stronger, and estimates the chance to win.
class LackOfPowerView : public UIWindowBase<BattleMainUI::UI_LackOfPowerUI> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SetInfo();
    void ToHeroes();
    void ToBattle();
};
