// What the lobby's data hub knows of rankings, seasons and past fights.
#include "client/lobby/battle_main_proxy.h"

void BattleMainProxy::ListenForRankings() {}

void BattleMainProxy::RankingRqst() {
    PATCHABLE(BattleMainProxy::RankingRqst);
    CG_RankList_Data_Rqst().Send(0);
}

void BattleMainProxy::GuildRankRqst() {
    PATCHABLE(BattleMainProxy::GuildRankRqst);
    CG_Guild_RankList_Rqst().Send(0);
}

void BattleMainProxy::WeekRankDataRqst() {
    PATCHABLE(BattleMainProxy::WeekRankDataRqst);
    CG_WeekRank_Data_Rqst().Send(20);
}

void BattleMainProxy::WeekRankConfigRqst() {}
void BattleMainProxy::WeekRankRewardRqst() {}

void BattleMainProxy::HistoryRqst() {
    PATCHABLE(BattleMainProxy::HistoryRqst);
    CG_Fight_History_Rqst().Send(0);
}
