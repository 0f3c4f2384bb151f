/*
 * Controls the expedition windows: it opens them, checks what the player's buttons may do, and
 * shows the effects of replies. ExpeditionProxy holds the data and sends the requests. When it
 * stores a list, its update event makes RefreshExpeditionView() redraw the tasks page; the reply
 * handlers here add animations, tips and the closing of windows. After a refused refresh, dispatch
 * or reward they request the data again, since the list on the screen may be out of date.
 */
#include "client/expedition/expedition_sys.h"

#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/expedition/expedition_choice.h"
#include "client/expedition/expedition_dispatch.h"
#include "client/expedition/expedition_pages.h"
#include "client/expedition/expedition_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/task_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

static const TextId opensAtThisRank = 96001, tooFewGems = 91009, nobodyIsBack = 100902, opensAtLevel = 100903,
                    nobodyIsFree = 100909, rewardsTaken = 60012;

void ExpeditionSys::OnEnter() {
    // ExpeditionProxy listens to most of these replies too. Here they only drive the windows.
    m_listening.to(this, &ExpeditionSys::ExpeditionDataRspd);
    m_listening.to(this, &ExpeditionSys::ExpeditionRefreshRspd);
    m_listening.to(this, &ExpeditionSys::ExpeditionDispatchRspd);
    m_listening.to(this, &ExpeditionSys::ExpeditionRewardRspd);
    m_listening.to(this, &ExpeditionSys::ExpeditionLevelUpRspd);
    m_listening.to(this, &ExpeditionSys::ExpeditionGuildHelperListRspd);
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionSys::RefreshExpeditionView);
    // The number on the badge depends on which heroes are free, and on talents that reduce the needed power.
    m_listening.to(heroProxy::inst().changed, this, &ExpeditionSys::CountNews);
    m_listening.to(TalentProxy::inst().changed, this, &ExpeditionSys::CountNews);
}

// ---- Windows

void ExpeditionSys::ShowExpeditionView() {
    constexpr Parameter rankOfExpeditions{90};
    const int rank = valueOf(rankOfExpeditions);
    // Below the needed rank the player gets a tip that names this rank, and neither the request
    // nor the window follows.
    if (gameDataPorx::inst()._data.rankMax < rank) return FloatTipsController::inst().ShowTips(opensAtThisRank(rank));
    ExpeditionProxy::inst().ExpeditionDataRqst();
    uiWindowManager::inst().ShowWindow<ExpeditionView>();
}

// The window gets no argument; the choice travels in the model and must be stored before the
// window opens. There KeepPrepared() can also correct the index when a new list arrives.
void ExpeditionSys::ShowExpeditionDispatchView(int index) {
    ExpeditionProxy::inst().currSelectExpeditionIndex = index;
    uiWindowManager::inst().ShowWindow<ExpeditionDispatchView>();
}

void ExpeditionSys::ShowExpeditionHeroView() {
    uiWindowManager::inst().ShowWindow<ExpeditionHeroView>();
}

// The window opens without waiting for the helpers. ExpeditionGuildHelperListRspd() refreshes it
// when they arrive.
void ExpeditionSys::ShowExpeditionAssistView() {
    ExpeditionProxy::inst().ExpeditionGuildHelperListRqst();
    uiWindowManager::inst().ShowWindow<ExpeditionAssistView>();
}

void ExpeditionSys::ShowExpeditionQuickDispatchView() {
    uiWindowManager::inst().ShowWindow<ExpeditionQuickDispatchView>();
}

void ExpeditionSys::ShowExpeditionLevelUpView() {
    uiWindowManager::inst().ShowWindow<ExpeditionLevelUpView>();
}

void ExpeditionSys::ShowExpeditionHelpView() {
    uiWindowManager::inst().ShowWindow<ExpeditionHelpView>();
}

// Does nothing while the window isn't shown, so callers needn't check.
void ExpeditionSys::RefreshDispatchView() {
    if (auto* view = uiWindowManager::inst().Showing<ExpeditionDispatchView>()) view->RefreshView();
}

void ExpeditionSys::RefreshExpeditionView() {
    if (TaskView* view = uiWindowManager::inst().Showing<TaskView>()) view->RefreshExpedition();
}

void ExpeditionSys::PlayExpeditionViewItemListAnim() {
    if (TaskView* view = uiWindowManager::inst().Showing<TaskView>()) view->PlayItemListAnim();
}

// Updates the badge outside the tasks page in any case, and the one on the page only while the
// page is shown.
void ExpeditionSys::CountNews() {
    BattleMainSys::inst().CheckTaskRed();
    if (TaskView* view = uiWindowManager::inst().Showing<TaskView>()) view->SetExpeditionRedPoint();
}

