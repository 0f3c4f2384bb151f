#pragma once

#include "client/core/system_registry.h"

// Holds friends. The feature is still to come.
class FriendProxy : public Singleton<FriendProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    // A friendly battle waits for its answer.
    bool isBattleOpening() const { return false; }
};
