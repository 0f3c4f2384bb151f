#pragma once

#include <cstdint>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

struct TaskDataModel {
    int acceptTime = 0;   // seconds until a new set comes, when it was told
    int refreshTime = 0;  // seconds until a task can be changed for nothing, likewise
    std::vector<Task> taskList;
};

// Holds the daily tasks.
class TaskDataProx : public Singleton<TaskDataProx>, public IModleProx {
  public:
    int playVfxTaskId = 0;  // its sign celebrates the next time it is drawn

    void OnEnter() override;
    void Forget() override;
    TaskDataModel& GetTaskData() { return m_data; }
    // Seconds that are left of what was told.
    int TimeToAccept() const { return left(m_data.acceptTime); }
    int TimeToRefresh() const { return left(m_data.refreshTime); }
    // All rewards are taken, so the chest opens.
    bool IsChestReady() const;
    int RedPoint() const;  // rewards that wait, for the tab of the tasks
    void ChangeTaskData(const Task& task);

    void TaskRqstEvent();
    void RefreshEvent(int taskId, int useGem);
    void RewardEvent(int taskId);  // 0: the chest for all of them
    void RefreshAllTask();         // ends the wait for new ones

  private:
    void CatchUp();
    void AskWhenDue();
    void taskRspd(const GC_Task_Data_Rspd& reply);
    void RefreshtaskRspd(const GC_Task_Refresh_Rspd& reply);
    void RewardtaskRspd(const GC_Task_Reward_Rspd& reply);
    void TaskResetRspd(const GC_Task_Reset_Rspd& reply);

    int left(int told) const;

    TaskDataModel m_data;
    int64_t m_toldAt = 0;   // by the server's clock
    bool m_isTold = false;  // what there is to do
};
