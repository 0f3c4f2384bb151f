#pragma once

#include "client/core/system_registry.h"

struct GC_User_Data_Rspd;

// Drives the guild windows. The feature is still to come.
class GuildSys : public TSingletonHotfix<GuildSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void RefreshHallView() {}
    void StopRefreshEventList() {}
    void GuildTeamFightResultView() {}  // back from a team battle, above the guild's page

  private:
    void UserDataRspd(const GC_User_Data_Rspd& reply);
};
