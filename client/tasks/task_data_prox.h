#pragma once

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
    int playVfxTaskId = 0;  // the row that celebrates the next time it is drawn

    void OnEnter() override {}
    void Forget() override {
        playVfxTaskId = 0;
        m_data = {};
    }
    TaskDataModel& GetTaskData() { return m_data; }
    int RedPoint() const { return 0; }  // rewards that wait, for the tab of the tasks
    void ChangeTaskData(const Task& task) {}
    void TaskRqstEvent() {}
    void RefreshEvent(int taskId, int useGem) {}
    void RewardEvent(int taskId) {}  // 0: the chest for all of them
    void RefreshAllTask() {}

  private:
    TaskDataModel m_data;
};
