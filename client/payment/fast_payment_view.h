#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_FastPaymentUI.h"

// One pack of gems, for whoever runs out of them after a fight.
class FastPaymentView : public UIWindowBase<ShopUI::UI_FastPaymentUI> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ShowOffer();
    void ShowBonus();
};
