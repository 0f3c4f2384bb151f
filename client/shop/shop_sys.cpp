#include "client/shop/shop_sys.h"

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_manager.h"

void ShopSys::ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from) {
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->ChangeUIView(E_MainViewRelevanceView::SHOP);
}
