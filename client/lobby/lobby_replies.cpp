// Refreshes, closes or opens windows of the lobby when a reply arrives. The models have handled it before.
#include <utility>

#include "client/account/game_ad_manager.h"
#include "client/config/item_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/expedition/expedition_proxy.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/chest_info_view.h"
#include "client/lobby/head_view.h"
#include "client/lobby/rune_box_views.h"
#include "client/net/net_manager.h"
#include "client/net/server_event_proxy.h"
#include "client/rewards/new_item_tip_view.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "common/messages/tasks.h"

// Callers must test the result for null: a reply can arrive after the player has closed the window
// or left the page.
template <class T>
static T* shownWindow() {
    return uiWindowManager::inst().Showing<T>();
}

// Returns whether offers may open by themselves: not while the player has a chest to open.
static bool canShowOffers() {
    const BattleMainProxy& model = BattleMainProxy::inst();
    // Without the chest information nobody can tell whether a chest is ready, so offers wait for
    // it. The test also has to come before the question about ready chests.
    return model.battleMainData.battleChestInfo && !model.HasReadyChest();
}

// Connects replies and events to their handlers. Where no event type is given, the handler's
// parameter says which reply it takes, so a new reply needs a handler with its own message type.
void BattleMainSys::ListenForLobby() {
    PATCHABLE(BattleMainSys::ListenForLobby);
    m_listening.to(this, &BattleMainSys::UserData);
    m_listening.to(this, &BattleMainSys::UnlockHeadRspd);
    m_listening.to(this, &BattleMainSys::ItemChangeRspd);
    m_listening.to(this, &BattleMainSys::NewItemRspd);
    m_listening.to(this, &BattleMainSys::ChestInfoRspd);
    m_listening.to(this, &BattleMainSys::ChestUnlockRspd);
    m_listening.to(this, &BattleMainSys::ChestOpenRspd);
    m_listening.to(this, &BattleMainSys::ChestKeyOpenRspd);
    m_listening.to(this, &BattleMainSys::ChestQueueRspd);
    m_listening.to(this, &BattleMainSys::AdEndRspd);
    m_listening.to(this, &BattleMainSys::RuneBoxDataRspd);
    m_listening.to(this, &BattleMainSys::RuneBoxActiveRspd);
    m_listening.to(this, &BattleMainSys::RuneBoxLevelUpRspd);
    m_listening.to(this, &BattleMainSys::RuneBoxOpenRspd);
    // These replies need nothing but a refresh of the feature buttons, so they share one template.
    // The message type must be written out to choose the instance.
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Activity_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Activity_DailyGiftReward_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Activity_LimitedTimePackageReset_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Shop_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Shop_PiggyData_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Season_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Achievement_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::FeatureChanged<GC_Achievement_Change_Rspd>);
    // Expedition replies are here too, because the number on the task button includes expeditions.
    m_listening.to(this, &BattleMainSys::TasksChanged<GC_Task_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::TasksChanged<GC_Expedition_Data_Rspd>);
    m_listening.to(this, &BattleMainSys::TasksChanged<GC_Expedition_Refresh_Rspd>);
    m_listening.to(this, &BattleMainSys::TasksChanged<GC_Expedition_Dispatch_Rspd>);
    m_listening.to(this, &BattleMainSys::TasksChanged<GC_Expedition_Reward_Rspd>);
    m_listening.to(GameEventType::EVENT_FRIENDLY_BATTLE_UPDATE, this, &BattleMainSys::RefreshFriendlyBattleState);
    // Celebrations are polled every second rather than started by replies, so one that can't be
    // shown now is simply tried again later.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleMainSys::CelebrateNext);
    // AutoPopViewSys gets the same condition that CelebrateNext checks before it announces free
    // fights.
    AutoPopViewSys::inst().MayOffer = canShowOffers;
}

// ---- Other features

void BattleMainSys::RefreshActivity() {
    PATCHABLE(BattleMainSys::RefreshActivity);
    if (BattleMainView* page = shownWindow<BattleMainView>()) page->RefreshFeatureButtons();
}

