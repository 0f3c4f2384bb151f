#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MsgBoxUI/UI_CheckMsgBox.h"

// The message box with a check box, whose state the caller gets at every close.
class CheckMsgBoxView : public UIWindowBase<MsgBoxUI::UI_CheckMsgBox> {
  public:
    CheckMsgBoxView() { CloseOnEscape(); }
    void RefreshView();

  protected:
    void OnShown() override;
    void OnHide() override;
    bool MayCloseOnEscape() const override;

  private:
    void OkClick();
    void CancelClick();
    bool OkBtnHide = false;  // a button closes the box; its action has run
};
