// The part of BattleMainProxy that holds rankings, seasons and past fights.
#include <utility>

#include "client/config/hero_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ranking/ranking_view.h"
#include "client/ranking/season_views.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

// Each reply handler is registered for the message type that it takes as its parameter. The tick
// every second drives CountSeasonDown.
void BattleMainProxy::ListenForRankings() {
    PATCHABLE(BattleMainProxy::ListenForRankings);
    m_listening.to(this, &BattleMainProxy::RankListDataRspd);
    m_listening.to(this, &BattleMainProxy::GuildRankingRewordRspd);
    m_listening.to(this, &BattleMainProxy::WeekRankUserDataRspd);
    m_listening.to(this, &BattleMainProxy::SeasonRankingDataRspd);
    m_listening.to(this, &BattleMainProxy::SeasonRankingRewordConfigRspd);
    m_listening.to(this, &BattleMainProxy::SeasonRankingRewordRspd);
    m_listening.to(this, &BattleMainProxy::FightHIstoryRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleMainProxy::CountSeasonDown);
}

// ---- Rows

RankInfoData RankInfoData::Of(const RankListItem& row, int position) {
    // Flags arrive as numbers, and only 1 counts as set. The position is stored unchanged, so
    // callers must pass an index that starts at 0.
    return {.userid = row.userId,
            .ranking = position,
            .headPortraitId = row.head,
            .avatarFrameId = row.headFrame,
            .name = row.nickName,
            .rankSoure = row.cup,
            .guildName = row.guildName,
            .guildId = row.guildBadge,
            .rankLevel = row.rank,
            .isActivePassport = row.activePassport == 1,
            .isGuard = row.isGuard == 1};
}

RankInfoData RankInfoData::Own(int place, int score) {
    const gameData& player = gameDataPorx::inst()._data;
    const auto& pass = BattleMainProxy::inst().battleMainData.mazeData.passport;
    RankInfoData row{.ranking = place,
                     .headPortraitId = player.avatarIcon,
                     .avatarFrameId = player.avatarFrameIcon,
                     .name = player.nickName,
                     .rankSoure = score,
                     .rankLevel = player.rank,
                     .isActivePassport = pass && pass->isActive == 1};
    // Without this return, guild data still held by GuildProxy could appear in the row of a player
    // who has no guild.
    if (player.guildId.empty()) return row;
    row.guildName = GuildProxy::inst().mData.guildName;
    row.guildId = GuildProxy::inst().mData.guildBadge;
    return row;
}

static std::vector<RankInfoData> toRows(const std::vector<RankListItem>& list) {
    std::vector<RankInfoData> rows;
    // The size before the insertion is the index of the new row, so the first row gets 0 and
    // stands for place 1.
    for (const RankListItem& one : list) rows.push_back(RankInfoData::Of(one, static_cast<int>(rows.size())));
    return rows;
}

// ---- Cups and guilds

void BattleMainProxy::RankingRqst() {
    PATCHABLE(BattleMainProxy::RankingRqst);
    CG_RankList_Data_Rqst().Send(0);
}

void BattleMainProxy::GuildRankRqst() {
    PATCHABLE(BattleMainProxy::GuildRankRqst);
    CG_Guild_RankList_Rqst().Send(0);
}

