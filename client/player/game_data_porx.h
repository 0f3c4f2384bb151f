#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/enums.h"
#include "common/messages/player.h"
#include "engine/base/action.h"
#include "engine/files/preference.h"

struct GC_User_ChangeName_Rspd;
struct GC_User_SetHead_Rspd;
struct GC_Fight_Query_Rspd;
struct GC_Item_GemBuyCoin_Rspd;
struct GC_Fight_RewardCount_Rspd;
struct GC_Ad_End_Rspd;

// The room key of an unfinished fight, or empty.
constexpr engine::Preference<std::string> storedRoom{"roomKey"};

// The player's data, as the server last sent it.
struct gameData {
    std::string nickName;
    int avatarIcon = 0;
    int avatarFrameIcon = 0;
    int coin = 0;
    int gems = 0;
    int guildCoin = 0;
    int cup = 0;
    int level = 0;
    int rank = 0;
    int exp = 0;
    std::string guildId;  // empty if the player isn't in a guild
    int guideID = -1;
    bool canFreeName = false;
    int rankMax = 0;
    bool rankMaxChange = false;  // the last change of `rank` was a new record
    RuneData runeData;
    // Adverts that the player can still watch, by purpose.
    int adFreeChestCount = 0;
    int adGoldCarCount = 0;
    int adFightRewardCount = 0;
    int adLotteryRefreshCommonCount = 1;
    int adLotteryRefreshHighCount = 1;
    int adTaskRefreshCount = 1;
    int adExpeditionRefreshCount = 1;
    int adShopCardRefreshCount = 1;
    // Fights bring rewards only a limited number of times a day.
    int fightRewardCount = 0;
    int fightRewardCountLimit = 0;
    int fightRewardRemainTime = 0;  // seconds until the next day
};

// The model of the player's data. The server sends all of it at the login, and each change later. `changed` is raised
// after every update.
class gameDataPorx : public Singleton<gameDataPorx>, public IModleProx {
  public:
    gameData _data;
    bool firstGetUserData = true;  // the login hasn't been reported to the native SDK yet
    bool m_IsReFight = false;      // the player is returning to an unfinished fight
    engine::Event<> changed;

    void OnEnter() override { AddListeners(); }
    void Forget() override;

    void SendGetUserDataRsst();
    void FightRewardCountRqst();
    // Asks the server whether the player's unfinished fight is still running. Does nothing if the client knows of no
    // such fight.
    void ContinueRsst();

    bool CheckCurrencyCount(E_CurrencyType currencyType, int num) const;
    int GetRuneCountByColor(E_HeroColor color) const;
    // Returns how many of an item the player has. The ids of the player's own values are 1 experience, 2 gold, 3 gems,
    // 4 to 7 red, yellow, blue and green runes, 8 cups, 18 guild coins.
    int GetItemCount(int itemId) const;
    // Adds to the player's gold. Returns false and changes nothing if the sum would be negative or too large.
    bool RefreshGold(int gold);
    bool RefreshGems(int gemsAmount);

  private:
    void CatchUp();
    void AddListeners();
    void UserDataRspd(const GC_User_Data_Rspd& data);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& data);
    void UserChangeNameRspd(const GC_User_ChangeName_Rspd& data);
    void SetHeadRspd(const GC_User_SetHead_Rspd& data);
    void SetContinueFight(const GC_Fight_Query_Rspd& data);
    void GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& data);
    void FightRewardCountRspd(const GC_Fight_RewardCount_Rspd& data);
    void AdEndRspd(const GC_Ad_End_Rspd& data);
    void RemainTimeUpdate();
};
