#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_FastPaymentUI.h"

// Sells one pack of gems to players who lack gems after a fight.
class FastPaymentView : public UIWindowBase<ShopUI::UI_FastPaymentUI> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ShowOffer();
    void ShowBonus();
};
