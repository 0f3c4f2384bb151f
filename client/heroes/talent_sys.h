#pragma once

#include "client/core/system_registry.h"

// Drives the talent windows. The feature is still to come.
class TalentSys : public Singleton<TalentSys>, public IGameSystem {
  public:
    void OnEnter() override {}
};
