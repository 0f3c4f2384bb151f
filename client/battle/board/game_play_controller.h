#pragma once

#include "client/core/singleton.h"

// Drives a battle: turns, polling, results. The feature is still to come.
class GamePlayController : public SingletonMono<GamePlayController> {
  public:
    static inline bool isInBattle = false;

    void OnUpdate() {}
    void OpenBattleBloom() {}
    void CloseBattleBloom() {}
    void OpenBattleShadow() {}
    void CloseBattleShadow() {}
};
