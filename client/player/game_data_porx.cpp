/*
 * Keeps one copy of the player's values, which server replies overwrite and other code reads
 * through _data and the getters. A reply with an error code leaves the stored values as they were.
 * When the fight rewards are used up, the class asks for their remaining time, counts it down on
 * the second event and at zero requests the full data again, which starts the cycle anew.
 */
#include "client/player/game_data_porx.h"

#include <map>

#include "client/account/game_ad_manager.h"
#include "client/account/sdk_manager.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/net/net_manager.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_hepler.h"
#include "common/messages/account.h"
#include "common/messages/fight.h"
#include "common/messages/lobby.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"

void gameDataPorx::AddListeners() {
    m_listening.to(this, &gameDataPorx::UserDataRspd);
    m_listening.to(this, &gameDataPorx::UserDataChangeRspd);
    m_listening.to(this, &gameDataPorx::UserChangeNameRspd);
    m_listening.to(this, &gameDataPorx::SetHeadRspd);
    m_listening.to(this, &gameDataPorx::SetContinueFight);
    m_listening.to(this, &gameDataPorx::GemBuyCoinRspd);
    m_listening.to(this, &gameDataPorx::FightRewardCountRspd);
    m_listening.to(this, &gameDataPorx::AdEndRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &gameDataPorx::RemainTimeUpdate);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &gameDataPorx::CatchUp);
}

// Resets the values to their defaults, firstGetUserData included, so CatchUp stays idle until that
// flag is cleared again.
void gameDataPorx::Forget() {
    *this = gameDataPorx();
}

// Runs on NetManager's CatchUpHandler event. While firstGetUserData is set it sends nothing;
// afterwards it asks afresh for both the player's data and the items.
void gameDataPorx::CatchUp() {
    if (firstGetUserData) return;
    SendGetUserDataRsst();
    CG_Item_Data_Rqst().Send(0);
}

void gameDataPorx::SendGetUserDataRsst() {
    CG_User_Data_Rqst().Send(0);
}
void gameDataPorx::FightRewardCountRqst() {
    CG_Fight_RewardCount_Rqst().Send(0);
}

void gameDataPorx::ContinueRsst() {
    const std::string roomKey = storedRoom.get();
    if (roomKey.empty()) return;
    CG_Fight_Query_Rqst{.roomKey = roomKey}.Send(0);
}

// Overwrites the values with the server's, so sums made locally by RefreshGold or RefreshGems are
// replaced too. fightRewardRemainTime isn't among them; it arrives through FightRewardCountRspd.
void gameDataPorx::UserDataRspd(const GC_User_Data_Rspd& data) {
    if (data.errorCode != 0) return;
    _data.nickName = data.nickName;
    _data.avatarIcon = data.head;
    _data.avatarFrameIcon = UIHepler::CheckAvatarFrameIconId(data.headFrame);
    _data.coin = data.coin;
    _data.gems = data.gem;
    _data.guildCoin = data.guildCoin;
    _data.exp = data.exp;
    _data.cup = data.cup;
    _data.level = data.level;
    _data.rank = data.rank;
    _data.rankMax = data.rankMax;
    _data.guildId = data.guildId;
    _data.guideID = data.guideId;
    _data.canFreeName = data.canFreeName == 1;
    _data.adFreeChestCount = data.adFreeChestCount;
    _data.adGoldCarCount = data.adGoldCarCount;
    _data.adFightRewardCount = data.adFightRewardCount;
    _data.adExpeditionRefreshCount = data.adExpeditionRefreshCount;
    _data.adLotteryRefreshCommonCount = data.adLotteryRefreshCommonCount;
    _data.adLotteryRefreshHighCount = data.adLotteryRefreshHighCount;
    _data.adTaskRefreshCount = data.adTaskRefreshCount;
    _data.fightRewardCount = data.fightRewardCount;
    _data.fightRewardCountLimit = data.fightRewardCountLimit;
    _data.adShopCardRefreshCount = data.adShopCardRefreshCount;
    _data.runeData = data.runeData;
    // Used-up rewards need the remaining time, which this request brings. The test for a positive
    // limit keeps 0 of 0 from counting as used up; 10 of 10 does.
    if (_data.fightRewardCountLimit > 0 && _data.fightRewardCount >= _data.fightRewardCountLimit)
        FightRewardCountRqst();
    changed.raise();
}

