#pragma once

#include "client/core/system_registry.h"

// Drives the player-level window. The feature is still to come.
class BaseHomeSys : public Singleton<BaseHomeSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowBaseHomeView() {}
};
