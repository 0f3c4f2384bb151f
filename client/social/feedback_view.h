#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_feedbackView.h"

// Lets the player write to the developers. The text is kept until it has been sent, even if the window closes.
class FeedbackView : public UIWindowBase<MailUI::UI_feedbackView> {
  public:
    void ClearFeedbackTxt();

  protected:
    void OnInit() override;

  private:
    void KeepDraft();
    void CheckSendBtnEnable();
    void SendFeedBack();
};
