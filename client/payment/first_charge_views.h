#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_DaillyOfferUI.h"
#include "ui_packages/BattleMainUI/UI_FirstChargeView.h"

// Sells the offer for a player's first purchase. It can be bought once.
class FirstChargeView : public OfferWindow<BattleMainUI::UI_FirstChargeView> {
  public:
    // Closes the window if the offer isn't on sale.
    void SetData() override;

  protected:
    void OnInit() override;

  private:
    void setChargeReward();
    void setDailyReward();
    // Switches whether the window may open by itself.
    void SetDefaultShowView();
};

// Shows the gift that players can take each day after they have bought the first offer.
class DaillyOfferView : public OfferWindow<BattleMainUI::UI_DaillyOfferUI> {
  public:
    void SetData() override;

  protected:
    void OnInit() override;
};
