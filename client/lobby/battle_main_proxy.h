#pragma once

#include <map>
#include <optional>
#include <vector>

#include "client/core/system_registry.h"
#include "client/ranking/ranking_data.h"
#include "common/enums.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"

enum class MainUIType;
struct GC_Fight_ChestKey_Rspd;
struct GC_User_Data_Rspd;
struct GC_User_DataChange_Rspd;

// One of the places for chests that were won.
struct BattleChest {
    int chestId = 0;        // 0: the place is empty
    int cdTime = 0;         // seconds: what is left, or before the unlocking all that it takes
    int position = 0;       // from 0
    bool isUnlock = false;  // unlocking, or done with it
    bool canAd = false;
    bool isSpeedUp = false;
    bool queuing = false;
    int costKey = 0;

    bool isReady() const { return chestId != 0 && isUnlock && cdTime < 1; }
};

struct BattleChestInfo {
    std::vector<BattleChest> battleChestList;
    int currentUnlockPosition = -1;   // -1: nothing unlocks
    int currentQueuingPosition = -1;  // the next one
    bool isMax = false;               // no place is free
    int keyCount = 0;
    bool keyOpening = false;
    int rankUpSpeedRemainTime = 0;  // seconds for which chests still unlock faster
    int talentUnlockState = 0, talentUnlockCd = 0;
    bool freeUnlock = false;
};

// The season pass. Tiers are known by their ids, but awardTire is an index.
struct MazeData {
    std::optional<ShopPassport> passport;
    std::vector<SeasonRank> rankList;
    std::map<int, OneItem> rewardDict;  // all that both tracks hold, by item
    int currntTire = 0;                 // the one that wins count for
    int lockTire = 0;                   // the first one that waits for its day; -1: none
    int awardTire = 0;                  // something to collect; -1: nothing
    int lockRemainTime = 0;             // seconds
};

// Increases of one value that no animation has shown yet.
struct ChangeData {
    int newValue = 0;
    int oldValue = 0;
    int changeValue = 0;
};

// The red point of a tab.
struct TabNews {
    bool isShow = false;
    int num = 0;  // 0: a point without a number
};

struct BattleMainData {
    std::optional<BattleChestInfo> battleChestInfo;
    std::optional<RuneBoxData> runeBoxData;
    MazeData mazeData;
    std::map<EUserDataChangeType, ChangeData> changeDataDict;
    std::map<MainUIType, TabNews> tabNews;  // as features told them last, in fights too
    std::optional<RankingData> rankingData;
    std::optional<SeasonRankingData> seasonRankingData;
    std::optional<GuildRankData> guildRankData;
    std::vector<HistoryData> historyList;
};

// The lobby's data hub: chests, rune box, season pass, and what the player gained since he last saw the main frame.
// Windows read it; BattleMainSys hears the same replies later and has them redrawn.
class BattleMainProxy : public TSingletonHotfix<BattleMainProxy>, public IModleProx {
  public:
    BattleMainData battleMainData;
    int currentSelectChestPosition = 0;  // of the chest whose window is open; -1: none
    int headRedPointCount = 0;           // avatars that the player hasn't seen yet
    int rewardTier = 0;                  // pass tier whose reward is still to be celebrated
    // A new rank that nobody has seen yet.
    bool rankChange = false;
    int oldLevel = 0, newLevel = 0;
    int rankGold = 0;  // that came with it

    // The cups of the last fight are saved: that rank was lost for a moment only.
    void RankIsBack();

    void OnEnter() override;
    void Forget() override;

    const BattleChest* GetBattleChestByPosition(int pos) const;  // null without
    bool HasReadyChest() const;
    void OpenBattleChest(int index, bool usGem);
    void ChestKeyOpenRqst(int index);
    void BattleChestQueueRqst(int pos);

    void SeasonInfoRqst();
    void SeasonUnlockRqst(int id);
    void SeasonRewardRqst(int id, int free, int vip);

    // ---- Rankings and past fights (ranking/)
    void RankingRqst();
    void GuildRankRqst();
    void WeekRankDataRqst();
    void WeekRankConfigRqst();
    void WeekRankRewardRqst();
    void HistoryRqst();

    void RuneBoxDataRqst();
    void RuneBoxActiveRqst();
    void RuneBoxLevelUpRqst();
    void RuneBoxOpenRqst();

  private:
    bool m_wasNew = false;  // the rank that was lost last, when it was lost
    void SetBattleChest(const std::vector<ChestListItem>& chestList);
    void ChestInfoRspd(const GC_Chest_Info_Rspd& reply);
    void ChestUnlockRspd(const GC_Chest_Unlock_Rspd& reply);
    void ChestOpenRspd(const GC_Chest_Open_Rspd& reply);
    void ChestRewardListRspd(const GC_Chest_RewardList_Rspd& reply);
    void ChestRspd(const GC_Chest_Queue_Rspd& reply);
    void ChestKeyOpenRspd(const GC_Chest_KeyOpen_Rspd& reply);
    void FightChestKeyOpenRspd(const GC_Fight_ChestKey_Rspd& reply);
    void RuneBoxDataRspd(const GC_RuneBox_Data_Rspd& reply);
    void RuneBoxActiveRspd(const GC_RuneBox_Active_Rspd& reply);
    void RuneBoxLevelUpRspd(const GC_RuneBox_LevelUp_Rspd& reply);
    void RuneBoxOpenRspd(const GC_RuneBox_Open_Rspd& reply);
    void MazeDataRspd(const GC_Season_Data_Rspd& reply);
    void SeasonUnlockRspd(const GC_Season_Unlock_Rspd& reply);
    void SeasonRewardRspd(const GC_Season_Reward_Rspd& reply);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void UserDataRspd(const GC_User_Data_Rspd& reply);
    void NoteRank(const GC_User_DataChange_Rspd& reply);
    void NoteGain(EUserDataChangeType type, const GC_User_DataChange_Rspd& reply);
    void KeepTabNews(MainUIType tab, bool isShow, int num);
    void UpdateTime();
    void CatchUp();

    // ---- ranking/ranking_proxy.cpp
    void ListenForRankings();
    void RankListDataRspd(const GC_RankList_Data_Rspd& reply);
    void GuildRankingRewordRspd(const GC_Guild_RankList_Rspd& reply);
    void WeekRankUserDataRspd(const GC_WeekRank_UserData_Rspd& reply);
    void SeasonRankingDataRspd(const GC_WeekRank_Data_Rspd& reply);
    void SeasonRankingRewordConfigRspd(const GC_WeekRank_Config_Rspd& reply);
    void SeasonRankingRewordRspd(const GC_WeekRank_Reward_Rspd& reply);
    void FightHIstoryRspd(const GC_Fight_History_Rspd& reply);
    void SetHistoryListData(const std::vector<FightHistoryItem>& historyList);
    HistoryHeroInfoData GetHistoryHeroData(const OneItem& data) const;
    void CountSeasonDown();

    int m_bestRank = 0;  // each one above it brings gold, once
};
