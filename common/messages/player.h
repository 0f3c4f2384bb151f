#pragma once

#include "common/enums.h"
#include "common/messages/guide.h"
#include "common/messages/heroes.h"
#include "common/wire/message.h"

struct CG_User_Data_Rqst : Request<10102> {
    int none = 0;
    FIELDS(CG_User_Data_Rqst, none)
};

struct GC_User_Data_Rspd : Reply<10103> {
    std::string nickName;
    int head = 0;
    int coin = 0;
    int gem = 0;
    int cup = 0;
    int exp = 0;  // base experience
    int level = 0;
    int rank = 0;
    std::string guildId;            // guild id, "" = none
    int guideId = 0;                // tutorial step
    int canFreeName = 0;            // 1 = a free name change is available
    int adFreeChestCount = 0;       // ad views left for free baskets
    int adGoldCarCount = 0;         // gold-mine ad views left
    int adFightRewardCount = 0;     // fight-reward ad views left
    int fightRewardCount = 0;       // fight rewards taken in the period
    int fightRewardCountLimit = 0;  // fight rewards allowed per period
    int rankMax = 0;                // highest rank reached
    RuneData runeData;              // rune stock and limit per colour
    int headFrame = 0;
    int monthlyPayCount = 0;              // monthly payment count
    int adLotteryRefreshCommonCount = 0;  // common lucky-wheel refresh ad views left
    int adLotteryRefreshHighCount = 0;    // high lucky-wheel refresh ad views left
    int adTaskRefreshCount = 0;           // task refresh ad views left
    int adExpeditionRefreshCount = 0;     // expedition refresh ad views left
    int adShopCardRefreshCount = 0;       // shop card refresh ad views left
    std::vector<GuideData> guideList;     // progress of the tutorial guide groups
    int guildCoin = 0;
    FIELDS(GC_User_Data_Rspd, nickName, head, coin, gem, cup, exp, level, rank, guildId, guideId, canFreeName,
           adFreeChestCount, adGoldCarCount, adFightRewardCount, fightRewardCount, fightRewardCountLimit, rankMax,
           runeData, headFrame, monthlyPayCount, adLotteryRefreshCommonCount, adLotteryRefreshHighCount,
           adTaskRefreshCount, adExpeditionRefreshCount, adShopCardRefreshCount, guideList, guildCoin)
};

struct GC_User_DataChange_Rspd : Reply<10104> {
    EUserDataChangeType dataType{};
    int oldValue = 0;      // value before the change
    int changeValue = 0;   // amount of the change
    int newValue = 0;      // value after the change
    int changeReason = 0;  // server code of the cause
    FIELDS(GC_User_DataChange_Rspd, dataType, oldValue, changeValue, newValue, changeReason)
};
