#include "client/fight_ui/game_over_view.h"

#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(GameOverView, Layer::Result);

void GameOverView::SetInfo(bool isWin) {}
void GameOverView::RefreshUI() {}
void GameOverView::CupProtect() {}
void GameOverView::SetAdReward() {}
