#pragma once

#include "client/core/system_registry.h"

// Holds guild data. The feature is still to come.
class GuildProxy : public TSingletonHotfix<GuildProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    void GetGuildRqst() {}
};
