#pragma once

#include <functional>

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_BuyItemSureUI.h"

// Asks the player to confirm a purchase that is paid with gold, gems or another item.
class BuyItemSureView : public UIWindowBase<ShopUI::UI_BuyItemSureUI> {
  public:
    // If `isSpecial` is set, `currencyType` is an item id instead of an E_CurrencyType.
    void SetData(int itemid, int count, int currencyType, int currencyValue, const std::function<void()>& callback,
                 bool isSpecial);

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void ShowPrice();
    void OnItemClick();
    int m_payment = 0, m_price = 0;  // id and number of the items to pay with
    std::function<void()> m_buy;
};
