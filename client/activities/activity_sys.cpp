/*
 * Connects the server's replies about offers, gifts and challenges with the windows that show
 * them. OnEnter() subscribes the handlers topic by topic, and Forget() resets what was kept about
 * offers and the last fight. The gift handlers only display a result: ActivityProxy listens to the
 * same gift replies and updates the model. The lucky wheel is opened here and, after an advert,
 * redrawn if it is showing.
 */
#include "client/activities/activity_sys.h"

#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/config/text_id.h"
#include "client/fight_ui/matching_battle_view.h"
#include "client/lobby/battle_main_sys.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

void ActivitySys::OnEnter() {
    PATCHABLE(ActivitySys::OnEnter);
    ListenForOffers();
    ListenForGifts();
    ListenForChallenges();
}

void ActivitySys::Forget() {
    PATCHABLE(ActivitySys::Forget);
    ForgetOffers();
    isFightOver = isWin = false;
}

void ActivitySys::ListenForGifts() {
    PATCHABLE(ActivitySys::ListenForGifts);
    m_listening.to(this, &ActivitySys::ActivityGloryRoadReward);
    m_listening.to(this, &ActivitySys::ActivityDailyGiftRewardRspd);
    m_listening.to(this, &ActivitySys::AdEndRspd);
}

void ActivitySys::ActivityDailyGiftRewardRspd(const GC_Activity_DailyGiftReward_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityDailyGiftRewardRspd, reply);
    static const TextId collected = 60012;
    // A failed claim shows nothing here; ActivityProxy answers the same reply by requesting the
    // current state.
    if (reply.errorCode != 0) return;
    // With a chestId of 0 there is no chest to open, so a tip confirms the gift instead.
    if (reply.chestId == 0) return FloatTipsController::inst().ShowTips(collected);
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

// ---- The lucky wheel

void ActivitySys::OpenLotteryView(ELotteryType type) {
    PATCHABLE(ActivitySys::OpenLotteryView, type);
    // The reply may come late, when the player is already fighting or waiting for a rival.
    if (BattleMainSys::inst().m_IsInbattle || uiWindowManager::inst().IsAlreadyShowed<MatchingBattleView>()) return;
    if (LuckyWheelView* wheel = uiWindowManager::inst().ShowWindow<LuckyWheelView>()) wheel->RefreshUI(type);
}

// Redraws the wheel after an advert that has exchanged its prizes.
void ActivitySys::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(ActivitySys::AdEndRspd, reply);
    LuckyWheelView* wheel = uiWindowManager::inst().Showing<LuckyWheelView>();
    if (!wheel || reply.errorCode != 0) return;
    // RefreshUI() also switches the open window to the advert's wheel, and drops the call while
    // drawn prizes are still unshown.
    if (reply.adType == EAdType::LotteryRefreshCommon) wheel->RefreshUI(ELotteryType::CommonLevel);
    if (reply.adType == EAdType::LotteryRefreshHigh) wheel->RefreshUI(ELotteryType::HighLevel);
}
