#pragma once

#include <map>
#include <memory>

#include "client/lobby/main_view.h"
#include "client/shop/shop_item_base.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_ShopUI.h"
#include "ui_packages/ShopUI/UI_ShopUICom.h"

struct GC_Activity_Data_Rspd;
struct GC_Ad_End_Rspd;
struct GC_Shop_Buy_Rspd;
struct GC_Shop_CardRefresh_Rspd;
struct GC_Shop_FreeChestData_Rspd;
struct GC_Shop_PiggyData_Rspd;
struct GC_User_UnlockHead_Rspd;

// The shop page of the lobby. At the top are banners for the fortune chest and the level package. Below them is a tab
// for each kind of offer that is open, in the order of E_ShopOrderType.
class ShopView : public UIWindowBase<ShopUI::UI_ShopUI>, public LobbyPage {
  public:
    // A tab for each kind of offer that is open.
    std::map<E_ShopOrderType, std::unique_ptr<ShopItemBase>> items;
    bool isSkip = true;  // the page still has to scroll to the requested tab

    // Redraw all tabs, or one of them. What the player sees stays at its position on the screen.
    void RefreshItem();
    void RefreshItem(E_ShopOrderType type);
    void RemoveItem(E_ShopOrderType type);
    void ClearTypeItem();
    void UpdateRemainTime();
    void skipToView(E_ShopOrderType shopType, bool ani);
    void skipToTop();  // only scripts call it
    void CrossMovie(MovieType type) override;
    // Builds the most frequent tabs in advance, while the loading screen's bar moves on from `loadingview` percent.
    engine::Routine preLoadCom(int loadingview);
    // Redraws the banners of the fortune chest and the level package.
    void RefreshFortuneChest();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    ShopItemBase* TabOf(E_ShopOrderType type);
    void PlaceTabs();
    void SetLevelPackgeInfo();
    void LoadVfx();
    void TabSought();
    void OnSwipeGesture(engine::Vec2 way);
    void ShopBuyRspd(const GC_Shop_Buy_Rspd& reply);
    void PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply);
    void ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply);
    void ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply);
    void UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply);
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
    void HeroesChanged();
    void LotteryRefresh();

    bool isPlay = false;  // the fortune chest's cards are flipping
};
