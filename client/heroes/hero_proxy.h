#pragma once

#include "client/core/system_registry.h"

// Holds the hero collection. The feature is still to come.
class heroProxy : public TSingletonHotfix<heroProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
