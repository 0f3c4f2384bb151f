#pragma once

#include <string>

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_LimitedChargeView.h"

struct LimitedPackage;

// Packages that stay for a while, one at a time. Tabs choose between them.
class LimitedChargeView : public OfferWindow<BattleMainUI::UI_LimitedChargeView> {
  public:
    // Keeps the package that the player looks at, or shows the first one. Closes the window when none is left.
    void SetData();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void Select(int index);
    void setChargeReward(const LimitedPackage& package);
    void SetBattleChestCountDownText();

    int m_CurSelectIndex = 0;
    int m_shopId = 0;  // of the package that shows
};
