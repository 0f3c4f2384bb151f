/*
 * Keeps the mails in memory in step with the server and with a file for each account. A login
 * reads the file, drops expired mails and requests the full list; later requests ask only for what
 * is newer than the highest known id. The request methods change no mails: that happens in the
 * reply handlers, which then save the file. m_isOld connects the two sides, as it asks for a full
 * list until one has arrived.
 */
#include "client/social/mail_proxy.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/social/mail_file.h"
#include "engine/base/utf.h"
#include "engine/device/device.h"
#include "engine/files/files.h"

// ---- One mail

int64_t MailData::remainTime() const {
    // Seconds until the mail expires: 60 if it expires at 1000 and the server's time is 940. Zero
    // or less means that it has expired.
    return expiredTime - TimeUtils::ServerTime();
}

const MailDetailData& MailData::Detail() const {
    for (const int language : {GameConfig::LanguageId, GameConfig::DefaultLanguageId}) {
        const auto found = std::ranges::find(mailContentDict, language, &MailDetailData::languageId);
        if (found != mailContentDict.end()) return *found;
    }
    // Static, because the method returns a reference, which must stay valid for a mail without
    // texts. The other references point into the mail and end with it.
    static const MailDetailData none;
    return mailContentDict.empty() ? none : mailContentDict.front();
}

static MailData toMailData(const OneMail& mail) {
    MailData stored;
    stored.id = mail.mailId;
    stored.createTime = mail.createTime;
    stored.expiredTime = mail.expireTime;
    // Every other status leaves the mail UNREAD, the default.
    if (mail.mailStatus == EMailStatus::Read || mail.mailStatus == EMailStatus::Claimed)
        stored.staus = E_MailStaus::READ;
    // Says nothing about whether the items are collected. Callers combine it with `staus`, as
    // isCliam does.
    stored.accachment = !mail.itemList.empty();
    for (const OneItem& item : mail.itemList) stored.itemList.push_back({item.itemId, item.count});
    for (const OneMailDetail& detail : mail.detailList)
        stored.mailContentDict.push_back({detail.lang, detail.mailTitle, detail.mailContent, detail.mailSender});
    return stored;
}

// ---- All mails

void MailProxy::OnEnter() {
    PATCHABLE(MailProxy::OnEnter);
    // MailSys listens to the same replies and shows what is stored here, so these handlers have to
    // run first.
    m_listening.to(this, &MailProxy::MailListRspd);
    m_listening.to(this, &MailProxy::MailClaimedRspd);
    m_listening.to(this, &MailProxy::MailDeleteRspd);
    m_listening.to(this, &MailProxy::MailReadRspd);
    m_listening.to(this, &MailProxy::UserFeedbackRspd);
    m_listening.to(GameEventType::EVENT_PLAYER_LOGIN, this, &MailProxy::ReloadLoaclMailData);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &MailProxy::CatchUp);
}

// Assigns a fresh object instead of clearing single members, so a member that is added later is
// reset as well.
void MailProxy::Forget() {
    PATCHABLE(MailProxy::Forget);
    *this = MailProxy();
}

const MailData* MailProxy::GetMailData(int mailId) const {
    PATCHABLE(MailProxy::GetMailData, mailId);
    const auto found = std::ranges::find(mailDatas.MailDict, mailId, &MailData::id);
    // The pointer leads into the vector, so it is valid only until the mails change. Keep the id
    // for later use.
    return found == mailDatas.MailDict.end() ? nullptr : &*found;
}

int MailProxy::GetMailMaxId() const {
    PATCHABLE(MailProxy::GetMailMaxId);
    // Without mails the result is 0, which as a request means all mails.
    int highest = 0;
    for (const MailData& mail : mailDatas.MailDict) highest = std::max(highest, mail.id);
    return highest;
}

std::vector<int> MailProxy::GetMailDataSortedKeys() const {
    PATCHABLE(MailProxy::GetMailDataSortedKeys);
    // Sorts pointers, so that no mail is copied and MailDict keeps its order.
    std::vector<const MailData*> sorted;
    for (const MailData& mail : mailDatas.MailDict) sorted.push_back(&mail);
    std::ranges::stable_sort(sorted, [](const MailData* a, const MailData* b) {
        // UNREAD is declared before READ and so comes first. Unread mails from 100 and 200 and a
        // read one from 300 give the order 200, 100, 300. Mails with equal times stay in the order
        // of their arrival.
        return a->staus != b->staus ? a->staus < b->staus : a->createTime > b->createTime;
    });
    std::vector<int> keys;
    for (const MailData* mail : sorted) keys.push_back(mail->id);
    return keys;
}

