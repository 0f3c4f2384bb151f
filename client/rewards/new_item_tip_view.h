#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ShopUI/UI_NewItemUI.h"

// Presents something that the player has got for the first time.
class NewItemTipView : public UIWindowBase<ShopUI::UI_NewItemUI> {
  public:
    NewItemTipView() { CloseOnEscape(); }
    // Now, or where a chest shows it, there.
    static void Announce(int itemId);
    // What had to wait: false when there is nothing.
    static bool AnnounceNext();
    void SetItemInfo(int itemid);

  protected:
    void OnInit() override;
};
