/*
 * Finds tutorial steps by key or by group and step number, and boards by key. A step leads to the
 * next one through nextID, which is a key of the same table.
 */
#pragma once

#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/guide_rows.h"

class GuideconfigManager : public ConfigManager<GuideconfigManager, GuideConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "guide_mobile";

    // Each group once, in the order of their first rows; Loaded() builds it anew.
    std::vector<int> groupList;

    const GuideConfig* GetConfigByGroup(int group, int step) const;
    // Returns a step of the main tutorial.
    const GuideConfig* GetOneGroupConfig(int step) const { return GetConfigByGroup(1, step); }
    const GuideConfig* GetNextGuideCfg(const GuideConfig& cfg) const { return GetConfig(cfg.nextID); }

  protected:
    void Loaded() override;
};

class GuideBoardConfigManager : public ConfigManager<GuideBoardConfigManager, GuideBoardConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "guideboard_mobile";
};
