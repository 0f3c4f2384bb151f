#pragma once

#include "client/shop/shop_model.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"
#include "engine/scene/routine.h"
#include "ui_packages/ShopUI/UI_buyCardItemVfx.h"
#include "ui_packages/ShopUI/UI_ShopInfoUI.h"

// Sells cards of one hero, or a pack of gold. Bought cards fly to the heroes tab of the lobby.
class ShopInfoView : public UIWindowBase<ShopUI::UI_ShopInfoUI> {
  public:
    void PlayBuyCardAni(int cardId, int Count);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void Close();
    void ShowPrice();
    void ShowCards(const ShopInfoData& offer);
    void ShowGold(const ShopInfoData& offer);
    // Closes the window if the shop no longer offers the cards that it shows.
    void HideWhenGone();
    void ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply);
    void ItemNewRspd(const GC_Item_New_Rspd& reply);
    void BuyCards();
    void BuyGold();
    ShopUI::UI_buyCardItemVfx* GetCardItem();
    void RemoveCardItem(ShopUI::UI_buyCardItemVfx* item);

    engine::RoutineHandle m_DelayTimeCor;  // closes the window once the bought cards have flown off
    bool m_isNewHero = false;              // the bought cards have unlocked a new hero
};
