#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/LoadingUI/UI_NetLongTime.h"
#include "ui_packages/LoadingUI/UI_waitLoading.h"

// Catches all taps while scripts are busy. The third tap closes it in any case, so that nobody is locked out.
class WaitLoadingView : public UIWindowBase<LoadingUI::UI_waitLoading> {
  public:
    // The back key ends here, too, instead of closing the dialog below.
    WaitLoadingView() { CloseOnEscape(); }

  protected:
    bool MayCloseOnEscape() const override { return false; }
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnClick();
    int clickCount = 0;
};

// Says that the server is taking its time. The account controller shows and hides it.
class NetLongTimeView : public UIWindowBase<LoadingUI::UI_NetLongTime> {};
