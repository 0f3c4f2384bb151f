#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/common/UI_RewardDetailView.h"

// A small tip that lists where an amount came from. A touch anywhere closes it.
class RewardDetailView : public UIWindowBase<common::UI_RewardDetailView> {
  public:
    void SetItemData();

  protected:
    void OnInit() override { CloseBy({mContentPane()->m_cover}); }
    void OnShown() override;
};
