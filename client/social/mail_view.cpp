/*
 * Lists the mails and opens the one that the player taps. RefreshView stores the sorted ids in
 * dataKeys, and the rows and taps find their mail through this list by index. The mail itself is
 * looked up in MailProxy each time, so a row shows the data of the moment in which it is drawn.
 */
#include "client/social/mail_view.h"

#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MailView, Layer::Dialog);

void MailView::OnInit() {
    MailUI::UI_MailView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_cover});
    view.m_claimAllBtn->onClick.set([] { MailProxy::inst().ClaimMailAttachment(0); });
    view.m_feedbackBtn->onClick.set([] { MailSys::inst().ShowFeedbackView(); });
}

void MailView::OnShown() {
    RefreshView();
}

void MailView::RefreshView() {
    PATCHABLE(MailView::RefreshView);
    MailUI::UI_MailView& view = *mContentPane();
    // Has to be set before the list is shown, because its size and its rows come from here.
    dataKeys = MailProxy::inst().GetMailDataSortedKeys();
    view.m_claimMailCtrl.show(MailProxy::inst().isCliam());
    view.m_nomails.show(dataKeys.empty());
    view.m_mailsList->show(dataKeys.size(), this, &MailView::mailItemRenderer,
                           [this](int index) { onClickMailItem(dataKeys.at(static_cast<size_t>(index))); });
}

void MailView::mailItemRenderer(int index, MailUI::UI_mailItem& cell) {
    PATCHABLE(MailView::mailItemRenderer, index, cell);
    const MailData* mail = MailProxy::inst().GetMailData(dataKeys.at(static_cast<size_t>(index)));
    // The mail may have been removed after dataKeys was filled. The next refresh drops its row.
    if (!mail) return;
    cell.m_statusCtrl.show(mail->staus != E_MailStaus::UNREAD);
    cell.m_type.show(!mail->accachment);
    cell.m_mailTitleTxt->setText(mail->Detail().title);
    cell.m_addresserTxt->setText(mail->Detail().sender);
    cell.m_dateTxt->setText(TimeUtils::UnixTimestampToDateTime(mail->createTime).ToString("yyyy-MM-dd"));
    cell.m_remainTxt->setText(Helper::FormatTimeLeft(mail->remainTime()));
}

void MailView::onClickMailItem(int mailId) {
    PATCHABLE(MailView::onClickMailItem, mailId);
    const MailData* mail = MailProxy::inst().GetMailData(mailId);
    // A mail with items counts as read when the player collects them.
    if (mail && mail->staus == E_MailStaus::UNREAD && !mail->accachment) MailProxy::inst().ReadMail(mailId);
    // Doesn't wait for the reply to ReadMail. If the mail is gone, the window closes itself.
    MailSys::inst().ShowMailInfoView(mailId);
}
