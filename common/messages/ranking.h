#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

// An entry in a ranking: a player, or a guild in the ranking of guilds.
struct RankListItem {
    std::string userId;
    std::string nickName;  // if isGuard is 1, the key of a text
    int head = 0;
    int rank = 0;  // rank by cups, not the place in this list
    int cup = 0;   // cups; in the week ranking, points
    std::string guildName;
    std::string guildBadge;
    int activePassport = 0;  // 1: this player has the season pass
    int isGuard = 0;
    std::string guildId;     // only for guilds
    int memberListSize = 0;  // only for guilds
    int headFrame = 0;
    FIELDS(RankListItem, userId, nickName, head, rank, cup, guildName, guildBadge, activePassport, isGuard, guildId,
           memberListSize, headFrame)
};

struct CG_RankList_Data_Rqst : Request<10900, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_RankList_Data_Rqst, none)
};

struct GC_RankList_Data_Rspd : Reply<10901> {
    std::vector<RankListItem> rankList;  // the best players
    int selfRank = 0;                    // the player's place
    int selfRankGroup = 0;               // the player's league
    RankListItem ahead;                  // the player one place ahead; userId is empty if there is none
    FIELDS(GC_RankList_Data_Rspd, rankList, selfRank, selfRankGroup, ahead)
};

struct CG_Guild_RankList_Rqst : Request<11138, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_RankList_Rqst, none)
};

struct GC_Guild_RankList_Rspd : Reply<11139> {
    std::vector<RankListItem> rankList;
    int selfGuildRank = 0;  // place of the player's guild
    std::string selfGuildName;
    std::string selfGuildBadge;
    int selfGuildMemberListSize = 0;
    int selfGuildCup = 0;
    FIELDS(GC_Guild_RankList_Rspd, rankList, selfGuildRank, selfGuildName, selfGuildBadge, selfGuildMemberListSize,
           selfGuildCup)
};

struct WeekRankReward {
    int minRank = 0;  // first place of the range
    int maxRank = 0;  // last place of the range
    OneItem reward;
    FIELDS(WeekRankReward, minRank, maxRank, reward)
};

// The week ranking. Starting: fights give points. Calculating: the last points are counted. Rewarding: players can
// take their rewards.
enum class EWeekRankStatus { NotStart, Starting, Calculating, Rewarding };
// The player's part in the week ranking. Rewarding: there is a reward to take.
enum class EWeekRankUserStatus { NotJoin, Joined, Rewarding, Rewarded };

struct GC_WeekRank_UserData_Rspd : Reply<10902> {
    int weekRankId = 0;  // number of the week
    EWeekRankStatus weekRankStatus = EWeekRankStatus::NotStart;
    int weekRankStatusRemainTime = 0;  // seconds until the next status
    EWeekRankUserStatus currentStatus = EWeekRankUserStatus::NotJoin;
    int currentRank = 0;  // the player's place in their group
    int currentPoint = 0;
    int currentRankGroup = 0;                                       // the player's league
    int currentWinPoint = 0;                                        // points for a win
    int currentLosePoint = 0;                                       // points for a loss, a negative number
    EWeekRankUserStatus lastStatus = EWeekRankUserStatus::NotJoin;  // in the last week
    WeekRankReward reward;                                          // what the player gets for the present place
    FIELDS(GC_WeekRank_UserData_Rspd, weekRankId, weekRankStatus, weekRankStatusRemainTime, currentStatus, currentRank,
           currentPoint, currentRankGroup, currentWinPoint, currentLosePoint, lastStatus, reward)
};

// Requests the list of rewards that a league offers.
struct CG_WeekRank_Config_Rqst : Request<10903, Repeated::Ignored> {
    int currentRankGroup = 0;  // the league
    FIELDS(CG_WeekRank_Config_Rqst, currentRankGroup)
};

struct GC_WeekRank_Config_Rspd : Reply<10904> {
    std::vector<WeekRankReward> rewardList;
    FIELDS(GC_WeekRank_Config_Rspd, rewardList)
};

struct CG_WeekRank_Data_Rqst : Request<10905, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_WeekRank_Data_Rqst, none)
};

// Like GC_WeekRank_UserData_Rspd, with the ranking of the player's group.
struct GC_WeekRank_Data_Rspd : Reply<10906> {
    int weekRankId = 0;
    EWeekRankStatus weekRankStatus = EWeekRankStatus::NotStart;
    int weekRankStatusRemainTime = 0;
    EWeekRankUserStatus currentStatus = EWeekRankUserStatus::NotJoin;
    int currentRank = 0;
    int currentPoint = 0;
    int currentRankGroup = 0;
    int currentWinPoint = 0;
    int currentLosePoint = 0;
    EWeekRankUserStatus lastStatus = EWeekRankUserStatus::NotJoin;
    WeekRankReward reward;
    std::vector<RankListItem> rankList;
    FIELDS(GC_WeekRank_Data_Rspd, weekRankId, weekRankStatus, weekRankStatusRemainTime, currentStatus, currentRank,
           currentPoint, currentRankGroup, currentWinPoint, currentLosePoint, lastStatus, reward, rankList)
};

struct CG_WeekRank_Reward_Rqst : Request<10907> {
    int isLast = 0;  // 1: the reward of the last week
    FIELDS(CG_WeekRank_Reward_Rqst, isLast)
};

struct GC_WeekRank_Reward_Rspd : Reply<10908> {
    std::vector<OneItem> rewardList;
    FIELDS(GC_WeekRank_Reward_Rspd, rewardList)
};

// A fight that the player has fought. The target... fields are about the rival.
struct FightHistoryItem {
    int fightId = 0;
    int fightTime = 0;  // Unix seconds
    int isWin = 0;
    int head = 0;
    std::string nickName;
    int oldCup = 0;  // the player's cups before the fight
    int cup = 0;     // cups that the fight gave; negative: cups that it cost
    std::string guildName;
    std::string guildBadge;
    std::vector<OneItem> heroList;  // itemId and level of each hero
    int targetHead = 0;
    std::string targetNickName;
    int targetCup = 0;
    std::string targetGuildName;
    std::string targetGuildBadge;
    std::vector<OneItem> targetHeroList;
    int activePassport = 0;  // 1: this player has the season pass
    int targetActivePassport = 0;
    int headFrame = 0;
    int targetHeadFrame = 0;
    FIELDS(FightHistoryItem, fightId, fightTime, isWin, head, nickName, oldCup, cup, guildName, guildBadge, heroList,
           targetHead, targetNickName, targetCup, targetGuildName, targetGuildBadge, targetHeroList, activePassport,
           targetActivePassport, headFrame, targetHeadFrame)
};

struct CG_Fight_History_Rqst : Request<10310, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Fight_History_Rqst, none)
};

struct GC_Fight_History_Rspd : Reply<10311> {
    std::vector<FightHistoryItem> historyList;  // the last fight first
    FIELDS(GC_Fight_History_Rspd, historyList)
};
