#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class ETaskStatus { Doing, Achieved, Rewarded };

// One of the tasks in the lobby. Finishing all of them gives a chest. New tasks come some hours later.
struct Task {
    int taskId = 0;  // row of task_mobile.csv
    ETaskStatus taskStatus = ETaskStatus::Doing;
    int taskSum = 0;  // progress, up to the row's `sum`
    FIELDS(Task, taskId, taskStatus, taskSum)
};

struct CG_Task_Data_Rqst : Request<10700, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Task_Data_Rqst, none)
};

struct GC_Task_Data_Rspd : Reply<10701> {
    int acceptTime = 0;   // seconds until there are new tasks; 0: the present ones aren't done yet
    int refreshTime = 0;  // seconds until the player can replace a task for free; 0: now
    std::vector<Task> taskList;
    FIELDS(GC_Task_Data_Rspd, acceptTime, refreshTime, taskList)
};

// Replaces a task with another one.
struct CG_Task_Refresh_Rqst : Request<10702> {
    int taskId = 0;
    int useGem = 0;  // 1: pay gems; 0: a free replacement
    FIELDS(CG_Task_Refresh_Rqst, taskId, useGem)
};

struct GC_Task_Refresh_Rspd : Reply<10703> {
    int taskId = 0;  // the old task
    FIELDS(GC_Task_Refresh_Rspd, taskId)
};

struct CG_Task_Reward_Rqst : Request<10704> {
    int taskId = 0;  // 0: the chest for all tasks
    FIELDS(CG_Task_Reward_Rqst, taskId)
};

struct GC_Task_Reward_Rspd : Reply<10705> {
    int taskId = 0;
    std::vector<OneItem> itemList;
    FIELDS(GC_Task_Reward_Rspd, taskId, itemList)
};

// Sent when the player makes progress with a task.
struct GC_Task_Change_Rspd : Reply<10706> {
    Task task;
    FIELDS(GC_Task_Change_Rspd, task)
};

// Pays gems to replace all tasks immediately.
struct CG_Task_Reset_Rqst : Request<10707> {
    int nouse = 0;
    FIELDS(CG_Task_Reset_Rqst, nouse)
};

struct GC_Task_Reset_Rspd : Reply<10708> {
    FIELDS(GC_Task_Reset_Rspd)
};

// A task that gives points. The same tasks come back each day.
struct DailyTask {
    int taskId = 0;      // row of activitytask_mobile.csv
    int taskStatus = 0;  // 0: not done; 1: done
    int taskSum = 0;     // progress, up to the row's `sum`
    FIELDS(DailyTask, taskId, taskStatus, taskSum)
};

// A reward for the points that daily tasks give.
struct DailyTaskGift {
    int giftId = 0;      // row of activitygift_mobile.csv
    int giftStatus = 0;  // 0: too few points; 1: ready; 2: taken
    FIELDS(DailyTaskGift, giftId, giftStatus)
};

struct CG_DailyTask_Data_Rqst : Request<10720, Repeated::Ignored> {
    int nouse = 0;
    FIELDS(CG_DailyTask_Data_Rqst, nouse)
};

struct GC_DailyTask_Data_Rspd : Reply<10721> {
    int nextRefreshTime = 0;  // seconds until the next day begins
    std::vector<DailyTask> taskList;
    int value = 0;  // the player's points today
    std::vector<DailyTaskGift> giftList;
    FIELDS(GC_DailyTask_Data_Rspd, nextRefreshTime, taskList, value, giftList)
};

// Sent when the player makes progress with a daily task.
struct GC_DailyTask_Change_Rspd : Reply<10723> {
    int value = 0;  // the player's points today
    DailyTask task;
    FIELDS(GC_DailyTask_Change_Rspd, value, task)
};

struct CG_DailyTask_Reward_Rqst : Request<10724> {
    int giftId = 0;
    FIELDS(CG_DailyTask_Reward_Rqst, giftId)
};

struct GC_DailyTask_Reward_Rspd : Reply<10725> {
    std::vector<DailyTaskGift> giftList;
    FIELDS(GC_DailyTask_Reward_Rspd, giftList)
};

enum class EAchievementState { Doing, Achieved, Rewarded };

struct AchievementItem {
    int achievementId = 0;  // row of achievement_mobile.csv
    int currentCount = 0;   // progress, up to the row's `sum`
    EAchievementState state = EAchievementState::Doing;
    int target = 0;  // 99: a player level, which only gives gems with the level package
    FIELDS(AchievementItem, achievementId, currentCount, state, target)
};

struct CG_Achievement_Data_Rqst : Request<11000, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Achievement_Data_Rqst, none)
};

struct GC_Achievement_Data_Rspd : Reply<11001> {
    std::vector<AchievementItem> achievementList;  // the next achievement of each kind
    FIELDS(GC_Achievement_Data_Rspd, achievementList)
};

struct CG_Achievement_Reward_Rqst : Request<11002> {
    int achievementId = 0;
    FIELDS(CG_Achievement_Reward_Rqst, achievementId)
};

struct GC_Achievement_Reward_Rspd : Reply<11003> {
    AchievementItem achievement;
    FIELDS(GC_Achievement_Reward_Rspd, achievement)
};

// Sent when the player has reached an achievement.
struct GC_Achievement_Change_Rspd : Reply<11004> {
    AchievementItem achievement;
    FIELDS(GC_Achievement_Change_Rspd, achievement)
};
