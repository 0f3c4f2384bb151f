#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_NewItemUI.h"

// Presents an item that the player has got for the first time.
class NewItemTipView : public UIWindowBase<ShopUI::UI_NewItemUI> {
  public:
    NewItemTipView() { isAutoPop = true; }
    // Presents the item now, or later if the player is busy. If a chest shows the item, it is only marked as new there.
    static void Announce(int itemId);
    // Presents the next item that had to wait. Returns false if there is none.
    static bool AnnounceNext();
    void SetItemInfo(int itemid);

  protected:
    void OnInit() override;
    void OnHide() override;
};
