/*
 * Keeps the client's copy of the shop's offers up to date and answers questions about them.
 * OnEnter() subscribes the handlers; a reply without an error then replaces or adjusts its part of
 * shopDatas, and some handlers trigger EVENT_SHOPDATA_REFRESH after storing, so that listeners
 * read the new state. Between replies, purchases and a timer adjust counts and remaining time
 * locally. Some handlers store closed offers too, so readers must test an offer's opening flag as
 * well as its presence, as CheckShopItemShow() does. The functions at the end translate between
 * currencies, item ids and icons.
 */
#include "client/shop/shop_proxy.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "client/activities/activity_proxy.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"

void ShopProxy::OnEnter() {
    PATCHABLE(ShopProxy::OnEnter);
    m_listening.to(this, &ShopProxy::ShopDataRspd);
    m_listening.to(this, &ShopProxy::PiggyDataRspd);
    m_listening.to(this, &ShopProxy::ShopBuyRspd);
    m_listening.to(this, &ShopProxy::ShopFreeChestRspd);
    m_listening.to(this, &ShopProxy::ShopFreeChestDataRspd);
    m_listening.to(this, &ShopProxy::ShopCardRefreshRspd);
    m_listening.to(this, &ShopProxy::MazeDataRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ShopProxy::UpdateRemainTime);
    ListenForPayments();
}

// Assigning a newly built proxy resets the fields without naming them, so a field added later is
// reset too unless it joins the tuple. The tuple holds copies, not references, because the
// assignment empties the originals before they are moved back.
void ShopProxy::Forget() {
    PATCHABLE(ShopProxy::Forget);
    std::tuple ofDevice(payDataList, productPriceDict);  // open payments and prices stay for the next player
    *this = ShopProxy();
    std::tie(payDataList, productPriceDict) = std::move(ofDevice);
}

// ---- The catalogue

void ShopProxy::GetShopData() {
    PATCHABLE(ShopProxy::GetShopData);
    CG_Shop_Data_Rqst().Send(3);
}

void ShopProxy::RefreshCardShop() {
    PATCHABLE(ShopProxy::RefreshCardShop);
    CG_Shop_CardRefresh_Rqst request;
    // The start time identifies the card list that the client holds. Without a card offer, lastTs
    // keeps its default.
    if (shopDatas.cardShopData) request.lastTs = shopDatas.cardShopData->startTime;
    request.Send(1);
}

void ShopProxy::ShopDataRspd(const GC_Shop_Data_Rspd& reply) {
    PATCHABLE(ShopProxy::ShopDataRspd, reply);
    // On an error the offers stored earlier stay as they are.
    if (reply.errorCode != 0) return;
    shopDatas.severData = true;
    SetShopDatas(reply);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOPDATA_REFRESH);
}

// The flags arrive as numbers, and 1 counts as true. chest1 and chest2 tell whether a free chest
// waits in that slot; CheckShopRedPoint() adds them up for the badge.
static FreeChestData toModel(const ShopFreeChest& offer) {
    return {offer.opening == 1, offer.chestId1 == 1, offer.chestId2 == 1, offer.rewardTime};
}

// The flag becomes a bool here, so ifOpen() and isOpen() later treat a number other than 1 as
// closed.
static RankChestData toModel(const ShopRankPromote& offer) {
    RankChestData sale;
    sale.opening = offer.opening == 1;
    sale.shopId = offer.shopId;
    sale.itemId = offer.itemId;
    sale.rank = offer.rank;
    sale.startTime = offer.startTime;
    sale.endTime = offer.endTime;
    sale.buyCount = offer.buyCount;
    sale.butCountLimit = offer.buyCountLimit;
    sale.currencyType = static_cast<E_CurrencyType>(offer.currencyType);
    sale.currencyValue = offer.currencyValue;
    sale.rewardList = offer.rewardList;
    return sale;
}

static DailyFortuneData toModel(const ShopFortuneChest& offer) {
    DailyFortuneData sale;
    sale.opening = offer.opening == 1;
    sale.chestId = offer.chestId;
    sale.coinCountMin = offer.coinCountMin;
    sale.coinCountMax = offer.coinCountMax;
    sale.cardCount = offer.cardCount;
    sale.cardCountQ2 = offer.cardCountQ2;
    sale.cardCountQ3 = offer.cardCountQ3;
    sale.currencyType = offer.currencyType;
    sale.currencyValue = offer.currencyValue;
    sale.unlockLevel = offer.unlockRank;
    sale.buyCount = offer.buyCount;
    sale.buyCountLimit = offer.buyCountLimit;
    // The pool keeps the server's order, but only the item id and count of each entry.
    for (const FortuneChestPoolItem& item : offer.poolList) sale.poolList.push_back({item.itemId, item.count});
    return sale;
}

