#pragma once

#include "client/core/system_registry.h"

struct GC_User_DataChange_Rspd;

// Holds guild data. The feature is still to come.
class GuildProxy : public TSingletonHotfix<GuildProxy>, public IModleProx {
  public:
    void OnEnter() override;
    void Forget() override {}
    void GetGuildRqst() {}

  private:
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
};
