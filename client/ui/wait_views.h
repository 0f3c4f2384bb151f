#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/LoadingUI/UI_NetLongTime.h"
#include "ui_packages/LoadingUI/UI_waitLoading.h"

// Blocks all taps while scripts are busy. The third tap closes it, so that players are never locked out.
class WaitLoadingView : public UIWindowBase<LoadingUI::UI_waitLoading> {
  protected:
    bool MayCloseOnEscape() const override { return false; }
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnClick();
    int clickCount = 0;
};

// Tells the player that the server is slow to answer. The account controller opens and closes it.
class NetLongTimeView : public UIWindowBase<LoadingUI::UI_NetLongTime> {};
