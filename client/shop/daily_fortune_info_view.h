#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_DailyFortuneInfo.h"

// Sells the fortune chest. Shows the hero cards that it can contain today, its other contents and its price.
class DailyFortuneInfoView : public UIWindowBase<ShopUI::UI_DailyFortuneInfo> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SetInfo();
    void SetCardTips();
    void BuyChest();
    void ShopChanged();
    std::string m_heroes;  // ids of the heroes that the window shows
};
