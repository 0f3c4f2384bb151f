#pragma once

#include "client/core/system_registry.h"

// Drives the task windows. The feature is still to come.
class TaskSys : public TSingletonHotfix<TaskSys>, public IGameSystem {
  public:
    void OnEnter() override {}
};
