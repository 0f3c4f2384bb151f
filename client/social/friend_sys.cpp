/*
 * Decides which windows for friends and battles open, close or are drawn again, after a tap or a
 * reply from the server. The reply handlers look at little more than the error code and take the
 * rest from FriendProxy, so they depend on it having handled the same message before. A settled or
 * changed invitation goes through InvitationChanged(), which serves the friend list directly and
 * other listeners by an event.
 */
#include "client/social/friend_sys.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/social/friend_menu_view.h"
#include "client/social/friend_view.h"
#include "client/social/friendly_battle_views.h"
#include "client/ui/ui_window_manager.h"

void FriendSys::OnEnter() {
    m_listening.to(this, &FriendSys::FriendDataRspd);
    m_listening.to(this, &FriendSys::FriendFightAcceptRspd);
    m_listening.to(this, &FriendSys::FriendFightEventRspd);
    m_listening.to(this, &FriendSys::FriendFightRejectRspd);
    m_listening.to(this, &FriendSys::FriendFightRequestRspd);
    m_listening.to(this, &FriendSys::FriendFightCancelRspd);
}

// ---- Windows

void FriendSys::ShowFriendView() {
    FriendProxy::inst().FriendDataRqst();
    // The window opens at once with the friends stored so far, and FriendDataRspd() draws it again
    // when the new list is there.
    if (!uiWindowManager::inst().IsAlreadyShowed<FriendView>()) uiWindowManager::inst().ShowWindow<FriendView>();
}

void FriendSys::RefreshFriendView() {
    if (FriendView* view = uiWindowManager::inst().Showing<FriendView>()) view->RefreshView();
}

void FriendSys::PopFriendMenu(const FriendData& data, float posY) {
    FriendMenuView* menu = uiWindowManager::inst().PopupWindow<FriendMenuView>();
    if (!menu) return;
    menu->setSortingOrder(static_cast<int>(Layer::Detail));
    menu->RefreshView(data);
    menu->StandAt(posY);
}

void FriendSys::ShowFriendlyBattleView(const FriendData& data) {
    // The friend can be set after the window has opened, because the view uses it only when a mode
    // is tapped.
    if (FriendlyBattleView* view = uiWindowManager::inst().ShowWindow<FriendlyBattleView>()) view->SetFriendData(data);
}

void FriendSys::HideFriendlyBattleView() {
    uiWindowManager::inst().HideWindow<FriendlyBattleView>();
}

void FriendSys::ShowFriendNoticeBarView() {
    uiWindowManager& windows = uiWindowManager::inst();
    // Don't interrupt a fight. An icon in the lobby shows the invitation later.
    if (BattleMainSys::inst().m_IsInbattle || !windows.IsAlreadyShowed("MainView")) return;
    // If the bar isn't shown, popInvitee stays set, so a later event reply without news can still
    // bring it up.
    if (windows.IsAlreadyShowed("GameOverView") || windows.IsAlreadyShowed("GuideView")) return;
    if (windows.IsAlreadyShowed<FriendNoticeBarView>()) return;
    windows.ShowWindow<FriendNoticeBarView>();
}

void FriendSys::ShowFriendlyBattleOverView() {
    uiWindowManager::inst().ShowWindow<FriendlyBattleOverView>();
}

// ---- Replies, which the model has already stored

void FriendSys::InvitationChanged() {
    RefreshFriendView();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_FRIENDLY_BATTLE_UPDATE);
}

void FriendSys::FriendDataRspd(const GC_Friend_Data_Rspd& reply) {
    if (reply.errorCode == 0) RefreshFriendView();
}

void FriendSys::FriendFightRequestRspd(const GC_Friend_FightRequest_Rspd& reply) {
    // After an error the window with the modes stays open for another try. After a success
    // FriendProxy has already asked for the event, and FriendFightEventRspd() announces the
    // invitation.
    if (reply.errorCode != 0) return;
    HideFriendlyBattleView();
    RefreshFriendView();
}

void FriendSys::FriendFightAcceptRspd(const GC_Friend_FightAccept_Rspd& reply) {
    // Runs after an error too, because FriendProxy drops the invitation in either case. The same
    // holds for refusing and cancelling.
    InvitationChanged();
}
void FriendSys::FriendFightRejectRspd(const GC_Friend_FightReject_Rspd& reply) {
    InvitationChanged();
}
void FriendSys::FriendFightCancelRspd(const GC_Friend_FightCancel_Rspd& reply) {
    InvitationChanged();
}

void FriendSys::FriendFightEventRspd(const GC_Friend_FightEvent_Rspd& reply) {
    if (reply.errorCode != 0) return;
    const FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    if (battle.opening && battle.popInvitee) ShowFriendNoticeBarView();
    // While an invitation is open, the player can't send another one. This window would cover the buttons to answer it.
    if (battle.opening) HideFriendlyBattleView();
    // Also reached when the event brought no news, so listeners have to cope with repeated
    // updates.
    InvitationChanged();
}

OFFER(FriendSys::ShowFriendView);
