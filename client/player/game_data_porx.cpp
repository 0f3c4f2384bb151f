#include "client/player/game_data_porx.h"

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

void gameDataPorx::Forget() {
    *this = gameDataPorx();
}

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
    if (_data.fightRewardCountLimit > 0 && _data.fightRewardCount >= _data.fightRewardCountLimit)
        FightRewardCountRqst();
    changed.raise();
}

void gameDataPorx::UserDataChangeRspd(const GC_User_DataChange_Rspd& data) {
    if (data.errorCode != 0) return;
    RuneData& runes = _data.runeData;
    switch (data.dataType) {
        case EUserDataChangeType::Exp:
            _data.exp = data.newValue;
            break;
        case EUserDataChangeType::Level:
            _data.level = data.newValue;
            break;
        case EUserDataChangeType::Rank:
            _data.rank = data.newValue;
            _data.rankMaxChange = _data.rankMax < _data.rank;
            if (_data.rankMaxChange) {
                _data.rankMax = _data.rank;
                SDKManager::inst().TryUserReviewLoad();
            }
            SDKManager::inst().QuellEventAchievement(E_QuellEventType::LEVEL_UP, data.oldValue, data.newValue, "");
            break;
        case EUserDataChangeType::Coin:
            _data.coin = data.newValue;
            break;
        case EUserDataChangeType::Gem:
            _data.gems = data.newValue;
            SDKManager::inst().QuellEventAchievement(E_QuellEventType::GEMS_CHANGE, data.oldValue, data.newValue,
                                                     std::to_string(data.changeReason));
            break;
        case EUserDataChangeType::Cup:
            _data.cup = data.newValue;
            break;
        case EUserDataChangeType::FightRewardCount:
            _data.fightRewardCount = data.newValue;
            if (_data.fightRewardCount >= _data.fightRewardCountLimit) FightRewardCountRqst();
            break;
        case EUserDataChangeType::FightRewardCountLimit:
            _data.fightRewardCountLimit = data.newValue;
            break;
        case EUserDataChangeType::SpriteGreen:
            runes.spriteGreen = data.newValue;
            break;
        case EUserDataChangeType::SpriteGreenLimit:
            runes.spriteGreenLimit = data.newValue;
            break;
        case EUserDataChangeType::SpriteRed:
            runes.spriteRed = data.newValue;
            break;
        case EUserDataChangeType::SpriteRedLimit:
            runes.spriteRedLimit = data.newValue;
            break;
        case EUserDataChangeType::SpriteBlue:
            runes.spriteBlue = data.newValue;
            break;
        case EUserDataChangeType::SpriteBlueLimit:
            runes.spriteBlueLimit = data.newValue;
            break;
        case EUserDataChangeType::SpriteYellow:
            runes.spriteYellow = data.newValue;
            break;
        case EUserDataChangeType::SpriteYellowLimit:
            runes.spriteYellowLimit = data.newValue;
            break;
        case EUserDataChangeType::GuildCoin:
            _data.guildCoin = data.newValue;
            break;
        case EUserDataChangeType::Guild:
        case EUserDataChangeType::ChestKey:
            break;
    }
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

void gameDataPorx::SetContinueFight(const GC_Fight_Query_Rspd& data) {
    const std::string roomKey = storedRoom.get();
    if (data.errorCode != 0 || data.isFighting != 1 || roomKey.empty()) return;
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
    switch (data.adType) {
        case EAdType::GoldCar:
            --_data.adGoldCarCount;
            break;
        case EAdType::FightReward:
            --_data.adFightRewardCount;
            break;
        case EAdType::LotteryRefreshCommon:
            --_data.adLotteryRefreshCommonCount;
            break;
        case EAdType::LotteryRefreshHigh:
            --_data.adLotteryRefreshHighCount;
            break;
        case EAdType::TaskRefresh:
            --_data.adTaskRefreshCount;
            break;
        case EAdType::ExpeditionRefresh:
            --_data.adExpeditionRefreshCount;
            break;
        case EAdType::ShopCardRefresh:
            --_data.adShopCardRefreshCount;
            break;
        default:
            break;
    }
}

void gameDataPorx::RemainTimeUpdate() {
    // A new day has begun, so the server has reset the count of fight rewards.
    if (_data.fightRewardRemainTime > 0 && --_data.fightRewardRemainTime == 0) SendGetUserDataRsst();
}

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
    const int64_t sum = int64_t{_data.coin} + gold;
    if (sum < 0 || sum > INT32_MAX) return false;
    _data.coin = static_cast<int>(sum);
    return true;
}

bool gameDataPorx::RefreshGems(int gemsAmount) {
    const int64_t sum = int64_t{_data.gems} + gemsAmount;
    if (sum < 0 || sum > INT32_MAX) return false;
    _data.gems = static_cast<int>(sum);
    return true;
}

OFFER(gameDataPorx::RefreshGold);
OFFER(gameDataPorx::RefreshGems);
