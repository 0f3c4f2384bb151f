#pragma once

#include "common/enums.h"
#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"
#include "common/wire/message.h"

struct SubscriptionStatus {
    int opening = 0;                  // 1 = the subscription runs
    std::string url;                  // address opened by the window's agreement button
    int startTime = 0;                // start of the subscription; not read
    int endTime = 0;                  // end (server time, seconds)
    int remainTime = 0;               // seconds left when the reply was made
    int freeChestCount = 0;           // subscription chests the player can open now
    int adChestCount = 0;             // further chests available by watching an ad
    int fightWinCount = 0;            // wins counted for the subscription's win bonus
    std::vector<OneItem> rewardList;  // items of the win bonus
    FIELDS(SubscriptionStatus, opening, url, startTime, endTime, remainTime, freeChestCount, adChestCount,
           fightWinCount, rewardList)
};

struct GemPackage {
    int packageId = 0;  // package's id, sent with 11757
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;       // price in that currency
    std::string currencySymbol;  // not read
    int buyCount = 0;            // purchases made so far
    int buyCountLimit = 0;
    OneItem item;     // what the package gives
    int frame = 0;    // frame style of the package's tile
    int params1 = 0;  // not read
    int params2 = 0;  // not read
    int params3 = 0;  // not read
    FIELDS(GemPackage, packageId, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit, item, frame,
           params1, params2, params3)
};

struct GemPackageList {
    int opening = 0;                      // 1 or more = the weekly packages are on offer
    int closeRemainTime = 0;              // seconds until the weekly packages close
    std::vector<GemPackage> packageList;  // packages, in display order
    FIELDS(GemPackageList, opening, closeRemainTime, packageList)
};

// Where in the game a purchase began.
enum class E_OrderFrom {
    NONE,
    Gems_FastPayment = 1001,
    Gems_ExtraGemsSkip,
    Gems_LackGemsSkip,
    AutoPop = 2001,
    SeasonPass_MainUI = 3001,
    SeasonPass_ShopUI,
    SeasonPass_AutoPopReward,
    Subscription_MainUI = 4001,
    Subscription_ShopUI,
    Subscription_BattleChestInfo,
    Subscription_BattleLimitTips
};

struct CG_Pay_Order_Rqst : Request<11600> {
    std::string userId;  // never filled by the client
    int shopId = 0;      // shop table row of the offer
    EPlatform platform = EPlatform::Test;
    int lang = 0;  // never filled by the client
    E_OrderFrom orderFrom = E_OrderFrom::NONE;
    FIELDS(CG_Pay_Order_Rqst, userId, shopId, platform, lang, orderFrom)
};

struct GC_Pay_Order_Rspd : Reply<11601> {
    std::string gameOrderId;
    std::string payload;
    std::string productId;    // store product id to buy
    std::string productName;  // product name (purchase subject)
    std::string productDesc;
    int shopType = 0;  // passed to the SDK as the purchase type
    int amount = 0;    // price in hundredths of the currency unit
    std::string payType;
    FIELDS(GC_Pay_Order_Rspd, gameOrderId, payload, productId, productName, productDesc, shopType, amount, payType)
};

struct CG_Pay_Balance_Rqst : Request<11602> {
    EPlatform platform = EPlatform::Test;
    std::string gameOrderId;   // never filled by the client
    std::string thirdOrderId;  // never filled by the client
    std::string purchase;      // purchase text; empty in a bare confirmation
    std::string productId;     // store product id; empty in the start-up confirmation
    FIELDS(CG_Pay_Balance_Rqst, platform, gameOrderId, thirdOrderId, purchase, productId)
};

// Other errors mean that the server would settle it later.
enum class EPayError { NotPaid = 1, SettledBefore = 300 };

struct GC_Pay_Balance_Rspd : Reply<11603> {
    std::string gameOrderId;
    std::string thirdOrderId;
    std::string productId;          // product id of the settled purchase
    int shopId = 0;                 // shop table row of the settled purchase
    std::vector<OneItem> itemList;  // goods granted
    int chestId = 0;                // chest whose opening is shown; 0 = plain list
    std::string purchase;           // purchase text of the settled purchase
    FIELDS(GC_Pay_Balance_Rspd, gameOrderId, thirdOrderId, productId, shopId, itemList, chestId, purchase)
};

