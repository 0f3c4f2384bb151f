#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

// These fields have the same meaning in all offers:
//   opening: 1 if the offer is shown
//   shopId: row of shop_mobile.csv, which the client names when the player buys the offer
//   buyCount, buyCountLimit: purchases so far, and the most that are allowed
//   currencyValue: the price; for money, in cents
//   currencySymbol: unused, because GC_User_Login_Rspd has it

// A package that is on sale for a while after the player has reached a new rank.
struct ShopRankPromote {
    int opening = 0;
    int shopId = 0;
    int itemId = 0;
    int rank = 0;       // the rank that the player has reached
    int startTime = 0;  // Unix seconds
    int endTime = 0;    // Unix seconds
    int buyCount = 0;
    int buyCountLimit = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    std::vector<OneItem> rewardList;
    FIELDS(ShopRankPromote, opening, shopId, itemId, rank, startTime, endTime, buyCount, buyCountLimit, currencyType,
           currencyValue, currencySymbol, rewardList)
};

// A pack of gems, which costs real money.
struct ShopStoneItem {
    int shopId = 0;
    int itemId = 0;
    int count = 0;  // gems in the pack
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;       // unused
    int buyCountLimit = 0;  // unused
    int isExtraGem = 0;     // 1: the pack has more gems now, see ExtraGemPackage
    FIELDS(ShopStoneItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit,
           isExtraGem)
};

// All packs of gems ("stones") that are on sale.
struct ShopStone {
    int opening = 0;
    std::vector<ShopStoneItem> stoneList;
    FIELDS(ShopStone, opening, stoneList)
};

struct ShopSubscription {
    int opening = 0;
    int shopId = 0;
    int itemId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    FIELDS(ShopSubscription, opening, shopId, itemId, currencyType, currencyValue, currencySymbol)
};

// A package that the player can buy again each week.
struct ShopSupplyGiftItem {
    int isVip = 0;            // 1: only for subscribers and owners of the month card
    std::string packageName;  // key of a text
    int shopId = 0;
    int buyCount = 0;
    int buyCountLimit = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    std::vector<OneItem> rewardList;
    FIELDS(ShopSupplyGiftItem, isVip, packageName, shopId, buyCount, buyCountLimit, currencyType, currencyValue,
           currencySymbol, rewardList)
};

// The weekly packages. They are sold, although the name says "gift".
struct ShopSupplyGift {
    int opening = 0;
    int remainTime = 0;                              // seconds until the packages can be bought again
    std::vector<ShopSupplyGiftItem> supplyGiftList;  // the shop shows the first three
    FIELDS(ShopSupplyGift, opening, remainTime, supplyGiftList)
};

