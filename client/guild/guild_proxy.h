#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/ui/awaited_window.h"
#include "common/messages/guild.h"

struct GC_Match_Register_Rspd;
struct GC_User_DataChange_Rspd;

// Details of a player who was looked up.
struct GuildMemberInfo {
    std::string userId;
    std::string nickName;
    int head = 0, avatarFrame = 0, cup = 0, rank = 0, level = 0;
    std::vector<OneHero> heroList;
    std::string guildId, guildName, guildBadge;
    int guildCup = 0;
    EGuildJob memberJob = EGuildJob::Common;
    int onlineTime = 0;  // when they were last online, in Unix seconds; 0: they are online
    int canImpeach = 0;
};

// Model of everything about guilds. Its methods are in three files: membership and chat in guild_proxy.cpp, donations,
// shops and the gold mine in guild_economy.cpp, and the team battle in team_battle.cpp.
class GuildProxy : public TSingletonHotfix<GuildProxy>, public IModleProx {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- Membership and chat
    GuildData mData;      // the player's own guild; without one, its guildId is empty
    GuildData GuildInfo;  // the guild that was looked up last
    std::vector<GuildSimpleData> mSearchData;
    std::vector<GuildRecruitData> mRecruitData;
    std::vector<GuildEvent> GuildEvents;  // the newest 20, oldest first
    std::vector<GuildApply> ApplyList;
    std::set<std::string> RungAt;  // ids of guilds that the player has asked to join, and that haven't answered yet
    ::GuildMemberInfo CurMemberInfo;
    int m_guildTeamBattleOpening = 0, m_guildTeamBattleUnlock = 0, m_guildRecruitRemainTime = 0;
    // Returns the player's job in their guild, or Common if they have no guild.
    EGuildJob OwnJob() const;
    void GetGuildRqst();
    void SearchRqst(const std::string& str, int nocheck);
    void GuildInfoRqst(int id);
    bool IsGuildKnown() const;  // whether there is a reply about the guild that was looked up last
    void GuildMemberInfo(const std::string& userId);
    bool IsMemberKnown() const;  // whether CurMemberInfo is about the player who was looked up last
    void CreateRqst(const std::string& name, const std::string& desc, EGuildEnter joinType, int cups,
                    const std::string& badge);
    void SettingRqst(const std::string& badge, const std::string& desc, EGuildEnter setting, int cups);
    void EnterRqst(const std::string& guildId, bool isShowTips);
    void LevelRqst();  // leaves the guild
    void DisbandRqst();
    void KickRqst(const std::string& userId);
    void ChangeJobRqst(const std::string& userId, EGuildJob job);
    void ImpeachRqst();
    void ApplyListRqst();
    void AuditListRqst(int applyID, const std::string& userID, int agree);
    void SetRecruitRqst(const std::string& text);
    void ChatRqst(const std::string& text);
    void EventListRqst();

    // ---- Donations, shops and the gold mine
    GC_Guild_DonateList_Rspd DonateList;
    BaseGold baseData;
    std::vector<GuildShopItem> mysteryShopList, guildShopList;
    int mysteryShopRefreshTime = 0, guildShopRefreshTime = 0;  // seconds
    void DonateListRqst();                                     // loads the card requests, then opens their window
    void LookForCardRequests();                                // loads the card requests, without opening a window
    void DonateRqst(int requestId, const std::string& userId, int itemId, int count,
                    const std::function<void()>& callBack);
    void DonateRequestRqst(int itemId, int count);
    int SecondsToNextRequest() const;
    void GetDonateRewardEvent(int donationId);
    void GetGuildShopListRqst();
    void GuildShopBuyRqst(E_GuildShopType type, int id);
    void BaseEvent();  // loads the gold mine
    void GetGoldEvent();
    void LevelUpGoldEvent(int useGem);
    bool IsMineFull() const;

    // ---- The team battle
    GC_Guild_TeamBattleData_Rspd m_GuildTeamBattleData;
    GC_Guild_TeamBattleGuildRank_Rspd m_GuildTeamRankData;
    GC_Guild_TeamBattlePersonRank_Rspd m_GuildTeamPersonRank;
    GC_Guild_TeamBattleRewardList_Rspd m_GuildTeamRewardData;
    GC_Guild_TeamBattleHeroList_Rspd m_GuildTeamHeroList;
    void GetGuild_TeamBattleDataRqst();  // loads the battle's data, then opens its map
    void LookAtTeamBattle();             // loads the battle's data, without opening the map
    void GetGuild_TeamBattleJoinRqst();
    void GetGuild_TeamBattleRewardListRqst();  // loads the rewards, then opens their window
    void GetGuild_TeamBattleRewardClaimedRqst(int index);
    void GetGuild_TeamBattleGuildRankRqst();  // loads the rankings, then opens their window
    void GetGuild_TeamBattlePersonRankRqst();
    void GetGuild_TeamBattleHeroListRqst();
    bool HasTeamPrizes() const;  // whether there are rewards that the player can claim
    void TeamFightIsOver();      // the next reply with the battle's data announces what this fight has achieved

