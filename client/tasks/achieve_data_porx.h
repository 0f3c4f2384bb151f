#pragma once

#include "client/core/system_registry.h"

// Holds achievements. The feature is still to come.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    int AchieveRewardCount = 0;  // waiting to be collected

    void OnEnter() override {}
    void Forget() override { AchieveRewardCount = 0; }
};
