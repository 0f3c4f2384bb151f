#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/LoadingUI/UI_NoticeView.h"

// The gate server's notice, shown once a run before the login. However it closes, the way into the game goes on.
class NoticeView : public UIWindowBase<LoadingUI::UI_NoticeView> {
  public:
    NoticeView() { CloseOnEscape(); }
    void SetData();

  protected:
    void OnShown() override;
    void OnHide() override;

  private:
    void OnClickLink(const std::string& target);
};