// Cards of a hero, which cost gold or gems.
struct ShopCardItem {
    int itemId = 0;  // the hero
    int count = 0;   // number of cards
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;
    int buyCountLimit = 0;
    FIELDS(ShopCardItem, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

// All hero cards that are on sale at present.
struct ShopCard {
    int opening = 0;
    int startTime = 0;  // identifies this set of cards; the client sends it back as lastTs of a purchase
    int endTime = 0;    // when the cards are replaced, in Unix seconds
    std::vector<ShopCardItem> cardList;
    int refreshOpening = 0;  // 1: the player can pay gems to replace the cards
    int refreshCostGem = 0;
    FIELDS(ShopCard, opening, startTime, endTime, cardList, refreshOpening, refreshCostGem)
};

// A chest that costs gems.
struct ShopChestItem {
    int shopId = 0;
    int itemId = 0;
    int coinCountMin = 0;  // least gold in the chest
    int coinCountMax = 0;  // most gold in the chest
    int gemCount = 0;
    int cardCount = 0;    // all hero cards in the chest
    int cardCountQ2 = 0;  // how many of the cards are rare
    int cardCountQ3 = 0;  // how many of the cards are legendary
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;       // unused
    int buyCountLimit = 0;  // unused
    FIELDS(ShopChestItem, shopId, itemId, coinCountMin, coinCountMax, gemCount, cardCount, cardCountQ2, cardCountQ3,
           currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

struct ShopChest {
    int opening = 0;
    std::vector<ShopChestItem> chestList;
    FIELDS(ShopChest, opening, chestList)
};

// A pack of gold, which costs gems.
struct ShopCoinItem {
    int shopId = 0;
    int itemId = 0;
    int count = 0;  // gold in the pack
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;       // unused
    int buyCountLimit = 0;  // unused
    FIELDS(ShopCoinItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

struct ShopCoin {
    int opening = 0;
    std::vector<ShopCoinItem> coinList;
    FIELDS(ShopCoin, opening, coinList)
};

// An avatar or a frame.
struct ShopHeadItem {
    int headId = 0;                                        // row of headportrait_mobile.csv
    E_HeadUnlockType unlockType = E_HeadUnlockType::NONE;  // GOLD or GEMS, in which unlockValue is the price
    int unlockValue = 0;
    int itemType = 0;  // 1 avatar, 2 frame
    FIELDS(ShopHeadItem, headId, unlockType, unlockValue, itemType)
};

// All avatars ("heads") and frames that are on sale.
struct ShopHead {
    int opening = 0;
    int headRemainTime = 0;  // seconds until other avatars are on sale
    std::vector<ShopHeadItem> headList;
    FIELDS(ShopHead, opening, headRemainTime, headList)
};

// The season pass. Everybody gets rewards for the wins of a season, and players with the pass get more.
struct ShopPassport {
    int opening = 0;
    int isUnlock = 0;    // 1: the player has reached unlockRank
    int unlockRank = 0;  // rank from which the pass is on sale
    int isActive = 0;    // 1: the player has the pass
    int seasonId = 0;
    int seasonRemainTime = 0;  // seconds until the season ends
    int winCount = 0;          // the player's wins in this season
    int shopId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int rewardPreviewCoinCount = 0;          // all gold that the pass can give
    int rewardPreviewGemCount = 0;           // all gems that the pass can give
    std::vector<int> rewardPreviewHeadList;  // the avatars that the pass can give
    int iconUrl = 0;                         // number of the season's background picture
    int nextUnlockRankTime = 0;              // seconds until the next reward is unlocked; 0: all are
    FIELDS(ShopPassport, opening, isUnlock, unlockRank, isActive, seasonId, seasonRemainTime, winCount, shopId,
           currencyType, currencyValue, currencySymbol, rewardPreviewCoinCount, rewardPreviewGemCount,
           rewardPreviewHeadList, iconUrl, nextUnlockRankTime)
};

struct ShopFreeChest {
    int opening = 0;
    int rewardTime = 0;  // when the next free chest is ready, in Unix seconds; 0: both are
    int chestId1 = 0;    // 1: the first chest is ready
    int chestId2 = 0;    // 1: the second chest is ready
    FIELDS(ShopFreeChest, opening, rewardTime, chestId1, chestId2)
};

// The piggy bank. Wins fill it, and the player can buy its contents once it is full.
struct ShopPiggy {
    int opening = 0;
    int level = 0;
    int progress = 0;     // points so far
    int progressMax = 0;  // points of a full piggy bank
    int startTime = 0;    // unused
    int endTime = 0;      // unused
    int shopId = 0;
    int itemId = 0;        // unused
    int coinCountMin = 0;  // gold in it
    int coinCountMax = 0;  // as coinCountMin
    int gemCount = 0;      // gems in it
    int cardCount = 0;     // cards of any quality in it
    int cardCountQ2 = 0;   // rare cards
    int cardCountQ3 = 0;   // legendary cards
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    int lotteryCount1 = 0;  // tickets for the common lucky wheel
    int lotteryCount2 = 0;  // tickets for the high lucky wheel
    FIELDS(ShopPiggy, opening, level, progress, progressMax, startTime, endTime, shopId, itemId, coinCountMin,
           coinCountMax, gemCount, cardCount, cardCountQ2, cardCountQ3, currencyType, currencyValue, currencySymbol,
           lotteryCount1, lotteryCount2)
};

struct FortuneChestPoolItem {
    int itemId = 0;  // the hero
    int count = 0;   // number of cards
    FIELDS(FortuneChestPoolItem, itemId, count)
};

// A chest that can be bought once a day. The player sees the cards before buying it.
struct ShopFortuneChest {
    int opening = 0;
    int unlockRank = 0;  // rank from which the chest is on sale
    int chestId = 0;
    int coinCountMin = 0;  // least gold in the chest
    int coinCountMax = 0;  // most gold in the chest
    int cardCount = 0;     // common cards
    int cardCountQ2 = 0;   // rare cards
    int cardCountQ3 = 0;   // legendary cards
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;
    std::vector<FortuneChestPoolItem> poolList;  // the cards in the chest
    int buyCount = 0;
    int buyCountLimit = 0;
    FIELDS(ShopFortuneChest, opening, unlockRank, chestId, coinCountMin, coinCountMax, cardCount, cardCountQ2,
           cardCountQ3, currencyType, currencyValue, currencySymbol, poolList, buyCount, buyCountLimit)
};

struct ShopMonthCard {
    int opening = 0;
    int shopId = 0;
    int itemId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    FIELDS(ShopMonthCard, opening, shopId, itemId, currencyType, currencyValue, currencySymbol)
};

// The player buys this package once and gets gems for each player level, including levels already reached. The gems are
// collected in the achievements window.
struct ShopLevelPackage {
    int opening = 0;
    int isBuy = 0;  // 1: the player has it
    int shopId = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int sales = 0;     // value in percent, shown on the package
    int totalGem = 0;  // gems for all levels
    FIELDS(ShopLevelPackage, opening, isBuy, shopId, currencyType, currencyValue, currencySymbol, sales, totalGem)
};

struct GC_Shop_Data_Rspd : Reply<10601> {
    ShopPassport passport;
    ShopFreeChest freeChest;
    ShopRankPromote rankPromote;
    ShopCard card;
    ShopChest chest;
    ShopPiggy piggy;
    ShopStone stone;
    ShopCoin coin;
    ShopFortuneChest fortuneChest;
    ShopSubscription subscription;
    ShopHead head;
    ShopSupplyGift supplyGift;
    ShopMonthCard monthCard;
    ShopLevelPackage levelPackage;
    FIELDS(GC_Shop_Data_Rspd, passport, freeChest, rankPromote, card, chest, piggy, stone, coin, fortuneChest,
           subscription, head, supplyGift, monthCard, levelPackage)
};

// What the player needs the gold for.
enum class EGemBuyCoin { HeroLevelUp = 1, ShopBuyCard = 2, HeadBuy = 3, BaseGoldLevelUp = 4, GuildShop = 5 };

struct CG_Item_GemBuyCoin_Rqst : Request<10403> {
    int gem = 0;  // gems to pay
    EGemBuyCoin buyType{};
    int buyArgs = 0;  // unused
    FIELDS(CG_Item_GemBuyCoin_Rqst, gem, buyType, buyArgs)
};

struct GC_Item_GemBuyCoin_Rspd : Reply<10404> {
    EGemBuyCoin buyType{};
    int buyArgs = 0;
    int coin = 0;  // all gold that the player has now
    FIELDS(GC_Item_GemBuyCoin_Rspd, buyType, buyArgs, coin)
};

// Pays gems for this many runes of each colour.
struct CG_Item_GemBuyRune_Rqst : Request<10405> {
    int spriteGreen = 0;
    int spriteRed = 0;
    int spriteBlue = 0;
    int spriteYellow = 0;
    FIELDS(CG_Item_GemBuyRune_Rqst, spriteGreen, spriteRed, spriteBlue, spriteYellow)
};

struct GC_Item_GemBuyRune_Rspd : Reply<10406> {
    FIELDS(GC_Item_GemBuyRune_Rspd)
};

struct CG_Shop_Data_Rqst : Request<10600, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Shop_Data_Rqst, none)
};

enum class E_ShopBuyType { GOLD = 1, BOX, GEMS, HEAD, RECOMMEND_BOX, PIG_BOX, MYSTICAL, CARD, FORTUNE = 10 };

// Buys an offer that costs gold or gems.
struct CG_Shop_Buy_Rqst : Request<10602> {
    E_ShopBuyType shopType{};  // only GOLD, BOX, PIG_BOX, CARD and FORTUNE
    int shopId = 0;            // 0 for CARD and FORTUNE
    int itemId = 0;            // BOX and FORTUNE: the chest; CARD: index of the card, from 0
    FIELDS(CG_Shop_Buy_Rqst, shopType, shopId, itemId)
};

struct GC_Shop_Buy_Rspd : Reply<10603> {
    E_ShopBuyType shopType{};
    int shopId = 0;
    int itemId = 0;
    std::vector<OneItem> itemList;  // what the player got
    FIELDS(GC_Shop_Buy_Rspd, shopType, shopId, itemId, itemList)
};

struct GC_Shop_PiggyData_Rspd : Reply<10604> {
    ShopPiggy piggy;
    FIELDS(GC_Shop_PiggyData_Rspd, piggy)
};

struct CG_Shop_FreeChest_Rqst : Request<10605> {
    int chestId = 0;  // 1 or 2
    FIELDS(CG_Shop_FreeChest_Rqst, chestId)
};

struct GC_Shop_FreeChest_Rspd : Reply<10606> {
    std::vector<OneItem> itemList;  // contents of the chest
    ShopFreeChest freeChest;
    FIELDS(GC_Shop_FreeChest_Rspd, itemList, freeChest)
};

struct GC_Shop_FreeChestData_Rspd : Reply<10607> {
    ShopFreeChest freeChest;
    FIELDS(GC_Shop_FreeChestData_Rspd, freeChest)
};

// Pays gems to replace the cards that are on sale.
struct CG_Shop_CardRefresh_Rqst : Request<10610> {
    int none = 0;
    FIELDS(CG_Shop_CardRefresh_Rqst, none)
};

struct GC_Shop_CardRefresh_Rspd : Reply<10611> {
    ShopCard card;
    FIELDS(GC_Shop_CardRefresh_Rspd, card)
};
