#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "client/ui/awaited_window.h"
#include "common/messages/guild.h"
#include "engine/scene/routine.h"

struct GC_User_Data_Rspd;

// Camps on the map of the team battle, by the colour of their heroes. The last two mean the castle.
enum class GuildSpotType { SpotGreen, SpotRed, SpotBlue, SPotYellow, SPotWillOne, SPotWillTwo };

// Controller of the guild's windows. Its methods are in guild_sys.cpp, guild_economy.cpp and team_battle.cpp.
class GuildSys : public TSingletonHotfix<GuildSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- Membership and chat
    std::string SelectBadge = "1001";  // the badge in the form to create or change a guild
    int requestedHero = 0;             // id of the hero selected in the form to request cards; 0: none
    bool isExternalOpenGuildInfoView = false, isExternalOpenMemeberInfoView = false;
    double memberInfoClosedAt = -1;  // when a reply closed the details of a member, in seconds since the start
    void ShowGuildMainView();
    void OpenGuildInfo();
    void ShowGuildInfoViewByGuildId(int guildId, bool externalOpen);
    // Only opens the window. The caller also calls GuildProxy::GuildMemberInfo() for the data.
    void OpenMemeberInfo(const std::string& userId, bool externalOpen);
    void OpenSettingView();
    void OpenCreateGuildView();
    // Makes the next player who is looked up appear on a small card at this height.
    void SetShowSample(float posy, bool isShow);
    std::string GetMemberJob(EGuildJob job);
    std::string JoinTypeToString(EGuildEnter type);
    // Opens the list of all guilds. Members return from it to their guild's page by ShowGuildMainView().
    void ShowGuildList();
    // Returns the class of the window that the guild tab shows now.
    std::string TabWindow() const;
    bool m_looksOn = false;  // the player has a guild, and looks at the list of all guilds
    void RefreshHallView();
    void StopRefreshEventList();
    // Loads new chat messages and events after a few seconds.
    void StartDelayTime();
    engine::Routine RefreshFightData();
    // The invitation to join a guild, which opens by itself in the lobby.
    bool CheckAutoPopInviteGuildView();
    bool OpenInviteGuildView();

    // ---- Donations and shops
    void RefreshDonateList();
    void RefreshDonateRqst();
    void ShowGuildShopView(E_GuildShopType type);
    void RefreshGuildShopView();

    // ---- The team battle
    void GuildTeamFightResultView();  // opens the map after a fight
    void OpenGuildTeamView();
    void OpenTeamRewadView();
    void OpenTeamRankingView();
    void OpenTeamBattleView(GuildSpotType type, const GuildTeamBattleLevel& level);
    void OpenTeamChooseHeroView(int bonusHero, int combat);
    void OpenTeamTipView();

  private:
    // ---- guild_sys.cpp
    void UserDataRspd(const GC_User_Data_Rspd& reply);
    void GuildDataRspd(const GC_Guild_Data_Rspd& reply);
    void CreateDataRspd(const GC_Guild_Create_Rspd& reply);
    void EnterDataRspd(const GC_Guild_Enter_Rspd& reply);
    void LeaveDataRspd(const GC_Guild_Leave_Rspd& reply);
    void DisbandDataRspd(const GC_Guild_Disband_Rspd& reply);
    void KickDataRspd(const GC_Guild_Kick_Rspd& reply);
    void ChangeJobDataRspd(const GC_Guild_ChangeJob_Rspd& reply);
    void ImpeachDataRspd(const GC_Guild_Impeach_Rspd& reply);
    void SettingDataRspd(const GC_Guild_Setting_Rspd& reply);
    void RecruitDataRspd(const GC_Guild_SetRecruit_Rspd& reply);
    void AuditRspd(const GC_Guild_Audit_Rspd& reply);
    void GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply);
    void GuildChanged();
    void LevelGuildSuc();  // the player has left the guild
    void ChangeJobSuc(const HttpMsgRspdBase& reply, bool showsTip);
    void PopUserSampleInfoView();
    void ShowPage(bool showsAllGuilds);
    AwaitedWindow m_sample;  // the small card of a player
    float m_tempPosY = 0;    // its place
    bool m_IsShowInvite = false;
    engine::RoutineHandle m_RefreshDis;

    // ---- guild_economy.cpp
    void ListenForEconomy();
    void GuildShopListRspd(const GC_Guild_ShopList_Rspd& reply);
    void GuildShopBuyRspd(const GC_Guild_ShopBuy_Rspd& reply);
};
