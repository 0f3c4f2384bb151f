#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/LoadingUI/UI_NoticeView.h"

// The notice of the gate server, shown once in a run before the login. The start of the game goes on when it closes.
class NoticeView : public UIWindowBase<LoadingUI::UI_NoticeView> {
  public:
    void SetData();

  protected:
    void OnInit() override { CloseBy({mContentPane()->m_cover}); }
    void OnShown() override;
    void OnHide() override;

  private:
    void OnClickLink(const std::string& target);
};
