#include "client/guild/guild_proxy.h"

#include "common/enums.h"
#include "common/messages/player.h"

void GuildProxy::OnEnter() {
    PATCHABLE(GuildProxy::OnEnter);
    m_listening.to(this, &GuildProxy::UserDataChangeRspd);
    ListenForEconomy();
    ListenForTeamBattle();
}

void GuildProxy::Forget() {
    PATCHABLE(GuildProxy::Forget);
    mData = GuildInfo = {};
    mSearchData.clear();
    mRecruitData.clear();
    GuildEvents.clear();
    ApplyList.clear();
    CurMemberInfo = {};
    m_guildTeamBattleOpening = m_guildTeamBattleUnlock = m_guildRecruitRemainTime = 0;
    DonateList = {};
    baseData = {};
    mysteryShopList.clear();
    guildShopList.clear();
    mysteryShopRefreshTime = guildShopRefreshTime = 0;
    m_GuildTeamBattleData = {};
    m_GuildTeamRankData = {};
    m_GuildTeamPersonRank = {};
    m_GuildTeamRewardData = {};
    m_GuildTeamHeroList = {};
    ForgetEconomy();
    ForgetTeamBattle();
}

// The player has joined a guild or left it.
void GuildProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(GuildProxy::UserDataChangeRspd, reply);
    if (reply.errorCode == 0 && reply.dataType == EUserDataChangeType::Guild) GetGuildRqst();
}

void GuildProxy::GetGuildRqst() {}
void GuildProxy::SearchRqst(const std::string& str, int nocheck) {}
void GuildProxy::GuildInfoRqst(int id) {}
void GuildProxy::GuildMemberInfo(const std::string& userId) {}
void GuildProxy::CreateRqst(const std::string& name, const std::string& desc, EGuildEnter joinType, int cups,
                            const std::string& badge) {}
void GuildProxy::SettingRqst(const std::string& badge, const std::string& desc, EGuildEnter setting, int cups) {}
void GuildProxy::EnterRqst(const std::string& guildId, bool isShowTips) {}
void GuildProxy::LevelRqst() {}
void GuildProxy::DisbandRqst() {}
void GuildProxy::KickRqst(const std::string& userId) {}
void GuildProxy::ChangeJobRqst(const std::string& userId, EGuildJob job) {}
void GuildProxy::ImpeachRqst() {}
void GuildProxy::ApplyListRqst() {}
void GuildProxy::AuditListRqst(int applyID, const std::string& userID, int agree) {}
void GuildProxy::SetRecruitRqst(const std::string& text) {}
void GuildProxy::ChatRqst(const std::string& text) {}
void GuildProxy::EventListRqst() {}
