#pragma once

#include "client/core/system_registry.h"

// Holds activities. The feature is still to come.
class ActivityProxy : public TSingletonHotfix<ActivityProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
