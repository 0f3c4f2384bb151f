#pragma once

#include "client/core/system_registry.h"

// Brings the asset bundles up to date at start-up. The download is still to come: a client without bundles ends the
// update at once.
class HotUpdateProxy : public Singleton<HotUpdateProxy>, public IModleProx {
  public:
    bool updateEnd = false;

    void OnEnter() override {}
    void Forget() override {}  // bundles are for all players
    void HotUpdateEnd();
};
