#pragma once

#include <string>
#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/rank_rows.h"

// A league: several ranks whose players compete in one ranking. Its name and picture are those of its first rank.
struct GroupConfig {
    int id = 0;
    std::string name;
    std::string resource;
    std::vector<int> rankList;
};

class RankconfigManager : public ConfigManager<RankconfigManager, Rankconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "rank_mobile";

    const GroupConfig* GetGroupConfig(int groupId) const;

  protected:
    void Loaded() override;

  private:
    std::vector<GroupConfig> groupCfgList;
};

// What each player level ("base") gives.
class BaseconfigManager : public ConfigManager<BaseconfigManager, Baseconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "base_mobile";

    const Baseconfig* GetLevelConfig(int level) const;
};

// The levels of the gold mine ("gold car").
class GoldCarconfigManager : public ConfigManager<GoldCarconfigManager, GoldCarconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "goldcar_mobile";

    const GoldCarconfig* GetLevelConfig(int level) const;
};

// The rewards for reaching a number of cups.
class gloryroadconfigManager : public ConfigManager<gloryroadconfigManager, gloryroadconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "gloryroad_mobile";
};
