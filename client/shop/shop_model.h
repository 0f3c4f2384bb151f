#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "common/messages/payment.h"
#include "common/messages/shop.h"

// The tabs of the shop page, from top to bottom.
enum class E_ShopOrderType {
    GRATIS_BOX,
    MAZE_PASS,
    RECOMMEND_BOX,
    SUPPLY_GIHT,
    CARD,
    BOX,
    LuckyXY,
    AVATAR,
    PIG_BOX,
    GEMS,
    GOLD,
    VIP_PASS,
    Subscribe,
    BASELEVEL,
    Num
};
// Why the shop was opened.
enum class E_ShopSkipFrom { NONE, ExtraGem };

// The offers. The types below are messages that the client stores unchanged; common/messages/shop.h describes them.
using VipData = ShopSubscription;
using MonthCardData = ShopMonthCard;
using CardShopData = ShopCard;
using ChestShopData = ShopChest;
using GemsShopData = ShopStone;
using GoldShopData = ShopCoin;
using LevelPackageData = ShopLevelPackage;
using ShopItemInfo = OneItem;

struct FreeChestData {
    bool opening = false;
    bool chest1 = false, chest2 = false;  // which of the two can be opened now
    int time = 0;                         // Unix second at which the next chest is ready
};
struct RankChestData {
    bool opening = false;
    int shopId = 0, itemId = 0, rank = 0;
    int startTime = 0, endTime = 0;  // Unix seconds
    int buyCount = 0, butCountLimit = 0;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    std::vector<ShopItemInfo> rewardList;
};
struct PiggyChestData : ShopPiggy {
    int oldProgress = 0;       // progress before the last update
    bool changeValue = false;  // the player hasn't seen the new progress yet
};
// The fortune chest, which is on sale once a day.
struct DailyFortuneData {
    bool opening = false;
    int chestId = 0;
    int coinCountMin = 0, coinCountMax = 0, cardCount = 0, cardCountQ2 = 0, cardCountQ3 = 0;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int currencyValue = 0;
    int unlockLevel = 0;  // rank at which the chest unlocks
    int buyCount = 0, buyCountLimit = 0;
    std::vector<OneItem> poolList;  // hero cards that the chest can contain
};
struct AvatarData {
    bool opening = false;
    int remainTime = 0;  // seconds left; counts down every second
    std::vector<ShopHeadItem> items;
};
struct SupplyData {
    bool opening = false;
    int remainTime = 0;  // seconds left when the data arrived
    std::vector<ShopSupplyGiftItem> items;
};

// The shop's offers. An offer without a value isn't available.
struct ShopModel {
    bool severData = false;  // the server has sent the offers
    std::optional<VipData> vipData;
    std::optional<MonthCardData> monthCardData;
    std::optional<ShopPassport> mazePassData;
    std::optional<FreeChestData> freeChestData;
    std::optional<RankChestData> rankChestData;
    std::optional<CardShopData> cardShopData;
    std::optional<ChestShopData> chestShopData;
    std::optional<PiggyChestData> piggyChestData;
    std::optional<GemsShopData> gemsShopData;
    std::optional<GoldShopData> goldShopData;
    std::optional<DailyFortuneData> dailyFortuneData;
    std::optional<AvatarData> avatarData;
    std::optional<SupplyData> supplyData;
    std::optional<LevelPackageData> levelPackageData;
};

// The data of the window that shows a chest's contents.
struct BoxInfoData {
    int shopId = 0, itemId = 0;
    int minGold = 0, maxGold = 0, minGems = 0, maxGems = 0;
    int cardCount = 0, rareCardCount = 0, taleCardCount = 0;
    bool isBuy = false;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int price = 0;
    std::function<void()> BuyCallback;  // if set, runs instead of the ordinary purchase
};

// The data of the window that sells hero cards or a pack of gold.
struct ShopInfoData {
    int shopId = 0, itemId = 0;
    E_ShopOrderType type = E_ShopOrderType::GOLD;
    int count = 0, price = 0;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    int pos = 0;  // position in the tab's list
};
