// Opens and redraws rankings, the road of cups, the notes about a season and past fights.
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"

void BattleMainSys::ListenForRankings() {}

void BattleMainSys::CheckRankSkip() {
    PATCHABLE(BattleMainSys::CheckRankSkip);
    if (!BattleMainProxy::inst().rankChange || uiWindowManager::inst().IsAlreadyShowed("GameOverView")) return;
    // Until there is a road of ranks, the lobby's emblem tells it.
    if (uiWindowManager::IsBuilt("RankInfoView")) ShowRankInfoView();
}

void BattleMainSys::ShowHistoryView() {
    PATCHABLE(BattleMainSys::ShowHistoryView);
    uiWindowManager::inst().ShowWindow("HistoryView");
}

void BattleMainSys::ShowRankInfoView() {
    PATCHABLE(BattleMainSys::ShowRankInfoView);
    uiWindowManager::inst().ShowWindow("RankInfoView");
}

void BattleMainSys::ShowRankingView(E_RankingType type) {
    PATCHABLE(BattleMainSys::ShowRankingView, type);
    rankingType = type;
    uiWindowManager::inst().ShowWindow("RankingView");
}

void BattleMainSys::ShowRankAwardView(int rank) {}
void BattleMainSys::ShowWeekRewardView() {}
bool BattleMainSys::ShowSeasonRankingTipsView(E_SeasonRankingState state) {
    PATCHABLE(BattleMainSys::ShowSeasonRankingTipsView, state);
    return false;
}
bool BattleMainSys::CheckAutoShowSeasonRankingView(EWeekRankStatus status) {
    PATCHABLE(BattleMainSys::CheckAutoShowSeasonRankingView, status);
    return false;
}
void BattleMainSys::RefeshRankInfoView() {}
void BattleMainSys::RefrshRankingView() {}
void BattleMainSys::RefrshWeekRewardView() {}
