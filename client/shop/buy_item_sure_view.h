#pragma once

#include <functional>

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_BuyItemSureUI.h"

// Asks once more before anything with a price is bought.
class BuyItemSureView : public UIWindowBase<ShopUI::UI_BuyItemSureUI> {
  public:
    // `isSpecial`: the currency is an item's id.
    void SetData(int itemid, int count, int currencyType, int currencyValue, const std::function<void()>& callback,
                 bool isSpecial);

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void ShowPrice();
    void OnItemClick();
    int m_payment = 0, m_price = 0;  // an item's id, and how many of it
    std::function<void()> m_buy;
};
