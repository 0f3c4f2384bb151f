#pragma once

#include "client/core/system_registry.h"

// Holds daily tasks. The feature is still to come.
class TaskDataProx : public Singleton<TaskDataProx>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    int RedPoint() const { return 0; }  // rewards that wait, for the tab of the tasks
    void TaskRqstEvent() {}
};
