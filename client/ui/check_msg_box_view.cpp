/*
 * Shows the content held by MsgBoxController as a message box with a check box. Both buttons store
 * the result of Press() in OkBtnHide and hide the box only if it is true. OnHide() reads the same
 * flag and calls Dismiss() if it is false.
 */
#include "client/ui/check_msg_box_view.h"

#include "client/ui/message_box.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(CheckMsgBoxView, Layer::Box);

void CheckMsgBoxView::OnShown() {
    RefreshView();
}

void CheckMsgBoxView::RefreshView() {
    PATCHABLE(CheckMsgBoxView::RefreshView);
    const MsgBoxContent& box = MsgBoxController::inst().box;
    MsgBoxUI::UI_CheckMsgBox& view = *mContentPane();
    fillMessageBox(view, {this, &CheckMsgBoxView::Hide});
    view.m_okBtn->onClick.set({this, &CheckMsgBoxView::OkClick});
    view.m_cancelBtn->onClick.set({this, &CheckMsgBoxView::CancelClick});
    view.m_checkTxt->setText(box.checkBoxTxt);
    view.m_cancelBtn->setTitle(box.cancelBtnText);
}

void CheckMsgBoxView::OkClick() {
    PATCHABLE(CheckMsgBoxView::OkClick);
    OkBtnHide = MsgBoxController::inst().Press(MsgBoxController::inst().box.okBtnClick);
    if (OkBtnHide) Hide();
}

void CheckMsgBoxView::CancelClick() {
    PATCHABLE(CheckMsgBoxView::CancelClick);
    OkBtnHide = MsgBoxController::inst().Press(MsgBoxController::inst().box.cancelClick);
    if (OkBtnHide) Hide();
}

void CheckMsgBoxView::OnHide() {
    // Copied first, so that the callback is still available whatever Dismiss() does to the
    // content.
    const std::function<void(bool)> callBack = MsgBoxController::inst().box.checkCallBack;
    if (!OkBtnHide) MsgBoxController::inst().Dismiss();
    if (callBack) callBack(mContentPane()->m_notTipCon.isOn());
}

bool CheckMsgBoxView::MayCloseOnEscape() const {
    PATCHABLE(CheckMsgBoxView::MayCloseOnEscape);
    // Escape can't close a box whose content sets okClose.
    return !MsgBoxController::inst().box.okClose;
}
