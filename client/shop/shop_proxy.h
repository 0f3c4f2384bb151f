#pragma once

#include <functional>
#include <optional>
#include <string>

#include "client/core/system_registry.h"
#include "common/enums.h"

struct PiggyChestData {
    bool opening = false;
    int progress = 0, progressMax = 0;
};

// What is on sale; what isn't there isn't offered.
struct ShopModel {
    std::optional<PiggyChestData> piggyChestData;
    bool vipOpening = false, monthCardOpening = false;
};

// What a window about a chest's contents shows.
struct BoxInfoData {
    int shopId = 0, itemId = 0;
    int minGold = 0, maxGold = 0, minGems = 0, maxGems = 0;
    int cardCount = 0, rareCardCount = 0, taleCardCount = 0;
    bool isBuy = false;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int price = 0;
    std::function<void()> BuyCallback;  // none: an ordinary purchase
};

// Holds the shop catalogue, store prices and pending payments. Filling them is still to come.
class ShopProxy : public TSingletonHotfix<ShopProxy>, public IModleProx {
  public:
    ShopModel shopDatas;
    BoxInfoData boxInfoData;

    void OnEnter() override {}
    void Forget() override {
        shopDatas = {};
        boxInfoData = {};
    }
    void CheckPay(int index) {}
    // The item that a currency is; -1 for none.
    static int ItemOf(E_CurrencyType type);
    // The currency's picture; of ITEM that of `itemId`.
    std::string GetCurrencyUrl(E_CurrencyType type, int itemId) const;
    // The currency's picture and the number, for a rich text.
    std::string PriceText(E_CurrencyType type, int price) const;
};
