#pragma once

#include <map>
#include <optional>
#include <string>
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

// A slot for a chest that was won in a fight.
struct BattleChest {
    int chestId = 0;        // 0: the slot is empty
    int cdTime = 0;         // seconds until it is unlocked; before unlocking begins, the seconds it will take
    int position = 0;       // number of the slot, from 0
    bool isUnlock = false;  // unlocking has begun, and may be over
    bool canAd = false;
    bool isSpeedUp = false;
    bool queuing = false;
    int costKey = 0;

    bool isReady() const { return chestId != 0 && isUnlock && cdTime < 1; }
};

struct BattleChestInfo {
    std::vector<BattleChest> battleChestList;
    int currentUnlockPosition = -1;   // slot of the chest that is unlocking; -1: none
    int currentQueuingPosition = -1;  // slot of the chest that unlocks next; -1: none
    bool isMax = false;               // all slots are taken
    int keyCount = 0;
    bool keyOpening = false;
    int rankUpSpeedRemainTime = 0;  // seconds for which chests still unlock faster, after a new rank
    int talentUnlockState = 0, talentUnlockCd = 0;
    bool freeUnlock = false;
};

// The season pass, a series of steps with rewards. Steps are given by their ids, except awardTire, which is an index.
struct MazeData {
    std::optional<ShopPassport> passport;
    std::vector<SeasonRank> rankList;
    std::map<int, OneItem> rewardDict;  // all rewards of the pass together, by item id
    int currntTire = 0;                 // step that the player's wins count for
    int lockTire = 0;                   // first step that isn't unlocked yet; -1: none
    int awardTire = 0;                  // first step with a reward to claim; -1: none
    int lockRemainTime = 0;             // seconds until the next step is unlocked
};

// How much a value, such as the player's gold, has grown since its last animation.
struct ChangeData {
    int newValue = 0;
    int oldValue = 0;
    int changeValue = 0;
};

struct TabBadge {
    bool isShow = false;
    int num = 0;  // 0: a badge without a number
};

struct BattleMainData {
    std::optional<BattleChestInfo> battleChestInfo;
    std::optional<RuneBoxData> runeBoxData;
    MazeData mazeData;
    std::map<EUserDataChangeType, ChangeData> changeDataDict;
    std::map<MainUIType, TabBadge>
        tabBadges;  // the latest badges, also those set during a fight, when the tabs are hidden
    std::optional<RankingData> rankingData;
    std::optional<SeasonRankingData> seasonRankingData;
    std::optional<GuildRankData> guildRankData;
    std::vector<HistoryData> historyList;
};

// Model of the lobby: chests, rune box, season pass and rankings, and the gains that the player hasn't seen yet. It
// handles each reply before BattleMainSys, which then refreshes the windows.
class BattleMainProxy : public TSingletonHotfix<BattleMainProxy>, public IModleProx {
  public:
    BattleMainData battleMainData;
    int currentSelectChestPosition = 0;  // slot of the chest whose window is open; -1: none
    int headRedPointCount = 0;           // new avatars and frames that the player hasn't seen yet
    int rewardTier = 0;                  // step of the season pass that was claimed last, until its animation plays
    // True while the player has a new rank that they haven't seen. oldLevel and newLevel are the ranks before and
    // after.
    bool rankChange = false;
    int oldLevel = 0, newLevel = 0;
    int rankGold = 0;  // gold for new ranks, until the lobby has shown it

    // Runs when the player gets back the rank that the last fight had cost them. It is celebrated only if they hadn't
    // seen it before.
    void RankIsBack();

    void OnEnter() override;
    void Forget() override;

    const BattleChest* GetBattleChestByPosition(int pos) const;  // null if there is none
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
    bool m_wasNew = false;  // value of rankChange when the player last lost a rank
    int m_chestTime = 0;    // Unix second of the shown chests; the server refuses to open them at an outdated price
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

    int m_bestRank = 0;  // highest rank ever reached; each higher one gives gold
};
