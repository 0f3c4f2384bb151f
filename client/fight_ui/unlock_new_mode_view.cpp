/*
 * Leads to the free battles through m_gotoBtn, and stores a mark in the player's preferences on
 * every hide, whether or not the player went there.
 */
#include "client/fight_ui/unlock_new_mode_view.h"

#include "client/core/player_prefs.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(UnlockNewModeView, Layer::Detail);

void UnlockNewModeView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_closetipbg});
    mContentPane()->m_gotoBtn->onClick.set([] { BattleMainSys::inst().ShwoFreeBattleMarchingView(); });
}

void UnlockNewModeView::OnHide() {
    PlayerPrefsUtil::SetStringPlayerPrefs(E_PlayerPrefs::FreeBattleTips, "1");
}
