#pragma once

#include "client/payment/pass_window.h"
#include "ui_packages/ShopUI/UI_MonthCardInfoView.h"

// The month card: what it brings, its price, and how long it still lasts.
class MonthCardInfoView : public PassWindow<ShopUI::UI_MonthCardInfoView> {
  public:
    void setData() override;
    // For scripts that have a text of this window count down: writes the seconds left.
    void SetCountDownText(ui::TextField* text, int time);
};
