#include "client/fight_ui/matching_battle_view.h"

#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MatchingBattleView, Layer::Matching);

void MatchingBattleView::SetMatchTime() {}
void MatchingBattleView::StopReduceTIme(bool isStart) {}
