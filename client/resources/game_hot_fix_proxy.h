#pragma once

#include "client/core/system_registry.h"

// Holds the download of script patches. The feature is still to come.
class GameHotFixProxy : public Singleton<GameHotFixProxy>, public IModleProx {
  public:
    bool hotFix = false;  // the patches are in place

    void OnEnter() override {}
    void Forget() override {}  // patches are for all players
};
