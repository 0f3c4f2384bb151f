#pragma once

#include "client/core/system_registry.h"

// An invitation to a friendly battle.
struct FriendlyBattleData {
    bool opening = false;  // it waits for its answer
    bool owner = false;    // it is the player's own
};
struct FriendModels {
    FriendlyBattleData friendlyBattleData;
};

// Holds friends. The feature is still to come.
class FriendProxy : public Singleton<FriendProxy>, public IModleProx {
  public:
    FriendModels data;

    void OnEnter() override {}
    void Forget() override { data = {}; }
    // Tells whose invitation brought the player into the game.
    void FriendInviteRqst() {}
    // A friendly battle waits for its answer, whoever has invited.
    bool isBattleOpening() const { return data.friendlyBattleData.opening; }
};
