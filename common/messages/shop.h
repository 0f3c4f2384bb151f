#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct ShopRankPromote {
    int opening = 0;    // offer is on sale
    int shopId = 0;     // real-money product (shop table row)
    int itemId = 0;     // not read
    int rank = 0;       // rank id whose name the tab shows
    int startTime = 0;  // server seconds; not read
    int endTime = 0;    // server seconds at which the offer ends
    int buyCount = 0;   // purchases made
    int buyCountLimit = 0;
    int currencyType = 0;             // not read
    int currencyValue = 0;            // price in hundredths
    std::string currencySymbol;       // not read
    std::vector<OneItem> rewardList;  // offer's contents
    FIELDS(ShopRankPromote, opening, shopId, itemId, rank, startTime, endTime, buyCount, buyCountLimit, currencyType,
           currencyValue, currencySymbol, rewardList)
};

struct ShopStoneItem {
    int shopId = 0;              // real-money product (shop table row)
    int itemId = 0;              // not read
    int count = 0;               // gems in the pack
    int currencyType = 0;        // not read
    int currencyValue = 0;       // price in hundredths
    std::string currencySymbol;  // not read
    int buyCount = 0;            // not read
    int buyCountLimit = 0;       // not read
    int isExtraGem = 0;          // not 0: pack carries the extra-gem bonus
    FIELDS(ShopStoneItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit,
           isExtraGem)
};

struct ShopStone {
    int opening = 0;                       // gem packs are on sale
    std::vector<ShopStoneItem> stoneList;  // packs, in display order
    FIELDS(ShopStone, opening, stoneList)
};

struct ShopSubscription {
    int opening = 0;             // subscription is on sale
    int shopId = 0;              // real-money product (shop table row)
    int itemId = 0;              // not read
    int currencyType = 0;        // not read
    int currencyValue = 0;       // price in hundredths
    std::string currencySymbol;  // not read
    FIELDS(ShopSubscription, opening, shopId, itemId, currencyType, currencyValue, currencySymbol)
};

struct ShopSupplyGiftItem {
    int isVip = 0;            // not 0: only for subscription or month card holders
    std::string packageName;  // display-text key of the package's name
    int shopId = 0;           // real-money product (shop table row)
    int buyCount = 0;         // purchases made
    int buyCountLimit = 0;
    int currencyType = 0;             // not read
    int currencyValue = 0;            // price in hundredths
    std::string currencySymbol;       // not read
    std::vector<OneItem> rewardList;  // package's contents
    FIELDS(ShopSupplyGiftItem, isVip, packageName, shopId, buyCount, buyCountLimit, currencyType, currencyValue,
           currencySymbol, rewardList)
};

struct ShopSupplyGift {
    int opening = 0;                                 // supply gifts are on sale
    int remainTime = 0;                              // seconds left until the packages change, as of the reply
    std::vector<ShopSupplyGiftItem> supplyGiftList;  // packages; the tab shows the first three
    FIELDS(ShopSupplyGift, opening, remainTime, supplyGiftList)
};

