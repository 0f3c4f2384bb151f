#pragma once

#include "client/core/system_registry.h"
#include "engine/scene/routine.h"

struct GC_User_DataChange_Rspd;

// Drives the window of the player's level, and celebrates a new one.
class BaseHomeSys : public Singleton<BaseHomeSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;
    void ShowBaseHomeView();

  private:
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void Celebrate();
    void AwaitShopReward();
    engine::RoutineHandle m_shopReward;
    bool m_levelWaits = false;  // until the player has nothing but the lobby before him
};
