#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BaseHomeUI/UI_BaseHomeCar.h"
#include "ui_packages/ShopUI/UI_baseLevelDeatilCom.h"

// The player's level: what it gives, and what the next one will.
class BaseBaseCarView : public UIWindowBase<BaseHomeUI::UI_BaseHomeCar> {
  public:
    // The level that he has just reached: what it has brought, not what the next one will.
    void Celebrate();
    void ShowVfx();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
    void OnHide() override;

  private:
    void SetBaseCarData();
    void SetFushiData();
    int m_level = 1;      // from which the window looks to the next one
    std::string m_title;  // when there is nothing to celebrate
};

// All levels with their gifts.
class BaseLevelDeatilTipView : public UIWindowBase<ShopUI::UI_baseLevelDeatilCom> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
};