void BattleMainProxy::RankListDataRspd(const GC_RankList_Data_Rspd& reply) {
    PATCHABLE(BattleMainProxy::RankListDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Starts from an empty object, so a reply without a player ahead leaves no old one behind. A
    // failed reply has returned above and keeps the previous ranking.
    RankingData& ranking = battleMainData.rankingData.emplace();
    ranking.RankingList = toRows(reply.rankList);
    ranking.playerData = RankInfoData::Own(reply.selfRank, gameDataPorx::inst()._data.cup);
    // Converts the player's place to the index of the player above: at place 5, the player ahead
    // has place 4 and thus index 3.
    if (!reply.ahead.userId.empty()) ranking.ahead = RankInfoData::Of(reply.ahead, reply.selfRank - 2);
    ranking.group = reply.selfRankGroup;
}

void BattleMainProxy::GuildRankingRewordRspd(const GC_Guild_RankList_Rspd& reply) {
    PATCHABLE(BattleMainProxy::GuildRankingRewordRspd, reply);
    if (reply.errorCode != 0) return;
    GuildRankData& ranking = battleMainData.guildRankData.emplace();
    ranking.rankList = reply.rankList;
    // Without a guild these fields keep their defaults, and a selfGuildRank of 0 tells the view
    // that there is no guild.
    if (!gameDataPorx::inst()._data.guildId.empty()) {
        ranking.selfGuildRank = reply.selfGuildRank;
        ranking.selfGuildName = reply.selfGuildName;
        ranking.selfGuildBadge = reply.selfGuildBadge;
        ranking.selfGuildMemberListSize = reply.selfGuildMemberListSize;
        ranking.selfGuildCup = reply.selfGuildCup;
    }
    BattleMainSys::inst().RefrshRankingView();
}

// ---- The season

void BattleMainProxy::WeekRankDataRqst() {
    PATCHABLE(BattleMainProxy::WeekRankDataRqst);
    CG_WeekRank_Data_Rqst().Send(20);
}

void BattleMainProxy::WeekRankConfigRqst() {
    PATCHABLE(BattleMainProxy::WeekRankConfigRqst);
    CG_WeekRank_Config_Rqst request;
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(gameDataPorx::inst()._data.rank);
    // The league of the current rank is only the fallback. Once a season is stored, its group
    // wins, because the rank can move to another league during a season: with rank group 3 and
    // season group 2, the request asks for 2.
    if (rank) request.currentRankGroup = rank->group;
    if (battleMainData.seasonRankingData) request.currentRankGroup = battleMainData.seasonRankingData->group;
    request.Send(0);
}

void BattleMainProxy::WeekRankRewardRqst() {
    PATCHABLE(BattleMainProxy::WeekRankRewardRqst);
    const auto& season = battleMainData.seasonRankingData;
    // Asks for the previous season's reward first if one is waiting. In all other cases, also when
    // no season is stored yet, isLast is false.
    CG_WeekRank_Reward_Rqst{.isLast = season && season->lastRankingState == EWeekRankUserStatus::Rewarding}.Send(1);
}

template <class Reply>
static void storeSeason(std::optional<SeasonRankingData>& stored, const Reply& reply) {
    if (!stored) stored.emplace();
    SeasonRankingData& season = *stored;
    // Both comparisons need the old values, so they come before group and seasonId are
    // overwritten. Prizes depend on the league and the list of players on the season, so each is
    // dropped only when its own key changes. A newly created season has group 0 and so counts as
    // another league for any other group.
    const bool isOtherLeague = season.group != reply.currentRankGroup;
    if (isOtherLeague) season.rankingAwards.reset();
    if (season.seasonId != reply.weekRankId) season.RankingList.reset();
    season.opening = reply.weekRankStatus != EWeekRankStatus::NotStart;
    season.seasonId = reply.weekRankId;
    season.group = reply.currentRankGroup;
    season.entry = reply.currentStatus != EWeekRankUserStatus::NotJoin;
    season.remainTime = reply.weekRankStatusRemainTime;
    season.rankingState = reply.weekRankStatus;
    season.lastRankingState = reply.lastStatus;
    season.victoryScore = reply.currentWinPoint;
    season.defeateScore = reply.currentLosePoint;
    // A reward may be waiting from the current season or from the previous one, and either sets
    // the flag. WeekRankRewardRqst tells them apart by lastRankingState.
    season.reward =
        reply.currentStatus == EWeekRankUserStatus::Rewarding || reply.lastStatus == EWeekRankUserStatus::Rewarding;
    const OneItem& prize = reply.reward.reward;
    season.award = {reply.reward.minRank, reply.reward.maxRank, {{prize.itemId, prize.count, prize.level}}};
    season.playerData = RankInfoData::Own(reply.currentRank, reply.currentPoint);
    // Each league has its own prizes, so reload the list.
    if (isOtherLeague) BattleMainSys::inst().RefrshWeekRewardView();
}

void BattleMainProxy::WeekRankUserDataRspd(const GC_WeekRank_UserData_Rspd& reply) {
    PATCHABLE(BattleMainProxy::WeekRankUserDataRspd, reply);
    // This reply brings no list of players, so a list already loaded for the same season stays in
    // place.
    if (reply.errorCode == 0) storeSeason(battleMainData.seasonRankingData, reply);
}

void BattleMainProxy::SeasonRankingDataRspd(const GC_WeekRank_Data_Rspd& reply) {
    PATCHABLE(BattleMainProxy::SeasonRankingDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Has to run first: it creates the season if there is none, and it may drop the old list.
    // After it, the access below is valid and the new list is kept.
    storeSeason(battleMainData.seasonRankingData, reply);
    battleMainData.seasonRankingData->RankingList = toRows(reply.rankList);
    BattleMainSys::inst().RefrshRankingView();
}

void BattleMainProxy::SeasonRankingRewordConfigRspd(const GC_WeekRank_Config_Rspd& reply) {
    PATCHABLE(BattleMainProxy::SeasonRankingRewordConfigRspd, reply);
    if (reply.errorCode != 0) return;
    // The prizes can arrive before any season data, so a season with default values is created to
    // hold them. An empty reply still leaves a list, which differs from prizes that have not been
    // loaded.
    if (!battleMainData.seasonRankingData) battleMainData.seasonRankingData.emplace();
    std::vector<SeasonRankingAward>& awards = battleMainData.seasonRankingData->rankingAwards.emplace();
    for (const WeekRankReward& range : reply.rewardList)
        awards.push_back(
            {range.minRank, range.maxRank, {{range.reward.itemId, range.reward.count, range.reward.level}}});
    BattleMainSys::inst().RefrshWeekRewardView();
}

void BattleMainProxy::SeasonRankingRewordRspd(const GC_WeekRank_Reward_Rspd& reply) {
    PATCHABLE(BattleMainProxy::SeasonRankingRewordRspd, reply);
    static const TextId collected = 100711;
    if (reply.errorCode != 0) return;
    uiWindowManager::inst().ForceClose<SeasonRankingsTipsView>();
    // Cleared before the view is refreshed, so that the redraw no longer finds a reward to
    // collect.
    if (battleMainData.seasonRankingData) battleMainData.seasonRankingData->reward = false;
    BattleMainSys::inst().RefrshRankingView();
    FloatTipsController::inst().ShowTips(collected);
}

// Counts down to the next phase of the season. At 0, reloads the season until the server has started that phase.
void BattleMainProxy::CountSeasonDown() {
    PATCHABLE(BattleMainProxy::CountSeasonDown);
    auto& season = battleMainData.seasonRankingData;
    if (!season) return;
    // From 2 the count goes to 1 without a request, and from 1 to 0 with one. At 0 an open season
    // sends a request at each tick until a reply brings a new remaining time. A season that has
    // not opened stays quiet at 0.
    const bool isOver = season->remainTime > 0 ? --season->remainTime == 0 : season->opening;
    if (isOver) WeekRankDataRqst();
}

// ---- Past fights

void BattleMainProxy::HistoryRqst() {
    PATCHABLE(BattleMainProxy::HistoryRqst);
    CG_Fight_History_Rqst().Send(0);
}

void BattleMainProxy::FightHIstoryRspd(const GC_Fight_History_Rspd& reply) {
    PATCHABLE(BattleMainProxy::FightHIstoryRspd, reply);
    if (reply.errorCode != 0) return;
    // SetHistoryListData only appends, so without this the earlier fights would be listed twice.
    battleMainData.historyList.clear();
    SetHistoryListData(reply.historyList);
}

HistoryHeroInfoData BattleMainProxy::GetHistoryHeroData(const OneItem& data) const {
    PATCHABLE(BattleMainProxy::GetHistoryHeroData, data);
    // The message holds only the hero and its level; the combat value is worked out here from the
    // config.
    return {data.itemId, HeroconfigManager::Instance().GetHeroCombat(data.itemId, data.level)};
}

void BattleMainProxy::SetHistoryListData(const std::vector<FightHistoryItem>& historyList) {
    PATCHABLE(BattleMainProxy::SetHistoryListData, historyList);
    const auto team = [this](const std::vector<OneItem>& heroes) {
        std::vector<HistoryHeroInfoData> all;
        for (const OneItem& hero : heroes) all.push_back(GetHistoryHeroData(hero));
        return all;
    };
    for (const FightHistoryItem& fight : historyList) {
        HistoryData& one = battleMainData.historyList.emplace_back();
        one.id = fight.fightId;
        one.victory = fight.isWin == 1;
        one.time = fight.fightTime;
        // The values follow the field order of HistoryPlayerInfoData, so a reordered struct needs
        // the same change here. The score shown is the one after the fight: 500 old cups and a
        // change of -20 give 480, with -20 kept as the change.
        one.own = {fight.nickName,           fight.head,      fight.headFrame,
                   team(fight.heroList),     fight.guildName, fight.guildBadge,
                   fight.oldCup + fight.cup, fight.cup,       fight.activePassport == 1};
        // The opponent's cups are taken as they are, and the change is fixed at 0, so only the
        // player's own side carries a gain or loss.
        one.enemy = {
            fight.targetNickName,           fight.targetHead,       fight.targetHeadFrame, team(fight.targetHeroList),
            fight.targetGuildName,          fight.targetGuildBadge, fight.targetCup,       0,
            fight.targetActivePassport == 1};
    }
}
