#pragma once

#include "client/core/system_registry.h"

// Drives the hero windows. The feature is still to come.
class HeroSys : public TSingletonHotfix<HeroSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowHeroView() {}
    // Of the line-up's strongest hero; 0 without one.
    int GetCurMaxCombat() const { return 0; }
    void ShowHeroTrialView(int heroId) {}
    void ShowHeroTrialGameOver() {}
};