static bool isUnread(const MailData& mail) {
    return mail.staus == E_MailStaus::UNREAD;
}

int MailProxy::UnreadCount() const {
    PATCHABLE(MailProxy::UnreadCount);
    return static_cast<int>(std::ranges::count_if(mailDatas.MailDict, isUnread));
}

bool MailProxy::isCliam() const {
    PATCHABLE(MailProxy::isCliam);
    return std::ranges::any_of(mailDatas.MailDict,
                               [](const MailData& mail) { return isUnread(mail) && mail.accachment; });
}

bool MailProxy::checkExpiredMail() {
    PATCHABLE(MailProxy::checkExpiredMail);
    // Changes only the memory. The file may keep expired mails until the next save, so
    // ReloadLoaclMailData calls this again after reading.
    return std::erase_if(mailDatas.MailDict, [](const MailData& mail) { return mail.remainTime() <= 0; }) > 0;
}

void MailProxy::SetMailDatas(const std::vector<OneMail>& mails) {
    PATCHABLE(MailProxy::SetMailDatas, mails);
    // Doesn't save for each mail: the reply handlers save once after the whole list.
    for (const OneMail& mail : mails) SetMailData(mail, false);
}

void MailProxy::SetMailData(const OneMail& mail, bool savedata) {
    PATCHABLE(MailProxy::SetMailData, mail, savedata);
    std::vector<MailData>& box = mailDatas.MailDict;
    const auto known = std::ranges::find(box, mail.mailId, &MailData::id);
    // A deleted mail is removed if it is known and otherwise ignored. A known mail is replaced in
    // its place, so the order of arrival stays the same.
    const bool isDeleted = mail.mailStatus == EMailStatus::Deleted;
    if (known == box.end()) {
        if (!isDeleted) box.push_back(toMailData(mail));
    } else if (isDeleted) {
        box.erase(known);
    } else {
        *known = toMailData(mail);
    }
    if (savedata) SaveLoaclMailData();
}

// ---- The copy on the device

void MailProxy::saveData() {
    PATCHABLE(MailProxy::saveData);
    SaveLoaclMailData();
}

void MailProxy::SaveLoaclMailData() {
    PATCHABLE(MailProxy::SaveLoaclMailData);
    const std::string path = PathUtil::MailFilePath(AccountProx::inst().getUId());
    // Without a path for the account nothing is written.
    if (!path.empty()) engine::Files::write(path, WriteMails(mailDatas), true);
}

void MailProxy::ReloadLoaclMailData() {
    PATCHABLE(MailProxy::ReloadLoaclMailData);
    const std::string path = PathUtil::MailFilePath(AccountProx::inst().getUId());
    // A missing file is read as an empty text, which ReadMails rejects. Both a missing and an
    // invalid file therefore give an empty box, which the full list then fills.
    mailDatas = ReadMails(engine::Files::read(path).value_or("")).value_or(MailModel{});
    checkExpiredMail();
    LoadLoaclMailData();
}

// Requests all mails again, because the player may have read or deleted some on another device.
void MailProxy::LoadLoaclMailData() {
    PATCHABLE(MailProxy::LoadLoaclMailData);
    // Stays set until a full list arrives, so if this request fails, the next MailListRqst asks
    // for everything again.
    m_isOld = true;
    MailListRqst();
}

void MailProxy::CatchUp() {
    PATCHABLE(MailProxy::CatchUp);
    // Without an account there are no mails to request yet. EVENT_PLAYER_LOGIN loads them later.
    if (AccountProx::inst().haveplayerAccount()) LoadLoaclMailData();
}

// ---- Requests

void MailProxy::MailListRqst() {
    PATCHABLE(MailProxy::MailListRqst);
    // If the highest known id is 57, this sends 57, or 0 while the mails may be out of date.
    CG_Mail_List_Rqst{.mailId = m_isOld ? 0 : GetMailMaxId()}.Send(0);
}

