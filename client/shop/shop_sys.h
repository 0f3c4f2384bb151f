#pragma once

#include <functional>
#include <vector>

#include "client/core/system_registry.h"
#include "client/shop/shop_model.h"
#include "common/messages/rewards.h"
#include "engine/base/ref.h"

namespace engine::ui {
class Window;
}
struct GC_Item_GemBuyCoin_Rspd;
struct GC_Item_GemBuyRune_Rspd;
struct GC_User_UnlockHead_Rspd;

// Drives the shop's windows and purchases, reveals rewards, tells what is in a chest, and changes gems into what is
// missing.
class ShopSys : public Singleton<ShopSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- The shop page
    E_ShopSkipFrom skipShopFrom = E_ShopSkipFrom::NONE;  // why it was opened last
    // From anywhere, at this tab.
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    void ShopSkipToTop() { isTopSought = true; }  // the next time
    // As the page opens, it goes to ShopProxy::shopType, or to its top. While it shows, it hears when another tab is
    // sought. EVENT_SHOPDATA_REFRESH tells it to build all tabs anew; replies about one of them it hears itself.
    engine::Event<> TabSought;
    bool isTopSought = false;
    // The page hides: nobody seeks anything there any more.
    void LeaveShopPage();
    // For who has too few gems.
    void SeekGems(E_ShopOrderType tab);
    void RefreshShopView();
    void CheckShopRedPoint();

    // ---- Purchases
    // For gold or gems. Who has too little is shown where to get more.
    void BuyCommodity(int shopId, E_ShopBuyType type, int itemId, E_CurrencyType currency, int price,
                      bool isClose = false);
    // With real money. `shopId` is what the player saw, wherever it stands by now.
    void RechargeBuy(int shopId, E_OrderFrom from);
    // For what is bought on the shop page.
    E_OrderFrom GetShopOrderFrom() const;
    void OpenFreeChest(int slot);  // 1 or 2
    // Whether there is a payment that the game has never heard of; once for each login.
    void CheckPayBalanceRqst();
    bool m_IsBuyBaseLevelPackge = false;  // the lobby shows the achievements next, and clears it
    // `callBack` runs once the server has made the exchange.
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack);
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack);

    // ---- Windows about one thing
    void ShowShopInfoView(int shopId, int itemId, E_ShopOrderType type, int count, int price, E_CurrencyType currency,
                          int pos);
    void HideShopInfoView(bool dispose);
    void ShowShopAvatarInfoView(const ShopHeadItem& head);
    // `isSpecial`: the currency is an item's id.
    void ShowSureBuyItemView(int itemid, int count, int currencyType, int currencyValue,
                             const std::function<void()>& buy, bool isSpecial);
    void ShowPiggyInfoView();
    void HidePiggyInfoView();
    void PiggyBankStatusChange();  // tells in a small line how much fuller it is
    void ShowDailyFortuneInfoView();
    void ShowFastPaymentView();
    // The season pass, the subscription and the month card, which look here for where the player came from.
    void ShowMazePassInfoView(E_OrderFrom from);
    void HideMazePassInfoView();
    void ShowVipInfoView(E_OrderFrom from);
    void ShowMonthCardView(E_OrderFrom from);
    E_OrderFrom orderFrom{};
    void PopBaseLevelDeatilView(float posY);

    // ---- Rewards
    // Shows what the player has just received: out of a chest, card by card, or all at once. It is his already.
    void ShowOpenChest(const std::vector<OneItem>& items, int chestId);
    void ShowGotItems(const std::vector<OneItem>& items);
    // The chest of a new rank, once that rank has been celebrated; false when there is none.
    bool OpenRankChest();
    void HideOpenBoxView();
    // What a chest holds, and its price where it is for sale.
    void ShowBoxInfoView(int chestId, bool isBuy, E_CurrencyType currencyType, int price,
                         const std::function<void()>& buyCallback);
    void ShowBoxInfoView(const BoxInfoData& info);
    void HideBoxInfoView(bool dispose);

  private:
    // What came during a reveal or a fight.
    void ShowNextGift();
    void LookForBaskets();
    template <class Window>
    void ShowPurchaseWindow();
    void HidePurchaseWindow();
    void CatchUp();
    void ShopBuyRspd(const GC_Shop_Buy_Rspd& reply);
    void PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply);
    void ShopDataRspd(const GC_Shop_Data_Rspd& reply);
    void ShopFreeChestRspd(const GC_Shop_FreeChest_Rspd& reply);
    void ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply);
    void ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply);
    void UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply);
    void PayOrderRspd(const GC_Pay_Order_Rspd& reply);
    void PayBalanceRspd(const GC_Pay_Balance_Rspd& reply);
    void GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& reply);
    void GemBuyRuneRspd(const GC_Item_GemBuyRune_Rspd& reply);
    std::function<void()> m_afterCoin, m_afterRune;
    engine::Ref<engine::ui::Window> currView;  // where a purchase may begin
    bool m_isBuying = false;                   // and has no answer yet
    bool checkPayBalanceFlag = false;
    std::string m_lastOrder;  // that the store was asked about
    E_OrderFrom m_pageOrigin{};
};
