#include "client/guild/guild_sys.h"

#include "common/messages/player.h"

void GuildSys::OnEnter() {
    PATCHABLE(GuildSys::OnEnter);
    m_listening.to(this, &GuildSys::UserDataRspd);
    ListenForEconomy();
}

void GuildSys::Forget() {
    PATCHABLE(GuildSys::Forget);
    StopRefreshEventList();
    SelectBadge = "1001";
    isExternalOpenGuildInfoView = isExternalOpenMemeberInfoView = m_showSample = false;
}

void GuildSys::UserDataRspd(const GC_User_Data_Rspd& reply) {
    PATCHABLE(GuildSys::UserDataRspd, reply);
    if (reply.errorCode == 0) RefreshHallView();
}

void GuildSys::ShowGuildMainView() {}
void GuildSys::OpenGuildInfo() {}
void GuildSys::ShowGuildInfoViewByGuildId(int guildId, bool externalOpen) {}
void GuildSys::OpenMemeberInfo(const std::string& userId, bool externalOpen) {}
void GuildSys::OpenSettingView() {}
void GuildSys::OpenCreateGuildView() {}
void GuildSys::SetShowSample(float posy, bool isShow) {}
std::string GuildSys::GetMemberJob(EGuildJob job) {
    PATCHABLE(GuildSys::GetMemberJob, job);
    return {};
}
std::string GuildSys::JoinTypeToString(EGuildEnter type) {
    PATCHABLE(GuildSys::JoinTypeToString, type);
    return {};
}
void GuildSys::RefreshHallView() {}
void GuildSys::StopRefreshEventList() {}
