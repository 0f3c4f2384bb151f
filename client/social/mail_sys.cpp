/*
 * Connects the mail data with what the player sees. It holds no mails itself: when a reply or an
 * event arrives, it refreshes the windows that are showing from MailProxy and announces the number
 * of unread mails. Every second it also removes expired mails. The reply handlers rely on
 * MailProxy having handled the same reply before.
 */
#include "client/social/mail_sys.h"

#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/net/net_manager.h"
#include "client/shop/shop_sys.h"
#include "client/social/feedback_view.h"
#include "client/social/mail_info_view.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

static const TextId mailDeleted = 14005, notSent = 14006, thanks = 14007, hasExpired = 14008, collected = 60012;

void MailSys::OnEnter() {
    PATCHABLE(MailSys::OnEnter);
    m_listening.to(this, &MailSys::MailListRspd);
    m_listening.to(this, &MailSys::MailClaimedRspd);
    m_listening.to(this, &MailSys::MailDeleteRspd);
    m_listening.to(this, &MailSys::MailReadRspd);
    m_listening.to(this, &MailSys::UserFeedbackRspd);
    m_listening.to(GameEventType::EVENT_MAIL_DATA, this, &MailSys::LoadLocalMailData);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &MailSys::DropExpired);
    m_listening.to(NetManager::inst().MailEventHandler, this, &MailSys::RecMailEventsRqst);
}

// ---- Windows

void MailSys::ShowMailView() {
    PATCHABLE(MailSys::ShowMailView);
    // The window opens at once with the stored mails, and MailListRspd refreshes it when the
    // answer comes.
    MailProxy::inst().MailListRqst();
    uiWindowManager::inst().ShowWindow<MailView>();
}

void MailSys::ShowMailInfoView(int mailId) {
    PATCHABLE(MailSys::ShowMailInfoView, mailId);
    // SetMailData closes the window again if the mail is gone.
    if (MailInfoView* view = uiWindowManager::inst().ShowWindow<MailInfoView>()) view->SetMailData(mailId);
}

void MailSys::ShowFeedbackView() {
    PATCHABLE(MailSys::ShowFeedbackView);
    uiWindowManager::inst().ShowWindow<FeedbackView>();
}

void MailSys::ReflashMailView() {
    PATCHABLE(MailSys::ReflashMailView);
    // A window that isn't showing needs no refresh, because MailView::OnShown does one itself.
    if (MailView* view = uiWindowManager::inst().Showing<MailView>()) view->RefreshView();
}

void MailSys::RefalshMailInfoView() {
    PATCHABLE(MailSys::RefalshMailInfoView);
    if (MailInfoView* view = uiWindowManager::inst().Showing<MailInfoView>()) view->RefreshView();
}

// ---- Changes

void MailSys::CheckMailRedPoint() {
    PATCHABLE(MailSys::CheckMailRedPoint);
    // Sends the count even if it is unchanged, so callers needn't compare it with the last one.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_MAIL_RED_POINT, MailProxy::inst().UnreadCount());
}

void MailSys::LoadLocalMailData() {
    PATCHABLE(MailSys::LoadLocalMailData);
    CheckMailRedPoint();
}

void MailSys::RecMailEventsRqst() {
    PATCHABLE(MailSys::RecMailEventsRqst);
    MailProxy::inst().MailListRqst();
}

void MailSys::DropExpired() {
    PATCHABLE(MailSys::DropExpired);
    // This runs every second, so it stops here unless a mail was removed.
    if (!MailProxy::inst().checkExpiredMail()) return;
    ReflashMailView();
    // Has to be read before the refresh, which hides the window if its mail is gone. Open before
    // and closed after means that the mail being read has expired, and only then does the player
    // get a message.
    const bool wasReading = uiWindowManager::inst().IsAlreadyShowed<MailInfoView>();
    RefalshMailInfoView();
    if (wasReading && !uiWindowManager::inst().IsAlreadyShowed<MailInfoView>())
        FloatTipsController::inst().ShowTips(hasExpired);
    CheckMailRedPoint();
}

// ---- Replies, which the model has already stored

void MailSys::MailListRspd(const GC_Mail_List_Rspd& reply) {
    PATCHABLE(MailSys::MailListRspd, reply);
    if (reply.errorCode != 0) return;
    ReflashMailView();
    CheckMailRedPoint();
}

void MailSys::MailClaimedRspd(const GC_Mail_Claimed_Rspd& reply) {
    PATCHABLE(MailSys::MailClaimedRspd, reply);
    if (reply.errorCode != 0) {
        // After a failed claim the window could still offer items that can't be collected.
        uiWindowManager::inst().HideWindow<MailInfoView>();
        return MailProxy::inst().MailListRqst();  // the mails on the device may be out of date
    }
    ReflashMailView();
    RefalshMailInfoView();
    // A successful reply without items gets a plain message, as there is nothing to present.
    if (reply.itemList.empty())
        FloatTipsController::inst().ShowTips(collected);
    else
        ShopSys::inst().ShowGotItems(reply.itemList);
    CheckMailRedPoint();
    // The delete button has replaced the claim button. Disable it, so that a second tap doesn't delete the mail.
    constexpr int pause = 3;
    // Must follow the refresh above, which brings up the delete button. If all mails were claimed
    // from the list, no mail needs to be open, and nothing is paused.
    if (MailInfoView* view = uiWindowManager::inst().Showing<MailInfoView>()) view->DeleteBtnClickRemainTime(pause);
}

void MailSys::MailDeleteRspd(const GC_Mail_Delete_Rspd& reply) {
    PATCHABLE(MailSys::MailDeleteRspd, reply);
    if (reply.errorCode != 0) return;
    ReflashMailView();
    RefalshMailInfoView();  // closes the deleted mail, but not another one that the player has opened meanwhile
    CheckMailRedPoint();
    FloatTipsController::inst().ShowTips(mailDeleted);
}

void MailSys::MailReadRspd(const GC_Mail_Read_Rspd& reply) {
    PATCHABLE(MailSys::MailReadRspd, reply);
    if (reply.errorCode != 0) return;
    // The open mail isn't refreshed: MailView sends this request only for mails without items, and
    // for these the window shows the delete button before and after.
    CheckMailRedPoint();
    ReflashMailView();
}

void MailSys::UserFeedbackRspd(const GC_User_Feedback_Rspd& reply) {
    PATCHABLE(MailSys::UserFeedbackRspd, reply);
    // The draft stays after a failure, so the player can try again without retyping it.
    if (reply.errorCode != 0) return FloatTipsController::inst().ShowTips(notSent);
    FloatTipsController::inst().ShowTips(thanks);
    // Empty if the request isn't known, and then the draft is kept.
    const auto sent = NetManager::inst().AnsweredRequest<CG_User_Feedback_Rqst>();
    // Delete the text, unless the player has changed it since they sent it.
    if (std::string& draft = MailProxy::inst().feedbackDraft; sent && draft == sent->feedback) {
        draft.clear();
        if (FeedbackView* view = uiWindowManager::inst().Showing<FeedbackView>()) view->ClearFeedbackTxt();
    }
    // Feedback doesn't change the mails, so this repeats the current count.
    CheckMailRedPoint();
}
