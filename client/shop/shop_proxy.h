#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/shop/shop_model.h"

struct GC_Pay_Balance_Rspd;
struct GC_Pay_Order_Rspd;
struct GC_Season_Data_Rspd;

// Holds the shop's offers, the app store's prices, and unconfirmed payments (see payment/payments.cpp).
class ShopProxy : public TSingletonHotfix<ShopProxy>, public IModleProx {
  public:
    ShopModel shopDatas;
    BoxInfoData boxInfoData;
    ShopInfoData shopInfoData;
    // The tab to which the shop page scrolls when it opens next; MAZE_PASS means none.
    E_ShopOrderType shopType = E_ShopOrderType::MAZE_PASS;
    // The last purchase: a shop id, or a hero id for cards. The bought offer plays an effect once, and then sets the id
    // to -1.
    int LastBuyShopId = 0;
    E_ShopBuyType LastBuyShopType{};

    void OnEnter() override;
    void Forget() override;
    void GetShopData();
    void RefreshCardShop();
    bool CheckShopItemShow(E_ShopOrderType type) const;

    // Returns the item id of a currency, or -1 if it has none.
    static int ItemOf(E_CurrencyType type);
    // Returns the currency that an item stands for, or ITEM if the item is no currency.
    static E_CurrencyType CurrencyOf(int itemId);
    // Returns the URL of the currency's icon, or of the item's icon for ITEM. Real money has a currency sign instead.
    std::string GetCurrencyUrl(E_CurrencyType type, int itemId) const;
    // Returns the price with the currency's icon, as rich text.
    std::string PriceText(E_CurrencyType type, int price) const;

    // ---- Real money
    // Returns the price that the app store has reported, or else `currencyValue`, which is in hundredths.
    std::string GetProductPriceStr(int shopId, int currencyValue) const;
    // Returns the price before the discount, without a currency sign.
    std::string GetOriginPriceStr(int shopId, int originPrice, int sales) const;
    // Asks the server again to confirm the payment at this position of payDataList.
    void CheckPay(int index);

  private:
    void ShopDataRspd(const GC_Shop_Data_Rspd& reply);
    void SetShopDatas(const GC_Shop_Data_Rspd& shop);
    void SetPiggyChestData(const ShopPiggy& piggy);
    void PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply);
    void ShopBuyRspd(const GC_Shop_Buy_Rspd& reply);
    void ShopFreeChestRspd(const GC_Shop_FreeChest_Rspd& reply);
    void ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply);
    void ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply);
    void MazeDataRspd(const GC_Season_Data_Rspd& reply);
    void UpdateRemainTime();

    // ---- Real money
    void ListenForPayments();
    void PayOrderRspd(const GC_Pay_Order_Rspd& reply);
    void PayFinish(const std::string& data);
    void PayBalanceRqst(const std::string& purchase, const std::string& productId);
    void PayBalanceRspd(const GC_Pay_Balance_Rspd& reply);
    void AskAgain();
    void LoadLocalPayData();
    void AddPayData(const std::string& entry);
    void SavePayData();
    void AllProductPriceData(const std::string& data);
    std::string GetProductPriceStrByShopId(int shopId) const;

    std::string GameOrderId;               // id of the last order
    std::vector<std::string> payDataList;  // payments that the store has reported and the server hasn't confirmed
    int checkIndex = 0;                    // position in payDataList of the payment to confirm next
    std::map<std::string, std::string> productPriceDict;
    // The payment that a timer asks the server to confirm. Until the store has reported it, m_askedPurchase is empty.
    std::string m_askedPurchase, m_askedProduct;
    bool m_isAsking = false;
};
