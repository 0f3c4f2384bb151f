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

// The fight that was left unfinished, or empty.
constexpr engine::Preference<std::string> storedRoom{"roomKey"};

// The player's own account as the server last told it.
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
    std::string guildId;  // empty: in no guild
    int guideID = -1;
    bool canFreeName = false;
    int rankMax = 0;
    bool rankMaxChange = false;  // the last change of rank was a new best
    RuneData runeData;
    // Adverts left to watch.
    int adFreeChestCount = 0;
    int adGoldCarCount = 0;
    int adFightRewardCount = 0;
    int adLotteryRefreshCommonCount = 1;
    int adLotteryRefreshHighCount = 1;
    int adTaskRefreshCount = 1;
    int adExpeditionRefreshCount = 1;
    int adShopCardRefreshCount = 1;
    // Fight rewards of the current period.
    int fightRewardCount = 0;
    int fightRewardCountLimit = 0;
    int fightRewardRemainTime = 0;  // seconds
};

// Keeps the player's data up to date from the full reply and from the changes that the server pushes. Every feature
// reads it; windows that show player values listen to `changed` while they are open.
class gameDataPorx : public Singleton<gameDataPorx>, public IModleProx {
  public:
    gameData _data;
    bool firstGetUserData = true;  // the login is still to be reported to the native side
    bool m_IsReFight = false;      // an unfinished fight is being taken up again
    engine::Event<> changed;

    void OnEnter() override { AddListeners(); }
    void Forget() override;

    void SendGetUserDataRsst();
    void FightRewardCountRqst();
    // Asks the server about the fight that was left unfinished, if there is one.
    void ContinueRsst();

    bool CheckCurrencyCount(E_CurrencyType currencyType, int num) const;
    int GetRuneCountByColor(E_HeroColor color) const;
    // By item id: 1 experience, 2 gold, 3 gems, 4 to 7 red, yellow, blue and green runes, 8 cups, 18 guild coins;
    // others are looked up in the inventory.
    int GetItemCount(int itemId) const;
    // False, and nothing changed, when the sum would be below 0.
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
