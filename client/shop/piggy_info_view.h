#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_piggyInfoUI.h"

// Shows the piggy bank's contents and its progress. Once it is full, shows its price instead of the progress.
class PiggyInfoView : public UIWindowBase<ShopUI::UI_piggyInfoUI> {
  protected:
    void OnInit() override;
    void OnShown() override;
};
