#pragma once

#include "common/enums.h"
#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"
#include "common/wire/message.h"

// The benefits of a subscription. shop.h explains the fields that all offers share.
struct SubscriptionStatus {
    int opening = 0;                  // 1: the subscription is running
    std::string url;                  // page with the terms of the subscription
    int startTime = 0;                // Unix seconds
    int endTime = 0;                  // Unix seconds
    int remainTime = 0;               // seconds left
    int freeChestCount = 0;           // chests that the player can open now
    int adChestCount = 0;             // adverts that give one more chest each
    int fightWinCount = 0;            // wins of today that gave more because of the subscription
    std::vector<OneItem> rewardList;  // what the subscription has added to the rewards of today's wins
    FIELDS(SubscriptionStatus, opening, url, startTime, endTime, remainTime, freeChestCount, adChestCount,
           fightWinCount, rewardList)
};

// A package that costs gold or gems and can be bought again each week.
struct GemPackage {
    int packageId = 0;  // row of week_packages.csv on the server
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;
    int buyCountLimit = 0;
    OneItem item;
    int frame = 0;    // colour of the package's frame
    int params1 = 0;  // unused
    int params2 = 0;  // unused
    int params3 = 0;  // unused
    FIELDS(GemPackage, packageId, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit, item, frame,
           params1, params2, params3)
};

struct GemPackageList {
    int opening = 0;
    int closeRemainTime = 0;  // seconds until the packages can be bought again
    std::vector<GemPackage> packageList;
    FIELDS(GemPackageList, opening, closeRemainTime, packageList)
};

// The window in which the player ordered something.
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

// Orders an offer that costs real money. The store then asks the player to pay.
struct CG_Pay_Order_Rqst : Request<11600> {
    std::string userId;  // unused
    int shopId = 0;
    EPlatform platform = EPlatform::Test;
    int lang = 0;  // unused
    E_OrderFrom orderFrom = E_OrderFrom::NONE;
    FIELDS(CG_Pay_Order_Rqst, userId, shopId, platform, lang, orderFrom)
};

struct GC_Pay_Order_Rspd : Reply<11601> {
    std::string gameOrderId;  // id of the order on the game server
    std::string payload;      // unused
    std::string productId;    // id of the product in the store
    std::string productName;
    std::string productDesc;  // unused
    int shopType = 0;         // an E_ShopType
    int amount = 0;           // price in cents
    std::string payType;
    FIELDS(GC_Pay_Order_Rspd, gameOrderId, payload, productId, productName, productDesc, shopType, amount, payType)
};

// Reports a payment, so that the server delivers what the player has bought. Without `purchase`, the server delivers
// everything that is paid and not delivered yet.
struct CG_Pay_Balance_Rqst : Request<11602, Repeated::Ignored> {
    EPlatform platform = EPlatform::Test;
    std::string gameOrderId;   // unused
    std::string thirdOrderId;  // unused
    std::string purchase;      // the store's proof of the payment
    std::string productId;     // id of the product in the store
    FIELDS(CG_Pay_Balance_Rqst, platform, gameOrderId, thirdOrderId, purchase, productId)
};

// NotPaid: the store's payment isn't known yet, so the client asks again later. SettledBefore: the player has got
// everything already, so the client deletes its record of the payment.
enum class EPayError { NotPaid = 1, SettledBefore = 300 };

struct GC_Pay_Balance_Rspd : Reply<11603> {
    std::string gameOrderId;
    std::string thirdOrderId;
    std::string productId;
    int shopId = 0;
    std::vector<OneItem> itemList;  // what the player got
    int chestId = 0;                // the client shows the opening of this chest; 0: it shows a list of the items
    std::string purchase;           // from the request
    FIELDS(GC_Pay_Balance_Rspd, gameOrderId, thirdOrderId, productId, shopId, itemList, chestId, purchase)
};

// The offer for a player's first purchase ("charge"). After it, the player gets a gift each day for some days.
struct FirstChargePackage {
    int opening = 0;
    int shopId = 0;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int sales = 0;  // the package is worth this many times its price
    std::vector<OneItem> itemList;
    int buyStatus = 0;                   // 1: the player has bought it
    std::vector<OneItem> dayRewardList;  // the gift of each day
    int dayRewardLimit = 0;              // number of days
    int dayRewardCount = 0;              // gifts that the player has taken
    int dayRewardState = 0;              // 1: today's gift is ready
    std::string title;
    FIELDS(FirstChargePackage, opening, shopId, currencyType, currencyValue, currencySymbol, sales, itemList, buyStatus,
           dayRewardList, dayRewardLimit, dayRewardCount, dayRewardState, title)
};

// Not a package, but a limited period in which packs of gems contain extra gems.
struct ExtraGemPackage {
    int opening = 0;
    int startTime = 0;   // Unix seconds
    int endTime = 0;     // Unix seconds
    int remainTime = 0;  // seconds left
    int extraValue = 0;  // percent more gems
    FIELDS(ExtraGemPackage, opening, startTime, endTime, remainTime, extraValue)
};

enum class EPublicBetaRewardState { Inactive, Active, Rewarded };

struct PublicBetaReward {
    int rewardId = 0;
    EPublicBetaRewardState rewardState = EPublicBetaRewardState::Inactive;
    std::vector<OneItem> itemList;
    FIELDS(PublicBetaReward, rewardId, rewardState, itemList)
};

// Unused: a refund for players of the public beta.
struct PublicBeta {
    int opening = 0;
    int status = 0;
    int payMoney = 0;
    int totalGem = 0;
    std::vector<PublicBetaReward> rewardList;
    FIELDS(PublicBeta, opening, status, payMoney, totalGem, rewardList)
};

