#pragma once

#include "common/enums.h"
#include "common/messages/challenges.h"
#include "common/messages/payment.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_Activity_Data_Rqst : Request<11700, Repeated::Ignored> {
    EPlatform platform = EPlatform::Test;
    FIELDS(CG_Activity_Data_Rqst, platform)
};

struct DailyGift {
    int opening = 0;
    int nextTime = 0;  // seconds until the player can take the gift; 0: now
    OneItem nextReward;
    FIELDS(DailyGift, opening, nextTime, nextReward)
};

// Rewards for reaching certain numbers of cups.
struct GloryRoad {
    int opening = 0;
    std::vector<int> rewardList;  // rewards that the player has taken: rows of gloryroad_mobile.csv
    FIELDS(GloryRoad, opening, rewardList)
};

// All offers and activities outside the shop.
struct GC_Activity_Data_Rspd : Reply<11701> {
    FirstChargePackage firstCharge;
    ExtraGemPackage extraGem;
    SubscriptionStatus subscriptionStatus;
    LimitedPackageList limitedPackage;
    HeroFlashUpgradePackageList heroFlashUpgradePackageList;
    DailyGift dailyGift;
    GloryRoad gloryRoad;
    ChallengeList challengeList;
    MonthCardStatus monthCardStatus;
    MirrorActivity mirrorActivity;            // unused
    MysteryHeroActivity mysteryHeroActivity;  // unused
    ChooseHeroActivity chooseHeroActivity;    // unused
    LimitedTimePackageList limitedTimePackage;
    PublicBeta publicBeta;  // unused
    std::vector<GlobalChallengeActivity> globalChallengeActivityList;
    GemPackageList gemPackageList;
    FIELDS(GC_Activity_Data_Rspd, firstCharge, extraGem, subscriptionStatus, limitedPackage,
           heroFlashUpgradePackageList, dailyGift, gloryRoad, challengeList, monthCardStatus, mirrorActivity,
           mysteryHeroActivity, chooseHeroActivity, limitedTimePackage, publicBeta, globalChallengeActivityList,
           gemPackageList)
};

// Opens a free chest of the subscription or the month card.
struct CG_Activity_FreeChest_Rqst : Request<11702> {
    int none = 0;
    FIELDS(CG_Activity_FreeChest_Rqst, none)
};

struct GC_Activity_FreeChest_Rspd : Reply<11703> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    FIELDS(GC_Activity_FreeChest_Rspd, chestId, itemList)
};

// Takes today's gift of FirstChargePackage.
struct CG_Activity_DayReward_Rqst : Request<11704> {
    int none = 0;
    FIELDS(CG_Activity_DayReward_Rqst, none)
};

struct GC_Activity_DayReward_Rspd : Reply<11705> {
    int chestId = 0;  // the opened chest; 0: none
    std::vector<OneItem> itemList;
    FIELDS(GC_Activity_DayReward_Rspd, chestId, itemList)
};

// Chooses the hero for a HeroFlashUpgradePackage.
struct CG_Activity_SelectHero_Rqst : Request<11706> {
    int id = 0;  // id of the package
    int selectedHeroId = 0;
    FIELDS(CG_Activity_SelectHero_Rqst, id, selectedHeroId)
};

struct GC_Activity_SelectHero_Rspd : Reply<11707> {
    int id = 0;
    int selectedHeroId = 0;
    FIELDS(GC_Activity_SelectHero_Rspd, id, selectedHeroId)
};

struct CG_Activity_DailyGiftReward_Rqst : Request<11708> {
    int none = 0;
    FIELDS(CG_Activity_DailyGiftReward_Rqst, none)
};

struct GC_Activity_DailyGiftReward_Rspd : Reply<11709> {
    int chestId = 0;  // shown as the wrapping of the gift; 0: none
    std::vector<OneItem> itemList;
    DailyGift dailyGift;
    FIELDS(GC_Activity_DailyGiftReward_Rspd, chestId, itemList, dailyGift)
};

struct CG_Activity_GloryRoadReward_Rqst : Request<11710> {
    int id = 0;  // row of gloryroad_mobile.csv
    FIELDS(CG_Activity_GloryRoadReward_Rqst, id)
};

struct GC_Activity_GloryRoadReward_Rspd : Reply<11711> {
    int id = 0;
    int chestId = 0;  // the opened chest; 0: none
    std::vector<OneItem> itemList;
    FIELDS(GC_Activity_GloryRoadReward_Rspd, id, chestId, itemList)
};

// Pays gems, so that the player can buy all daily packages again immediately.
struct CG_Activity_LimitedTimePackageReset_Rqst : Request<11750> {
    int none = 0;
    FIELDS(CG_Activity_LimitedTimePackageReset_Rqst, none)
};

struct GC_Activity_LimitedTimePackageReset_Rspd : Reply<11751> {
    LimitedTimePackageList limitedTimePackage;
    FIELDS(GC_Activity_LimitedTimePackageReset_Rspd, limitedTimePackage)
};