void gameDataPorx::UserDataChangeRspd(const GC_User_DataChange_Rspd& data) {
    if (data.errorCode != 0) return;
    using enum EUserDataChangeType;
    RuneData& runes = _data.runeData;
    // Maps a change type to the field it replaces. The pointers lead into _data itself, so the
    // write below changes the model directly.
    const std::map<EUserDataChangeType, int*> values = {{Exp, &_data.exp},
                                                        {Level, &_data.level},
                                                        {Rank, &_data.rank},
                                                        {Coin, &_data.coin},
                                                        {Gem, &_data.gems},
                                                        {Cup, &_data.cup},
                                                        {GuildCoin, &_data.guildCoin},
                                                        {FightRewardCount, &_data.fightRewardCount},
                                                        {FightRewardCountLimit, &_data.fightRewardCountLimit},
                                                        {SpriteGreen, &runes.spriteGreen},
                                                        {SpriteGreenLimit, &runes.spriteGreenLimit},
                                                        {SpriteRed, &runes.spriteRed},
                                                        {SpriteRedLimit, &runes.spriteRedLimit},
                                                        {SpriteBlue, &runes.spriteBlue},
                                                        {SpriteBlueLimit, &runes.spriteBlueLimit},
                                                        {SpriteYellow, &runes.spriteYellow},
                                                        {SpriteYellowLimit, &runes.spriteYellowLimit}};
    // newValue is the new total, not a difference. A type missing from the map alters no field
    // here, yet changed is still raised at the end.
    if (const auto value = values.find(data.dataType); value != values.end()) *value->second = data.newValue;
    if (data.dataType == Rank) {
        // Has to follow the write above, since it compares the new rank. With rankMax 7, a rise
        // from 7 to 8 sets the flag and moves the record to 8; a later fall to 6 clears the flag
        // and leaves the record at 8.
        _data.rankMaxChange = _data.rankMax < _data.rank;
        if (_data.rankMaxChange) {
            _data.rankMax = _data.rank;
            SDKManager::inst().TryUserReviewLoad();
        }
        SDKManager::inst().QuellEventAchievement(E_QuellEventType::LEVEL_UP, data.oldValue, data.newValue, "");
    }
    if (data.dataType == Gem)
        SDKManager::inst().QuellEventAchievement(E_QuellEventType::GEMS_CHANGE, data.oldValue, data.newValue,
                                                 std::to_string(data.changeReason));
    // A fight that uses up the last reward, such as going from 9 to 10 of 10, gets the countdown
    // started through this request.
    if (data.dataType == FightRewardCount && _data.fightRewardCount >= _data.fightRewardCountLimit)
        FightRewardCountRqst();
    changed.raise();
}

void gameDataPorx::UserChangeNameRspd(const GC_User_ChangeName_Rspd& data) {
    if (data.errorCode != 0) return;
    _data.nickName = data.nickName;
    changed.raise();
}

void gameDataPorx::SetHeadRspd(const GC_User_SetHead_Rspd& data) {
    if (data.errorCode != 0) return;
    _data.avatarIcon = data.head;
    _data.avatarFrameIcon = UIHepler::CheckAvatarFrameIconId(data.headFrame);
    changed.raise();
}

// Handles the answer to ContinueRsst. The room key is read from storedRoom again, and the fight
// resumes only if the server says it is running and a key is still stored.
void gameDataPorx::SetContinueFight(const GC_Fight_Query_Rspd& data) {
    const std::string roomKey = storedRoom.get();
    if (data.errorCode != 0 || data.isFighting != 1 || roomKey.empty()) return;
    // Set before ContinueFight, so the flag already holds while that call runs.
    m_IsReFight = true;
    PvpDataProxy::inst().ContinueFight(roomKey);
}

void gameDataPorx::GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& data) {
    if (data.errorCode != 0) return;
    _data.coin = data.coin;
    changed.raise();
}

