#pragma once

#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

struct ActivityGiftConfig;
struct ActivityTaskConfig;

struct ActivityTaskItemData {
    int taskId = 0, value = 0;
    int status = 0;  // 1: done
    const ActivityTaskConfig* cfg = nullptr;
};
struct ActivityTaskRewardData {
    int taskId = 0;  // id of the gift, not of a task
    int status = 0;  // 1: can be collected, 2: collected
    const ActivityGiftConfig* cfg = nullptr;
};
struct ActivityTaskModel {
    int value = 0;                                   // points earned today
    int refreshRemainTime = 0;                       // seconds until midnight
    int redPoint = 0;                                // number of gifts to collect
    std::vector<ActivityTaskItemData> taskList;      // unfinished ones first
    std::vector<ActivityTaskRewardData> rewardList;  // sorted by the points that they need
};

// Holds the daily tasks that give points, and the gifts for these points. Leaves out tasks and gifts that aren't in the
// game's config tables.
class ActivityTaskProxy : public TSingletonHotfix<ActivityTaskProxy>, public IModleProx {
  public:
    ActivityTaskModel data;

    void OnEnter() override;
    void Forget() override;
    int RedPoint() const { return data.redPoint; }  // for the badge of the lobby's tasks tab
    void DailyTaskDataRqst(int cd);
    void DailyTaskRewardRqst(int giftId);

  private:
    void SetActivityTaskList(const std::vector<DailyTask>& tasks);
    void SetActivityTaskRewardList(const std::vector<DailyTaskGift>& gifts);
    void UpdateActivityTaskRewardList();
    void UpdateRemainTime();
    void CatchUp();
    void DailyTaskDataRspd(const GC_DailyTask_Data_Rspd& reply);
    void DailyTaskRewardRspd(const GC_DailyTask_Reward_Rspd& reply);
    void DailyTaskChangeRspd(const GC_DailyTask_Change_Rspd& reply);
};
