#pragma once

#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/hero_rows.h"

class HeroconfigManager : public ConfigManager<HeroconfigManager, Heroconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "hero_mobile";

    // Returns 0 for an unknown hero, and -1 for a level above the highest.
    int GetHeroCombat(int key, int curlevel) const;
    int GetHeroMaxCombat(int key) const;
    // Returns the power of the reference hero for this quality.
    int GetHeroCombatByQulity(E_HeroQulity qulity, int level) const;
};

// The price of the next level. `cards` is 0 if the hero has reached the highest level.
struct HeroLevelCost {
    int cards = 0;
    int gold = 0;
    int runes = 0;  // of the hero's colour
};

class LevelUpconfigManager : public ConfigManager<LevelUpconfigManager, LevelUpConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "levelupcost_mobile";

    // Returns the cards, gold and runes for the next level, or a single 0 at the highest level. Empty for an unknown
    // hero.
    std::vector<int> GetLevelUpCast(int key, int level) const;
    HeroLevelCost GetCost(int key, int level) const;
    int GetLevelUpExp(int key, int level) const;
};

class TrialConfigManager : public ConfigManager<TrialConfigManager, TrialConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "trial_mobile";

    std::vector<const TrialConfig*> GetHeroTrialList(int heroId) const;
    // Returns null if the hero has no such stage.
    const TrialConfig* GetHeroTrialConfig(int heroId, int level) const;
};