void gameDataPorx::FightRewardCountRspd(const GC_Fight_RewardCount_Rspd& data) {
    if (data.errorCode != 0) return;
    _data.fightRewardCount = data.fightRewardCount;
    _data.fightRewardCountLimit = data.fightRewardCountLimit;
    _data.fightRewardRemainTime = data.fightRewardRemainTime;
}

void gameDataPorx::AdEndRspd(const GC_Ad_End_Rspd& data) {
    if (data.errorCode != 0) return;
    using enum EAdType;
    const std::map<EAdType, int*> adverts = {{GoldCar, &_data.adGoldCarCount},
                                             {FightReward, &_data.adFightRewardCount},
                                             {LotteryRefreshCommon, &_data.adLotteryRefreshCommonCount},
                                             {LotteryRefreshHigh, &_data.adLotteryRefreshHighCount},
                                             {TaskRefresh, &_data.adTaskRefreshCount},
                                             {ExpeditionRefresh, &_data.adExpeditionRefreshCount},
                                             {ShopCardRefresh, &_data.adShopCardRefreshCount}};
    // Takes one off the adverts left for the purpose just watched, so 3 becomes 2. A type without
    // an entry changes nothing.
    if (const auto left = adverts.find(data.adType); left != adverts.end()) --*left->second;
}

// From 2, the first tick leaves 1 and the second reaches 0 and sends the request. After that the
// test for a positive time stops the countdown, so the request goes out once and the value never
// turns negative.
void gameDataPorx::RemainTimeUpdate() {
    // A new day has begun, so the server has reset the count of fight rewards.
    if (_data.fightRewardRemainTime > 0 && --_data.fightRewardRemainTime == 0) SendGetUserDataRsst();
}

// Knows just gold and gems; for any other currency the answer is false, whatever the player owns.
bool gameDataPorx::CheckCurrencyCount(E_CurrencyType currencyType, int num) const {
    if (currencyType == E_CurrencyType::GOLD) return _data.coin >= num;
    if (currencyType == E_CurrencyType::GEMS) return _data.gems >= num;
    return false;
}

int gameDataPorx::GetRuneCountByColor(E_HeroColor color) const {
    switch (color) {
        case E_HeroColor::GREEN:
            return _data.runeData.spriteGreen;
        case E_HeroColor::RED:
            return _data.runeData.spriteRed;
        case E_HeroColor::BLUE:
            return _data.runeData.spriteBlue;
        case E_HeroColor::YELLOW:
            return _data.runeData.spriteYellow;
        case E_HeroColor::NONE:
            break;
    }
    return 0;
}

// The player's own values are answered from _data, and the default branch passes other ids to
// ItemProxy, so callers can treat currencies and items alike.
int gameDataPorx::GetItemCount(int itemId) const {
    switch (itemId) {
        case 1:
            return _data.exp;
        case 2:
            return _data.coin;
        case 3:
            return _data.gems;
        case 4:
            return _data.runeData.spriteRed;
        case 5:
            return _data.runeData.spriteYellow;
        case 6:
            return _data.runeData.spriteBlue;
        case 7:
            return _data.runeData.spriteGreen;
        case 8:
            return _data.cup;
        case 18:
            return _data.guildCoin;
        default:
            return ItemProxy::inst().GetItemCount(itemId);
    }
}

bool gameDataPorx::RefreshGold(int gold) {
    // Adds in 64 bits, because an int sum could overflow before the test. 2,000,000,000 plus
    // 500,000,000 exceeds INT32_MAX and is refused, as is 50 plus -80, which is negative.
    const int64_t sum = int64_t{_data.coin} + gold;
    if (sum < 0 || sum > INT32_MAX) return false;
    _data.coin = static_cast<int>(sum);
    return true;
}

// Follows the same rules as RefreshGold. A negative amount spends gems, and spending exactly what
// is there succeeds and leaves 0.
bool gameDataPorx::RefreshGems(int gemsAmount) {
    const int64_t sum = int64_t{_data.gems} + gemsAmount;
    if (sum < 0 || sum > INT32_MAX) return false;
    _data.gems = static_cast<int>(sum);
    return true;
}

OFFER(gameDataPorx::RefreshGold);
OFFER(gameDataPorx::RefreshGems);
