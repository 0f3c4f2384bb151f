#pragma once

#include "client/core/system_registry.h"
#include "common/messages/social.h"

// Opens the windows of the mails and of the feedback. Keeps them and the lobby's badge ("red point") up to date.
class MailSys : public TSingletonHotfix<MailSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowMailView();
    void ShowMailInfoView(int mailId);
    void ShowFeedbackView();
    void ReflashMailView();
    void RefalshMailInfoView();
    // Tells the lobby how many mails need attention.
    void CheckMailRedPoint();
    void LoadLocalMailData();
    // Runs when the heartbeat announces new mails.
    void RecMailEventsRqst();

  private:
    void DropExpired();
    void MailListRspd(const GC_Mail_List_Rspd& reply);
    void MailClaimedRspd(const GC_Mail_Claimed_Rspd& reply);
    void MailDeleteRspd(const GC_Mail_Delete_Rspd& reply);
    void MailReadRspd(const GC_Mail_Read_Rspd& reply);
    void UserFeedbackRspd(const GC_User_Feedback_Rspd& reply);
};
