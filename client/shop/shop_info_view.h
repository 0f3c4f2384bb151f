#pragma once

#include <vector>

#include "client/shop/shop_model.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "engine/scene/routine.h"
#include "ui_packages/ShopUI/UI_buyCardItemVfx.h"
#include "ui_packages/ShopUI/UI_ShopInfoUI.h"

// Cards of one hero, or a pack of gold, from near. Cards that were bought fly to the heroes.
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
    // Others may have taken the place of these cards.
    void HideWhenGone();
    void ItemNewRspd(const GC_Item_New_Rspd& reply);
    void BuyCards();
    void BuyGold();
    ShopUI::UI_buyCardItemVfx* GetCardItem();
    void RemoveCardItem(ShopUI::UI_buyCardItemVfx* item);

    std::vector<ShopUI::UI_buyCardItemVfx*> pool;  // of those that don't fly; the content owns them
    engine::RoutineHandle m_DelayTimeCor;          // until it closes behind the flying cards
    bool m_isNewHero = false;                      // whose cards he has just bought
};
