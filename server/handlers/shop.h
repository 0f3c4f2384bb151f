#pragma once

#include <string_view>

#include "common/messages/shop.h"
#include "common/tables/item_rows.h"
#include "server/handler.h"

namespace server {

// The whole catalogue for the player who asks, in one answer. Whoever sells something adds it; what nobody adds isn't
// on sale.
void tellShop(Visit& visit);
using ShopPart = Joint<struct ShopParts, Visit&, GC_Shop_Data_Rspd&>;

// What is sold for gold and gems, each kind in the file that knows it:
//
//     static void buyCards(Visit& visit, const CG_Shop_Buy_Rqst& request) { ... }
//     static const Sells<E_ShopBuyType::CARD> cards{&buyCards};
struct SaleEntry {
    using Sell = void (*)(Visit&, const CG_Shop_Buy_Rqst&);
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
// Says no, and how things stand: the player may have seen an older offer.
void refuseSale(Visit& visit, const CG_Shop_Buy_Rqst& request, EServerError code, std::string_view why);
// Takes the price, or refuses. Nobody gets anything for nothing.
bool takePrice(Visit& visit, const CG_Shop_Buy_Rqst& request, E_CurrencyType currency, int price);
// The answer to a sale; what was bought follows it, since a chest opens before its gold counts up.
GC_Shop_Buy_Rspd& sold(Visit& visit, const CG_Shop_Buy_Rqst& request, int itemId);

// Rows of the shop's table of one kind, in their order.
std::vector<int> wares(Visit& visit, E_ShopType type);
inline int priceOf(Visit& visit, int shopId) {
    return visit.tables.number("shop_mobile", shopId, "cost");
}

// Percent more gems in each pack for money, for whoever orders at this Unix second. Whoever knows such an offer raises
// `percent`.
using AskGemBonus = Joint<struct GemBonus, Visit&, const Player&, int, int&>;

}  // namespace server
