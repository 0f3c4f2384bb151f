#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/account.h"
#include "ui_packages/MsgBoxUI/UI_AdBox.h"

// The dialog of AdBoxController. It closes by itself once any advert has ended well.
class AdBoxView : public UIWindowBase<MsgBoxUI::UI_AdBox> {
  public:
    AdBoxView() { CloseOnEscape(); }
    void RefreshView();

  protected:
    void AddListeners() override;
    void OnShown() override;

  private:
    void Pay();
    void Watch();
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
};
