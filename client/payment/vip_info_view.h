#pragma once

#include "client/payment/pass_window.h"
#include "ui_packages/ShopUI/UI_VipInfoView.h"

// Sells the subscription ("vip"), and shows its benefits.
class VipInfoView : public PassWindow<ShopUI::UI_VipInfoView> {
  public:
    void setData() override;

  protected:
    void OnInit() override;

  private:
    void OpenAgreement();
};
