#pragma once

#include "client/core/system_registry.h"

// Drives the expedition windows. The feature is still to come.
class ExpeditionSys : public Singleton<ExpeditionSys>, public IGameSystem {
  public:
    void OnEnter() override {}
};
