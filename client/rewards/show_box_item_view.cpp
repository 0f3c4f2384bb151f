#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/ShopUI/UI_ShowBoxItemUI.h"

// A list of items that scripts fill. When it closes, the main window opens.
class ShowBoxItemView : public UIWindowBase<ShopUI::UI_ShowBoxItemUI> {
  protected:
    void OnInit() override { CloseBy({mContentPane()->m_okBtn}); }
    void OnHide() override {
        if (!uiWindowManager::inst().isHideAllWindow) uiWindowManager::inst().ShowWindow<MainView>();
    }
};
REGISTER_WINDOW(ShowBoxItemView, Layer::Top);
