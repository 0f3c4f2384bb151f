/*
 * Lets the player leave a training fight at once: the close button ends the fight on this side
 * first and only then informs the server.
 */
#include "client/fight_ui/exit_battle_view.h"

#include "client/battle/board/game_play_controller.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(ExitBattleView, Layer::Frame);

void ExitBattleView::OnInit() {
    mContentPane()->m_closeBtn->onClick.set({this, &ExitBattleView::LeaveTraining});
}

// Ends the fight as a defeat, without waiting for the server's reply.
void ExitBattleView::LeaveTraining() {
    PATCHABLE(ExitBattleView::LeaveTraining);
    GamePlayController::inst().onPieceResetSize();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEOVER, false);
    GamePlayController::inst().StopAllEvent();
    Hide();
    PvpDataProxy::inst().EndGameFightRqst();
}

void ExitBattleView::OnHide() {
    // The menu music starts here and not in LeaveTraining(), so that it also returns when
    // something else hides the window.
    MusicManager::inst().BGMPlay("EpicMenuFinal", 0.3f);
}
