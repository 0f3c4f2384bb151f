/*
 * Shows one mail with its items, and offers to collect them or to delete the mail. SetMailData
 * looks the mail up by its id and fills the window, and RefreshView does the same again for the
 * stored id. The buttons only send requests through MailProxy; the window changes when it is
 * refreshed after the reply.
 */
#include "client/social/mail_info_view.h"

#include "client/core/helper.h"
#include "client/social/mail_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MailInfoView, Layer::Notice);

void MailInfoView::OnInit() {
    MailUI::UI_mailInfoView& view = *mContentPane();
    // The position in this list is the position of the item in the mail, and its size limits how
    // many items are shown.
    attachmentItemList = {view.m_item1, view.m_item2, view.m_item3, view.m_item4};
    CloseBy({view.m_closeBtn, view.m_cover});
    view.m_mailContentTxt->m_mailContentTxt->onLink.set({this, &MailInfoView::OnClickLink});
    view.m_mailContentTxt2->m_mailContentTxt2->onLink.set({this, &MailInfoView::OnClickLink});
}

void MailInfoView::SetMailData(int mailId) {
    PATCHABLE(MailInfoView::SetMailData, mailId);
    // Stored before the lookup, so that RefreshView refers to the mail that was asked for last.
    currMailId = mailId;
    const MailData* mail = MailProxy::inst().GetMailData(mailId);
    if (!mail) return Hide();
    MailUI::UI_mailInfoView& view = *mContentPane();
    const MailDetailData& text = mail->Detail();
    view.m_mailTitleTxt->setText(text.title);
    view.m_mailContentTxt->m_mailContentTxt->setText(text.content);
    view.m_mailContentTxt2->m_mailContentTxt2->setText(text.content);
    view.m_senderTxt->setText(text.sender);
    view.m_senderTxt2->setText(text.sender);

    // A mail with six items shows the first four, and one without items selects index 0.
    const size_t shown = std::min(mail->itemList.size(), attachmentItemList.size());
    view.m_attachmentCountCtrl->setSelectedIndex(static_cast<int>(shown));
    for (size_t i = 0; i < shown; ++i) {
        attachmentItemList[i]->m_icon->setUrl(UIHepler::GetItemSmallIcon(mail->itemList[i].itemId));
        attachmentItemList[i]->m_count->setVar("num", Helper::GetMoneyStr(mail->itemList[i].itemCount))->applyVars();
    }
    AddClickEvent(*mail);
}

void MailInfoView::RefreshView() {
    PATCHABLE(MailInfoView::RefreshView);
    SetMailData(currMailId);
}

void MailInfoView::AddClickEvent(const MailData& mail) {
    PATCHABLE(MailInfoView::AddClickEvent, mail);
    MailUI::UI_mailInfoView& view = *mContentPane();
    // The window is used for one mail after another, so the handlers of the previous mail have to
    // go.
    view.m_claimBtn->onClick.clear();
    view.m_deleteBtn->onClick.clear();
    // A mail whose items are collected is READ and still has its attachment, so it gets the delete
    // button.
    const bool hasGift = mail.staus == E_MailStaus::UNREAD && mail.accachment;
    view.m_showDelete.show(!hasGift);
    // The handlers keep the id and not the mail, because a later reply can replace or remove the
    // mail in MailProxy.
    if (hasGift)
        view.m_claimBtn->onClick.set([id = mail.id] { MailProxy::inst().ClaimMailAttachment(id); });
    else
        view.m_deleteBtn->onClick.set([id = mail.id] { MailProxy::inst().DeleteMail(id); });
}

void MailInfoView::OnClickLink(const std::string& target) {
    PATCHABLE(MailInfoView::OnClickLink, target);
    UIHepler::OpenPage(target);
}

void MailInfoView::DeleteBtnClickRemainTime(int seconds) {
    PATCHABLE(MailInfoView::DeleteBtnClickRemainTime, seconds);
    UIHepler::SetBtnClickRemainTime(mContentPane()->m_deleteBtn, mContentPane()->m_deleteBtnTxt, seconds, {});
}
