#pragma once

#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class EExpeditionRewardType {
    Gold = 2,
    Gem,
    SpriteRed,
    SpriteYellow,
    SpriteBlue,
    SpriteGreen,
    HeroCardQ1 = 11,
    HeroCardQ2,
    HeroCardQ3,
    LotteryItem1,
    LotteryItem2
};
enum class EExpeditionState { NotFight, Fighting, CanReward };

// An expedition: heroes go away for some hours and return with a reward. The player chooses from a list of them.
struct ExpeditionTask {
    int taskId = 0;  // row of expeditionreward_mobile.csv
    int taskStar = 0;
    EExpeditionRewardType taskRewardType{};
    int taskRewardItemId = 0;
    int taskRewardItemCount = 0;
    EExpeditionState taskState = EExpeditionState::NotFight;
    int taskStateRemainTime = 0;  // while the heroes are away: seconds until they return
    FIELDS(ExpeditionTask, taskId, taskStar, taskRewardType, taskRewardItemId, taskRewardItemCount, taskState,
           taskStateRemainTime)
};

// A team that leaves for an expedition.
struct ExpeditionDispatch {
    int taskIndex = 0;          // index in the list of expeditions, from 0
    std::vector<int> heroList;  // one hero of each colour
    std::string helperUserId;   // a guild member who lends a hero; empty: nobody
    int helperHeroId = 0;       // the lent hero; 0: none
    FIELDS(ExpeditionDispatch, taskIndex, heroList, helperUserId, helperHeroId)
};

// A guild member and the heroes that they can lend.
struct HelperListItem {
    std::string userId;
    std::string nickName;
    int head = 0;
    int headFrame = 0;
    int rank = 0;
    int cup = 0;
    std::string guildName;
    std::string guildBadge;
    int memberJob = 0;       // unused
    int activePassport = 0;  // unused
    std::vector<OneHero> heroList;
    FIELDS(HelperListItem, userId, nickName, head, headFrame, rank, cup, guildName, guildBadge, memberJob,
           activePassport, heroList)
};

struct CG_Guild_HelperList_Rqst : Request<11140, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_HelperList_Rqst, none)
};

struct GC_Guild_HelperList_Rspd : Reply<11141> {
    int nextRefreshTime = 0;  // seconds until the next day, when the player can borrow heroes again
    std::vector<HelperListItem> helperList;
    FIELDS(GC_Guild_HelperList_Rspd, nextRefreshTime, helperList)
};

struct CG_Expedition_Data_Rqst : Request<12000, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Expedition_Data_Rqst, none)
};

struct GC_Expedition_Data_Rspd : Reply<12001> {
    int isOpening = 0;              // 1: the player's rank allows expeditions
    int autoRefreshRemainTime = 0;  // seconds until there are new expeditions
    int manualRefreshCostGem = 0;   // price in gems to replace the expeditions now; 0: free
    int level = 0;                  // expedition level, which rises with finished expeditions
    int exp = 0;                    // expeditions that count for the next level
    std::vector<ExpeditionTask> taskList;
    int guildHelpCount = 0;  // heroes that the player has borrowed today
    int guildHelpCountLimit = 0;
    FIELDS(GC_Expedition_Data_Rspd, isOpening, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList,
           guildHelpCount, guildHelpCountLimit)
};

// Replaces the expeditions that haven't been started.
struct CG_Expedition_Refresh_Rqst : Request<12002> {
    int none = 0;
    FIELDS(CG_Expedition_Refresh_Rqst, none)
};

// The fields have the same meaning as in GC_Expedition_Data_Rspd.
struct GC_Expedition_Refresh_Rspd : Reply<12003> {
    int autoRefreshRemainTime = 0;
    int manualRefreshCostGem = 0;
    int level = 0;
    int exp = 0;
    std::vector<ExpeditionTask> taskList;
    FIELDS(GC_Expedition_Refresh_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList)
};

struct CG_Expedition_Dispatch_Rqst : Request<12004> {
    std::vector<ExpeditionDispatch> dispatchList;
    FIELDS(CG_Expedition_Dispatch_Rqst, dispatchList)
};

// The fields have the same meaning as in GC_Expedition_Data_Rspd.
struct GC_Expedition_Dispatch_Rspd : Reply<12005> {
    int autoRefreshRemainTime = 0;
    int manualRefreshCostGem = 0;
    int level = 0;
    int exp = 0;
    std::vector<ExpeditionTask> taskList;
    int guildHelpCount = 0;
    int guildHelpCountLimit = 0;
    FIELDS(GC_Expedition_Dispatch_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList,
           guildHelpCount, guildHelpCountLimit)
};

struct CG_Expedition_Reward_Rqst : Request<12006> {
    int taskIndex = 0;  // index of the finished expedition; -1: all finished ones
    FIELDS(CG_Expedition_Reward_Rqst, taskIndex)
};

// The reward that was taken, and the new state. All fields except itemList are as in GC_Expedition_Data_Rspd.
struct GC_Expedition_Reward_Rspd : Reply<12007> {
    int autoRefreshRemainTime = 0;
    int manualRefreshCostGem = 0;
    int level = 0;
    int exp = 0;
    std::vector<ExpeditionTask> taskList;
    std::vector<OneItem> itemList;  // what the heroes have brought
    FIELDS(GC_Expedition_Reward_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList, itemList)
};

struct GC_Expedition_LevelUp_Rspd : Reply<12008> {
    int newLv = 0;
    FIELDS(GC_Expedition_LevelUp_Rspd, newLv)
};
