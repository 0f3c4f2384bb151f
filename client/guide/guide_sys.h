#pragma once

#include "client/core/system_registry.h"

// Drives the tutorial guide. The feature is still to come.
class GuideSys : public TSingletonHotfix<GuideSys>, public IGameSystem {
  public:
    int m_CurGuideIndex = -1;  // step of the tutorial

    void OnEnter() override {}
    void Forget() override { m_CurGuideIndex = -1; }
    void ShowGuideView(int step) {}
};
