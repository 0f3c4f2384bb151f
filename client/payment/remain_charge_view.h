#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_remainBuyItem.h"
#include "ui_packages/BattleMainUI/UI_RemainChargeView.h"
#include "ui_packages/BattleMainUI/UI_remainweekItem.h"

// Packages for money, new ones each day, and on a second page those of the week for game money.
class RemainChargeView : public OfferWindow<BattleMainUI::UI_RemainChargeView> {
  public:
    // Draws the page that shows. Closes the window once there are no packages for the day.
    void RefreshUI();
    // Buys a package of the week, or offers gems for what the player lacks.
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
