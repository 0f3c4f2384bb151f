#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MsgBoxUI/UI_MsgBox.h"

// The message box. MsgBoxController holds its content.
class MsgBoxView : public UIWindowBase<MsgBoxUI::UI_MsgBox> {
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