struct ShopCardItem {
    int itemId = 0;
    int count = 0;  // cards of that hero
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;       // price in whole units
    std::string currencySymbol;  // not read
    int buyCount = 0;            // purchases made
    int buyCountLimit = 0;
    FIELDS(ShopCardItem, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

struct ShopCard {
    int opening = 0;                     // card offer is on sale
    int startTime = 0;                   // server seconds; not read
    int endTime = 0;                     // server seconds at which the cards are replaced
    std::vector<ShopCardItem> cardList;  // cards on offer
    int refreshOpening = 0;              // 1 = the offer can be replaced for gems
    int refreshCostGem = 0;              // price of one replacement in gems
    FIELDS(ShopCard, opening, startTime, endTime, cardList, refreshOpening, refreshCostGem)
};

struct ShopChestItem {
    int shopId = 0;  // shop entry id, sent with the purchase
    int itemId = 0;
    int coinCountMin = 0;  // least gold in the chest
    int coinCountMax = 0;  // most gold in the chest
    int gemCount = 0;      // gems in the chest
    int cardCount = 0;     // hero cards in the chest
    int cardCountQ2 = 0;   // least number of rare cards
    int cardCountQ3 = 0;   // least number of legendary cards
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;       // price in whole units
    std::string currencySymbol;  // not read
    int buyCount = 0;            // not read
    int buyCountLimit = 0;       // not read
    FIELDS(ShopChestItem, shopId, itemId, coinCountMin, coinCountMax, gemCount, cardCount, cardCountQ2, cardCountQ3,
           currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

struct ShopChest {
    int opening = 0;  // chest shop is open
    std::vector<ShopChestItem> chestList;
    FIELDS(ShopChest, opening, chestList)
};

struct ShopCoinItem {
    int shopId = 0;  // shop entry id, sent with the purchase
    int itemId = 0;  // not used
    int count = 0;   // gold in the pack
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;       // price in whole units
    std::string currencySymbol;  // not read
    int buyCount = 0;            // not read
    int buyCountLimit = 0;       // not read
    FIELDS(ShopCoinItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit)
};

struct ShopCoin {
    int opening = 0;                     // gold packs are on sale
    std::vector<ShopCoinItem> coinList;  // packs, in display order
    FIELDS(ShopCoin, opening, coinList)
};

struct ShopHeadItem {
    int headId = 0;                                        // avatar id (head-portrait table)
    E_HeadUnlockType unlockType = E_HeadUnlockType::NONE;  // GOLD or GEMS
    int unlockValue = 0;                                   // price in whole gems or gold
    int itemType = 0;                                      // kind of avatar entry, from 1
    FIELDS(ShopHeadItem, headId, unlockType, unlockValue, itemType)
};

struct ShopHead {
    int opening = 0;                     // avatars are on sale
    int headRemainTime = 0;              // seconds left until the avatars on offer change, as of the reply
    std::vector<ShopHeadItem> headList;  // avatars on offer
    FIELDS(ShopHead, opening, headRemainTime, headList)
};

struct ShopPassport {
    int opening = 0;     // 1 = the pass is on offer
    int isUnlock = 0;    // flag; read by no window
    int unlockRank = 0;  // player rank from which the pass is available
    int isActive = 0;    // 1 = pass bought for this season
    int seasonId = 0;
    int seasonRemainTime = 0;                // seconds until the season ends
    int winCount = 0;                        // wins counted toward the next pass tier
    int shopId = 0;                          // real-money product (shop table row)
    int currencyType = 0;                    // not read
    int currencyValue = 0;                   // price in hundredths
    std::string currencySymbol;              // not read
    int rewardPreviewCoinCount = 0;          // gold shown in the pass's reward preview
    int rewardPreviewGemCount = 0;           // gems shown in the reward preview
    std::vector<int> rewardPreviewHeadList;  // avatar item ids in the reward preview
    int iconUrl = 0;                         // number of the season's background picture
    int nextUnlockRankTime = 0;              // seconds until the next pass tier unlocks
    FIELDS(ShopPassport, opening, isUnlock, unlockRank, isActive, seasonId, seasonRemainTime, winCount, shopId,
           currencyType, currencyValue, currencySymbol, rewardPreviewCoinCount, rewardPreviewGemCount,
           rewardPreviewHeadList, iconUrl, nextUnlockRankTime)
};

struct ShopFreeChest {
    int opening = 0;     // free chests are on offer
    int rewardTime = 0;  // server time (seconds) when the next free chest is ready
    int chestId1 = 0;    // 1 = slot 1 holds a ready chest
    int chestId2 = 0;    // 1 = slot 2 holds a ready chest
    FIELDS(ShopFreeChest, opening, rewardTime, chestId1, chestId2)
};

struct ShopPiggy {
    int opening = 0;       // piggy bank is on offer
    int level = 0;         // piggy bank level
    int progress = 0;      // current fill
    int progressMax = 0;   // fill at which the piggy bank is full
    int startTime = 0;     // start of the period; not read
    int endTime = 0;       // end of the period; not read
    int shopId = 0;        // sent as shopId of 10602, type PIG_BOX
    int itemId = 0;        // not read
    int coinCountMin = 0;  // gold shown in the contents
    int coinCountMax = 0;  // not read
    int gemCount = 0;      // not read
    int cardCount = 0;     // normal cards in the contents
    int cardCountQ2 = 0;   // rare cards in the contents
    int cardCountQ3 = 0;   // legendary cards in the contents
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;  // not read
    int lotteryCount1 = 0;       // lucky-wheel draws of the first kind in the contents
    int lotteryCount2 = 0;       // lucky-wheel draws of the second kind
    FIELDS(ShopPiggy, opening, level, progress, progressMax, startTime, endTime, shopId, itemId, coinCountMin,
           coinCountMax, gemCount, cardCount, cardCountQ2, cardCountQ3, currencyType, currencyValue, currencySymbol,
           lotteryCount1, lotteryCount2)
};

struct FortuneChestPoolItem {
    int itemId = 0;
    int count = 0;  // number of cards of that hero
    FIELDS(FortuneChestPoolItem, itemId, count)
};

struct ShopFortuneChest {
    int opening = 0;       // fortune chest is on offer
    int unlockRank = 0;    // player rank from which the fortune chest can be bought
    int chestId = 0;       // sent as itemId of 10602, type FORTUNE
    int coinCountMin = 0;  // not read
    int coinCountMax = 0;  // gold shown in the fortune window
    int cardCount = 0;     // normal cards in the contents
    int cardCountQ2 = 0;   // rare cards in the contents
    int cardCountQ3 = 0;   // legendary cards in the contents
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::string currencySymbol;                  // not read
    std::vector<FortuneChestPoolItem> poolList;  // hero cards the chest can give
    int buyCount = 0;                            // purchases made so far
    int buyCountLimit = 0;
    FIELDS(ShopFortuneChest, opening, unlockRank, chestId, coinCountMin, coinCountMax, cardCount, cardCountQ2,
           cardCountQ3, currencyType, currencyValue, currencySymbol, poolList, buyCount, buyCountLimit)
};

struct ShopMonthCard {
    int opening = 0;             // month card is on sale
    int shopId = 0;              // real-money product (shop table row)
    int itemId = 0;              // not read
    int currencyType = 0;        // not read
    int currencyValue = 0;       // price in hundredths
    std::string currencySymbol;  // not read
    FIELDS(ShopMonthCard, opening, shopId, itemId, currencyType, currencyValue, currencySymbol)
};

struct ShopLevelPackage {
    int opening = 0;             // package is on offer
    int isBuy = 0;               // below 1 = not bought, 1 or more = bought
    int shopId = 0;              // real-money product (shop table row)
    int currencyType = 0;        // not read
    int currencyValue = 0;       // price in hundredths
    std::string currencySymbol;  // not read
    int sales = 0;               // percentage shown on the package
    int totalGem = 0;            // gems the package yields in all
    FIELDS(ShopLevelPackage, opening, isBuy, shopId, currencyType, currencyValue, currencySymbol, sales, totalGem)
};

struct GC_Shop_Data_Rspd : Reply<10601> {
    ShopPassport passport;        // season pass
    ShopFreeChest freeChest;      // two free chests
    ShopRankPromote rankPromote;  // rank promotion chest
    ShopCard card;                // hero cards
    ShopChest chest;
    ShopPiggy piggy;
    ShopStone stone;                // gem packs
    ShopCoin coin;                  // gold packs
    ShopFortuneChest fortuneChest;  // daily fortune chest
    ShopSubscription subscription;
    ShopHead head;
    ShopSupplyGift supplyGift;  // supply gift packages
    ShopMonthCard monthCard;
    ShopLevelPackage levelPackage;  // base-level package
    FIELDS(GC_Shop_Data_Rspd, passport, freeChest, rankPromote, card, chest, piggy, stone, coin, fortuneChest,
           subscription, head, supplyGift, monthCard, levelPackage)
};

// What gold is bought for.
enum class EGemBuyCoin { HeroLevelUp = 1, ShopBuyCard = 2, HeadBuy = 3, BaseGoldLevelUp = 4, GuildShop = 5 };

struct CG_Item_GemBuyCoin_Rqst : Request<10403> {
    int gem = 0;  // gems to spend
    EGemBuyCoin buyType{};
    int buyArgs = 0;  // never set
    FIELDS(CG_Item_GemBuyCoin_Rqst, gem, buyType, buyArgs)
};

struct GC_Item_GemBuyCoin_Rspd : Reply<10404> {
    EGemBuyCoin buyType{};  // as sent
    int buyArgs = 0;        // as sent
    int coin = 0;           // player's gold total after the purchase
    FIELDS(GC_Item_GemBuyCoin_Rspd, buyType, buyArgs, coin)
};

struct CG_Item_GemBuyRune_Rqst : Request<10405> {
    int spriteGreen = 0;   // green runes to buy
    int spriteRed = 0;     // red runes to buy
    int spriteBlue = 0;    // blue runes to buy
    int spriteYellow = 0;  // yellow runes to buy
    FIELDS(CG_Item_GemBuyRune_Rqst, spriteGreen, spriteRed, spriteBlue, spriteYellow)
};

struct GC_Item_GemBuyRune_Rspd : Reply<10406> {
    FIELDS(GC_Item_GemBuyRune_Rspd)
};

struct CG_Shop_Data_Rqst : Request<10600> {
    int none = 0;
    FIELDS(CG_Shop_Data_Rqst, none)
};

enum class E_ShopBuyType { GOLD = 1, BOX, GEMS, HEAD, RECOMMEND_BOX, PIG_BOX, MYSTICAL, CARD, FORTUNE = 10 };

struct CG_Shop_Buy_Rqst : Request<10602> {
    E_ShopBuyType shopType{};  // GOLD, BOX, PIG_BOX, CARD or FORTUNE
    int shopId = 0;            // shop entry id; 0 for card and fortune
    int itemId = 0;            // chest id, card position from 0, or 0
    FIELDS(CG_Shop_Buy_Rqst, shopType, shopId, itemId)
};

struct GC_Shop_Buy_Rspd : Reply<10603> {
    E_ShopBuyType shopType{};
    int shopId = 0;                 // as sent
    int itemId = 0;                 // as sent
    std::vector<OneItem> itemList;  // items granted
    FIELDS(GC_Shop_Buy_Rspd, shopType, shopId, itemId, itemList)
};

struct GC_Shop_PiggyData_Rspd : Reply<10604> {
    ShopPiggy piggy;  // piggy bank's new state
    FIELDS(GC_Shop_PiggyData_Rspd, piggy)
};

struct CG_Shop_FreeChest_Rqst : Request<10605> {
    int chestId = 0;  // free-chest slot, 1 or 2
    FIELDS(CG_Shop_FreeChest_Rqst, chestId)
};

struct GC_Shop_FreeChest_Rspd : Reply<10606> {
    std::vector<OneItem> itemList;  // opened chest's contents
    ShopFreeChest freeChest;        // free chests' state after opening
    FIELDS(GC_Shop_FreeChest_Rspd, itemList, freeChest)
};

struct GC_Shop_FreeChestData_Rspd : Reply<10607> {
    ShopFreeChest freeChest;  // free chests' new state
    FIELDS(GC_Shop_FreeChestData_Rspd, freeChest)
};

struct CG_Shop_CardRefresh_Rqst : Request<10610> {
    int none = 0;
    FIELDS(CG_Shop_CardRefresh_Rqst, none)
};

struct GC_Shop_CardRefresh_Rspd : Reply<10611> {
    ShopCard card;  // new card offer
    FIELDS(GC_Shop_CardRefresh_Rspd, card)
};
