#pragma once

#include <string>

#include "client/core/system_registry.h"

struct GC_User_DataChange_Rspd;

// What others see of a guild.
struct GuildInfoData {
    std::string guildName, guildBadge;
};

// Holds guild data. The feature is still to come.
class GuildProxy : public TSingletonHotfix<GuildProxy>, public IModleProx {
  public:
    GuildInfoData GuildInfo;  // of the player's own; empty until it arrives

    void OnEnter() override;
    void Forget() override { GuildInfo = {}; }
    void GetGuildRqst() {}

  private:
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
};
