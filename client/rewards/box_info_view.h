#pragma once

#include "client/ui/ui_window_base.h"
#include "common/enums.h"
#include "ui_packages/ShopUI/UI_BoxInfo.h"

struct BoxInfoData;

// Shows what a chest contains before the player opens or buys it.
class BoxInfoView : public UIWindowBase<ShopUI::UI_BoxInfo> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SetTitle(const BoxInfoData& box);
    void SetPrice(const BoxInfoData& box);
    void setItems(const BoxInfoData& box);
    void Buy();
};