void BattleMainSys::RefreshFriendlyBattleState() {
    PATCHABLE(BattleMainSys::RefreshFriendlyBattleState);
    if (BattleMainView* page = shownWindow<BattleMainView>()) page->RefreshFriendlyBattleState();
}

// The reply is only a signal: neither its content nor its error code is read here.
template <class Reply>
void BattleMainSys::FeatureChanged(const Reply& reply) {
    PATCHABLE(BattleMainSys::FeatureChanged<Reply>, reply);
    RefreshActivity();
}

template <class Reply>
void BattleMainSys::TasksChanged(const Reply& reply) {
    PATCHABLE(BattleMainSys::TasksChanged<Reply>, reply);
    CheckTaskRed();
}

// Adds up the red points of three models, for example 2 + 0 + 1 = 3. The event is also sent when
// the sum is 0, with false, so that a mark shown earlier can go away. It doesn't depend on which
// window is showing.
void BattleMainSys::CheckTaskRed() {
    PATCHABLE(BattleMainSys::CheckTaskRed);
    const int count =
        ExpeditionProxy::inst().RedPoint() + ActivityTaskProxy::inst().RedPoint() + TaskDataProx::inst().RedPoint();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Task, count > 0, count);
}

// ---- The player

void BattleMainSys::RefreshUser() {
    PATCHABLE(BattleMainSys::RefreshUser);
    if (BattleMainView* page = shownWindow<BattleMainView>()) page->RefreshUserInfo();
}

void BattleMainSys::UserData(const GC_User_Data_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserData, reply);
    RefreshUser();
}

void BattleMainSys::RefreshHeadRedPoint() {
    PATCHABLE(BattleMainSys::RefreshHeadRedPoint);
    if (BattleMainView* page = shownWindow<BattleMainView>()) page->RefreshHeadRedPoint();
}

void BattleMainSys::UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply) {
    PATCHABLE(BattleMainSys::UnlockHeadRspd, reply);
    if (HeadView* heads = shownWindow<HeadView>()) heads->RefreshView();
}

// Only portraits matter here. The row is null for an item that the configuration doesn't have, so
// it is tested before its type is read.
void BattleMainSys::ItemChangeRspd(const GC_Item_Change_Rspd& reply) {
    PATCHABLE(BattleMainSys::ItemChangeRspd, reply);
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(reply.item.itemId);
    if (reply.errorCode != 0 || !row || row->type != E_ItemType::HEAD_PORTRAIT) return;
    // With the portraits open, the player sees the change at once, so it isn't counted for the red
    // point.
    if (HeadView* heads = shownWindow<HeadView>()) return heads->RefreshView();
    // A count of zero brings nothing new to look at, so the number stays, but the red point is
    // still refreshed.
    if (reply.item.count > 0) ++BattleMainProxy::inst().headRedPointCount;
    RefreshHeadRedPoint();
}

void BattleMainSys::NewItemRspd(const GC_Item_New_Rspd& reply) {
    PATCHABLE(BattleMainSys::NewItemRspd, reply);
    if (reply.errorCode == 0) NewItemTipView::Announce(reply.itemId);
}

// ---- Chests

// Returns whether a new rank has unlocked chests and its keys haven't flown to them yet. The chests look locked until
// then.
static bool isChestUnlockPending() {
    // Only peeks at the event: this is asked again every second, and the event must stay until the
    // animation has dealt with it.
    return ServerEventProxy::inst().PeekServerEventDataByType(EServerEventType::RankUpUnlockChest).has_value();
}

// While an unlock is pending, the page keeps its old chests. Refreshing them now would give away
// the result before PlayOpenAllChestAni shows it.
void BattleMainSys::RefreshBattleChest() {
    PATCHABLE(BattleMainSys::RefreshBattleChest);
    BattleMainView* page = shownWindow<BattleMainView>();
    if (page && !isChestUnlockPending()) page->RefreshChest();
}

