/*
 * Finds skills, buffs and talents by key. Talents can also be listed by type, and the value of
 * their effect is read by level.
 */
#pragma once

#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/skill_rows.h"

class SkillInfoConfigManager : public ConfigManager<SkillInfoConfigManager, SkillConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "skill_mobile";
};

class BuffconfigManager : public ConfigManager<BuffconfigManager, Buffconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "buff_mobile";
};

class TalentConfigManager : public ConfigManager<TalentConfigManager, TalentConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "talent_mobile";

    // Returns 0 if the talent or the level is unknown.
    int GetTalentEffectValue(int talentId, int level) const;
    // Keeps the order of GetAllConfig(); the list is empty if no talent has this type.
    std::vector<const TalentConfig*> GetConfigListByType(E_TalentType type) const;
};
