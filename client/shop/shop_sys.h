#pragma once

#include <functional>
#include <vector>

#include "client/core/system_registry.h"
#include "client/shop/shop_model.h"
#include "common/messages/rewards.h"

struct GC_Item_GemBuyCoin_Rspd;
struct GC_Item_GemBuyRune_Rspd;

// Drives the shop's windows and purchases, reveals rewards, tells what is in a chest, and changes gems into what is
// missing.
class ShopSys : public Singleton<ShopSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override { m_afterCoin = m_afterRune = {}; }

    // ---- The shop page
    E_ShopSkipFrom skipShopFrom = E_ShopSkipFrom::NONE;  // why it was opened last
    // From anywhere, at this tab.
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    void ShopSkipToTop() {}  // the next time
    // For who has too few gems.
    void SeekGems(E_ShopOrderType tab);
    void RefreshShopView() {}
    void CheckShopRedPoint() {}

    // ---- Purchases
    void BuyCommodity(int shopId, E_ShopBuyType type, int itemId, E_CurrencyType currency, int price,
                      bool isClose = false) {}
    // With real money. `shopId` is what the player saw, wherever it stands by now.
    void RechargeBuy(int shopId, E_OrderFrom from) {}
    E_OrderFrom GetShopOrderFrom() const { return E_OrderFrom::NONE; }
    void OpenFreeChest(int slot) {}  // 1 or 2
    void CheckPayBalanceRqst() {}
    bool m_IsBuyBaseLevelPackge = false;  // the lobby shows the achievements next, and clears it
    // `callBack` runs once the server has made the exchange.
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack);
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack);

    // ---- Windows about one thing
    void ShowShopInfoView(int shopId, int itemId, E_ShopOrderType type, int count, int price, E_CurrencyType currency,
                          int pos) {}
    void HideShopInfoView(bool dispose) {}
    void ShowShopAvatarInfoView(const ShopHeadItem& head) {}
    // `isSpecial`: the currency is an item's id.
    void ShowSureBuyItemView(int itemid, int count, int currencyType, int currencyValue,
                             const std::function<void()>& buy, bool isSpecial) {}
    void ShowPiggyInfoView();
    void HidePiggyInfoView() {}
    void PiggyBankStatusChange() {}  // tells in a small line how much fuller it is
    void ShowDailyFortuneInfoView() {}
    void ShowFastPaymentView() {}
    void ShowMazePassInfoView(E_OrderFrom from) {}
    void HideMazePassInfoView() {}
    // The subscription and the month card, which look here for where the player came from.
    void ShowVipInfoView(E_OrderFrom from);
    void ShowMonthCardView(E_OrderFrom from);
    E_OrderFrom orderFrom{};
    void PopBaseLevelDeatilView(float posY) {}

    // ---- Rewards
    // Shows what the player has just received: out of a chest, card by card, or all at once. It is his already.
    void ShowOpenChest(const std::vector<OneItem>& items, int chestId);
    void ShowGotItems(const std::vector<OneItem>& items);
    void HideOpenBoxView();
    // What a chest holds, and its price where it is for sale.
    void ShowBoxInfoView(int chestId, bool isBuy, E_CurrencyType currencyType, int price,
                         const std::function<void()>& buyCallback);
    void ShowBoxInfoView(const BoxInfoData& info);
    void HideBoxInfoView(bool dispose);

  private:
    // What came during a reveal or a fight.
    void ShowNextGift();
    void GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& reply);
    void GemBuyRuneRspd(const GC_Item_GemBuyRune_Rspd& reply);
    std::function<void()> m_afterCoin, m_afterRune;
};
