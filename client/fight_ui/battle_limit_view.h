#pragma once

#include "client/ui/ui_window_base.h"
#include "common/enums.h"
#include "ui_packages/BattleMainUI/UI_BattleLimtiView.h"

// No more rewards today: fight on for cups alone, or not.
class BattleLimitView : public UIWindowBase<BattleMainUI::UI_BattleLimtiView> {
  public:
    void SetMatchType(EMatchType type);
};
