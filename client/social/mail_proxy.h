#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/social/mail_data.h"
#include "common/messages/social.h"

// The player's letter box, as the server last told it, and what he writes to the makers. A copy on the device shows it
// at once at the next login.
class MailProxy : public TSingletonHotfix<MailProxy>, public IModleProx {
  public:
    MailModel mailDatas;
    int64_t lastFeedbackServerTime = 0;  // when the makers last got his words, Unix second

    void OnEnter() override;
    void Forget() override;
    void saveData() override;

    // Null for one that isn't there.
    const MailData* GetMailData(int mailId) const;
    int GetMailMaxId() const;
    // Those that want the player first, then the newest.
    std::vector<int> GetMailDataSortedKeys() const;
    // Letters that want him. EVENT_MAIL_RED_POINT tells when that changes.
    int UnreadCount() const;
    // Something can be collected.
    bool isCliam() const;
    // Takes away those whose time is over, and tells whether there were any.
    bool checkExpiredMail();

    void MailListRqst();
    void ReadMail(int mailId);
    void ClaimMailAttachment(int mailId);  // 0: of all letters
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

    bool m_isOld = false;  // the next list takes the place of all that is here
};
