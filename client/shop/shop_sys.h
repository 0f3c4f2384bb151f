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
    E_ShopSkipFrom skipShopFrom = E_ShopSkipFrom::NONE;  // why the page was opened last
    // Closes all dialogs and opens the shop page at this tab.
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    // Makes the open shop page scroll to ShopProxy::shopType. A page that is just opening does so without this event.
    engine::Event<> TabSought;
    // Runs when the page hides. Forgets the requested tab and why the page was opened.
    void LeaveShopPage();
    float pagePosition = 0;                     // how far the player had scrolled down when the page closed
    void ShopSkipToTop() { pagePosition = 0; }  // makes the page open at its top the next time
    // Shows a hint that gems are missing, or gold if `tab` is GOLD. Then opens this tab.
    void SeekGems(E_ShopOrderType tab);
    void RefreshShopView();
    void CheckShopRedPoint();

    // ---- Purchases
    // Buys an offer for gold or gems. If the player has too little, opens the tab that sells more.
    void BuyCommodity(int shopId, E_ShopBuyType type, int itemId, E_CurrencyType currency, int price,
                      bool isClose = false);
    // Buys an offer that costs real money. `from` tells the server where the player found the offer.
    void RechargeBuy(int shopId, E_OrderFrom from);
    // Returns the `from` to pass for a purchase on the shop page.
    E_OrderFrom GetShopOrderFrom() const;
    void OpenFreeChest(int slot);  // 1 or 2
    // Asks the server, once after each login, for payments that this device doesn't know of.
    void CheckPayBalanceRqst();
    bool m_IsBuyBaseLevelPackge = false;  // makes the lobby open the achievements next
    // Exchange gems for gold or runes. `callBack` runs once the server has confirmed the exchange.
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack);
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack);

    // ---- Windows for single offers
    void ShowShopInfoView(int shopId, int itemId, E_ShopOrderType type, int count, int price, E_CurrencyType currency,
                          int pos);
    void HideShopInfoView(bool dispose);
    void ShowShopAvatarInfoView(const ShopHeadItem& head);
    // If `isSpecial` is set, `currencyType` is an item id instead of an E_CurrencyType.
    void ShowSureBuyItemView(int itemid, int count, int currencyType, int currencyValue,
                             const std::function<void()>& buy, bool isSpecial);
    void ShowPiggyInfoView();
    void HidePiggyInfoView();
    void PiggyBankStatusChange();  // briefly shows the piggy bank's new progress
    void ShowDailyFortuneInfoView();
    void ShowFastPaymentView();
    // Open the season pass, the subscription and the month card. `orderFrom` is the place where the player came from.
    void ShowMazePassInfoView(E_OrderFrom from);
    void HideMazePassInfoView();  // runs when the player has bought the season pass
    void ShowVipInfoView(E_OrderFrom from);
    void ShowMonthCardView(E_OrderFrom from);
    E_OrderFrom orderFrom{};
    void PopBaseLevelDeatilView(float posY);

    // ---- Rewards
    // Shows items that the player has just received: one by one out of the chest, or all together if `chestId` is 0.
    void ShowOpenChest(const std::vector<OneItem>& items, int chestId);
    void ShowGotItems(const std::vector<OneItem>& items);
    // Opens the next chest that the player got for a new rank. Returns false if there is none.
    bool OpenRankChest();
    void HideOpenBoxView();
    // Shows what a chest contains and, if it is for sale, its price.
    void ShowBoxInfoView(int chestId, bool isBuy = false, E_CurrencyType currencyType = E_CurrencyType::NONE,
                         int price = 0, const std::function<void()>& buyCallback = {});
    void ShowBoxInfoView(const BoxInfoData& info);
    void HideBoxInfoView(bool dispose);

  private:
    // Shows the next received items that had to wait for the end of a fight, or until other items were shown.
    void ShowNextGift();
    void LookForBaskets();
    template <class Window>
    void ShowPurchaseWindow();
    void HidePurchaseWindow();
    void CloseBoughtOffer();
    void CatchUp();
    void ShopBuyRspd(const GC_Shop_Buy_Rspd& reply);
    void PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply);
    void ShopDataRspd(const GC_Shop_Data_Rspd& reply);
    void ShopFreeChestRspd(const GC_Shop_FreeChest_Rspd& reply);
    void ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply);
    void ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply) {}  // the page redraws itself
    void UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply);
    void PayOrderRspd(const GC_Pay_Order_Rspd& reply);
    void PayBalanceRspd(const GC_Pay_Balance_Rspd& reply);
    void GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& reply);
    void GemBuyRuneRspd(const GC_Item_GemBuyRune_Rspd& reply);
    std::function<void()> m_afterCoin, m_afterRune;
    engine::Ref<engine::ui::Window> currView;  // the open window of an offer
    engine::Ref<engine::ui::Window> m_bought;  // the window in which the player has bought something last
    bool m_isBuying = false;                   // a purchase awaits its reply
    bool checkPayBalanceFlag = false;
    E_OrderFrom m_pageOrigin{};
};
