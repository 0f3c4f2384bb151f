#pragma once

#include "common/enums.h"
#include "common/messages/challenges.h"
#include "common/messages/payment.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_Activity_Data_Rqst : Request<11700> {
    EPlatform platform = EPlatform::Test;
    FIELDS(CG_Activity_Data_Rqst, platform)
};

struct DailyGift {
    int opening = 0;   // 1 = the free daily gift is offered
    int nextTime = 0;  // seconds until claimable; 0 or less = now
    OneItem nextReward;
    FIELDS(DailyGift, opening, nextTime, nextReward)
};

struct GloryRoad {
    int opening = 0;              // 1 = the glory road is open
    std::vector<int> rewardList;  // ids of the rewards already claimed
    FIELDS(GloryRoad, opening, rewardList)
};

struct GC_Activity_Data_Rspd : Reply<11701> {
    FirstChargePackage firstCharge;  // first-purchase offer
    ExtraGemPackage extraGem;
    SubscriptionStatus subscriptionStatus;
    LimitedPackageList limitedPackage;
    HeroFlashUpgradePackageList heroFlashUpgradePackageList;  // hero flash-upgrade offers
    DailyGift dailyGift;
    GloryRoad gloryRoad;          // glory road: claimed reward ids
    ChallengeList challengeList;  // common and final challenge, lucky-wheel switch and free draws
    MonthCardStatus monthCardStatus;
    MirrorActivity mirrorActivity;                                     // no handler reads it
    MysteryHeroActivity mysteryHeroActivity;                           // no handler reads it
    ChooseHeroActivity chooseHeroActivity;                             // no handler reads it
    LimitedTimePackageList limitedTimePackage;                         // limited-time packages with their reset timer
    PublicBeta publicBeta;                                             // no handler reads it
    std::vector<GlobalChallengeActivity> globalChallengeActivityList;  // timed challenge modes
    GemPackageList gemPackageList;                                     // weekly gem packages
    FIELDS(GC_Activity_Data_Rspd, firstCharge, extraGem, subscriptionStatus, limitedPackage,
           heroFlashUpgradePackageList, dailyGift, gloryRoad, challengeList, monthCardStatus, mirrorActivity,
           mysteryHeroActivity, chooseHeroActivity, limitedTimePackage, publicBeta, globalChallengeActivityList,
           gemPackageList)
};

struct CG_Activity_FreeChest_Rqst : Request<11702> {
    int none = 0;
    FIELDS(CG_Activity_FreeChest_Rqst, none)
};

struct GC_Activity_FreeChest_Rspd : Reply<11703> {
    int chestId = 0;  // chest whose opening presents the reward
    std::vector<OneItem> itemList;
    FIELDS(GC_Activity_FreeChest_Rspd, chestId, itemList)
};

struct CG_Activity_DayReward_Rqst : Request<11704> {
    int none = 0;
    FIELDS(CG_Activity_DayReward_Rqst, none)
};

struct GC_Activity_DayReward_Rspd : Reply<11705> {
    int chestId = 0;                // chest whose opening presents the reward
    std::vector<OneItem> itemList;  // day's reward
    FIELDS(GC_Activity_DayReward_Rspd, chestId, itemList)
};

struct CG_Activity_SelectHero_Rqst : Request<11706> {
    int id = 0;  // id of the flash-upgrade offer
    int selectedHeroId = 0;
    FIELDS(CG_Activity_SelectHero_Rqst, id, selectedHeroId)
};

struct GC_Activity_SelectHero_Rspd : Reply<11707> {
    int id = 0;              // flash-upgrade offer
    int selectedHeroId = 0;  // hero now chosen for it
    FIELDS(GC_Activity_SelectHero_Rspd, id, selectedHeroId)
};

struct CG_Activity_DailyGiftReward_Rqst : Request<11708> {
    int none = 0;
    FIELDS(CG_Activity_DailyGiftReward_Rqst, none)
};

struct GC_Activity_DailyGiftReward_Rspd : Reply<11709> {
    int chestId = 0;                // chest of the reveal; 0 = none
    std::vector<OneItem> itemList;  // gift received
    DailyGift dailyGift;            // state of the daily gift after the claim
    FIELDS(GC_Activity_DailyGiftReward_Rspd, chestId, itemList, dailyGift)
};

struct CG_Activity_GloryRoadReward_Rqst : Request<11710> {
    int id = 0;  // ID of the glory-road row to claim
    FIELDS(CG_Activity_GloryRoadReward_Rqst, id)
};

struct GC_Activity_GloryRoadReward_Rspd : Reply<11711> {
    int id = 0;       // ID of the glory-road row claimed
    int chestId = 0;  // chest of the reveal; 0 = none
    std::vector<OneItem> itemList;
    FIELDS(GC_Activity_GloryRoadReward_Rspd, id, chestId, itemList)
};

struct CG_Activity_LimitedTimePackageReset_Rqst : Request<11750> {
    int none = 0;
    FIELDS(CG_Activity_LimitedTimePackageReset_Rqst, none)
};

struct GC_Activity_LimitedTimePackageReset_Rspd : Reply<11751> {
    LimitedTimePackageList limitedTimePackage;  // new limited-time packages with their reset timer and cost
    FIELDS(GC_Activity_LimitedTimePackageReset_Rspd, limitedTimePackage)
};

