#pragma once

#include <string>

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_LimitedChargeView.h"

struct LimitedPackage;

// Sells packages that are available for some hours. Shows one package at a time, with a tab for each.
class LimitedChargeView : public OfferWindow<BattleMainUI::UI_LimitedChargeView> {
  public:
    // Shows the selected package, or else the first one. Closes the window if there are no packages.
    void SetData() override;

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void Select(int index);
    void setChargeReward(const LimitedPackage& package);
    void SetBattleChestCountDownText();

    int m_CurSelectIndex = 0;
    int m_shopId = 0;  // shop id of the selected package
};
