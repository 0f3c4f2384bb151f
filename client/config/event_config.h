#pragma once

#include <string>
#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/event_rows.h"

// The rewards of the timed modes.
class EventsConfigManger : public ConfigManager<EventsConfigManger, Eventsconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "events_mobile";

    // Returns the rewards of a timed mode, one for each number of wins.
    std::vector<const Eventsconfig*> GetConfigByType(int matchType) const;
    const Eventsconfig* GetConfigByWin(int matchType, int winCount) const;
};

class EventsBannerConfigManager : public ConfigManager<EventsBannerConfigManager, EventsBannerConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "eventsbanner_mobile";

    const EventsBannerConfig* GetConfigByType(int matchType) const;
    std::string GetModeNameByType(int matchType) const;
};
