#pragma once

#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/hero_rows.h"

class HeroconfigManager : public ConfigManager<HeroconfigManager, Heroconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "hero_mobile";

    // 0 for an unknown hero or level.
    int GetHeroCombat(int key, int curlevel) const;
    int GetHeroMaxCombat(int key) const;
    // Of the hero that others of the quality are measured by.
    int GetHeroCombatByQulity(E_HeroQulity qulity, int level) const;
};

// What a level takes; no cards: there is none above.
struct HeroLevelCost {
    int cards = 0;
    int gold = 0;
    int runes = 0;  // of the hero's colour
};

class LevelUpconfigManager : public ConfigManager<LevelUpconfigManager, LevelUpConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "levelupcost_mobile";

    // Cards, gold and runes for the next level; a first number of 0 is the top. Empty for an unknown hero.
    std::vector<int> GetLevelUpCast(int key, int level) const;
    HeroLevelCost GetCost(int key, int level) const;
    int GetLevelUpExp(int key, int level) const;
};

class TrialConfigManager : public ConfigManager<TrialConfigManager, TrialConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "trial_mobile";

    std::vector<const TrialConfig*> GetHeroTrialList(int heroId) const;
    // Null beyond the hero's last stage.
    const TrialConfig* GetHeroTrialConfig(int heroId, int level) const;
};
