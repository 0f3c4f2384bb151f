/*
 * Builds the shop's catalogue, passes purchases to the features that sell the products, and sells
 * gold packs, chests and gem packs itself. A purchase for gold or gems enters at buyFromShop(),
 * which looks up the function registered for its type. That function checks the request against
 * the tables, takes the price with takePrice(), and answers with addPurchaseReply() or
 * refusePurchase(). Gem packs cost money, so they are registered as a product instead, and
 * deliverGemPack() hands them over. The static objects beside the functions do the registration,
 * so the functions need no direct caller.
 */
#include "server/handlers/shop.h"

#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/handlers/orders.h"
#include "server/residents.h"

// The shop's requests, and the products that are always on sale: gems for money, gold and chests for gems.
namespace server {

// The position in this list is the chest's position among the CHEST rows of the shop's table: the
// first row needs the rank in parameter 10007, the third the one in 10009. buyChest() refuses rows
// beyond the end of the list, so another chest needs another parameter here.
static constexpr Parameter unlockRanksOfChests[] = {Parameter{10007}, Parameter{10008}, Parameter{10009}};

static constexpr const char *shopTable = "shop_mobile", *shopChestTable = "chest_mobile";

void sendShopCatalogue(Context& context) {
    ShopPart::fillReply(context, context.reply<GC_Shop_Data_Rspd>());
}

// The lobby shows some offers, and a badge when a free chest is ready.
static const AtLogin sendShopCatalogueHook{&sendShopCatalogue, 10};

// Sends the catalogue to the player whom the hook names, who hasn't asked for it. Residents don't
// get it.
static void pushCatalogue(Context& context, Player& player) {
    if (!isResident(player.id)) ShopPart::pushTo<GC_Shop_Data_Rspd>(context, player.id);
}
static const AtHighestHeroLevel pushCatalogueAtHighestHeroLevelHook{&pushCatalogue, 100};

// A new rank opens the promotion package, and allows better cards in chests and packages. If the player reaches several
// ranks at once, only the last one matters.
static void pushCatalogueAtNewRank(Context& context, Player& player) {
    if (player.rankMax == player.rank) pushCatalogue(context, player);
}
static const AtNewRank pushCatalogueAtNewRankHook{&pushCatalogueAtNewRank, 100};

static void answerCatalogueRequest(Context& context, const CG_Shop_Data_Rqst& request) {
    sendShopCatalogue(context);
}
static const RegisterHandler<&answerCatalogueRequest> answerCatalogueRequestHandler;

// ---- For gold and gems

void refusePurchase(Context& context, const CG_Shop_Buy_Rqst& request, EServerError code, std::string_view why) {
    sendShopCatalogue(context);
    GC_Shop_Buy_Rspd& reply = context.addRefusal<GC_Shop_Buy_Rspd>(code, why);
    // These are the ids exactly as requested, even if no such product exists. addPurchaseReply()
    // instead lets its caller choose the item id.
    reply.shopType = request.shopType;
    reply.shopId = request.shopId;
    reply.itemId = request.itemId;
}

bool takePrice(Context& context, const CG_Shop_Buy_Rqst& request, E_CurrencyType currency, int price) {
    const bool isGold = currency == E_CurrencyType::GOLD;
    // A negative price would pay the player, because the change below is -price: a price of -5
    // would add 5. Rows that cost real money are refused here too, since only gold and gems can be
    // taken.
    if (price <= 0 || (!isGold && currency != E_CurrencyType::GEMS)) {
        refusePurchase(context, request, EServerError::Refused, "This isn't for sale");
        return false;
    }
    // Checking the balance and paying are one step. Callers make all their other checks first,
    // because nothing here returns the price if they refuse later.
    if (context.change(isGold ? Amount::Coin : Amount::Gem, -price)) return true;
    refusePurchase(context, request, EServerError::TooPoor, isGold ? "Not enough gold" : "Not enough gems");
    return false;
}

GC_Shop_Buy_Rspd& addPurchaseReply(Context& context, const CG_Shop_Buy_Rqst& request, int itemId) {
    GC_Shop_Buy_Rspd& reply = context.reply<GC_Shop_Buy_Rspd>();
    reply.shopType = request.shopType;
    reply.shopId = request.shopId;
    reply.itemId = itemId;
    return reply;
}

// The first entry with the requested type handles the purchase and also sends any refusal. New
// entries go to the front of the list, and the order of registration across source files isn't
// fixed, so each type should be registered only once.
static void buyFromShop(Context& context, const CG_Shop_Buy_Rqst& request) {
    for (const PurchaseHandlerEntry* one = PurchaseHandlerEntry::first; one; one = one->next)
        if (one->type == request.shopType) return one->sell(context, request);
    refusePurchase(context, request, EServerError::Refused, "This isn't for sale");
}
static const RegisterHandler<&buyFromShop> buyFromShopHandler;

// Reads through the whole table at each call, and returns an empty list if no row matches.
// buyChest() relies on the order, because it derives the required rank from a row's position.
std::vector<int> shopRowsOfType(Context& context, E_ShopType type) {
    std::vector<int> found;
    for (const auto& [row, cells] : context.tables.rows(shopTable))
        if (context.tables.number(shopTable, row, "shop_type") == static_cast<int>(type)) found.push_back(row);
    return found;
}

// The shop id comes from the client and may belong to another kind of product. Without this check,
// buyGold() could pay out the item_sum of a chest's row as gold.
static bool isShopRowOfType(Context& context, int shopId, E_ShopType type) {
    return std::ranges::count(shopRowsOfType(context, type), shopId) > 0;
}

// The cast accepts any number in the table. takePrice() later refuses everything except gold and
// gems.
static E_CurrencyType currencyOf(Context& context, int shopId) {
    return static_cast<E_CurrencyType>(context.tables.number(shopTable, shopId, "cost_type"));
}

// ---- Gold

static void fillGoldPackOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.coin.opening = 1;
    for (const int row : shopRowsOfType(context, E_ShopType::GOLD)) {
        ShopCoinItem& pack = shop.coin.coinList.emplace_back();
        pack.shopId = row;
        pack.itemId = context.tables.number(shopTable, row, "item_id");
        pack.count = context.tables.number(shopTable, row, "item_sum");
        pack.currencyType = currencyOf(context, row);
        pack.currencyValue = priceOf(context, row);
    }
}
static const ShopPart fillGoldPackOffersPart{&fillGoldPackOffers};

