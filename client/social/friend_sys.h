#pragma once

#include "client/core/system_registry.h"

// Drives the friend windows and friendly battles. The feature is still to come.
class FriendSys : public Singleton<FriendSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowFriendView() {}
    void ShowFriendlyBattleOverView() {}
};
