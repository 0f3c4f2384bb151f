#include "client/ui/check_msg_box_view.h"

#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(CheckMsgBoxView, Layer::Box);

void CheckMsgBoxView::OnShown() {
    PATCHABLE(CheckMsgBoxView::OnShown);
    RefreshView();
}

void CheckMsgBoxView::RefreshView() {
    PATCHABLE(CheckMsgBoxView::RefreshView);
    const MsgBoxContent& box = MsgBoxController::inst().box;
    MsgBoxUI::UI_CheckMsgBox& view = *mContentPane();
    const engine::Action<ui::TouchEvent&> close = box.okClose ? nullptr : engine::Action(this, &CheckMsgBoxView::Hide);
    view.m_closeBtn->onClick.set(close);
    view.m_closeBtn->setVisible(!box.okClose);
    view.m_cover->onClick.set(close);
    OkBtnHide = false;

    using Buttons = MsgBoxUI::UI_CheckMsgBox::ShowBtn;
    view.m_showBtn.show(!box.okBtnClick ? Buttons::none : box.cancelBtnText.empty() ? Buttons::one : Buttons::two);
    view.m_okBtn->onClick.set({this, &CheckMsgBoxView::OkClick});
    view.m_cancelBtn->onClick.set({this, &CheckMsgBoxView::CancelClick});

    view.m_checkTxt->setText(box.checkBoxTxt);
    view.m_title->setText(box.title);
    view.m_contentText->setText(box.content);
    view.m_okBtn->setTitle(box.btnText);
    view.m_cancelBtn->setTitle(box.cancelBtnText);
}

void CheckMsgBoxView::OkClick() {
    PATCHABLE(CheckMsgBoxView::OkClick);
    const MsgBoxContent::Callback action = MsgBoxController::inst().box.okBtnClick;
    if (action) action();
    if (MsgBoxController::inst().box.okClose) return;
    OkBtnHide = true;
    Hide();
}

void CheckMsgBoxView::CancelClick() {
    PATCHABLE(CheckMsgBoxView::CancelClick);
    const MsgBoxContent::Callback action = MsgBoxController::inst().box.cancelClick;
    if (action) action();
    if (MsgBoxController::inst().box.okClose) return;
    OkBtnHide = true;
    Hide();
}

void CheckMsgBoxView::OnHide() {
    PATCHABLE(CheckMsgBoxView::OnHide);
    const MsgBoxContent box = MsgBoxController::inst().box;
    if (!OkBtnHide && box.allCancel && box.cancelClick) box.cancelClick();
    if (box.checkCallBack)
        box.checkCallBack(mContentPane()->m_notTipCon.shows(MsgBoxUI::UI_CheckMsgBox::NotTipCon::hide));
}

bool CheckMsgBoxView::MayCloseOnEscape() const {
    PATCHABLE(CheckMsgBoxView::MayCloseOnEscape);
    return !MsgBoxController::inst().box.okClose;
}
