#include "client/ui/msg_box_view.h"

#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MsgBoxView, Layer::Box);

void MsgBoxView::OnShown() {
    PATCHABLE(MsgBoxView::OnShown);
    RefreshView();
}

void MsgBoxView::RefreshView() {
    PATCHABLE(MsgBoxView::RefreshView);
    const MsgBoxContent& box = MsgBoxController::inst().box;
    MsgBoxUI::UI_MsgBox& view = *mContentPane();
    const engine::Action<ui::TouchEvent&> close = box.okClose ? nullptr : engine::Action(this, &MsgBoxView::Hide);
    view.m_closeBtn->onClick.set(close);
    view.m_closeBtn->setVisible(!box.okClose);
    view.m_cover->onClick.set(close);
    OkBtnHide = false;

    using Buttons = MsgBoxUI::UI_MsgBox::ShowBtn;
    view.m_showBtn.show(!box.okBtnClick ? Buttons::none : box.cancelBtnText.empty() ? Buttons::one : Buttons::two);
    view.m_okBtn->onClick.set({this, &MsgBoxView::OkClick});
    view.m_double_okBtn->onClick.set({this, &MsgBoxView::OkClick});
    view.m_double_cancelBtn->onClick.set({this, &MsgBoxView::CancelClick});

    view.m_title->setText(box.title);
    view.m_n21->setVisible(!box.title.empty());
    view.m_contentText->setText(box.content);
    view.m_okBtn->setTitle(box.btnText);
    view.m_double_okBtn->setTitle(box.btnText);
    view.m_double_cancelBtn->setTitle(box.cancelBtnText);
}

void MsgBoxView::OkClick() {
    PATCHABLE(MsgBoxView::OkClick);
    // A copy: the action may open another box in this window.
    const MsgBoxContent::Callback action = MsgBoxController::inst().box.okBtnClick;
    if (action) action();
    if (MsgBoxController::inst().box.okClose) return;
    OkBtnHide = true;
    Hide();
}

void MsgBoxView::CancelClick() {
    PATCHABLE(MsgBoxView::CancelClick);
    const MsgBoxContent::Callback action = MsgBoxController::inst().box.cancelClick;
    if (action) action();
    if (MsgBoxController::inst().box.okClose) return;
    OkBtnHide = true;
    Hide();
}

void MsgBoxView::OnHide() {
    PATCHABLE(MsgBoxView::OnHide);
    const MsgBoxContent box = MsgBoxController::inst().box;
    if (!OkBtnHide && box.allCancel && box.cancelClick) box.cancelClick();
    MsgBoxController::inst().MsgBoxHidden();
}

bool MsgBoxView::MayCloseOnEscape() const {
    PATCHABLE(MsgBoxView::MayCloseOnEscape);
    return !MsgBoxController::inst().box.okClose;
}
