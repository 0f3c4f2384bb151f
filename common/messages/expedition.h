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

struct ExpeditionTask {
    int taskId = 0;  // row id in the expedition reward table
    int taskStar = 0;
    EExpeditionRewardType taskRewardType{};
    int taskRewardItemId = 0;
    int taskRewardItemCount = 0;
    EExpeditionState taskState = EExpeditionState::NotFight;
    int taskStateRemainTime = 0;  // seconds left in the current state
    FIELDS(ExpeditionTask, taskId, taskStar, taskRewardType, taskRewardItemId, taskRewardItemCount, taskState,
           taskStateRemainTime)
};

struct ExpeditionDispatch {
    int taskIndex = 0;          // position in the current task list, from 0
    std::vector<int> heroList;  // hero ids sent: green, red, blue, yellow
    std::string helperUserId;   // user id of the guild member whose hero assists
    int helperHeroId = 0;       // that member's hero id; 0 = no assist
    FIELDS(ExpeditionDispatch, taskIndex, heroList, helperUserId, helperHeroId)
};

struct HelperListItem {
    std::string userId;
    std::string nickName;
    int head = 0;
    int headFrame = 0;
    int rank = 0;  // not read
    int cup = 0;
    std::string guildName;
    std::string guildBadge;         // guild badge id; empty = no guild
    int memberJob = 0;              // not read
    int activePassport = 0;         // not read
    std::vector<OneHero> heroList;  // member's heroes that can assist
    FIELDS(HelperListItem, userId, nickName, head, headFrame, rank, cup, guildName, guildBadge, memberJob,
           activePassport, heroList)
};

struct CG_Guild_HelperList_Rqst : Request<11140> {
    int none = 0;
    FIELDS(CG_Guild_HelperList_Rqst, none)
};

struct GC_Guild_HelperList_Rspd : Reply<11141> {
    int nextRefreshTime = 0;                 // seconds until the helper list is renewed
    std::vector<HelperListItem> helperList;  // guild members whose heroes can assist
    FIELDS(GC_Guild_HelperList_Rspd, nextRefreshTime, helperList)
};

struct CG_Expedition_Data_Rqst : Request<12000> {
    int none = 0;
    FIELDS(CG_Expedition_Data_Rqst, none)
};

struct GC_Expedition_Data_Rspd : Reply<12001> {
    int isOpening = 0;                     // 1 = the feature is open
    int autoRefreshRemainTime = 0;         // seconds until the server renews the task list
    int manualRefreshCostGem = 0;          // gems that a refresh costs now
    int level = 0;                         // player's expedition level
    int exp = 0;                           // expedition experience
    std::vector<ExpeditionTask> taskList;  // whole current task list, in server order
    int guildHelpCount = 0;                // guild assists used
    int guildHelpCountLimit = 0;           // guild assists allowed
    FIELDS(GC_Expedition_Data_Rspd, isOpening, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList,
           guildHelpCount, guildHelpCountLimit)
};

struct CG_Expedition_Refresh_Rqst : Request<12002> {
    int none = 0;
    FIELDS(CG_Expedition_Refresh_Rqst, none)
};

struct GC_Expedition_Refresh_Rspd : Reply<12003> {
    int autoRefreshRemainTime = 0;         // seconds until the server renews the task list
    int manualRefreshCostGem = 0;          // gems that a refresh costs now
    int level = 0;                         // player's expedition level
    int exp = 0;                           // expedition experience
    std::vector<ExpeditionTask> taskList;  // whole current task list, in server order
    FIELDS(GC_Expedition_Refresh_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList)
};

struct CG_Expedition_Dispatch_Rqst : Request<12004> {
    std::vector<ExpeditionDispatch> dispatchList;  // one entry per task to start
    FIELDS(CG_Expedition_Dispatch_Rqst, dispatchList)
};

struct GC_Expedition_Dispatch_Rspd : Reply<12005> {
    int autoRefreshRemainTime = 0;         // seconds until the server renews the task list
    int manualRefreshCostGem = 0;          // gems that a refresh costs now
    int level = 0;                         // player's expedition level
    int exp = 0;                           // expedition experience
    std::vector<ExpeditionTask> taskList;  // whole current task list, in server order
    int guildHelpCount = 0;                // guild assists used
    int guildHelpCountLimit = 0;           // guild assists allowed
    FIELDS(GC_Expedition_Dispatch_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList,
           guildHelpCount, guildHelpCountLimit)
};

struct CG_Expedition_Reward_Rqst : Request<12006> {
    int taskIndex = 0;  // index of the task to claim; -1 = all finished
    FIELDS(CG_Expedition_Reward_Rqst, taskIndex)
};

struct GC_Expedition_Reward_Rspd : Reply<12007> {
    int autoRefreshRemainTime = 0;         // seconds until the server renews the task list
    int manualRefreshCostGem = 0;          // gems that a refresh costs now
    int level = 0;                         // player's expedition level
    int exp = 0;                           // expedition experience
    std::vector<ExpeditionTask> taskList;  // whole current task list, in server order
    std::vector<OneItem> itemList;         // rewards granted
    FIELDS(GC_Expedition_Reward_Rspd, autoRefreshRemainTime, manualRefreshCostGem, level, exp, taskList, itemList)
};

struct GC_Expedition_LevelUp_Rspd : Reply<12008> {
    int newLv = 0;  // expedition level just reached
    FIELDS(GC_Expedition_LevelUp_Rspd, newLv)
};
