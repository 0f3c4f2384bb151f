#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_piggyInfoUI.h"

// The piggy bank's contents with its progress or, once it is full, its price.
class PiggyInfoView : public UIWindowBase<ShopUI::UI_piggyInfoUI> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
};