struct FirstChargePackage {
    int opening = 0;                                     // 1 = the offer is open
    int shopId = 0;                                      // shop table row of the offer
    E_CurrencyType currencyType = E_CurrencyType::NONE;  // of the price
    int currencyValue = 0;                               // price in hundredths of the currency unit
    std::string currencySymbol;                          // not shown by the client
    int sales = 0;                                       // number shown in the sales line
    std::vector<OneItem> itemList;                       // goods of the package
    int buyStatus = 0;                                   // 1 = bought, 0 = not bought
    std::vector<OneItem> dayRewardList;                  // goods of one daily reward
    int dayRewardLimit = 0;                              // number of days with a daily reward
    int dayRewardCount = 0;                              // daily rewards claimed so far
    int dayRewardState = 0;                              // 1 = today's daily reward can be claimed
    std::string title;
    FIELDS(FirstChargePackage, opening, shopId, currencyType, currencyValue, currencySymbol, sales, itemList, buyStatus,
           dayRewardList, dayRewardLimit, dayRewardCount, dayRewardState, title)
};

struct ExtraGemPackage {
    int opening = 0;     // 1 = the bonus period is open
    int startTime = 0;   // start (server time, seconds)
    int endTime = 0;     // end (server time, seconds)
    int remainTime = 0;  // seconds left in the period
    int extraValue = 0;  // size of the bonus
    FIELDS(ExtraGemPackage, opening, startTime, endTime, remainTime, extraValue)
};

enum class EPublicBetaRewardState { Inactive, Active, Rewarded };

struct PublicBetaReward {
    int rewardId = 0;
    EPublicBetaRewardState rewardState = EPublicBetaRewardState::Inactive;
    std::vector<OneItem> itemList;  // goods of the reward
    FIELDS(PublicBetaReward, rewardId, rewardState, itemList)
};

struct PublicBeta {
    int opening = 0;                           // 1 = the rebate is open
    int status = 0;                            // state of the rebate as the server reports it
    int payMoney = 0;                          // amount the player paid in the beta
    int totalGem = 0;                          // gems of the rebate in total
    std::vector<PublicBetaReward> rewardList;  // rebate rewards
    FIELDS(PublicBeta, opening, status, payMoney, totalGem, rewardList)
};

struct SeasonRank {
    int id = 0;               // tier number, from 1
    int activeNeedLevel = 0;  // season wins needed to activate the tier
    int unlockNeedGem = 0;    // gems asked to release this tier early
    int freeRewardItemId = 0;
    int freeRewardItemCount = 0;
    int vipRewardItemId = 0;     // item id of the pass reward
    int vipRewardItemCount = 0;  // count of the pass reward
    int isUnlock = 0;            // 1 when the tier is released
    int freeRewardIsActive = 0;  // 1 when the free reward is reached and can be claimed
    int vipRewardIsActive = 0;   // 1 when the pass reward is reached and can be claimed
    int freeRewardIsReward = 0;  // 1 when the free reward has been claimed
    int vipRewardIsReward = 0;   // 1 when the pass reward has been claimed
    FIELDS(SeasonRank, id, activeNeedLevel, unlockNeedGem, freeRewardItemId, freeRewardItemCount, vipRewardItemId,
           vipRewardItemCount, isUnlock, freeRewardIsActive, vipRewardIsActive, freeRewardIsReward, vipRewardIsReward)
};

struct CG_Season_Data_Rqst : Request<11300> {
    int none = 0;
    FIELDS(CG_Season_Data_Rqst, none)
};

struct GC_Season_Data_Rspd : Reply<11301> {
    ShopPassport passport;             // pass offer and the player's standing
    std::vector<SeasonRank> rankList;  // all tiers of the season, in track order
    FIELDS(GC_Season_Data_Rspd, passport, rankList)
};

struct CG_Season_Unlock_Rqst : Request<11302> {
    int id = 0;  // number of the tier to release
    FIELDS(CG_Season_Unlock_Rqst, id)
};

struct GC_Season_Unlock_Rspd : Reply<11303> {
    FIELDS(GC_Season_Unlock_Rspd)
};

struct CG_Season_Reward_Rqst : Request<11304> {
    int id = 0;          // number of the tier
    int rewardFree = 0;  // 1 to claim the tier's free reward, else 0
    int rewardVip = 0;   // 1 to claim the tier's pass reward, else 0
    FIELDS(CG_Season_Reward_Rqst, id, rewardFree, rewardVip)
};

