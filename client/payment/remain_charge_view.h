#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_remainBuyItem.h"
#include "ui_packages/BattleMainUI/UI_RemainChargeView.h"
#include "ui_packages/BattleMainUI/UI_remainweekItem.h"

// Sells daily packages, which cost real money. A second page sells weekly packages, which cost gold or gems.
class RemainChargeView : public OfferWindow<BattleMainUI::UI_RemainChargeView> {
  public:
    // Updates the visible page. Closes the window if there are no daily packages.
    void RefreshUI();
    // Buys a weekly package. If the player lacks gold, offers to buy it with gems.
    void OnItemClick(int packageId);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ShowWeek();
    void SetDayInfo();
    void ShopItemRender(int index, BattleMainUI::UI_remainBuyItem& row);
    void SetGoods(BattleMainUI::UI_remainBuyItem& row, const LimitedTimePackage& package);
    void PlayItemListAnim();
    void WeekItemRenderer(int index, BattleMainUI::UI_remainweekItem& row);
    void Ask(int index);
    void UpdateTime();
};