// A step of the season pass: a free reward for everybody, and another one for players with the pass ("vip").
struct SeasonRank {
    int id = 0;               // number of the step, from 1
    int activeNeedLevel = 0;  // wins in this season that the player needs
    int unlockNeedGem = 0;    // gems to unlock the step before its day
    int freeRewardItemId = 0;
    int freeRewardItemCount = 0;
    int vipRewardItemId = 0;
    int vipRewardItemCount = 0;
    int isUnlock = 0;            // 1: the step's day has come, or the player has unlocked it
    int freeRewardIsActive = 0;  // 1: the player has reached it
    int vipRewardIsActive = 0;   // 1: the player has reached it, and has the pass
    int freeRewardIsReward = 0;  // 1: the player has taken it
    int vipRewardIsReward = 0;   // 1: the player has taken it
    FIELDS(SeasonRank, id, activeNeedLevel, unlockNeedGem, freeRewardItemId, freeRewardItemCount, vipRewardItemId,
           vipRewardItemCount, isUnlock, freeRewardIsActive, vipRewardIsActive, freeRewardIsReward, vipRewardIsReward)
};

struct CG_Season_Data_Rqst : Request<11300, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Season_Data_Rqst, none)
};

struct GC_Season_Data_Rspd : Reply<11301> {
    ShopPassport passport;
    std::vector<SeasonRank> rankList;
    FIELDS(GC_Season_Data_Rspd, passport, rankList)
};

// Pays gems to unlock the next step of the season pass.
struct CG_Season_Unlock_Rqst : Request<11302> {
    int id = 0;
    FIELDS(CG_Season_Unlock_Rqst, id)
};

struct GC_Season_Unlock_Rspd : Reply<11303> {
    FIELDS(GC_Season_Unlock_Rspd)
};

struct CG_Season_Reward_Rqst : Request<11304> {
    int id = 0;
    int rewardFree = 0;  // 1: the free reward
    int rewardVip = 0;   // 1: the reward of the pass
    FIELDS(CG_Season_Reward_Rqst, id, rewardFree, rewardVip)
};

struct GC_Season_Reward_Rspd : Reply<11305> {
    std::vector<OneItem> itemList;
    int chestId = 0;  // the opened chest; 0: none
    int id = 0;
    int rewardFree = 0;
    int rewardVip = 0;
    FIELDS(GC_Season_Reward_Rspd, itemList, chestId, id, rewardFree, rewardVip)
};

// The benefits of a month card, with the same fields as SubscriptionStatus.
struct MonthCardStatus {
    int opening = 0;
    int startTime = 0;
    int endTime = 0;
    int remainTime = 0;
    int freeChestCount = 0;
    int adChestCount = 0;
    int fightWinCount = 0;
    std::vector<OneItem> rewardList;
    FIELDS(MonthCardStatus, opening, startTime, endTime, remainTime, freeChestCount, adChestCount, fightWinCount,
           rewardList)
};

// A package that costs real money. It is on sale for some hours after the player has reached a certain rank.
struct LimitedPackage {
    std::string packageName;  // key of a text
    std::string packageDesc;  // unused
    int startTime = 0;        // Unix seconds
    int endTime = 0;          // Unix seconds
    int remainTime = 0;       // seconds left
    int shopId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int sales = 0;  // the package is worth this many times its price
    std::vector<OneItem> itemList;
    FIELDS(LimitedPackage, packageName, packageDesc, startTime, endTime, remainTime, shopId, currencyType,
           currencyValue, currencySymbol, sales, itemList)
};

struct LimitedPackageList {
    int opening = 0;
    std::vector<LimitedPackage> packageList;
    FIELDS(LimitedPackageList, opening, packageList)
};

// A package that costs real money and can be bought again each day.
struct LimitedTimePackage {
    int limitedTimePackageType = 0;  // layout of the package in the window, 1 to 3
    int shopId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int sales = 0;  // the package is worth this many times its price
    int buyCount = 0;
    int buyCountLimit = 0;
    std::vector<OneItem> itemList;
    FIELDS(LimitedTimePackage, limitedTimePackageType, shopId, currencyType, currencyValue, currencySymbol, sales,
           buyCount, buyCountLimit, itemList)
};

struct LimitedTimePackageList {
    int opening = 0;
    int resetRemainTime = 0;  // seconds until all packages can be bought again
    int resetCostGem = 0;     // price in gems to buy them again immediately
    std::vector<LimitedTimePackage> packageList;
    FIELDS(LimitedTimePackageList, opening, resetRemainTime, resetCostGem, packageList)
};

// An offer that raises a hero to a certain level. The player chooses the hero.
struct HeroFlashUpgradePackage {
    int id = 0;
    int startTime = 0;   // Unix seconds
    int endTime = 0;     // Unix seconds
    int remainTime = 0;  // seconds left
    int shopId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int sales = 0;  // for the chosen hero, the offer is worth this many times its price
    int selectedHeroId = 0;
    std::vector<OneHero> heroList;  // the heroes to choose from
    FIELDS(HeroFlashUpgradePackage, id, startTime, endTime, remainTime, shopId, currencyType, currencyValue,
           currencySymbol, sales, selectedHeroId, heroList)
};

struct HeroFlashUpgradePackageList {
    int opening = 0;
    std::vector<HeroFlashUpgradePackage> packageList;
    FIELDS(HeroFlashUpgradePackageList, opening, packageList)
};