struct CG_Activity_GemPackageBuy_Rqst : Request<11757> {
    int packageId = 0;  // packageId of the weekly package
    FIELDS(CG_Activity_GemPackageBuy_Rqst, packageId)
};

struct GC_Activity_GemPackageBuy_Rspd : Reply<11758> {
    int chestId = 0;                // chest of the reveal; 0 = plain list
    std::vector<OneItem> itemList;  // what was bought
    GemPackageList gemPackageList;  // weekly packages after the purchase
    FIELDS(GC_Activity_GemPackageBuy_Rspd, chestId, itemList, gemPackageList)
};

enum class ELotteryType { None, CommonLevel, HighLevel };

struct LotterySlot {
    int slotId = 0;  // slot id; draw results name slots by it
    int itemId = 0;  // item on the slot
    int count = 0;   // amount of the item
    int level = 0;   // item level; not read
    int isOut = 0;   // 1 = prize already drawn
    FIELDS(LotterySlot, slotId, itemId, count, level, isOut)
};

struct LotteryData {
    ELotteryType lotteryType = ELotteryType::None;
    std::vector<LotterySlot> slotList;  // wheel's prize slots in wheel order
    int lotteryItem = 0;                // number of this wheel's draw items held
    int nextRefreshTime = 0;            // seconds until the next renewal of the slots
    int refreshOpening = 0;             // 1 = renewing the slots for gems is open
    int refreshCostGem = 0;             // gems that one renewal of the slots costs
    int lotteryItemBuyOpening = 0;      // 1 or more = draw items can be bought
    int lotteryItemBuyCost = 0;         // gems per draw item bought
    int lotteryDraw = 0;                // draws in one multi-draw
    int lotteryDrawCostItemCount = 0;   // draw items one multi-draw costs
    int freeDraw = 0;                   // free draws available (common wheel only)
    FIELDS(LotteryData, lotteryType, slotList, lotteryItem, nextRefreshTime, refreshOpening, refreshCostGem,
           lotteryItemBuyOpening, lotteryItemBuyCost, lotteryDraw, lotteryDrawCostItemCount, freeDraw)
};

struct LotteryRecord {
    std::string nickName;  // nickname of the player who drew the prize
    int itemId = 0;
    int count = 0;  // amount won
    FIELDS(LotteryRecord, nickName, itemId, count)
};

struct OneDrawItem {
    int itemId = 0;
    int count = 0;  // amount won
    int level = 0;
    int bigPrize = 0;  // above 0 = the big prize of the draw
    FIELDS(OneDrawItem, itemId, count, level, bigPrize)
};

struct CG_Activity_LotteryData_Rqst : Request<11720> {
    ELotteryType lotteryType = ELotteryType::None;
    FIELDS(CG_Activity_LotteryData_Rqst, lotteryType)
};

struct GC_Activity_LotteryData_Rspd : Reply<11721> {
    LotteryData lotteryData;  // state of that wheel
    FIELDS(GC_Activity_LotteryData_Rspd, lotteryData)
};

struct CG_Activity_LotteryRefresh_Rqst : Request<11722> {
    ELotteryType lotteryType = ELotteryType::None;
    FIELDS(CG_Activity_LotteryRefresh_Rqst, lotteryType)
};

struct GC_Activity_LotteryRefresh_Rspd : Reply<11723> {
    LotteryData lotteryData;  // state of the wheel after the renewal
    FIELDS(GC_Activity_LotteryRefresh_Rspd, lotteryData)
};

struct CG_Activity_LotteryBuyItem_Rqst : Request<11724> {
    ELotteryType lotteryType = ELotteryType::None;
    int buyCount = 0;  // number of draw items to buy
    FIELDS(CG_Activity_LotteryBuyItem_Rqst, lotteryType, buyCount)
};

struct GC_Activity_LotteryBuyItem_Rspd : Reply<11725> {
    LotteryData lotteryData;  // state of the wheel after the purchase
    FIELDS(GC_Activity_LotteryBuyItem_Rspd, lotteryData)
};

struct CG_Activity_LotteryDraw_Rqst : Request<11726> {
    ELotteryType lotteryType = ELotteryType::None;
    int times = 0;  // 1 = single draw, else lotteryDraw
    FIELDS(CG_Activity_LotteryDraw_Rqst, lotteryType, times)
};

struct GC_Activity_LotteryDraw_Rspd : Reply<11727> {
    std::vector<int> results;           // slotId of the slots hit, in draw order
    std::vector<OneDrawItem> itemList;  // items won, in the order of the reveal
    LotteryData lotteryData;            // state of the wheel after the draws
    FIELDS(GC_Activity_LotteryDraw_Rspd, results, itemList, lotteryData)
};

struct CG_Activity_LotteryRecord_Rqst : Request<11728> {
    int none = 0;
    FIELDS(CG_Activity_LotteryRecord_Rqst, none)
};

struct GC_Activity_LotteryRecord_Rspd : Reply<11729> {
    std::vector<LotteryRecord> serverRecordList;  // prizes drawn by all players
    std::vector<LotteryRecord> userRecordList;    // player's own prizes
    FIELDS(GC_Activity_LotteryRecord_Rspd, serverRecordList, userRecordList)
};
