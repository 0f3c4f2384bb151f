#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_feedbackView.h"

// The player writes to the makers. What he wrote stays until it is sent.
class FeedbackView : public UIWindowBase<MailUI::UI_feedbackView> {
  public:
    void ClearFeedbackTxt();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }

  private:
    void CheckSendBtnEnable();
    void SendFeedBack();
};
