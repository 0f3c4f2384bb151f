#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/account.h"
#include "ui_packages/MsgBoxUI/UI_AdBox.h"

// A dialog in which the player pays gems or watches an advert. AdBoxController holds its texts and callbacks. Closes
// when the server confirms that an advert was watched.
class AdBoxView : public UIWindowBase<MsgBoxUI::UI_AdBox> {
  public:
    void RefreshView();

  protected:
    void AddListeners() override;
    void OnShown() override;

  private:
    void Pay();
    void Watch();
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
};
