#pragma once

#include "client/core/system_registry.h"

// Drives the activity windows. The feature is still to come.
class ActivitySys : public TSingletonHotfix<ActivitySys>, public IGameSystem {
  public:
    void OnEnter() override {}
};
