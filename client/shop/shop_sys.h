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

// Controls the shop's windows and purchases. Also reveals rewards, shows the contents of chests, and exchanges gems for
// missing gold or runes.
class ShopSys : public Singleton<ShopSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- The shop page
    E_ShopSkipFrom skipShopFrom = E_ShopSkipFrom::NONE;  // why it was opened last
    // Opens the shop page at this tab, from anywhere.
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    void ShopSkipToTop() { isTopSought = true; }  // when the page opens next
    // Tells the open shop page to scroll to ShopProxy::shopType; a page that is just opening does so by itself. To have
    // all tabs redrawn, raise EVENT_SHOPDATA_REFRESH.
    engine::Event<> TabSought;
    bool isTopSought = false;
    // Called when the page hides: forgets the requested tab and why the page was opened.
    void LeaveShopPage();
    // Tells the player that gems (for the GOLD tab: gold) are missing, and opens the tab that sells them.
    void SeekGems(E_ShopOrderType tab);
    void RefreshShopView();
    void CheckShopRedPoint();

    // ---- Purchases
    // Buys for gold or gems. A player who has too little is led to the tab that sells more.
    void BuyCommodity(int shopId, E_ShopBuyType type, int itemId, E_CurrencyType currency, int price,
                      bool isClose = false);
    // Buys with real money. `shopId` is the offer that the player saw, though the shop may have changed since.
    void RechargeBuy(int shopId, E_OrderFrom from);
    // The origin to report for a purchase on the shop page.
    E_OrderFrom GetShopOrderFrom() const;
    void OpenFreeChest(int slot);  // 1 or 2
    // Asks the server, once for each login, for payments that the client doesn't know of.
    void CheckPayBalanceRqst();
    bool m_IsBuyBaseLevelPackge = false;  // the lobby shows the achievements next, and clears this
    // Exchange gems for gold or runes. `callBack` runs once the server has confirmed.
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack);
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack);

    // ---- Windows for single offers
    void ShowShopInfoView(int shopId, int itemId, E_ShopOrderType type, int count, int price, E_CurrencyType currency,
                          int pos);
    void HideShopInfoView(bool dispose);
    void ShowShopAvatarInfoView(const ShopHeadItem& head);
    // With `isSpecial`, `currencyType` is an item id instead of an E_CurrencyType.
    void ShowSureBuyItemView(int itemid, int count, int currencyType, int currencyValue,
                             const std::function<void()>& buy, bool isSpecial);
    void ShowPiggyInfoView();
    void HidePiggyInfoView();
    void PiggyBankStatusChange();  // shows the piggy bank's new progress in a small line
    void ShowDailyFortuneInfoView();
    void ShowFastPaymentView();
    // The season pass, the subscription and the month card. `orderFrom` tells their windows where the player came from.
    void ShowMazePassInfoView(E_OrderFrom from);
    void HideMazePassInfoView();
    void ShowVipInfoView(E_OrderFrom from);
    void ShowMonthCardView(E_OrderFrom from);
    E_OrderFrom orderFrom{};
    void PopBaseLevelDeatilView(float posY);

    // ---- Rewards
    // Reveal items that the player has received and already owns: out of a chest, card by card, or all at once.
    void ShowOpenChest(const std::vector<OneItem>& items, int chestId);
    void ShowGotItems(const std::vector<OneItem>& items);
    // Opens the next chest for a new rank, after the lobby has announced the rank. Returns false if there is none.
    bool OpenRankChest();
    void HideOpenBoxView();
    // Shows what a chest contains and, if it is for sale, its price.
    void ShowBoxInfoView(int chestId, bool isBuy, E_CurrencyType currencyType, int price,
                         const std::function<void()>& buyCallback);
    void ShowBoxInfoView(const BoxInfoData& info);
    void HideBoxInfoView(bool dispose);

  private:
    // Reveals the next items that arrived during another reveal or a fight.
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
    engine::Ref<engine::ui::Window> currView;  // the window with the offer that the player may buy
    bool m_isBuying = false;                   // a purchase awaits its reply
    bool checkPayBalanceFlag = false;
    std::string m_lastOrder;  // id of the last order that was passed to the store
    E_OrderFrom m_pageOrigin{};
};
