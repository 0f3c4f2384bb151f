#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_UnlockNewModeView.h"

// Tells the player once that free fights are available now.
class UnlockNewModeView : public UIWindowBase<BattleMainUI::UI_UnlockNewModeView> {
  protected:
    void OnInit() override;
    void OnHide() override;
};