// Shows at most one thing per call. Each step returns once it has something to show, and the later
// ones wait for another second in which MayCelebrate agrees. The order of the steps is therefore
// their priority.
void BattleMainSys::CelebrateNext() {
    PATCHABLE(BattleMainSys::CelebrateNext);
    // This comes before the checks, so the chests on the page stay up to date even while nothing
    // may be celebrated.
    RefreshBattleChest();
    BattleMainView* page = shownWindow<BattleMainView>();
    if (!page || !MayCelebrate()) return;
    const BattleMainProxy& model = BattleMainProxy::inst();
    // The change of rank itself comes first: as long as it is set, none of the steps below runs.
    if (model.rankChange) return CheckRankSkip();
    // Show the other benefits of a new rank one after another: gold, unlocked chests, the rank's own chest.
    if (page->TellRankGold()) return;
    if (isChestUnlockPending()) return page->PlayOpenAllChestAni();
    // The order matters: a new item is announced only if no rank chest was opened, so the two
    // never start in the same call.
    if (ShopSys::inst().OpenRankChest() || NewItemTipView::AnnounceNext()) return;
    // If the player has just bought the level package, open the achievements, where they can claim its rewards.
    if (std::exchange(ShopSys::inst().m_IsBuyBaseLevelPackge, false)) return ShowAchievementView();
    if (canShowOffers() && page->AnnounceFreeFights()) return;
    // Last, so windows that open by themselves don't get in the way of rewards.
    AutoPopViewSys::inst().CheckPopView();
}

// Returns whether the player is about to return to an unfinished fight or its result.
static bool isReturningToFight() {
    // While the query about a fight is still queued, it isn't known whether there is one to return
    // to, so that counts as returning.
    return NetManager::inst().isQueued(CG_Fight_Query_Rqst::wCmd) ||
           PvpDataProxy::inst().awaited != FightState::Awaited::Nothing;
}

// Every condition must hold: no fight to return to, windows not hidden, the main view on top, no
// floating tip and no celebration in progress. A missing page doesn't forbid it here;
// CelebrateNext tests for the page itself.
bool BattleMainSys::MayCelebrate() {
    PATCHABLE(BattleMainSys::MayCelebrate);
    const BattleMainView* page = shownWindow<BattleMainView>();
    return !isReturningToFight() && !uiWindowManager::inst().isHideAllWindow &&
           uiWindowManager::inst().IsOnTop("MainView") && !FloatTipsController::inst().IsTipShowing() &&
           !(page && page->IsCelebrating());
}

// Closes the window of the chest that the reply is about. If the player has opened another chest's window since the
// request, updates that window instead.
static void closeOrUpdateChestWindow() {
    // Hide first and ask afterwards: normally nothing is showing by then and the second line does
    // nothing.
    uiWindowManager::inst().HideWindow<ChestInfoView>();
    if (ChestInfoView* info = shownWindow<ChestInfoView>()) info->SetInfo();
}

void BattleMainSys::ChestInfoRspd(const GC_Chest_Info_Rspd& reply) {
    PATCHABLE(BattleMainSys::ChestInfoRspd, reply);
    RefreshBattleChest();
    // The window stays open, unlike after the replies below, because this reply brings information
    // and doesn't finish an action.
    if (ChestInfoView* info = shownWindow<ChestInfoView>()) info->SetInfo();
}

void BattleMainSys::ChestUnlockRspd(const GC_Chest_Unlock_Rspd& reply) {
    PATCHABLE(BattleMainSys::ChestUnlockRspd, reply);
    if (reply.errorCode != 0) return GetBattleChestInfo(0);  // the shown chests may be out of date
    // The reply can come after the player has left the lobby, where the sound would make no sense.
    if (shownWindow<BattleMainView>()) MusicManager::inst().PlaySound("Key1");
    RefreshBattleChest();
    closeOrUpdateChestWindow();
}

