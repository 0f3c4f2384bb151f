#include "server/handlers/shop.h"

#include <algorithm>

#include "server/handlers/orders.h"

// Buying in the shop, and the goods that are always on sale: gems for money, gold and chests for gems.
namespace server {

static constexpr Parameter unlockRanksOfChests[] = {Parameter{10007}, Parameter{10008}, Parameter{10009}};

static constexpr const char *shopTable = "shop_mobile", *chestRows = "chest_mobile";

void sendShopCatalogue(Visit& visit) {
    ShopPart::fill(visit, visit.answer<GC_Shop_Data_Rspd>());
}

// The lobby needs the catalogue at once: it shows offers, and marks the shop's tab when a free chest is ready.
static const AtLogin catalogueAtLogin{&sendShopCatalogue, 10};

static void answerCatalogueRequest(Visit& visit, const CG_Shop_Data_Rqst& request) {
    sendShopCatalogue(visit);
}
static const Handles<&answerCatalogueRequest> shopData;

// ---- For gold and gems

void refusePurchase(Visit& visit, const CG_Shop_Buy_Rqst& request, EServerError code, std::string_view why) {
    sendShopCatalogue(visit);
    GC_Shop_Buy_Rspd& reply = visit.refuse<GC_Shop_Buy_Rspd>(code, why);
    reply.shopType = request.shopType;
    reply.shopId = request.shopId;
    reply.itemId = request.itemId;
}

bool takePrice(Visit& visit, const CG_Shop_Buy_Rqst& request, E_CurrencyType currency, int price) {
    const bool isGold = currency == E_CurrencyType::GOLD;
    if (price <= 0 || (!isGold && currency != E_CurrencyType::GEMS)) {
        refusePurchase(visit, request, EServerError::Refused, "This isn't for sale");
        return false;
    }
    if (visit.change(isGold ? Amount::Coin : Amount::Gem, -price)) return true;
    refusePurchase(visit, request, EServerError::TooPoor, isGold ? "Not enough gold" : "Not enough gems");
    return false;
}

GC_Shop_Buy_Rspd& addPurchaseReply(Visit& visit, const CG_Shop_Buy_Rqst& request, int itemId) {
    GC_Shop_Buy_Rspd& reply = visit.answer<GC_Shop_Buy_Rspd>();
    reply.shopType = request.shopType;
    reply.shopId = request.shopId;
    reply.itemId = itemId;
    return reply;
}

static void buyFromShop(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    for (const SaleEntry* one = SaleEntry::first; one; one = one->next)
        if (one->type == request.shopType) return one->sell(visit, request);
    refusePurchase(visit, request, EServerError::Refused, "This isn't for sale");
}
static const Handles<&buyFromShop> buying;

std::vector<int> shopRowsOfType(Visit& visit, E_ShopType type) {
    std::vector<int> found;
    if (const Tables::Table* table = visit.tables.find(shopTable))
        for (const auto& [row, cells] : table->rows)
            if (visit.tables.number(shopTable, row, "shop_type") == static_cast<int>(type)) found.push_back(row);
    return found;
}

static bool isShopRowOfType(Visit& visit, int shopId, E_ShopType type) {
    return std::ranges::count(shopRowsOfType(visit, type), shopId) > 0;
}

static E_CurrencyType currencyOf(Visit& visit, int shopId) {
    return static_cast<E_CurrencyType>(visit.tables.number(shopTable, shopId, "cost_type"));
}

// ---- Gold

static void addGoldPacks(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.coin.opening = 1;
    for (const int row : shopRowsOfType(visit, E_ShopType::GOLD)) {
        ShopCoinItem& pack = shop.coin.coinList.emplace_back();
        pack.shopId = row;
        pack.itemId = visit.tables.number(shopTable, row, "item_id");
        pack.count = visit.tables.number(shopTable, row, "item_sum");
        pack.currencyType = currencyOf(visit, row);
        pack.currencyValue = priceOf(visit, row);
    }
}
static const ShopPart gold{&addGoldPacks};

static void buyGold(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    if (!isShopRowOfType(visit, request.shopId, E_ShopType::GOLD))
        return refusePurchase(visit, request, EServerError::Refused, "This isn't for sale");
    if (!takePrice(visit, request, currencyOf(visit, request.shopId), priceOf(visit, request.shopId))) return;
    visit.change(Amount::Coin, visit.tables.number(shopTable, request.shopId, "item_sum"));
    addPurchaseReply(visit, request, 0);
}
static const Sells<E_ShopBuyType::GOLD> goldSale{&buyGold};

// ---- Chests

static void addChests(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.chest.opening = 1;
    for (const int row : shopRowsOfType(visit, E_ShopType::CHEST)) {
        ShopChestItem& item = shop.chest.chestList.emplace_back();
        item.shopId = row;
        item.itemId = visit.tables.number(shopTable, row, "item_id");
        const auto number = [&](const char* column) { return visit.tables.number(chestRows, item.itemId, column); };
        item.coinCountMin = number("gold_min");
        item.coinCountMax = number("gold_max");
        item.gemCount = number("gem");
        item.cardCount = number("sum");
        const ChestCards cards = cardsIn(visit, *visit.player, item.itemId);
        item.cardCountQ2 = cards.rare;
        item.cardCountQ3 = cards.legend;
        item.currencyType = currencyOf(visit, row);
        item.currencyValue = priceOf(visit, row);
    }
}
static const ShopPart chests{&addChests};

static void buyChest(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    const std::vector<int> all = shopRowsOfType(visit, E_ShopType::CHEST);
    const size_t place = static_cast<size_t>(std::ranges::find(all, request.shopId) - all.begin());
    const int chest = visit.tables.number(shopTable, request.shopId, "item_id");
    if (place >= std::min(all.size(), std::size(unlockRanksOfChests)) || chest != request.itemId)
        return refusePurchase(visit, request, EServerError::Refused, "This isn't for sale");
    if (visit.player->rankMax < visit.tables.parameter(unlockRanksOfChests[place]))
        return refusePurchase(visit, request, EServerError::Refused, "Your rank is too low for this");
    if (!takePrice(visit, request, currencyOf(visit, request.shopId), priceOf(visit, request.shopId))) return;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(visit, request, chest);
    reply.itemList = openChest(visit, *visit.player, chest);
}
static const Sells<E_ShopBuyType::BOX> chestSale{&buyChest};

// ---- Gems for money

static int gemBonus(Visit& visit, const Player& player, int at) {
    int percent = 0;
    AskGemBonus::run(visit, player, at, percent);
    return percent;
}

static void addGemPacks(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.stone.opening = 1;
    const bool isBonus = gemBonus(visit, *visit.player, visit.seconds()) > 0;
    for (const int row : shopRowsOfType(visit, E_ShopType::GEMS)) {
        ShopStoneItem& pack = shop.stone.stoneList.emplace_back();
        pack.shopId = row;
        pack.itemId = visit.tables.number(shopTable, row, "item_id");
        pack.count = visit.tables.number(shopTable, row, "item_sum");
        pack.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        pack.currencyValue = priceOf(visit, row);
        pack.isExtraGem = isBonus;
    }
}
static const ShopPart gems{&addGemPacks};

static std::string noRefusal(Visit&, const Player&, int) {
    return "";
}

static Reward giveGems(Visit& visit, Player& player, int shopId) {
    const int gems = visit.tables.number(shopTable, shopId, "item_sum");
    // A payment may be reported days after the order: a bonus that was offered then still counts.
    const int percent =
        std::max(gemBonus(visit, player, orderedAt(visit, player.id)), gemBonus(visit, player, visit.seconds()));
    return reward(visit, player, visit.tables.number(shopTable, shopId, "item_id"), gems + gems * percent / 100);
}
static const ForMoney<E_ShopType::GEMS> gemPacks{{&noRefusal, &giveGems}};

}  // namespace server
