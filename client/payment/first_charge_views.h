#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_DaillyOfferUI.h"
#include "ui_packages/BattleMainUI/UI_FirstChargeView.h"

// The welcome basket, which can be bought once.
class FirstChargeView : public OfferWindow<BattleMainUI::UI_FirstChargeView> {
  public:
    // Closes the window once the offer is over.
    void SetData();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void setChargeReward();
    void setDailyReward();
    void SetDefaultShowView();
};

// What each morning brings to who has bought it.
class DaillyOfferView : public OfferWindow<BattleMainUI::UI_DaillyOfferUI> {
  public:
    void SetData();

  protected:
    void OnInit() override;
    void OnShown() override;
};