// ---- Buttons

void ExpeditionSys::ExchangeErrands() {
    // A price of 0 passes with no gems at all. If the server refuses nevertheless,
    // ExpeditionRefreshRspd() handles it.
    const bool canPay = gameDataPorx::inst()._data.gems >= ExpeditionProxy::inst().data.refreshGem;
    if (!canPay) return FloatTipsController::inst().ShowTips(tooFewGems);
    ExpeditionProxy::inst().ExpeditionRefreshRqst();
}

// Shared by the check and the tip in SendEverybody(), so that both use the same level.
static constexpr Parameter levelToSendAll{93};

bool ExpeditionSys::MaySendEverybody() const {
    return ExpeditionProxy::inst().data.level >= valueOf(levelToSendAll);
}

void ExpeditionSys::SendEverybody() {
    const int level = valueOf(levelToSendAll);
    if (!MaySendEverybody()) return FloatTipsController::inst().ShowTips(opensAtLevel(level));
    // Comes after the level check, because GetQuickDispatchData() changes the chosen teams. It
    // also has to run before the window opens, so that the teams are ready to be shown.
    if (!ExpeditionProxy::inst().GetQuickDispatchData()) return FloatTipsController::inst().ShowTips(nobodyIsFree);
    ShowExpeditionQuickDispatchView();
}

void ExpeditionSys::CollectAll() {
    constexpr int all = -1;
    // Saves a request that could bring nothing. The count comes from the last stored list.
    if (ExpeditionProxy::inst().data.canRewardCount == 0) return FloatTipsController::inst().ShowTips(nobodyIsBack);
    ExpeditionProxy::inst().ExpeditionRewardRqst(all);
}

// ---- Replies, which the model has already stored

void ExpeditionSys::ExpeditionDataRspd(const GC_Expedition_Data_Rspd&) {
    // Storing the list has already triggered the redrawing, so the animation runs on the new rows.
    PlayExpeditionViewItemListAnim();
}

void ExpeditionSys::ExpeditionRefreshRspd(const GC_Expedition_Refresh_Rspd& reply) {
    // Can't loop, because the handler of the data reply sends no request itself.
    if (reply.errorCode != 0) return ExpeditionProxy::inst().ExpeditionDataRqst();
    // Scroll to the top of the list, where the new expeditions are.
    if (TaskView* view = uiWindowManager::inst().Showing<TaskView>())
        view->mContentPane()->m_expeditionItemList->scrollToView(0);
    // Runs after the scrolling, since ExpeditionUIExtension::PlayRows() works out its delays from
    // the scroll position.
    PlayExpeditionViewItemListAnim();
}

void ExpeditionSys::ExpeditionDispatchRspd(const GC_Expedition_Dispatch_Rspd& reply) {
    // ExpeditionQuickDispatchView stays open after an error. KeepPrepared() preserves the teams of
    // expeditions that still haven't started, so the player doesn't have to choose them again.
    if (reply.errorCode != 0) return ExpeditionProxy::inst().ExpeditionDataRqst();
    // ExpeditionDispatchView has closed itself, unless the player is preparing another expedition by now.
    uiWindowManager::inst().HideWindow<ExpeditionQuickDispatchView>();
    PlayExpeditionViewItemListAnim();
}

void ExpeditionSys::ExpeditionRewardRspd(const GC_Expedition_Reward_Rspd& reply) {
    // The tip about rewards must not appear after an error, so this returns first.
    if (reply.errorCode != 0) return ExpeditionProxy::inst().ExpeditionDataRqst();
    FloatTipsController::inst().ShowTips(rewardsTaken);
    PlayExpeditionViewItemListAnim();
}

// Only shows the effect, and only if the tasks page is there to show it. The level itself reaches
// the model with the lists, through StoreList().
void ExpeditionSys::ExpeditionLevelUpRspd(const GC_Expedition_LevelUp_Rspd& reply) {
    TaskView* view = uiWindowManager::inst().Showing<TaskView>();
    if (reply.errorCode != 0 || !view) return;
    view->PlayItemListAnim();
    view->ShowLvUpVfx();
}

void ExpeditionSys::ExpeditionGuildHelperListRspd(const GC_Guild_HelperList_Rspd& reply) {
    // Shows the server's own message. The model ignores such a reply, so an open window keeps the
    // helpers it has.
    if (reply.errorCode != 0) return FloatTipsController::inst().ShowRefusal(reply.message);
    if (auto* view = uiWindowManager::inst().Showing<ExpeditionAssistView>()) view->RefreshView();
}

OFFER(ExpeditionSys::ShowExpeditionView);
