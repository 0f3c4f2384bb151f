#pragma once

#include <string_view>

#include "common/messages/shop.h"
#include "common/tables/item_rows.h"
#include "server/handler.h"

namespace server {

// Sends the shop's whole catalogue in one reply. Each feature that sells something adds its part as a ShopPart; parts
// that nobody adds aren't on sale.
void sendShopCatalogue(Context& context);
using ShopPart = Hook<struct ShopParts, Context&, GC_Shop_Data_Rspd&>;

// Sales for gold and gems. The file of each kind of goods registers a function that sells it:
//
//     static void buyCards(Context& context, const CG_Shop_Buy_Rqst& request) { ... }
//     static const Sells<E_ShopBuyType::CARD> cards{&buyCards};
struct SaleEntry {
    using Sell = void (*)(Context&, const CG_Shop_Buy_Rqst&);
    SaleEntry(E_ShopBuyType type, Sell sell) : type(type), sell(sell), next(first) { first = this; }
    E_ShopBuyType type;
    Sell sell;
    const SaleEntry* next;
    inline static const SaleEntry* first = nullptr;
};
template <E_ShopBuyType Type>
struct Sells : SaleEntry {
    explicit Sells(Sell sell) : SaleEntry(Type, sell) {}
};
// Refuses a purchase and sends the catalogue anew, as the player may have seen an outdated offer.
void refusePurchase(Context& context, const CG_Shop_Buy_Rqst& request, EServerError code, std::string_view why);
// Takes the price from the player, or refuses the purchase and returns false. A price of 0 is refused, too: it means
// that the table lacks the item.
bool takePrice(Context& context, const CG_Shop_Buy_Rqst& request, E_CurrencyType currency, int price);
// Adds the reply to a purchase. Call it before giving the goods: the client has to open a chest before it shows the new
// amount of gold.
GC_Shop_Buy_Rspd& addPurchaseReply(Context& context, const CG_Shop_Buy_Rqst& request, int itemId);

// Returns the ids of all rows of this type in the shop's table, in ascending order.
std::vector<int> shopRowsOfType(Context& context, E_ShopType type);
inline int priceOf(Context& context, int shopId) {
    return context.tables.number("shop_mobile", shopId, "cost");
}

// Asks how many percent more gems a player gets who orders a gem pack at this Unix second. A feature with such an offer
// raises the last argument.
using AskGemBonus = Hook<struct GemBonus, Context&, const Player&, int, int&>;

}  // namespace server
