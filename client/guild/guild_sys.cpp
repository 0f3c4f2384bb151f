#include "client/guild/guild_sys.h"

#include "common/messages/player.h"

void GuildSys::OnEnter() {
    PATCHABLE(GuildSys::OnEnter);
    m_listening.to(this, &GuildSys::UserDataRspd);
}

void GuildSys::UserDataRspd(const GC_User_Data_Rspd& reply) {
    PATCHABLE(GuildSys::UserDataRspd, reply);
    if (reply.errorCode == 0) RefreshHallView();
}