// Stores the offers. A closed offer has no value, except for the last four, which always have one.
void ShopProxy::SetShopDatas(const GC_Shop_Data_Rspd& shop) {
    PATCHABLE(ShopProxy::SetShopDatas, shop);
    // Takes the offer by value, so the reply itself stays intact for the other listeners, and
    // moves that copy into the optional.
    const auto ifOpen = [](auto offer) { return offer.opening ? std::optional(std::move(offer)) : std::nullopt; };
    shopDatas.vipData = ifOpen(shop.subscription);
    shopDatas.monthCardData = ifOpen(shop.monthCard);
    shopDatas.mazePassData = ifOpen(shop.passport);
    shopDatas.freeChestData = ifOpen(toModel(shop.freeChest));
    shopDatas.rankChestData = ifOpen(toModel(shop.rankPromote));
    shopDatas.cardShopData = ifOpen(shop.card);
    shopDatas.chestShopData = ifOpen(shop.chest);
    // The bank can't go through ifOpen(), because its new state also records how the progress
    // differs from the stored one.
    SetPiggyChestData(shop.piggy);
    shopDatas.gemsShopData = ifOpen(shop.stone);
    shopDatas.goldShopData = ifOpen(shop.coin);
    // From here on a closed offer is stored as well, so a present value doesn't mean that the
    // offer is open.
    shopDatas.dailyFortuneData = toModel(shop.fortuneChest);
    shopDatas.avatarData = {shop.head.opening == 1, shop.head.headRemainTime, shop.head.headList};
    shopDatas.supplyData = {shop.supplyGift.opening == 1, shop.supplyGift.remainTime, shop.supplyGift.supplyGiftList};
    shopDatas.levelPackageData = shop.levelPackage;
}

// Compares the new progress with the stored one, so that PiggyBankStatusChange() can show the
// gain. If 40 is stored and 55 arrives, the new state holds 40 as the old progress and is marked
// as changed. The first bank after none starts from 0 and isn't marked.
void ShopProxy::SetPiggyChestData(const ShopPiggy& piggy) {
    PATCHABLE(ShopProxy::SetPiggyChestData, piggy);
    // The exchange takes out the old bank and clears the field in one step, so a closed bank
    // leaves no value behind.
    const std::optional<PiggyChestData> last = std::exchange(shopDatas.piggyChestData, std::nullopt);
    if (piggy.opening != 0)
        shopDatas.piggyChestData = {piggy, last ? last->progress : 0, last && last->progress != piggy.progress};
}

void ShopProxy::PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply) {
    PATCHABLE(ShopProxy::PiggyDataRspd, reply);
    if (reply.errorCode == 0) SetPiggyChestData(reply.piggy);
}

void ShopProxy::ShopBuyRspd(const GC_Shop_Buy_Rspd& reply) {
    PATCHABLE(ShopProxy::ShopBuyRspd, reply);
    if (reply.errorCode != 0) return;
    LastBuyShopType = reply.shopType;
    LastBuyShopId = reply.shopId;
    if (reply.shopType == E_ShopBuyType::CARD && shopDatas.cardShopData) {
        std::vector<ShopCardItem>& cards = shopDatas.cardShopData->cardList;
        // For cards, itemId is the position in cardList: 2 means the third card. A negative id
        // turns into a huge size_t and so fails the range check together with positions past the
        // end.
        const size_t position = static_cast<size_t>(reply.itemId);
        if (position < cards.size()) ++cards[position].buyCount;
    }
    // Counted here so that the limit is right without reloading the shop. The fortune chest's
    // count is raised in ShopSys::ShopBuyRspd() instead, so don't add it here as well.
    if (reply.shopType == E_ShopBuyType::RECOMMEND_BOX && shopDatas.rankChestData) ++shopDatas.rankChestData->buyCount;
}

void ShopProxy::ShopFreeChestRspd(const GC_Shop_FreeChest_Rspd& reply) {
    PATCHABLE(ShopProxy::ShopFreeChestRspd, reply);
    if (reply.errorCode != 0) return;
    shopDatas.freeChestData.reset();
    if (reply.freeChest.opening == 0) return;
    // ShowOpenChest() shows the items as a chest being opened if the id isn't 0; with 0 it would
    // list them plainly.
    constexpr int freeChestId = 10101;
    shopDatas.freeChestData = toModel(reply.freeChest);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOPDATA_REFRESH);
    ShopSys::inst().ShowOpenChest(reply.itemList, freeChestId);
}

// Unlike SetShopDatas(), this stores a closed offer too, with its opening flag false.
void ShopProxy::ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply) {
    PATCHABLE(ShopProxy::ShopFreeChestDataRspd, reply);
    if (reply.errorCode == 0) shopDatas.freeChestData = toModel(reply.freeChest);
}

// Replaces the whole list, including the local buy counts and the start time that the next refresh
// or card purchase sends.
void ShopProxy::ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply) {
    PATCHABLE(ShopProxy::ShopCardRefreshRspd, reply);
    if (reply.errorCode == 0) shopDatas.cardShopData = reply.card;
}

// The pass is stored whether it is open or not, which is why CheckShopItemShow() tests its flag.
void ShopProxy::MazeDataRspd(const GC_Season_Data_Rspd& reply) {
    PATCHABLE(ShopProxy::MazeDataRspd, reply);
    if (reply.errorCode == 0) shopDatas.mazePassData = reply.passport;
}

