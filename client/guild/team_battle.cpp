// The battle that a guild fights together.
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"

void GuildProxy::ListenForTeamBattle() {}
void GuildProxy::ForgetTeamBattle() {}

void GuildProxy::GetGuild_TeamBattleDataRqst() {}
void GuildProxy::GetGuild_TeamBattleJoinRqst() {}
void GuildProxy::GetGuild_TeamBattleRewardListRqst() {}
void GuildProxy::GetGuild_TeamBattleRewardClaimedRqst(int index) {}
void GuildProxy::GetGuild_TeamBattleGuildRankRqst() {}
void GuildProxy::GetGuild_TeamBattlePersonRankRqst() {}
void GuildProxy::GetGuild_TeamBattleHeroListRqst() {}

void GuildSys::GuildTeamFightResultView() {}
void GuildSys::OpenGuildTeamView() {}
void GuildSys::OpenTeamRewadView() {}
void GuildSys::OpenTeamRankingView() {}
void GuildSys::OpenTeamBattleView(GuildSpotType type, const GuildTeamBattleLevel& level) {}
void GuildSys::OpenTeamChooseHeroView(int bonusHero, int combat) {}
void GuildSys::OpenTeamTipView() {}
