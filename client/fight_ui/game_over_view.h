#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/pvpplay/UI_gameoverUI.h"

// What the fight brought.
class GameOverView : public UIWindowBase<pvpplay::UI_gameoverUI> {
  public:
    void SetInfo(bool isWin);
    void RefreshUI();
    // The offer that saves cups or rank took effect.
    void CupProtect();
    void SetAdReward();
};
