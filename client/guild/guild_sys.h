#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/messages/guild.h"
#include "engine/scene/routine.h"

struct GC_User_Data_Rspd;

// Spots on the map of the team battle, by the colour of their heroes; the last two are the final one's.
enum class GuildSpotType { SpotGreen, SpotRed, SpotBlue, SPotYellow, SPotWillOne, SPotWillTwo };

// Opens and redraws the guild's windows. Its methods stand by topic, as GuildProxy's.
class GuildSys : public TSingletonHotfix<GuildSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- Who belongs to it
    std::string SelectBadge = "1001";  // chosen last
    bool isExternalOpenGuildInfoView = false, isExternalOpenMemeberInfoView = false;
    bool m_showSample = false;  // the next player's card pops up
    void ShowGuildMainView();
    void OpenGuildInfo();
    void ShowGuildInfoViewByGuildId(int guildId, bool externalOpen);
    // The caller asks for the player's data.
    void OpenMemeberInfo(const std::string& userId, bool externalOpen);
    void OpenSettingView();
    void OpenCreateGuildView();
    // The card of the player who is looked up next pops up at this height.
    void SetShowSample(float posy, bool isShow);
    std::string GetMemberJob(EGuildJob job);
    std::string JoinTypeToString(EGuildEnter type);
    // The list of all guilds, for members too; these come back to their hall by ShowGuildMainView().
    void ShowGuildList();
    // Which window belongs on the guild's tab now.
    std::string TabWindow() const;
    bool m_looksOn = false;  // a member looks at the list
    void RefreshHallView();
    void StopRefreshEventList();
    // The news of the hall are asked for once more in a few seconds.
    void StartDelayTime();
    engine::Routine RefreshFightData();
    // Once in the lobby, for who could be in a guild and isn't.
    bool CheckAutoPopInviteGuildView();
    bool OpenInviteGuildView();

    // ---- Gifts and shops
    void RefreshDonateList();
    void RefreshDonateRqst();
    void ShowGuildShopView(E_GuildShopType type);
    void RefreshGuildShopView();

    // ---- The team battle
    void GuildTeamFightResultView();  // back from a fight, above the guild's page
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
    void ChatDataRspd(const GC_Guild_Chat_Rspd& reply);
    void GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply);
    void GuildChanged();
    void LevelGuildSuc();
    void ChangeJobSuc(const HttpMsgRspdBase& reply, bool tells);
    void PopUserSampleInfoView();
    void ShowPage(bool looksOn);
    float m_tempPosY = 0;
    bool m_IsShowInvite = false;
    engine::RoutineHandle m_RefreshDis;

    // ---- guild_economy.cpp
    void ListenForEconomy();
    void GuildShopListRspd(const GC_Guild_ShopList_Rspd& reply);
    void GuildShopBuyRspd(const GC_Guild_ShopBuy_Rspd& reply);
};
