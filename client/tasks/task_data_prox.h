#pragma once

#include <cstdint>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

struct TaskDataModel {
    int acceptTime = 0;   // seconds from the data's arrival until new tasks come
    int refreshTime = 0;  // seconds from the data's arrival until a task can be replaced for free
    std::vector<Task> taskList;
};

class TaskDataProx : public Singleton<TaskDataProx>, public IModleProx {
  public:
    int playVfxTaskId = 0;  // id of the task that plays an effect when it is drawn next; 0: none

    void OnEnter() override;
    void Forget() override;
    TaskDataModel& GetTaskData() { return m_data; }
    // Return how many seconds of acceptTime and refreshTime are left now.
    int TimeToAccept() const { return left(m_data.acceptTime); }
    int TimeToRefresh() const { return left(m_data.refreshTime); }
    // Returns whether the rewards of all tasks are collected, so that the chest can be opened.
    bool IsChestReady() const;
    int RedPoint() const;  // number of rewards to collect, for the badge of the lobby's tasks tab
    void ChangeTaskData(const Task& task);

    void TaskRqstEvent();
    void RefreshEvent(int taskId, int useGem);
    void RewardEvent(int taskId);  // collects a task's reward; 0: the chest for all tasks
    void RefreshAllTask();         // pays gems to get new tasks immediately

  private:
    void CatchUp();
    void AskWhenDue();
    void taskRspd(const GC_Task_Data_Rspd& reply);
    void RefreshtaskRspd(const GC_Task_Refresh_Rspd& reply);
    void RewardtaskRspd(const GC_Task_Reward_Rspd& reply);
    void TaskResetRspd(const GC_Task_Reset_Rspd& reply);

    int left(int told) const;

    TaskDataModel m_data;
    int64_t m_toldAt = 0;   // when the data arrived, by the server's clock
    bool m_isTold = false;  // the data has arrived
};