// Buys a weekly package, which costs gold or gems.
struct CG_Activity_GemPackageBuy_Rqst : Request<11757, Repeated::Counted> {
    int packageId = 0;
    FIELDS(CG_Activity_GemPackageBuy_Rqst, packageId)
};

struct GC_Activity_GemPackageBuy_Rspd : Reply<11758> {
    int chestId = 0;  // the opened chest; 0: none
    std::vector<OneItem> itemList;
    GemPackageList gemPackageList;
    FIELDS(GC_Activity_GemPackageBuy_Rspd, chestId, itemList, gemPackageList)
};

// The two lucky wheels.
enum class ELotteryType { None, CommonLevel, HighLevel };

// A prize on a lucky wheel.
struct LotterySlot {
    int slotId = 0;  // 1 to 8
    int itemId = 0;
    int count = 0;
    int level = 0;  // unused
    int isOut = 0;  // 1: the player has won this prize, so the wheel doesn't stop here any more
    FIELDS(LotterySlot, slotId, itemId, count, level, isOut)
};

struct LotteryData {
    ELotteryType lotteryType = ELotteryType::None;
    std::vector<LotterySlot> slotList;  // the prizes, in the order of the wheel
    int lotteryItem = 0;                // tickets that the player has
    int nextRefreshTime = 0;            // seconds until there are new prizes
    int refreshOpening = 0;             // 1: the player can pay gems to get new prizes immediately
    int refreshCostGem = 0;
    int lotteryItemBuyOpening = 0;     // 1: tickets are on sale
    int lotteryItemBuyCost = 0;        // price of a ticket in gems
    int lotteryDraw = 0;               // number of draws for the button that draws several times
    int lotteryDrawCostItemCount = 0;  // tickets that these draws cost
    int freeDraw = 0;                  // free draws left today
    FIELDS(LotteryData, lotteryType, slotList, lotteryItem, nextRefreshTime, refreshOpening, refreshCostGem,
           lotteryItemBuyOpening, lotteryItemBuyCost, lotteryDraw, lotteryDrawCostItemCount, freeDraw)
};

// A prize that somebody has won.
struct LotteryRecord {
    std::string nickName;  // the player; empty for the requesting player's own prizes
    int itemId = 0;
    int count = 0;
    FIELDS(LotteryRecord, nickName, itemId, count)
};

// A prize that the player has just won.
struct OneDrawItem {
    int itemId = 0;
    int count = 0;
    int level = 0;
    int bigPrize = 0;  // 1: one of the best prizes on the wheel
    FIELDS(OneDrawItem, itemId, count, level, bigPrize)
};

struct CG_Activity_LotteryData_Rqst : Request<11720, Repeated::Ignored> {
    ELotteryType lotteryType = ELotteryType::None;
    FIELDS(CG_Activity_LotteryData_Rqst, lotteryType)
};

struct GC_Activity_LotteryData_Rspd : Reply<11721> {
    LotteryData lotteryData;
    FIELDS(GC_Activity_LotteryData_Rspd, lotteryData)
};

// Pays gems to replace the prizes on a wheel.
struct CG_Activity_LotteryRefresh_Rqst : Request<11722> {
    ELotteryType lotteryType = ELotteryType::None;
    FIELDS(CG_Activity_LotteryRefresh_Rqst, lotteryType)
};

struct GC_Activity_LotteryRefresh_Rspd : Reply<11723> {
    LotteryData lotteryData;
    FIELDS(GC_Activity_LotteryRefresh_Rspd, lotteryData)
};

struct CG_Activity_LotteryBuyItem_Rqst : Request<11724> {
    ELotteryType lotteryType = ELotteryType::None;
    int buyCount = 0;  // number of tickets
    FIELDS(CG_Activity_LotteryBuyItem_Rqst, lotteryType, buyCount)
};

struct GC_Activity_LotteryBuyItem_Rspd : Reply<11725> {
    LotteryData lotteryData;
    FIELDS(GC_Activity_LotteryBuyItem_Rspd, lotteryData)
};

struct CG_Activity_LotteryDraw_Rqst : Request<11726> {
    ELotteryType lotteryType = ELotteryType::None;
    int times = 0;  // 1, or LotteryData::lotteryDraw
    FIELDS(CG_Activity_LotteryDraw_Rqst, lotteryType, times)
};

struct GC_Activity_LotteryDraw_Rspd : Reply<11727> {
    std::vector<int> results;  // the slotId of each draw
    std::vector<OneDrawItem> itemList;
    LotteryData lotteryData;
    FIELDS(GC_Activity_LotteryDraw_Rspd, results, itemList, lotteryData)
};

struct CG_Activity_LotteryRecord_Rqst : Request<11728, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Activity_LotteryRecord_Rqst, none)
};

struct GC_Activity_LotteryRecord_Rspd : Reply<11729> {
    std::vector<LotteryRecord> serverRecordList;  // prizes of all players
    std::vector<LotteryRecord> userRecordList;    // the player's own prizes
    FIELDS(GC_Activity_LotteryRecord_Rspd, serverRecordList, userRecordList)
};
