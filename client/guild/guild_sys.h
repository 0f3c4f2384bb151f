#pragma once

#include "client/core/system_registry.h"

// Drives the guild windows. The feature is still to come.
class GuildSys : public TSingletonHotfix<GuildSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void RefreshHallView() {}
    void StopRefreshEventList() {}
};
