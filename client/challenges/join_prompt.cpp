// A dialog that tells the player about the challenges as soon as they are available.
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/world_par_config.h"
#include "client/fight_ui/game_over_view.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_base.h"
#include "client/ui/ui_window_manager.h"
#include "engine/files/files.h"
#include "ui_packages/BattleMainUI/UI_JoinChallengeView.h"

static constexpr Parameter invitesFromCups{12001}, commonFromRank{55};
// OnHide stores 1 under this key and CheckChallengeJoin reads it. With another key, the choices
// already stored on devices would be lost.
static constexpr const char* noInvitationKey = "JoinChallenge";

class ChallengeJoinView : public UIWindowBase<BattleMainUI::UI_JoinChallengeView> {
  protected:
    void OnInit() override;
    void OnHide() override;

  private:
    void GoToHall();
};
// OpenJoinChallengeView opens this window by its name as text, so a new class name has to be
// changed there, too.
REGISTER_WINDOW(ChallengeJoinView, Layer::Result);

void ChallengeJoinView::OnInit() {
    BattleMainUI::UI_JoinChallengeView& view = *mContentPane();
    CloseBy({view.m_closetipbg, view.m_closeBtn, view.m_double_cancelBtn});
    view.m_double_okBtn->onClick.set({this, &ChallengeJoinView::GoToHall});
}

void ChallengeJoinView::GoToHall() {
    PATCHABLE(ChallengeJoinView::GoToHall);
    ActivitySys::inst().ShowChallengeView();
    Hide();
}

// Saves the choice here and not in a button's handler, so that it also counts when GoToHall hides
// the window. Nothing here resets it.
void ChallengeJoinView::OnHide() {
    if (mContentPane()->m_notTipCon.isOn()) engine::Preferences::setInt(noInvitationKey, 1);
}

// Registers the condition and the action separately, so the queue of automatic windows can ask
// first and open later.
void BattleMainSys::ListenForChallenges() {
    PATCHABLE(BattleMainSys::ListenForChallenges);
    AutoPopViewSys::inst().Add(AutoPopViewSys::ChallengeJoin,
                               {"ChallengeJoinView", [] { return BattleMainSys::inst().CheckChallengeJoin(); },
                                [] { return BattleMainSys::inst().OpenJoinChallengeView(); }});
}

// All conditions must hold. The limits are inclusive: a player exactly at both values is invited.
bool BattleMainSys::CheckChallengeJoin() {
    PATCHABLE(BattleMainSys::CheckChallengeJoin);
    const gameData& player = gameDataPorx::inst()._data;
    return player.cup >= valueOf(invitesFromCups) && player.rank >= valueOf(commonFromRank) && !m_IsShowJoinChallge &&
           !GamePlayController::isInBattle && engine::Preferences::getInt(noInvitationKey) != 1;
}

bool BattleMainSys::OpenJoinChallengeView() {
    PATCHABLE(BattleMainSys::OpenJoinChallengeView);
    // Checks again, because a battle may have begun since the queue asked.
    if (!CheckChallengeJoin()) return false;
    // If GameOverView counts as shown, the flag blocks this invitation and, while it stays set,
    // further ones through CheckChallengeJoin.
    m_IsShowJoinChallge = uiWindowManager::inst().IsAlreadyShowed<GameOverView>();
    return !m_IsShowJoinChallge && uiWindowManager::inst().AutoPopWindow("ChallengeJoinView");
}
