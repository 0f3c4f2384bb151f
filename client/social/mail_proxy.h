#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/social/mail_data.h"
#include "common/messages/social.h"

// Holds the player's mails, and sends their feedback. With the copy on the device, the mails are visible immediately
// after a login.
class MailProxy : public TSingletonHotfix<MailProxy>, public IModleProx {
  public:
    MailModel mailDatas;
    int64_t lastFeedbackServerTime = 0;  // Unix second of the last feedback
    std::string feedbackDraft;           // what the player has written, but not sent yet

    void OnEnter() override;
    void Forget() override;
    void saveData() override;

    // Returns null if there is no mail with this id.
    const MailData* GetMailData(int mailId) const;
    int GetMailMaxId() const;
    // Returns the ids of all mails: first those that need attention, and in both groups the newest first.
    std::vector<int> GetMailDataSortedKeys() const;
    // Returns the number of mails that need attention. EVENT_MAIL_RED_POINT announces changes.
    int UnreadCount() const;
    // Returns whether a mail has items to collect.
    bool isCliam() const;
    // Deletes expired mails, and returns whether there were any.
    bool checkExpiredMail();

    void MailListRqst();
    void ReadMail(int mailId);
    void ClaimMailAttachment(int mailId);  // 0: of all mails
    void DeleteMail(int mailId);
    void SendFeedback(const std::string& feedbackStr);

    void SetMailDatas(const std::vector<OneMail>& mails);
    void SetMailData(const OneMail& mail, bool savedata);
    void SaveLoaclMailData();

  private:
    void ReloadLoaclMailData();
    void LoadLoaclMailData();
    void CatchUp();
    void MailListRspd(const GC_Mail_List_Rspd& reply);
    void MailClaimedRspd(const GC_Mail_Claimed_Rspd& reply);
    void MailDeleteRspd(const GC_Mail_Delete_Rspd& reply);
    void MailReadRspd(const GC_Mail_Read_Rspd& reply);
    void UserFeedbackRspd(const GC_User_Feedback_Rspd& reply);

    bool m_isOld = false;  // the mails may be out of date, so request all of them
};