struct GC_Season_Reward_Rspd : Reply<11305> {
    std::vector<OneItem> itemList;  // items granted
    int chestId = 0;                // chest item id, 0 when no chest
    int id = 0;                     // number of the tier
    int rewardFree = 0;             // echo of the request's flag
    int rewardVip = 0;              // echo of the request's flag
    FIELDS(GC_Season_Reward_Rspd, itemList, chestId, id, rewardFree, rewardVip)
};

struct MonthCardStatus {
    int opening = 0;                  // 1 when the month card is active
    int startTime = 0;                // start, Unix seconds
    int endTime = 0;                  // end, Unix seconds
    int remainTime = 0;               // seconds left
    int freeChestCount = 0;           // free chests available now
    int adChestCount = 0;             // chests available for watching an ad
    int fightWinCount = 0;            // wins counted under the month card
    std::vector<OneItem> rewardList;  // rewards received
    FIELDS(MonthCardStatus, opening, startTime, endTime, remainTime, freeChestCount, adChestCount, fightWinCount,
           rewardList)
};

struct LimitedPackage {
    std::string packageName;        // display-text key of the package's name
    std::string packageDesc;        // display-text key; not read
    int startTime = 0;              // not read
    int endTime = 0;                // not read
    int remainTime = 0;             // seconds of the sale left when sent
    int shopId = 0;                 // shop table row that a purchase orders
    int currencyType = 0;           // not read
    int currencyValue = 0;          // price in hundredths of the currency
    std::string currencySymbol;     // not read
    int sales = 0;                  // value factor of the offer
    std::vector<OneItem> itemList;  // contents of the package
    FIELDS(LimitedPackage, packageName, packageDesc, startTime, endTime, remainTime, shopId, currencyType,
           currencyValue, currencySymbol, sales, itemList)
};

struct LimitedPackageList {
    int opening = 0;                          // 1 when the limited charge packages are on sale
    std::vector<LimitedPackage> packageList;  // packages in display order
    FIELDS(LimitedPackageList, opening, packageList)
};

struct LimitedTimePackage {
    int limitedTimePackageType = 0;  // layout kind of the package's row, 1 to 3
    int shopId = 0;                  // shop table row that a purchase orders
    int currencyType = 0;            // not read
    int currencyValue = 0;           // price in hundredths of the currency
    std::string currencySymbol;      // not read
    int sales = 0;                   // value factor: price before discount = price times this
    int buyCount = 0;                // purchases made in the current period
    int buyCountLimit = 0;           // purchases allowed in the period
    std::vector<OneItem> itemList;   // contents of the package
    FIELDS(LimitedTimePackage, limitedTimePackageType, shopId, currencyType, currencyValue, currencySymbol, sales,
           buyCount, buyCountLimit, itemList)
};

struct LimitedTimePackageList {
    int opening = 0;                              // 1 when the limited-time packages are on sale
    int resetRemainTime = 0;                      // seconds until the packages reset by themselves
    int resetCostGem = 0;                         // gems for an early reset; 0 or less = none
    std::vector<LimitedTimePackage> packageList;  // packages in display order
    FIELDS(LimitedTimePackageList, opening, resetRemainTime, resetCostGem, packageList)
};

struct HeroFlashUpgradePackage {
    int id = 0;                     // package id, sent back with a hero choice
    int startTime = 0;              // not read
    int endTime = 0;                // not read
    int remainTime = 0;             // seconds of the sale left when sent
    int shopId = 0;                 // shop table row that a purchase orders
    int currencyType = 0;           // not read
    int currencyValue = 0;          // price in hundredths of the currency
    std::string currencySymbol;     // not read
    int sales = 0;                  // offer's rate
    int selectedHeroId = 0;         // hero id of the hero currently chosen
    std::vector<OneHero> heroList;  // heroes to choose from
    FIELDS(HeroFlashUpgradePackage, id, startTime, endTime, remainTime, shopId, currencyType, currencyValue,
           currencySymbol, sales, selectedHeroId, heroList)
};

struct HeroFlashUpgradePackageList {
    int opening = 0;  // any value but 0 opens the offers
    std::vector<HeroFlashUpgradePackage> packageList;
    FIELDS(HeroFlashUpgradePackageList, opening, packageList)
};
