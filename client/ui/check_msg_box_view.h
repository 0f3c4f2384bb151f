#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MsgBoxUI/UI_CheckMsgBox.h"

// A message box with a check box. The caller receives the state of the check box when the window closes.
class CheckMsgBoxView : public UIWindowBase<MsgBoxUI::UI_CheckMsgBox> {
  public:
    void RefreshView();

  protected:
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
    void OnHide() override;
    bool MayCloseOnEscape() const override;

  private:
    void OkClick();
    void CancelClick();
    bool OkBtnHide = false;  // a button has closed the box, and its action has run
};
