#include "client/guild/guild_proxy.h"

#include "common/enums.h"
#include "common/messages/player.h"

void GuildProxy::OnEnter() {
    PATCHABLE(GuildProxy::OnEnter);
    m_listening.to(this, &GuildProxy::UserDataChangeRspd);
}

// The player has joined a guild or left it.
void GuildProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(GuildProxy::UserDataChangeRspd, reply);
    if (reply.errorCode == 0 && reply.dataType == EUserDataChangeType::Guild) GetGuildRqst();
}
