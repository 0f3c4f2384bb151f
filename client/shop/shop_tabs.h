#pragma once

#include "client/activities/activity_model.h"
#include "client/shop/shop_item_base.h"
#include "ui_packages/ShopUI/UI_avatarCom.h"
#include "ui_packages/ShopUI/UI_boxCom.h"
#include "ui_packages/ShopUI/UI_cardCom.h"
#include "ui_packages/ShopUI/UI_currencyCom.h"
#include "ui_packages/ShopUI/UI_currencyItemCom.h"
#include "ui_packages/ShopUI/UI_freeBox.h"
#include "ui_packages/ShopUI/UI_luckyShopItem.h"
#include "ui_packages/ShopUI/UI_mazeCom.h"
#include "ui_packages/ShopUI/UI_pigBox.h"
#include "ui_packages/ShopUI/UI_recommendCom.h"
#include "ui_packages/ShopUI/UI_subscribeCom.h"
#include "ui_packages/ShopUI/UI_supplyGiftCom.h"
#include "ui_packages/ShopUI/UI_VipCom.h"

// Gives a shop tab typed access to its layout.
template <class T>
class ShopTab : public ShopItemBase {
  public:
    using Layout = T;

  protected:
    T& com() const { return static_cast<T&>(*gCom); }
};

// ---- Chests (chest_tabs.cpp)

// Two free chests every few hours, and another one for watching a video.
class freeBoxUI : public ShopTab<ShopUI::UI_freeBox> {
  public:
    void RefreshGCom() override;
};
// A package that costs real money, on sale for a limited time after the player has reached a new rank.
class RankBoxUI : public ShopTab<ShopUI::UI_recommendCom> {
  public:
    void RefreshGCom() override;
    void SetCountDownText(ui::TextField* text, int time) override;

  private:
    void ShwoChestInfo(int ChestId);
    int m_shownChest = 0;
};
// The tab of the chests ("boxes") that cost gems.
class BoxShopUI : public ShopTab<ShopUI::UI_boxCom> {
  public:
    void RefreshGCom() override;

  private:
    void SetBoxItemInfo(const ShopChestItem& data, ShopUI::UI_boxItemCom& boxCom, int unlockRank);
    void SetFortuneChest(ShopUI::UI_boxItemCom& boxCom);
};

// ---- Items (item_tabs.cpp)

class CardShopUI : public ShopTab<ShopUI::UI_cardCom> {
  public:
    void RefreshGCom() override;

  private:
    void RenderListItem(int index, ShopUI::UI_cardItemCom& obj);
    void SetCards(const ShopCardItem& offer, ShopUI::UI_cardItemCom& obj);
    void OnRefreshBtnClick();
    void RefreshEvent(int price);
};
class GemsShopUI : public ShopTab<ShopUI::UI_currencyCom> {
  public:
    void RefreshGCom() override;

  private:
    void RenderListItem(int index, ShopUI::UI_currencyItemCom& item);
};
class GoldShopUI : public ShopTab<ShopUI::UI_currencyCom> {
  public:
    void RefreshGCom() override;

  private:
    void RenderListItem(int index, ShopUI::UI_currencyItemCom& item);
};
class AvatarShopUI : public ShopTab<ShopUI::UI_avatarCom> {
  public:
    void RefreshGCom() override;
    void UpdateRemainTime() override;

  private:
    void SetHead(const ShopHeadItem& head, ShopUI::UI_avatarItemCom& item);
};
// Packages that cost real money and change every week. Some are for subscribers only.
class SupplyGiftUI : public ShopTab<ShopUI::UI_supplyGiftCom> {
  public:
    void RefreshGCom() override;
    void UpdateRemainTime() override;

  private:
    void SetSupplyItem(ShopUI::UI_supplyGigtItem& item, const ShopSupplyGiftItem& data);
    int m_told = 0, m_end = 0;  // the server's last remainTime, and the Unix second at which it ends
};

// ---- Tabs that open a window of their own (pass_tabs.cpp)

// The tab of the lucky wheels.
class LuckyXYUI : public ShopTab<ShopUI::UI_luckyShopItem> {
  public:
    void RefreshGCom() override;
};
// The tab of the piggy bank.
class PigBoxShopUI : public ShopTab<ShopUI::UI_pigBox> {
  public:
    void RefreshGCom() override;
};
// The tab of the season pass.
class mazePassUI : public ShopTab<ShopUI::UI_mazeCom> {
  public:
    void RefreshGCom() override;
    void UpdateRemainTime() override;
};
// The tab of the subscription.
class vipPassUI : public ShopTab<ShopUI::UI_VipCom> {
  public:
    void RefreshGCom() override;
    void SetCountDownText(ui::TextField* text, int time) override;
};
// The tab of the month card, which gives the same benefits as the subscription.
class MonthCardUI : public ShopTab<ShopUI::UI_subscribeCom> {
  public:
    void RefreshGCom() override;
    void SetCountDownText(ui::TextField* text, int time) override;
};
