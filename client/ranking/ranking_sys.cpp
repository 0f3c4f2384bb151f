// The part of BattleMainSys that opens and redraws the windows of rankings, ranks, seasons and past fights.
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ranking/history_view.h"
#include "client/ranking/rank_award_view.h"
#include "client/ranking/rank_info_view.h"
#include "client/ranking/ranking_view.h"
#include "client/ranking/season_views.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_manager.h"

// The lambdas capture status and page by value, because they can run long after this function has
// returned. The first one decides whether the window is due, the second one opens it.
static void addSeasonWindow(AutoPopViewSys::Order order, EWeekRankStatus status, E_SeasonRankingState page) {
    AutoPopViewSys::inst().Add(
        order,
        {"SeasonRankingsTipsView", [status] { return BattleMainSys::inst().CheckAutoShowSeasonRankingView(status); },
         [page] { return BattleMainSys::inst().ShowSeasonRankingTipsView(page); }});
}

void BattleMainSys::ListenForRankings() {
    PATCHABLE(BattleMainSys::ListenForRankings);
    m_listening.to(this, &BattleMainSys::RankListDataRspd);
    m_listening.to(this, &BattleMainSys::FightHistoryRspd);
    // Both entries open the same window under the same name. They differ in their place in the
    // order, in the status they wait for and in the page they pass on through seasonState.
    addSeasonWindow(AutoPopViewSys::SeasonStart, EWeekRankStatus::Starting, E_SeasonRankingState::Underway);
    addSeasonWindow(AutoPopViewSys::SeasonEnd, EWeekRankStatus::Rewarding, E_SeasonRankingState::Reward);
}

// ---- The list of ranks

void BattleMainSys::CheckRankSkip() {
    PATCHABLE(BattleMainSys::CheckRankSkip);
    // All three conditions must hold: the rank has changed, the window "GameOverView" is not up,
    // and MayCelebrate() agrees. Otherwise the call does nothing, and rankChange stays as it is.
    if (BattleMainProxy::inst().rankChange && !uiWindowManager::inst().IsAlreadyShowed("GameOverView") &&
        MayCelebrate())
        ShowRankInfoView();
}

void BattleMainSys::ShowRankInfoView() {
    PATCHABLE(BattleMainSys::ShowRankInfoView);
    uiWindowManager::inst().ShowWindow<RankInfoView>();
}

void BattleMainSys::ShowWaitingGifts() {
    PATCHABLE(BattleMainSys::ShowWaitingGifts);
    // A null result means there is no window to scroll, so the step to the gift is skipped.
    if (RankInfoView* road = uiWindowManager::inst().ShowWindow<RankInfoView>()) road->GoToWaitingGift();
}

void BattleMainSys::RefeshRankInfoView() {
    PATCHABLE(BattleMainSys::RefeshRankInfoView);
    // Unlike ShowWindow, Showing opens nothing: a closed window stays closed and needs no redraw.
    if (RankInfoView* road = uiWindowManager::inst().Showing<RankInfoView>()) road->RefreshView();
}

void BattleMainSys::ShowRankAwardView(int rank) {
    PATCHABLE(BattleMainSys::ShowRankAwardView, rank);
    if (RankAwardView* view = uiWindowManager::inst().ShowWindow<RankAwardView>()) view->SetInfo(rank);
}

// ---- Rankings

void BattleMainSys::ShowRankingView(E_RankingType type) {
    PATCHABLE(BattleMainSys::ShowRankingView, type);
    // Set the type before opening the window. RankingView::OnShown redraws at once and picks its
    // tab from this field.
    rankingType = type;
    uiWindowManager::inst().ShowWindow<RankingView>();
    // The window first draws what is cached, and the requests bring it up to date. This one goes
    // out for every type, while the season and the guilds each add a request of their own.
    BattleMainProxy::inst().RankingRqst();
    if (type == E_RankingType::SeasonRanking) BattleMainProxy::inst().WeekRankDataRqst();
    if (type == E_RankingType::GuildRanking) BattleMainProxy::inst().GuildRankRqst();
}

void BattleMainSys::RankListDataRspd(const GC_RankList_Data_Rspd& reply) {
    PATCHABLE(BattleMainSys::RankListDataRspd, reply);
    // The reply is not read here. The view redraws from battleMainData, and only if it is still
    // open.
    RefrshRankingView();
}

void BattleMainSys::RefrshRankingView() {
    PATCHABLE(BattleMainSys::RefrshRankingView);
    if (RankingView* ranking = uiWindowManager::inst().Showing<RankingView>()) ranking->RefreshView();
}

// ---- The season

void BattleMainSys::ShowWeekRewardView() {
    PATCHABLE(BattleMainSys::ShowWeekRewardView);
    if (!uiWindowManager::inst().IsAlreadyShowed<seasonRankingRewardView>())
        uiWindowManager::inst().ShowWindow<seasonRankingRewardView>();
}

void BattleMainSys::RefrshWeekRewardView() {
    PATCHABLE(BattleMainSys::RefrshWeekRewardView);
    if (seasonRankingRewardView* prizes = uiWindowManager::inst().Showing<seasonRankingRewardView>()) prizes->SetData();
}

bool BattleMainSys::ShowSeasonRankingTipsView(E_SeasonRankingState state) {
    PATCHABLE(BattleMainSys::ShowSeasonRankingTipsView, state);
    // SeasonRankingsTipsView::OnShown reads this field to choose between the start and the end
    // page, so it must be set before the window pops up.
    seasonState = state;
    uiWindowManager::inst().AutoPopWindow("SeasonRankingsTipsView");
    return true;
}

bool BattleMainSys::CheckAutoShowSeasonRankingView(EWeekRankStatus status) {
    PATCHABLE(BattleMainSys::CheckAutoShowSeasonRankingView, status);
    const auto& season = BattleMainProxy::inst().battleMainData.seasonRankingData;
    const bool isOver = status == EWeekRankStatus::Rewarding;
    // Only Starting and Rewarding have a notice. Any other status, or a season that has not
    // arrived, gives false before the optional is dereferenced below.
    if (!season || (!isOver && status != EWeekRankStatus::Starting)) return false;
    // A player who has collected the reward knows already that the season is over.
    return season->rankingState == status && season->entry && (!isOver || season->reward) &&
           !SeasonRankingsTipsView::WasSeen(isOver, season->seasonId);
}

// ---- Past fights

void BattleMainSys::ShowHistoryView() {
    PATCHABLE(BattleMainSys::ShowHistoryView);
    // Cached fights show at once. The reply then refreshes the window through FightHistoryRspd,
    // unless the player has closed it by then.
    uiWindowManager::inst().ShowWindow<HistoryView>();
    BattleMainProxy::inst().HistoryRqst();
}

void BattleMainSys::FightHistoryRspd(const GC_Fight_History_Rspd& reply) {
    PATCHABLE(BattleMainSys::FightHistoryRspd, reply);
    if (HistoryView* history = uiWindowManager::inst().Showing<HistoryView>()) history->Refresh();
}
