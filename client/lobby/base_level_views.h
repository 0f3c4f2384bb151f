#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BaseHomeUI/UI_BaseHomeCar.h"
#include "ui_packages/ShopUI/UI_baseLevelDeatilCom.h"

// Shows the player's level ("base"), its benefits, and those of the next level.
class BaseBaseCarView : public UIWindowBase<BaseHomeUI::UI_BaseHomeCar> {
  public:
    // Shows the level that the player has just reached, compared with the one before.
    void Celebrate();
    void ShowVfx();

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetBaseCarData();
    void SetFushiData();
    int m_level = 1;  // the window compares this level with the next one
};

// Lists all player levels with their rewards.
class BaseLevelDeatilTipView : public UIWindowBase<ShopUI::UI_baseLevelDeatilCom> {
  protected:
    void OnInit() override;
    void OnShown() override;
};
