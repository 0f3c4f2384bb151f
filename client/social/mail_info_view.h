/*
 * A window for a single mail, chosen by SetMailData and shown in its current state by RefreshView.
 */
#pragma once

#include <string>
#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_mailInfoView.h"

struct MailData;

class MailInfoView : public UIWindowBase<MailUI::UI_mailInfoView> {
  public:
    // Closes the window if the mail no longer exists.
    void SetMailData(int mailId);
    void RefreshView();
    void DeleteBtnClickRemainTime(int seconds);

  protected:
    void OnInit() override;

  private:
    void AddClickEvent(const MailData& mail);
    void OnClickLink(const std::string& target);

    std::vector<MailUI::UI_attachmentItem*> attachmentItemList;
    // Only the id is kept, so each refresh takes the mail's current data from MailProxy.
    int currMailId = 0;
};