void BattleMainSys::ChestOpenRspd(const GC_Chest_Open_Rspd& reply) {
    PATCHABLE(BattleMainSys::ChestOpenRspd, reply);
    if (reply.errorCode != 0) return GetBattleChestInfo(0);  // the shown chests may be out of date
    // The page and the chest window are brought up to date before the rewards open, so that
    // closing the old window comes before the new one appears.
    RefreshBattleChest();
    closeOrUpdateChestWindow();
    // Without items there is nothing to reveal, and the chest is only refreshed.
    if (!reply.itemList.empty()) ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

// Takes the same steps as ChestOpenRspd for a chest opened by the other request. Keep the two
// alike when changing either.
void BattleMainSys::ChestKeyOpenRspd(const GC_Chest_KeyOpen_Rspd& reply) {
    PATCHABLE(BattleMainSys::ChestKeyOpenRspd, reply);
    if (reply.errorCode != 0) return GetBattleChestInfo(0);  // the shown chests may be out of date
    RefreshBattleChest();
    closeOrUpdateChestWindow();
    if (!reply.itemList.empty()) ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

// Queueing gives no rewards, so this ends with the chest window.
void BattleMainSys::ChestQueueRspd(const GC_Chest_Queue_Rspd& reply) {
    PATCHABLE(BattleMainSys::ChestQueueRspd, reply);
    if (reply.errorCode != 0) return GetBattleChestInfo(0);  // the shown chests may be out of date
    RefreshBattleChest();
    closeOrUpdateChestWindow();
}

void BattleMainSys::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(BattleMainSys::AdEndRspd, reply);
    // Replies about other kinds of ads don't concern the chest window. The chests on the page need
    // no refresh here, since CelebrateNext does that within a second.
    if (reply.errorCode == 0 && reply.adType == EAdType::ChestOpen) closeOrUpdateChestWindow();
}

// ---- The rune box

void BattleMainSys::RefreshRuneBoxView() {
    // Each of the three can be showing without the others, so each is tested separately. The page
    // is included because its expedition red point has to follow the rune box.
    PATCHABLE(BattleMainSys::RefreshRuneBoxView);
    if (RuneBoxView* box = shownWindow<RuneBoxView>()) box->RefreshUI();
    if (RuneBoxTipsView* question = shownWindow<RuneBoxTipsView>()) question->RefreshUI();
    if (BattleMainView* page = shownWindow<BattleMainView>()) page->RefreshExpeditionRedPoint();
}

void BattleMainSys::RuneBoxDataRspd(const GC_RuneBox_Data_Rspd& reply) {
    PATCHABLE(BattleMainSys::RuneBoxDataRspd, reply);
    RefreshRuneBoxView();
}

void BattleMainSys::RuneBoxActiveRspd(const GC_RuneBox_Active_Rspd& reply) {
    PATCHABLE(BattleMainSys::RuneBoxActiveRspd, reply);
    // On an error RuneBoxTipsView stays open, as the code that hides it isn't reached. The same
    // holds for the level-up and open replies below.
    if (reply.errorCode != 0) return;
    RefreshRuneBoxView();
    uiWindowManager::inst().HideWindow<RuneBoxTipsView>();
    RuneBoxView* box = shownWindow<RuneBoxView>();
    // The box may have been closed while the request was under way; then both the effect and the
    // sound are left out.
    if (!box) return;
    // Activation uses the level-up effect in its ordinary form; only RuneBoxLevelUpRspd can ask
    // for the other one.
    box->ChestLevelUpVfx(false);
    MusicManager::inst().PlaySound("ChestActive");
}

void BattleMainSys::RuneBoxLevelUpRspd(const GC_RuneBox_LevelUp_Rspd& reply) {
    PATCHABLE(BattleMainSys::RuneBoxLevelUpRspd, reply);
    if (reply.errorCode != 0) return;
    RefreshRuneBoxView();
    uiWindowManager::inst().HideWindow<RuneBoxTipsView>();
    RuneBoxView* box = shownWindow<RuneBoxView>();
    if (!box) return;
    // Only the value 1 selects the special effect; any other value gives the same one as
    // activation.
    box->ChestLevelUpVfx(reply.isBest == 1);
    MusicManager::inst().PlaySound("ChestLevelUp");
}

void BattleMainSys::RuneBoxOpenRspd(const GC_RuneBox_Open_Rspd& reply) {
    PATCHABLE(BattleMainSys::RuneBoxOpenRspd, reply);
    if (reply.errorCode != 0) return;
    RefreshRuneBoxView();
    // Close the question before the rewards open, so that it isn't left over when the player
    // returns from them.
    uiWindowManager::inst().HideWindow<RuneBoxTipsView>();
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}