void MailProxy::ReadMail(int mailId) {
    PATCHABLE(MailProxy::ReadMail, mailId);
    CG_Mail_Read_Rqst{.mailId = mailId}.Send(0);
}

void MailProxy::ClaimMailAttachment(int mailId) {
    PATCHABLE(MailProxy::ClaimMailAttachment, mailId);
    CG_Mail_Claimed_Rqst{.mailId = mailId}.Send(0);
}

void MailProxy::DeleteMail(int mailId) {
    PATCHABLE(MailProxy::DeleteMail, mailId);
    CG_Mail_Delete_Rqst{.mailId = mailId}.Send(0);
}

void MailProxy::SendFeedback(const std::string& feedbackStr) {
    PATCHABLE(MailProxy::SendFeedback, feedbackStr);
    constexpr int minLength = 5, maxLength = 200;
    // Counts UTF-16 units, so a character outside the basic plane, such as most emoji, counts as
    // two. Lengths of 5 and 200 are still accepted, and other texts are dropped without a message.
    const int length = engine::utf16Length(feedbackStr);
    if (length < minLength || length > maxLength) return;
    CG_User_Feedback_Rqst{
        .osType = SDKUtil::GetCurrOSType(), .ver = engine::Device::appVersion(), .feedback = feedbackStr}
        .Send(0);
}

// ---- Replies

void MailProxy::MailListRspd(const GC_Mail_List_Rspd& reply) {
    PATCHABLE(MailProxy::MailListRspd, reply);
    if (reply.errorCode != 0) return;
    // Replace all mails only by a list of all mails. An earlier request for new mails may be answered first.
    const auto request = NetManager::inst().AnsweredRequest<CG_Mail_List_Rqst>();
    if (request && request->mailId == 0) {
        // Clearing first removes the mails that the server no longer lists. The answer to a
        // request for new mails is merged into the box by SetMailDatas instead.
        mailDatas = {};
        m_isOld = false;
    }
    SetMailDatas(reply.mailList);
    SaveLoaclMailData();
}

void MailProxy::MailClaimedRspd(const GC_Mail_Claimed_Rspd& reply) {
    PATCHABLE(MailProxy::MailClaimedRspd, reply);
    if (reply.errorCode != 0) return;
    // The reply carries the mails with their new status, and these replace the stored ones with
    // the same ids.
    SetMailDatas(reply.mailList);
    SaveLoaclMailData();
}

void MailProxy::MailDeleteRspd(const GC_Mail_Delete_Rspd& reply) {
    PATCHABLE(MailProxy::MailDeleteRspd, reply);
    if (reply.errorCode != 0) return;
    // The mail may be gone already, for example because it expired while the request was under
    // way. Then there is nothing to save.
    if (std::erase_if(mailDatas.MailDict, [&](const MailData& mail) { return mail.id == reply.mailId; }) > 0)
        SaveLoaclMailData();
}

void MailProxy::MailReadRspd(const GC_Mail_Read_Rspd& reply) {
    PATCHABLE(MailProxy::MailReadRspd, reply);
    const auto read = std::ranges::find(mailDatas.MailDict, reply.mailId, &MailData::id);
    // The iterator is compared with the end before it is used, as the mail may have been removed
    // since the request.
    if (reply.errorCode != 0 || read == mailDatas.MailDict.end()) return;
    read->staus = E_MailStaus::READ;
    SaveLoaclMailData();
}

void MailProxy::UserFeedbackRspd(const GC_User_Feedback_Rspd& reply) {
    PATCHABLE(MailProxy::UserFeedbackRspd, reply);
    // A failed attempt leaves the time of the last successful feedback.
    if (reply.errorCode == 0) lastFeedbackServerTime = TimeUtils::ServerTime();
}

OFFER_FIELD(MailData::id);
OFFER_FIELD(MailData::mailContentDict);
OFFER_FIELD(MailData::staus);
OFFER_FIELD(MailData::accachment);
OFFER_FIELD(MailData::itemList);
OFFER_FIELD(MailData::createTime);
OFFER_FIELD(MailData::expiredTime);
OFFER(MailData::remainTime);
OFFER(MailData::Detail);
