#pragma once

#include "client/core/system_registry.h"

// Holds achievements. The feature is still to come.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
