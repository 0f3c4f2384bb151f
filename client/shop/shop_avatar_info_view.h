#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/shop.h"
#include "ui_packages/ShopUI/UI_ShopAvatarInfoUI.h"

// Shows an avatar or an avatar frame, and sells it.
class ShopAvatarInfoView : public UIWindowBase<ShopUI::UI_ShopAvatarInfoUI> {
  public:
    void SetData(const ShopHeadItem& data);
    void BuyAvatar(const ShopHeadItem& data);
    // Closes the window if it shows this avatar. The player may have opened another one since they bought it.
    void HideIfItShows(int avatar);

  protected:
    void OnInit() override;

  private:
    int m_avatar = 0;
};
