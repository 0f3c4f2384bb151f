#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/messages/guild.h"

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
    void RefreshHallView();
    void StopRefreshEventList();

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

    // ---- guild_economy.cpp
    void ListenForEconomy();
};
