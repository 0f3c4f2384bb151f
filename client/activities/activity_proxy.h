#pragma once

#include "client/core/system_registry.h"
#include "common/enums.h"

struct ChallengeActivityData {
    EMatchType curMathchType = EMatchType::Fight;  // of the challenge that is fought, or was last
    int currentType = 0;                           // EChallengeType
};

// Holds activities. The feature is still to come.
class ActivityProxy : public TSingletonHotfix<ActivityProxy>, public IModleProx {
  public:
    ChallengeActivityData challengeActivityData;

    void OnEnter() override {}
    void Forget() override { challengeActivityData = {}; }
};
