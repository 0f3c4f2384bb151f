#pragma once

#include "client/core/system_registry.h"
#include "engine/scene/routine.h"

struct GC_User_DataChange_Rspd;

// Controller of the player's level ("base home"). Opens its window on request, and to celebrate a level-up.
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
    bool m_levelWaits = false;  // the player hasn't seen their new level yet
};
