#pragma once

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"

struct GC_Hero_LevelUp_Rspd;

// Controller of the hero windows. It also counts the heroes that can level up, for the tab's badge.
class HeroSys : public TSingletonHotfix<HeroSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowHeroView();
    // The player needn't own the hero.
    void ShowHeroInfo(const HeroRef& hero);
    void HideHeroInfo();
    void ShowHeroTrialView(int heroId);
    void ShowHeroTrialGameOver();

    // Return the power of the whole team and of its strongest hero, or 0 if the team is empty.
    int GetCurCombat() const;
    int GetCurMaxCombat() const;

  private:
    void HeroLevelUpRspd(const GC_Hero_LevelUp_Rspd& reply);
    void HeroLevelUpNum();
};
