#pragma once

#include "client/payment/pass_window.h"
#include "ui_packages/ShopUI/UI_VipInfoView.h"

// The subscription: what it brings, and its price.
class VipInfoView : public PassWindow<ShopUI::UI_VipInfoView> {
  public:
    void setData() override;

  protected:
    void OnInit() override;

  private:
    void OpenAgreement();
};
