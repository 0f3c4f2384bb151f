#include "client/fight_ui/choose_hero_view.h"

#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(ChooseHeroView, Layer::Draft);

void ChooseHeroView::RefreshUI() {}
void ChooseHeroView::ChooseResultCallBack(int whitch) {}
void ChooseHeroView::StopDataRqstCor() {}
