#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "client/shop/shop_model.h"

// Holds the shop's catalogue, store prices and payments that are still to be confirmed (payment/payments.cpp).
class ShopProxy : public TSingletonHotfix<ShopProxy>, public IModleProx {
  public:
    ShopModel shopDatas;
    BoxInfoData boxInfoData;
    ShopInfoData shopInfoData;
    // The tab to which the shop page goes when it opens next; MAZE_PASS: none.
    E_ShopOrderType shopType = E_ShopOrderType::MAZE_PASS;
    // The last purchase. The row that finds itself here celebrates once, and sets it to -1.
    int LastBuyShopId = 0;
    E_ShopBuyType LastBuyShopType{};

    void OnEnter() override {}
    void Forget() override {
        shopDatas = {};
        boxInfoData = {};
        shopInfoData = {};
        shopType = E_ShopOrderType::MAZE_PASS;
        LastBuyShopId = 0;
        LastBuyShopType = {};
    }
    void GetShopData() {}
    void RefreshCardShop() {}
    bool CheckShopItemShow(E_ShopOrderType type) const { return false; }

    // The item that a currency is; -1 for none. And the way back.
    static int ItemOf(E_CurrencyType type);
    static E_CurrencyType CurrencyOf(int itemId);
    // The currency's picture; of ITEM that of `itemId`.
    std::string GetCurrencyUrl(E_CurrencyType type, int itemId) const;
    // The currency's picture and the number, for a rich text.
    std::string PriceText(E_CurrencyType type, int price) const;

    // ---- Real money
    // As the store tells it, else from the table's price in hundredths.
    std::string GetProductPriceStr(int shopId, int currencyValue) const { return {}; }
    // Before the discount, without a sign.
    std::string GetOriginPriceStr(int shopId, int originPrice, int sales) const { return {}; }
    // Asks on for a payment that the server hasn't confirmed.
    void CheckPay(int index) {}
};
