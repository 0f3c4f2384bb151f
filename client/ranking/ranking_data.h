#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/messages/ranking.h"

// A player's row in a ranking.
struct RankInfoData {
    std::string userid;  // empty in the player's own row
    int ranking = 0;     // index in the list; in the player's own row the place, which starts at 1
    int headPortraitId = 0, avatarFrameId = 0;
    std::string name;   // if isGuard is set, the key of a text
    int rankSoure = 0;  // cups, or points of the season
    std::string guildName;
    std::string guildId;  // badge of the guild, not its id; empty without a guild
    int rankLevel = 0;
    bool isActivePassport = false, isGuard = false;

    static RankInfoData Of(const RankListItem& row, int position);
    // Returns the row of the player who uses this client.
    static RankInfoData Own(int place, int score);
};

struct RankingData {
    std::vector<RankInfoData> RankingList;
    RankInfoData playerData;
    std::optional<RankInfoData> ahead;  // the player one place above
    int group = 0;
};

struct GuildRankData {
    std::vector<RankListItem> rankList;
    int selfGuildRank = 0;  // 0: no guild
    std::string selfGuildName, selfGuildBadge;
    int selfGuildMemberListSize = 0, selfGuildCup = 0;
};

struct SeasonRankingAward {
    int startRanking = 0, endRanking = 0;
    std::vector<OneItem> awards;
};

struct SeasonRankingData {
    bool opening = false;
    std::optional<std::vector<RankInfoData>> RankingList;
    RankInfoData playerData;
    EWeekRankStatus rankingState = EWeekRankStatus::NotStart;
    EWeekRankUserStatus lastRankingState = EWeekRankUserStatus::NotJoin;
    bool entry = false;
    int group = 0, remainTime = 0, seasonId = 0, victoryScore = 0, defeateScore = 0;
    std::optional<std::vector<SeasonRankingAward>> rankingAwards;
    bool reward = false;
    std::optional<SeasonRankingAward> award;
};

struct HistoryHeroInfoData {
    int heroId = 0, ATK = 0;
};
struct HistoryPlayerInfoData {
    std::string name;
    int headPortraitId = 0, avatarFrame = 0;
    std::vector<HistoryHeroInfoData> heros;
    std::string guildName, guildBadge;
    int rankSoure = 0, AddScoure = 0;
    bool isActivePassport = false;
};
struct HistoryData {
    int id = 0;
    bool victory = false;
    int time = 0;  // Unix second
    HistoryPlayerInfoData own, enemy;
};
