#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct RankListItem {
    std::string userId;    // user id; not used in the guild list
    std::string nickName;  // name, or display-text key when isGuard is 1
    int head = 0;
    int rank = 0;
    int cup = 0;  // cups, season points or guild cups, by list
    std::string guildName;
    std::string guildBadge;
    int activePassport = 0;  // 1 when the player's season pass is active
    int isGuard = 0;         // 1 = nickName is a display-text key
    std::string guildId;     // guild list only: guild id, decimal digits
    int memberListSize = 0;  // guild list only: member count
    int headFrame = 0;
    FIELDS(RankListItem, userId, nickName, head, rank, cup, guildName, guildBadge, activePassport, isGuard, guildId,
           memberListSize, headFrame)
};

struct CG_RankList_Data_Rqst : Request<10900> {
    int none = 0;
    FIELDS(CG_RankList_Data_Rqst, none)
};

struct GC_RankList_Data_Rspd : Reply<10901> {
    std::vector<RankListItem> rankList;  // cup ranking's top players
    int selfRank = 0;                    // player's rank in the cup ranking
    int selfRankGroup = 0;
    RankListItem ahead;  // who stands right before the player; without a userId nobody does
    FIELDS(GC_RankList_Data_Rspd, rankList, selfRank, selfRankGroup, ahead)
};

struct CG_Guild_RankList_Rqst : Request<11138> {
    int none = 0;
    FIELDS(CG_Guild_RankList_Rqst, none)
};

struct GC_Guild_RankList_Rspd : Reply<11139> {
    std::vector<RankListItem> rankList;  // guild ranking
    int selfGuildRank = 0;
    std::string selfGuildName;
    std::string selfGuildBadge;
    int selfGuildMemberListSize = 0;
    int selfGuildCup = 0;  // player's guild's cups
    FIELDS(GC_Guild_RankList_Rspd, rankList, selfGuildRank, selfGuildName, selfGuildBadge, selfGuildMemberListSize,
           selfGuildCup)
};

struct WeekRankReward {
    int minRank = 0;  // band's best rank
    int maxRank = 0;  // band's last rank
    OneItem reward;   // band's reward item
    FIELDS(WeekRankReward, minRank, maxRank, reward)
};

enum class EWeekRankStatus { NotStart, Starting, Calculating, Rewarding };
enum class EWeekRankUserStatus { NotJoin, Joined, Rewarding, Rewarded };

struct GC_WeekRank_UserData_Rspd : Reply<10902> {
    int weekRankId = 0;
    EWeekRankStatus weekRankStatus = EWeekRankStatus::NotStart;
    int weekRankStatusRemainTime = 0;  // seconds left in the status
    EWeekRankUserStatus currentStatus = EWeekRankUserStatus::NotJoin;
    int currentRank = 0;  // player's rank in the group
    int currentPoint = 0;
    int currentRankGroup = 0;
    int currentWinPoint = 0;                                        // points per win
    int currentLosePoint = 0;                                       // points per loss
    EWeekRankUserStatus lastStatus = EWeekRankUserStatus::NotJoin;  // in the previous season
    WeekRankReward reward;                                          // band that holds the player's rank
    FIELDS(GC_WeekRank_UserData_Rspd, weekRankId, weekRankStatus, weekRankStatusRemainTime, currentStatus, currentRank,
           currentPoint, currentRankGroup, currentWinPoint, currentLosePoint, lastStatus, reward)
};

struct CG_WeekRank_Config_Rqst : Request<10903> {
    int currentRankGroup = 0;  // group whose reward bands are asked for
    FIELDS(CG_WeekRank_Config_Rqst, currentRankGroup)
};

struct GC_WeekRank_Config_Rspd : Reply<10904> {
    std::vector<WeekRankReward> rewardList;  // group's reward bands
    FIELDS(GC_WeekRank_Config_Rspd, rewardList)
};

struct CG_WeekRank_Data_Rqst : Request<10905> {
    int none = 0;
    FIELDS(CG_WeekRank_Data_Rqst, none)
};

struct GC_WeekRank_Data_Rspd : Reply<10906> {
    int weekRankId = 0;
    EWeekRankStatus weekRankStatus = EWeekRankStatus::NotStart;
    int weekRankStatusRemainTime = 0;  // seconds left in the status
    EWeekRankUserStatus currentStatus = EWeekRankUserStatus::NotJoin;
    int currentRank = 0;  // player's rank in the group
    int currentPoint = 0;
    int currentRankGroup = 0;
    int currentWinPoint = 0;                                        // points per win
    int currentLosePoint = 0;                                       // points per loss
    EWeekRankUserStatus lastStatus = EWeekRankUserStatus::NotJoin;  // in the previous season
    WeekRankReward reward;                                          // band that holds the player's rank
    std::vector<RankListItem> rankList;                             // group's top list
    FIELDS(GC_WeekRank_Data_Rspd, weekRankId, weekRankStatus, weekRankStatusRemainTime, currentStatus, currentRank,
           currentPoint, currentRankGroup, currentWinPoint, currentLosePoint, lastStatus, reward, rankList)
};

struct CG_WeekRank_Reward_Rqst : Request<10907> {
    int isLast = 0;  // 1 = previous season's reward, 0 = running season's
    FIELDS(CG_WeekRank_Reward_Rqst, isLast)
};

struct GC_WeekRank_Reward_Rspd : Reply<10908> {
    std::vector<OneItem> rewardList;  // claimed items
    FIELDS(GC_WeekRank_Reward_Rspd, rewardList)
};

struct FightHistoryItem {
    int fightId = 0;
    int fightTime = 0;  // time of the fight, Unix seconds
    int isWin = 0;      // 1 = won, any other value = lost
    int head = 0;       // player's avatar id
    std::string nickName;
    int oldCup = 0;  // player's cups before the fight
    int cup = 0;     // player's cup change (signed)
    std::string guildName;
    std::string guildBadge;
    std::vector<OneItem> heroList;  // player's heroes: itemId = hero id, level
    int targetHead = 0;             // opponent's avatar id
    std::string targetNickName;
    int targetCup = 0;                    // opponent's cups
    std::string targetGuildName;          // opponent's guild name
    std::string targetGuildBadge;         // opponent's guild badge id
    std::vector<OneItem> targetHeroList;  // opponent's heroes: itemId = hero id, level
    int activePassport = 0;               // 1 = the player's season pass is active
    int targetActivePassport = 0;         // 1 = the opponent's season pass is active
    int headFrame = 0;                    // player's avatar frame id
    int targetHeadFrame = 0;              // opponent's avatar frame id
    FIELDS(FightHistoryItem, fightId, fightTime, isWin, head, nickName, oldCup, cup, guildName, guildBadge, heroList,
           targetHead, targetNickName, targetCup, targetGuildName, targetGuildBadge, targetHeroList, activePassport,
           targetActivePassport, headFrame, targetHeadFrame)
};

struct CG_Fight_History_Rqst : Request<10310> {
    int none = 0;
    FIELDS(CG_Fight_History_Rqst, none)
};

struct GC_Fight_History_Rspd : Reply<10311> {
    std::vector<FightHistoryItem> historyList;  // fights, in server order
    FIELDS(GC_Fight_History_Rspd, historyList)
};
