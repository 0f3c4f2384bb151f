#include "client/fight_ui/give_up_view.h"

#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(GiveUpView, Layer::Level);

void GiveUpView::SetBtnState() {}
