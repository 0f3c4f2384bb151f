/*
 * Shows a notice before a fight and, if the player goes on, starts the search for a rival. The
 * caller passes the match type, which stays in the window until a battle button hands it to
 * PvpDataProxy. Opening the window fills it from the data at hand and asks for newer data, whose
 * arrival fills it again. A timer event keeps the remaining time current, and closing the window
 * saves the player's choice about seeing the notice again.
 */
#include "client/fight_ui/battle_limit_view.h"

#include "client/activities/activity_proxy.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/player_prefs.h"
#include "client/core/time_utils.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/activities.h"
#include "engine/base/format.h"

using BattleMainUI::UI_BattleLimtiView;

REGISTER_WINDOW(BattleLimitView, Layer::Detail);

void BattleLimitView::OnInit() {
    UI_BattleLimtiView& view = *mContentPane();
    CloseBy({view.m_cover, view.m_closeBtn, view.m_vipcloseBtn});
    // The layout has one battle button for each kind of player, and both lead to the same search.
    view.m_okBtn->onClick.set({this, &BattleLimitView::OnBattleBtnClick});
    view.m_vipOkBtn->onClick.set({this, &BattleLimitView::OnBattleBtnClick});
    view.m_gotoBtn->onClick.set([] { ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_BattleLimitTips); });
}

void BattleLimitView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleLimitView::UpdateReaminTime);
    m_listening.to(this, &BattleLimitView::ActivityDataRspd);
}

void BattleLimitView::OnShown() {
    const bool isSilent = PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::FightLimit);
    using Tick = UI_BattleLimtiView::NotTipCtrl;
    mContentPane()->m_notTipCtrl.show(isSilent ? Tick::silent : Tick::show);
    ActivityProxy::inst().ActivityDataRqst();  // includes the latest wins
    // Fills the window at once instead of leaving it empty until the reply arrives.
    SetData();
}

void BattleLimitView::ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
    PATCHABLE(BattleLimitView::ActivityDataRspd, reply);
    SetData();
}

// Players without a month card see what it would have added to today's rewards.
void BattleLimitView::SetData() {
    PATCHABLE(BattleLimitView::SetData);
    constexpr Parameter largerRewards{11011}, timesPaid{11012};
    UI_BattleLimtiView& view = *mContentPane();
    // Without pass data, a default value stands in, so the texts below can still be set.
    const VipPassData pass = ActivityProxy::inst().data.vipPassData.value_or(VipPassData());
    view.m_isVip.show(ActivityProxy::inst().IsActivatePrivilege());
    view.m_runeCount->setText(engine::format("{0:N0}", pass.runeCount));
    view.m_goldCount->setText(engine::format("{0:N0}", pass.goldCount));
    view.m_cardTips->setVar("rate", std::to_string(valueOf(timesPaid)))
        ->setVar("wins", std::to_string(valueOf(largerRewards)))
        ->applyVars();
    UpdateReaminTime();
}

// Kept here rather than in PvpDataProxy, so closing the notice leaves the match type there
// unchanged.
void BattleLimitView::SetMatchType(EMatchType matchType) {
    PATCHABLE(BattleLimitView::SetMatchType, matchType);
    m_matchType = matchType;
}

void BattleLimitView::UpdateReaminTime() {
    PATCHABLE(BattleLimitView::UpdateReaminTime);
    const int left = gameDataPorx::inst()._data.fightRewardRemainTime;
    // With no time left, the last text stays instead of showing zero or a negative time.
    if (left < 1) return;
    const std::string time = TimeUtils::SecondsToTimeString(left);
    for (ui::TextField* text : {mContentPane()->m_remainTimeTips, mContentPane()->m_vipRemainTimeTips})
        text->setVar("time", time)->applyVars();
}

void BattleLimitView::OnBattleBtnClick() {
    PATCHABLE(BattleLimitView::OnBattleBtnClick);
    // Set before the matching view opens, so that the view and the request agree on the type.
    PvpDataProxy::inst().m_matchType = m_matchType;
    BattleMainSys::inst().ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(m_matchType);
    Hide();
}

// Runs however the window was closed, and writes the flag both ways: removing the tick brings the
// notice back.
void BattleLimitView::OnHide() {
    PlayerPrefsUtil::SetDailyFlag(E_DailyFlag::FightLimit,
                                  mContentPane()->m_notTipCtrl.shows(UI_BattleLimtiView::NotTipCtrl::silent));
}
