#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class ETaskStatus { Doing, Achieved, Rewarded };

struct Task {
    int taskId = 0;  // row id in the task table
    ETaskStatus taskStatus = ETaskStatus::Doing;
    int taskSum = 0;  // progress count
    FIELDS(Task, taskId, taskStatus, taskSum)
};

struct CG_Task_Data_Rqst : Request<10700> {
    int none = 0;
    FIELDS(CG_Task_Data_Rqst, none)
};

struct GC_Task_Data_Rspd : Reply<10701> {
    int acceptTime = 0;          // seconds until a new set can be accepted
    int refreshTime = 0;         // seconds until the next free refresh
    std::vector<Task> taskList;  // whole current set
    FIELDS(GC_Task_Data_Rspd, acceptTime, refreshTime, taskList)
};

struct CG_Task_Refresh_Rqst : Request<10702> {
    int taskId = 0;
    int useGem = 0;  // 1 = pay with gems, 0 = free refresh
    FIELDS(CG_Task_Refresh_Rqst, taskId, useGem)
};

struct GC_Task_Refresh_Rspd : Reply<10703> {
    int taskId = 0;  // task that was replaced
    FIELDS(GC_Task_Refresh_Rspd, taskId)
};

struct CG_Task_Reward_Rqst : Request<10704> {
    int taskId = 0;  // task claimed; 0 = the all-claimed chest
    FIELDS(CG_Task_Reward_Rqst, taskId)
};

struct GC_Task_Reward_Rspd : Reply<10705> {
    int taskId = 0;                 // claimed task, 0 for the chest
    std::vector<OneItem> itemList;  // reward items
    FIELDS(GC_Task_Reward_Rspd, taskId, itemList)
};

struct GC_Task_Change_Rspd : Reply<10706> {
    Task task;  // one task whose status or progress changed
    FIELDS(GC_Task_Change_Rspd, task)
};

struct CG_Task_Reset_Rqst : Request<10707> {
    int nouse = 0;
    FIELDS(CG_Task_Reset_Rqst, nouse)
};

struct GC_Task_Reset_Rspd : Reply<10708> {
    FIELDS(GC_Task_Reset_Rspd)
};

struct DailyTask {
    int taskId = 0;      // row id in the activity task table
    int taskStatus = 0;  // task's state; the list is ordered by it
    int taskSum = 0;     // progress towards the row's sum
    FIELDS(DailyTask, taskId, taskStatus, taskSum)
};

struct DailyTaskGift {
    int giftId = 0;      // row id in the point gift table
    int giftStatus = 0;  // 0 below threshold, 1 claimable, others as sent
    FIELDS(DailyTaskGift, giftId, giftStatus)
};

struct CG_DailyTask_Data_Rqst : Request<10720> {
    int nouse = 0;
    FIELDS(CG_DailyTask_Data_Rqst, nouse)
};

struct GC_DailyTask_Data_Rspd : Reply<10721> {
    int nextRefreshTime = 0;              // seconds until the daily set is renewed
    std::vector<DailyTask> taskList;      // all activity tasks of the day
    int value = 0;                        // point total
    std::vector<DailyTaskGift> giftList;  // all point gifts
    FIELDS(GC_DailyTask_Data_Rspd, nextRefreshTime, taskList, value, giftList)
};

struct GC_DailyTask_Change_Rspd : Reply<10723> {
    int value = 0;   // new point total
    DailyTask task;  // one activity task that changed
    FIELDS(GC_DailyTask_Change_Rspd, value, task)
};

struct CG_DailyTask_Reward_Rqst : Request<10724> {
    int giftId = 0;  // point gift claimed
    FIELDS(CG_DailyTask_Reward_Rqst, giftId)
};

struct GC_DailyTask_Reward_Rspd : Reply<10725> {
    std::vector<DailyTaskGift> giftList;  // all point gifts with their states after the claim
    FIELDS(GC_DailyTask_Reward_Rspd, giftList)
};

enum class EAchievementState { Doing, Achieved, Rewarded };

struct AchievementItem {
    int achievementId = 0;  // row id in the achievement table
    int currentCount = 0;   // progress towards the row's sum
    EAchievementState state = EAchievementState::Doing;
    int target = 0;  // goal kind; 99 = player level
    FIELDS(AchievementItem, achievementId, currentCount, state, target)
};

struct CG_Achievement_Data_Rqst : Request<11000> {
    int none = 0;
    FIELDS(CG_Achievement_Data_Rqst, none)
};

struct GC_Achievement_Data_Rspd : Reply<11001> {
    std::vector<AchievementItem> achievementList;  // all of the player's achievement records
    FIELDS(GC_Achievement_Data_Rspd, achievementList)
};

struct CG_Achievement_Reward_Rqst : Request<11002> {
    int achievementId = 0;  // achievement whose reward is claimed
    FIELDS(CG_Achievement_Reward_Rqst, achievementId)
};

struct GC_Achievement_Reward_Rspd : Reply<11003> {
    AchievementItem achievement;  // claimed achievement's record
    FIELDS(GC_Achievement_Reward_Rspd, achievement)
};

struct GC_Achievement_Change_Rspd : Reply<11004> {
    AchievementItem achievement;  // one achievement whose record changed
    FIELDS(GC_Achievement_Change_Rspd, achievement)
};
