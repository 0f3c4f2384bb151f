#pragma once

#include <functional>
#include <vector>

#include "client/core/system_registry.h"
#include "common/enums.h"
#include "common/messages/rewards.h"

struct BoxInfoData;
struct GC_Item_GemBuyCoin_Rspd;
struct GC_Item_GemBuyRune_Rspd;

enum class EGemBuyCoin;
enum class E_OrderFrom;
enum class E_ShopOrderType { BOX = 5, GEMS = 9, GOLD = 10 };
enum class E_ShopSkipFrom { NONE = 0 };

// Drives the shop windows and purchases. So far it reveals rewards, tells what is in a chest, and changes gems into
// what is missing.
class ShopSys : public Singleton<ShopSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override { m_afterCoin = m_afterRune = {}; }
    // Until there is a shop, both tell where else things come from.
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    // The subscription and the month card, which look here for where the player came from; the full piggy bank.
    void ShowVipInfoView(E_OrderFrom from);
    void ShowMonthCardView(E_OrderFrom from);
    void ShowPiggyInfoView();
    E_OrderFrom orderFrom{};
    // For who has too few gems.
    void SeekGems(E_ShopOrderType tab);
    // `callBack` runs once the server has made the exchange.
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack);
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack);
    void CheckShopRedPoint() {}
    void CheckPayBalanceRqst() {}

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
