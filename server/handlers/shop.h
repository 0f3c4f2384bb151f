#pragma once

#include <string_view>

#include "common/messages/shop.h"
#include "common/tables/item_rows.h"
#include "server/handler.h"

namespace server {

// Sends the shop's whole catalogue in one reply. Each feature adds what it sells as a ShopPart.
void sendShopCatalogue(Context& context);
using ShopPart = Hook<struct ShopParts, Context&, GC_Shop_Data_Rspd&>;

// Purchases for gold and gems. Each feature registers a function that handles the purchase of its products:
//
//     static void buyCards(Context& context, const CG_Shop_Buy_Rqst& request) { ... }
//     static const RegisterPurchaseHandler<E_ShopBuyType::CARD> cards{&buyCards};
struct PurchaseHandlerEntry {
    using Sell = void (*)(Context&, const CG_Shop_Buy_Rqst&);
    PurchaseHandlerEntry(E_ShopBuyType type, Sell sell) : type(type), sell(sell), next(first) { first = this; }
    E_ShopBuyType type;
    Sell sell;
    const PurchaseHandlerEntry* next;
    inline static const PurchaseHandlerEntry* first = nullptr;
};
template <E_ShopBuyType Type>
struct RegisterPurchaseHandler : PurchaseHandlerEntry {
    explicit RegisterPurchaseHandler(Sell sell) : PurchaseHandlerEntry(Type, sell) {}
};
// Refuses a purchase. Sends the catalogue again, because the player may have seen an outdated offer.
void refusePurchase(Context& context, const CG_Shop_Buy_Rqst& request, EServerError code, std::string_view why);
// Takes the price from the player. If they can't pay, refuses the purchase and returns false. Also refuses a price of
// 0, which means that the table lacks the product.
bool takePrice(Context& context, const CG_Shop_Buy_Rqst& request, E_CurrencyType currency, int price);
// Adds the reply to a purchase. Call this before you give the player anything: the client must open a chest before it
// shows the new amount of gold.
GC_Shop_Buy_Rspd& addPurchaseReply(Context& context, const CG_Shop_Buy_Rqst& request, int itemId);

// Returns the ids of all rows of this type in the shop's table, in ascending order.
std::vector<int> shopRowsOfType(Context& context, E_ShopType type);
inline int priceOf(Context& context, int shopId) {
    return context.tables.number("shop_mobile", shopId, "cost");
}

// Returns the bonus in percent on gems that are ordered at a Unix second. Some weekends have one: see offers.cpp.
int gemBonusPercent(Context& context, int at);

}  // namespace server
