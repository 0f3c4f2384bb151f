/*
 * Invites the player to the guild tab; the wish not to be asked again is saved on closing,
 * whichever button was used.
 */
#include "client/guild/invite_join_guild_view.h"

#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(InviteJoinGuildView, Layer::Result);

void InviteJoinGuildView::OnInit() {
    Guild::UI_JoinGuildView& view = *mContentPane();
    CloseBy({view.m_closetipbg, view.m_double_cancelBtn});
    view.m_double_okBtn->onClick.set({this, &InviteJoinGuildView::GoToGuilds});
    UIVfxDatas::PlaceOnce(view.m_bindVfx, "ui_flash_gold");
}

void InviteJoinGuildView::GoToGuilds() {
    PATCHABLE(InviteJoinGuildView::GoToGuilds);
    // Has to come before Hide, so that OnHide already finds the guild tab open when it asks
    // MayCelebrate.
    MainView::Open(E_MainViewRelevanceView::UNION);
    Hide();
}

void InviteJoinGuildView::OnHide() {
    // An unticked box leaves the saved value alone.
    if (mContentPane()->m_notTipCon.isOn()) isUnwanted.set(true);
    // The player may be on the guild tab now, where nothing else should open by itself.
    if (BattleMainSys::inst().MayCelebrate()) AutoPopViewSys::inst().CheckPopView();
}
