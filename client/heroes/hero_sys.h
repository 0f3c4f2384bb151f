#pragma once

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"

struct GC_Hero_LevelUp_Rspd;

// Drives the hero windows: the page, one hero, his rise and his trials. Counts who can rise for the tab's red point.
class HeroSys : public TSingletonHotfix<HeroSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowHeroView();
    // Also for a hero that the player doesn't own yet.
    void ShowHeroInfo(const HeroRef& hero);
    void HideHeroInfo();
    void ShowHeroTrialView(int heroId);
    void ShowHeroTrialGameOver();

    // Of the line-up: all together, and the strongest one's; 0 without one.
    int GetCurCombat() const;
    int GetCurMaxCombat() const;

  private:
    void HeroLevelUpRspd(const GC_Hero_LevelUp_Rspd& reply);
    void HeroLevelUpNum();
};
