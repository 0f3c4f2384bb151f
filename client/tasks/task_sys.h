#pragma once

#include "client/core/system_registry.h"

// The tabs of the page of tasks.
enum class E_TaskViewType { Task, Expedition, Activity };

// Drives the page of tasks, and leads from a task to where it is done.
class TaskSys : public TSingletonHotfix<TaskSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowTaskByView(E_TaskViewType type);
    // Tells in a small line how far a task has come.
    void TaskItemStatusChange(int taskID, int newValue, int oldValue) {}
    void GotoTargetActivityTaskView(int target) {}
};
