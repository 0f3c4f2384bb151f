#pragma once

#include "client/payment/pass_window.h"
#include "ui_packages/ShopUI/UI_MonthCardInfoView.h"

// Sells the month card, and shows its benefits and the time left.
class MonthCardInfoView : public PassWindow<ShopUI::UI_MonthCardInfoView> {
  public:
    void setData() override;
    // Writes the seconds left into a text. Only scripts use it, for a countdown in this window.
    void SetCountDownText(ui::TextField* text, int time);
};