static void buyGold(Context& context, const CG_Shop_Buy_Rqst& request) {
    if (!isShopRowOfType(context, request.shopId, E_ShopType::GOLD))
        return refusePurchase(context, request, EServerError::Refused, "This isn't for sale");
    if (!takePrice(context, request, currencyOf(context, request.shopId), priceOf(context, request.shopId))) return;
    // The amount comes from the table, so the request can choose a pack but not its size.
    context.change(Amount::Coin, context.tables.number(shopTable, request.shopId, "item_sum"));
    addPurchaseReply(context, request, 0);
}
static const RegisterPurchaseHandler<E_ShopBuyType::GOLD> buyGoldHandler{&buyGold};

// ---- Chests

static void fillChestOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.chest.opening = 1;
    for (const int row : shopRowsOfType(context, E_ShopType::CHEST)) {
        ShopChestItem& item = shop.chest.chestList.emplace_back();
        item.shopId = row;
        item.itemId = context.tables.number(shopTable, row, "item_id");
        // Reads the chest's own table, whose key is the item_id from the shop's row. The id must
        // therefore be set before the first call.
        const auto number = [&](const char* column) {
            return context.tables.number(shopChestTable, item.itemId, column);
        };
        item.coinCountMin = number("gold_min");
        item.coinCountMax = number("gold_max");
        item.gemCount = number("gem");
        item.cardCount = number("sum");
        // These counts depend on the player, so the hooks above push the catalogue again when they
        // may change. They are part of cardCount, not added to it: with a sum of 20, 3 rare and 1
        // legendary, 16 cards are common.
        const SpecialCardCounts cards = countSpecialCards(context, *context.player, item.itemId);
        item.cardCountQ2 = cards.rare;
        item.cardCountQ3 = cards.legend;
        item.currencyType = currencyOf(context, row);
        item.currencyValue = priceOf(context, row);
    }
}
static const ShopPart fillChestOffersPart{&fillChestOffers};

static void buyChest(Context& context, const CG_Shop_Buy_Rqst& request) {
    const std::vector<int> all = shopRowsOfType(context, E_ShopType::CHEST);
    // An unknown id gives all.size(). With the rows 11, 12 and 13, the id 12 gives 1 and the id 99
    // gives 3, which the next check refuses.
    const size_t index = static_cast<size_t>(std::ranges::find(all, request.shopId) - all.begin());
    const int chest = context.tables.number(shopTable, request.shopId, "item_id");
    // Must come before the rank check, which uses the index to read the list of parameters. The
    // chest must also be the one that the client named.
    if (index >= std::min(all.size(), std::size(unlockRanksOfChests)) || chest != request.itemId)
        return refusePurchase(context, request, EServerError::Refused, "This isn't for sale");
    if (context.player->rankMax < context.tables.parameter(unlockRanksOfChests[index]))
        return refusePurchase(context, request, EServerError::Refused, "Your rank is too low for this");
    if (!takePrice(context, request, currencyOf(context, request.shopId), priceOf(context, request.shopId))) return;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(context, request, chest);
    reply.itemList = openChest(context, *context.player, chest);
}
static const RegisterPurchaseHandler<E_ShopBuyType::BOX> buyChestHandler{&buyChest};

// ---- Gems for money

static void fillGemPackOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.stone.opening = 1;
    const bool isBonus = gemBonusPercent(context, context.seconds()) > 0;
    for (const int row : shopRowsOfType(context, E_ShopType::GEMS)) {
        ShopStoneItem& pack = shop.stone.stoneList.emplace_back();
        pack.shopId = row;
        pack.itemId = context.tables.number(shopTable, row, "item_id");
        // This is the amount without the bonus. The client only learns from isExtraGem that there
        // is one; deliverGemPack() adds it.
        pack.count = context.tables.number(shopTable, row, "item_sum");
        pack.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        pack.currencyValue = priceOf(context, row);
        pack.isExtraGem = isBonus;
    }
}
static const ShopPart fillGemPackOffersPart{&fillGemPackOffers};

// Gem packs have no required rank and no limit, so the answer doesn't depend on the player or the
// pack.
static std::string neverRefused(Context&, const Player&, int) {
    return "";
}

static Reward deliverGemPack(Context& context, Player& player, int shopId) {
    const int gems = context.tables.number(shopTable, shopId, "item_sum");
    // A payment may arrive days after the order, so a bonus from the time of the order still counts.
    const int percent = std::max(gemBonusPercent(context, timeOfDeliveredOrder(context, player.id)),
                                 gemBonusPercent(context, context.seconds()));
    // Multiplies before it divides, and rounds the bonus down. For 55 gems ordered at 10 percent
    // and delivered at 0, the higher percentage counts: 55 * 10 / 100 is 5, so the player gets 60.
    return giveReward(context, player, context.tables.number(shopTable, shopId, "item_id"),
                      gems + gems * percent / 100);
}
static const RegisterProduct<E_ShopType::GEMS> gemPackProduct{{&neverRefused, &deliverGemPack}};

}  // namespace server
