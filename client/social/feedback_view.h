#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_feedbackView.h"

// Lets the player write to the developers. The text stays in the window until it has been sent.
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
