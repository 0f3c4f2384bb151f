#include "client/fight_ui/battle_limit_view.h"

#include "client/core/game_event_type.h"
#include "client/core/player_prefs.h"
#include "client/core/time_utils.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"

using BattleMainUI::UI_BattleLimtiView;

REGISTER_WINDOW(BattleLimitView, Layer::Detail);

void BattleLimitView::OnInit() {
    PATCHABLE(BattleLimitView::OnInit);
    UI_BattleLimtiView& view = *mContentPane();
    view.m_cover->onClick.set({this, &BattleLimitView::Hide});
    view.m_closeBtn->onClick.set({this, &BattleLimitView::Hide});
    view.m_vipcloseBtn->onClick.set({this, &BattleLimitView::Hide});
    view.m_okBtn->onClick.set({this, &BattleLimitView::OnBattleBtnClick});
    view.m_vipOkBtn->onClick.set({this, &BattleLimitView::OnBattleBtnClick});
    view.m_rewardGroup->setVisible(false);  // month cards are still to come
}

void BattleLimitView::AddListeners() {
    PATCHABLE(BattleLimitView::AddListeners);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleLimitView::UpdateReaminTime);
}

void BattleLimitView::OnShown() {
    PATCHABLE(BattleLimitView::OnShown);
    UpdateReaminTime();
}

void BattleLimitView::SetMatchType(EMatchType matchType) {
    PATCHABLE(BattleLimitView::SetMatchType, matchType);
    m_matchType = matchType;
}

void BattleLimitView::UpdateReaminTime() {
    PATCHABLE(BattleLimitView::UpdateReaminTime);
    const int left = gameDataPorx::inst()._data.fightRewardRemainTime;
    if (left < 1) return;
    const std::string time = TimeUtils::SecondsToTimeString(left, "{0:00}:{1:00}:{2:00}");
    for (ui::TextField* text : {mContentPane()->m_remainTimeTips, mContentPane()->m_vipRemainTimeTips})
        text->setVar("time", time)->applyVars();
}

void BattleLimitView::OnBattleBtnClick() {
    PATCHABLE(BattleLimitView::OnBattleBtnClick);
    PvpDataProxy::inst().m_matchType = m_matchType;
    BattleMainSys::inst().ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(m_matchType);
    Hide();
}

void BattleLimitView::OnHide() {
    PATCHABLE(BattleLimitView::OnHide);
    PlayerPrefsUtil::SetDailyFlag(E_DailyFlag::FightLimit,
                                  mContentPane()->m_notTipCtrl.shows(UI_BattleLimtiView::NotTipCtrl::silent));
}