  private:
    // ---- guild_proxy.cpp
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void GuildDataRspd(const GC_Guild_Data_Rspd& reply);
    void SearchDataRspd(const GC_Guild_List_Rspd& reply);
    void EnterDataRspd(const GC_Guild_Enter_Rspd& reply);
    void LeaveDataRspd(const GC_Guild_Leave_Rspd& reply);
    void DisbandDataRspd(const GC_Guild_Disband_Rspd& reply);
    void SettingDataRspd(const GC_Guild_Setting_Rspd& reply);
    void ChangeJobDataRspd(const GC_Guild_ChangeJob_Rspd& reply);
    void EventListDataRspd(const GC_Guild_EventList_Rspd& reply);
    void ChatDataRspd(const GC_Guild_Chat_Rspd& reply);
    void GuildInfoRspd(const GC_Guild_DetailData_Rspd& reply);
    void AuditRspd(const GC_Guild_Audit_Rspd& reply);
    void ApplyListRspd(const GC_Guild_ApplyList_Rspd& reply);
    void GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply);
    void RecGuildEventsRqst();
    void UpdateRecruitTime();
    void SetGuild(const GuildData& guild);
    int m_wantedGuild = 0;
    std::string m_wantedMember;
    int64_t m_recruitAt = 0;  // when the guild can publish another text to find members, by the server's clock

    // ---- guild_economy.cpp
    void ListenForEconomy();
    void CatchUpEconomy();
    void OwnGuildRspd(const GC_Guild_Data_Rspd& reply);
    void DonateListDataRspd(const GC_Guild_DonateList_Rspd& reply);
    void DonateDataRspd(const GC_Guild_Donate_Rspd& reply);
    void DonateSelfDataRspd(const GC_Guild_DonateRequest_Rspd& reply);
    void DonateScoreGetRewardRspd(const GC_Guild_DonationActivityReward_Rspd& reply);
    void GuildShopListRspd(const GC_Guild_ShopList_Rspd& reply);
    void GuildShopBuyRspd(const GC_Guild_ShopBuy_Rspd& reply);
    void UpdateRemainTime();
    void BaseDataRspd(const GC_Base_Data_Rspd& reply);
    void GoldGetRspd(const GC_Base_GoldReward_Rspd& reply);
    void GoldLevelUpRspd(const GC_Base_GoldLvUp_Rspd& reply);
    std::function<void()> danationRastCallback;  // runs when the server has accepted the card given last
    AwaitedWindow m_donations;
    int64_t m_askAgainAt = 0;  // when the player can ask for cards again, by the server's clock

    // ---- team_battle.cpp
    void ListenForTeamBattle();
    void GuildTeamBattleDataRspd(const GC_Guild_TeamBattleData_Rspd& reply);
    void GuildTeamBattleJoinRspd(const GC_Guild_TeamBattleJoin_Rspd& reply);
    void GuildTeamBattleRewardListDataRspd(const GC_Guild_TeamBattleRewardList_Rspd& reply);
    void GuildTeamBattleRewardClaimedDataRspd(const GC_Guild_TeamBattleRewardClaimed_Rspd& reply);
    void GuildTeamBattleGuildRankDataRspd(const GC_Guild_TeamBattleGuildRank_Rspd& reply);
    void GuildTeamBattlePersonRankDataRspd(const GC_Guild_TeamBattlePersonRank_Rspd& reply);
    void GuildTeamBattleHeroListDataRspd(const GC_Guild_TeamBattleHeroList_Rspd& reply);
    void SpotRefusedRspd(const GC_Match_Register_Rspd& reply);
    void PassTeamBattleTime();
    void LookForTeamPrizes();
    void LookFromHall(const GC_Guild_Data_Rspd& reply);
    void TellOfTeamFight(const GC_Guild_TeamBattleData_Rspd& before);
    AwaitedWindow m_teamMap, m_teamPrizes, m_teamRanks;
    int m_teamMapAge = 0;  // seconds since the last request for the battle's data
    bool m_tellsOfTeamFight = false;
};
