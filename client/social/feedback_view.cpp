/*
 * Lets the player write feedback and send it through MailProxy, which also holds the unsent text,
 * so a draft survives closing the window. Each change of the text saves the draft and decides
 * again whether the button is enabled.
 */
#include "client/social/feedback_view.h"

#include "client/config/text_id.h"
#include "client/core/time_utils.h"
#include "client/social/mail_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/utf.h"

REGISTER_WINDOW(FeedbackView, Layer::Dialog);

static const TextId inAMinute = 14006;

void FeedbackView::OnInit() {
    MailUI::UI_feedbackView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_cover});
    view.m_sendBtn->onClick.set({this, &FeedbackView::SendFeedBack});
    view.m_inputContent->onChanged.set({this, &FeedbackView::KeepDraft});
    view.m_inputContent->setText(MailProxy::inst().feedbackDraft);
    // Runs after the draft is restored, so that the button fits that text.
    CheckSendBtnEnable();
}

void FeedbackView::KeepDraft() {
    PATCHABLE(FeedbackView::KeepDraft);
    MailProxy::inst().feedbackDraft = mContentPane()->m_inputContent->text();
    CheckSendBtnEnable();
}

void FeedbackView::CheckSendBtnEnable() {
    PATCHABLE(FeedbackView::CheckSendBtnEnable);
    constexpr int minLength = 5;
    // Counts UTF-16 units, so an emoji outside the basic plane counts as two, and three of them
    // are enough.
    const bool isLongEnough = engine::utf16Length(mContentPane()->m_inputContent->text()) >= minLength;
    mContentPane()->m_btnAbleCtrl.show(isLongEnough);
}

void FeedbackView::SendFeedBack() {
    PATCHABLE(FeedbackView::SendFeedBack);
    constexpr int pause = 60;
    // After feedback at second 1000, second 1059 is refused with a hint and 1060 is accepted. A
    // refusal leaves the text as it is.
    if (TimeUtils::ServerTime() - MailProxy::inst().lastFeedbackServerTime < pause)
        return FloatTipsController::inst().ShowTips(inAMinute);
    MailProxy::inst().SendFeedback(mContentPane()->m_inputContent->text());
}

void FeedbackView::ClearFeedbackTxt() {
    PATCHABLE(FeedbackView::ClearFeedbackTxt);
    mContentPane()->m_inputContent->setText("");
    CheckSendBtnEnable();
}
