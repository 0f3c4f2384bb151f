#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_littleheroitem.h"
#include "ui_packages/Guild/UI_UserSampleInfoView.h"

// A small card with another player's heroes, beside the row that was tapped.
class UserSampleInfoView : public UIWindowBase<Guild::UI_UserSampleInfoView> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;

  private:
    void HeroRender(int index, Guild::UI_littleheroitem& card);
};