// Counts the avatar offer down by one with each timer event. The next shop reply overwrites the
// result with the server's own remaining time.
void ShopProxy::UpdateRemainTime() {
    PATCHABLE(ShopProxy::UpdateRemainTime);
    if (shopDatas.avatarData && shopDatas.avatarData->opening) --shopDatas.avatarData->remainTime;
}

// Tells whether the shop has something to show for this tab. The switch has no default, so a
// compiler can warn when a new tab is added to the enum but not here.
bool ShopProxy::CheckShopItemShow(E_ShopOrderType type) const {
    PATCHABLE(ShopProxy::CheckShopItemShow, type);
    // Works for the different offer types because it needs no more than an optional with an
    // opening member. An empty optional gives false before the member is read.
    const auto isOpen = [](const auto& offer) { return offer && offer->opening; };
    switch (type) {
        case E_ShopOrderType::GRATIS_BOX:
            return isOpen(shopDatas.freeChestData);
        case E_ShopOrderType::MAZE_PASS:
            return shopDatas.mazePassData && shopDatas.mazePassData->opening == 1;
        case E_ShopOrderType::RECOMMEND_BOX:
            return isOpen(shopDatas.rankChestData);
        case E_ShopOrderType::SUPPLY_GIHT:
            return isOpen(shopDatas.supplyData);
        case E_ShopOrderType::CARD:
            return isOpen(shopDatas.cardShopData);
        case E_ShopOrderType::BOX:
            return isOpen(shopDatas.chestShopData);
        case E_ShopOrderType::LuckyXY:
            // The lottery isn't part of shopDatas; its state comes with the activities.
            return ActivityProxy::inst().challengeActivityData.lotteryOpening != 0;
        case E_ShopOrderType::AVATAR:
            return isOpen(shopDatas.avatarData);
        case E_ShopOrderType::PIG_BOX:
            return isOpen(shopDatas.piggyChestData);
        case E_ShopOrderType::GEMS:
            return isOpen(shopDatas.gemsShopData);
        case E_ShopOrderType::GOLD:
            return isOpen(shopDatas.goldShopData);
        case E_ShopOrderType::VIP_PASS:
            return isOpen(shopDatas.vipData);
        case E_ShopOrderType::Subscribe:
            return isOpen(shopDatas.monthCardData);
        case E_ShopOrderType::BASELEVEL:
        case E_ShopOrderType::Num:
            break;
    }
    return false;
}

// ---- Currencies

static const std::map<E_CurrencyType, int> currencyItems = {
    {E_CurrencyType::GOLD, 2},         {E_CurrencyType::GEMS, 3},        {E_CurrencyType::RED_CHESS, 4},
    {E_CurrencyType::YELLOW_CHESS, 5}, {E_CurrencyType::BLUE_CHESS, 6},  {E_CurrencyType::GREEN_CHESS, 7},
    {E_CurrencyType::CARD, 11},        {E_CurrencyType::RARE_CARD, 12},  {E_CurrencyType::TALE_CARD, 13},
    {E_CurrencyType::COIN_1, 14},      {E_CurrencyType::COIN_2, 15},     {E_CurrencyType::RUNE_PACKAGE, 16},
    {E_CurrencyType::CHEST_KEY, 17},   {E_CurrencyType::GUILD_COIN, 18}, {E_CurrencyType::VIDEO_TICKET, 19}};

// ITEM and LEGAL_TENDER aren't in the table and so give -1. GEMS gives 3.
int ShopProxy::ItemOf(E_CurrencyType type) {
    const auto item = currencyItems.find(type);
    return item == currencyItems.end() ? -1 : item->second;
}

// Searches the table by value. Each item id occurs once in it, so the answer is unambiguous, and a
// new row must keep it so. Item 3 gives GEMS, while item 8 has no row and gives ITEM.
E_CurrencyType ShopProxy::CurrencyOf(int itemId) {
    const auto currency = std::ranges::find(currencyItems, itemId, &std::pair<const E_CurrencyType, int>::second);
    return currency == currencyItems.end() ? E_CurrencyType::ITEM : currency->first;
}

std::string ShopProxy::GetCurrencyUrl(E_CurrencyType type, int itemId) const {
    PATCHABLE(ShopProxy::GetCurrencyUrl, type, itemId);
    // Real money must be handled first, because it has no item whose icon could be looked up.
    if (type == E_CurrencyType::LEGAL_TENDER) return GameConfig::CurrencySign;
    return UIHepler::GetItemSmallIcon(type == E_CurrencyType::ITEM ? itemId : ItemOf(type));
}

std::string ShopProxy::PriceText(E_CurrencyType type, int price) const {
    PATCHABLE(ShopProxy::PriceText, type, price);
    return engine::format("<img src='{0}' width='60' height='60'/> {1:N0}", GetCurrencyUrl(type, 0), price);
}
