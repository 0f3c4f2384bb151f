/*
 * Shows the content that MsgBoxController holds and turns taps into calls of its Press(). If the
 * window closes without a button, OnHide() calls Dismiss() instead.
 */
#include "client/ui/msg_box_view.h"

#include "client/ui/message_box.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MsgBoxView, Layer::Box);

void MsgBoxView::OnShown() {
    RefreshView();
}

void MsgBoxView::RefreshView() {
    PATCHABLE(MsgBoxView::RefreshView);
    const MsgBoxContent& box = MsgBoxController::inst().box;
    MsgBoxUI::UI_MsgBox& view = *mContentPane();
    fillMessageBox(view, {this, &MsgBoxView::Hide});
    view.m_okBtn->onClick.set({this, &MsgBoxView::OkClick});
    // The layout has one OK button for boxes with a single button and another beside Cancel. Both
    // do the same.
    view.m_double_okBtn->onClick.set({this, &MsgBoxView::OkClick});
    view.m_double_cancelBtn->onClick.set({this, &MsgBoxView::CancelClick});
    view.m_n21->setVisible(!box.title.empty());
    view.m_double_okBtn->setTitle(box.btnText);
    view.m_double_cancelBtn->setTitle(box.cancelBtnText);
}

void MsgBoxView::OkClick() {
    PATCHABLE(MsgBoxView::OkClick);
    // Must be set before Hide(): otherwise OnHide() would call Dismiss(), and with allCancel the
    // cancel action would run after OK.
    OkBtnHide = MsgBoxController::inst().Press(MsgBoxController::inst().box.okBtnClick);
    if (OkBtnHide) Hide();
}

void MsgBoxView::CancelClick() {
    PATCHABLE(MsgBoxView::CancelClick);
    OkBtnHide = MsgBoxController::inst().Press(MsgBoxController::inst().box.cancelClick);
    if (OkBtnHide) Hide();
}

void MsgBoxView::OnHide() {
    if (!OkBtnHide) MsgBoxController::inst().Dismiss();
}

bool MsgBoxView::MayCloseOnEscape() const {
    PATCHABLE(MsgBoxView::MayCloseOnEscape);
    // Matches fillMessageBox(), which ignores taps beside the box in the same case.
    return !MsgBoxController::inst().box.okClose;
}
