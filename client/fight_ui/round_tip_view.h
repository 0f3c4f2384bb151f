#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RoundChangeView.h"

// Briefly shows whose turn it is. Only scripts open it, because the screen of a fight has its own banner.
class RoundTipView : public UIWindowBase<BattleMainUI::UI_RoundChangeView> {
  public:
    void SetTipTxt(bool isCampA);

  protected:
    void OnShown() override;

  private:
    void HideAni();
};
