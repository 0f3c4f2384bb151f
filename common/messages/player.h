#pragma once

#include "common/enums.h"
#include "common/messages/guide.h"
#include "common/messages/heroes.h"
#include "common/wire/message.h"

struct CG_User_Data_Rqst : Request<10102, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_User_Data_Rqst, none)
};

// The ad...Count fields are the adverts of each kind that the player can still watch today.
struct GC_User_Data_Rspd : Reply<10103> {
    std::string nickName;
    int head = 0;
    int coin = 0;
    int gem = 0;
    int cup = 0;
    int exp = 0;
    int level = 0;
    int rank = 0;
    std::string guildId;  // empty: none
    int guideId = 0;      // step of the main tutorial
    int canFreeName = 0;  // 1: the next change of the name is free
    int adFreeChestCount = 0;
    int adGoldCarCount = 0;  // for the gold mine
    int adFightRewardCount = 0;
    int fightRewardCount = 0;       // wins of today that gave gold and runes
    int fightRewardCountLimit = 0;  // the most such wins a day
    int rankMax = 0;                // highest rank so far
    RuneData runeData;
    int headFrame = 0;
    int monthlyPayCount = 0;              // unused
    int adLotteryRefreshCommonCount = 0;  // for new prizes on the common lucky wheel
    int adLotteryRefreshHighCount = 0;    // for new prizes on the high lucky wheel
    int adTaskRefreshCount = 0;
    int adExpeditionRefreshCount = 0;
    int adShopCardRefreshCount = 0;
    std::vector<GuideData> guideList;  // progress in all parts of the tutorial
    int guildCoin = 0;
    FIELDS(GC_User_Data_Rspd, nickName, head, coin, gem, cup, exp, level, rank, guildId, guideId, canFreeName,
           adFreeChestCount, adGoldCarCount, adFightRewardCount, fightRewardCount, fightRewardCountLimit, rankMax,
           runeData, headFrame, monthlyPayCount, adLotteryRefreshCommonCount, adLotteryRefreshHighCount,
           adTaskRefreshCount, adExpeditionRefreshCount, adShopCardRefreshCount, guideList, guildCoin)
};

struct GC_User_DataChange_Rspd : Reply<10104> {
    EUserDataChangeType dataType{};
    int oldValue = 0;
    int changeValue = 0;  // newValue minus oldValue
    int newValue = 0;
    int changeReason = 0;  // a number for analytics
    FIELDS(GC_User_DataChange_Rspd, dataType, oldValue, changeValue, newValue, changeReason)
};
