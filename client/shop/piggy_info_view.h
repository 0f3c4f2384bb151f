#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_piggyInfoUI.h"

// The piggy bank from near: how full it is, and once it is, what breaking it open costs.
class PiggyInfoView : public UIWindowBase<ShopUI::UI_piggyInfoUI> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
};
