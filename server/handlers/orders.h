#pragma once

#include <string>

#include "common/tables/item_rows.h"
#include "server/handler.h"
#include "server/handlers/rewards.h"

namespace server {

// What the shop's row itself brings.
inline std::vector<OneItem> inShopRow(Context& context, int shopId) {
    return goodsIn(context, "shop_mobile", shopId, "item_id");
}
// What is in a package.
inline std::vector<OneItem> packageOf(Context& context, int shopId) {
    return goodsIn(context, "packages", shopId);
}

// What is sold for real money: each kind by its number in the shop's table, in the file that knows the offer.
//
//     static std::string refusal(Context& context, const Player& player, int shopId) { ... }
//     static Reward deliver(Context& context, Player& player, int shopId) { ... }
//     static const ForMoney<E_ShopType::MAZE_PASS> pass{{&refusal, &deliver, &packageOf}};
struct Product {
    // Why he can't buy it now, in English with a line in refusals.csv; empty: he can. Asked before the store takes his
    // money, never after: what is paid is delivered.
    std::string (*refusal)(Context& context, const Player& player, int shopId);
    // Gives it to whoever paid, whether he is there or not, and returns what his client reveals: in a chest, or as a
    // plain list without one. What changed for him otherwise, he is told here, too; the catalogue and the activities go
    // out by themselves.
    Reward (*deliver)(Context& context, Player& player, int shopId);
    // What the tables must have for that. While some of it is missing, nobody can buy it, and what is paid waits.
    std::vector<OneItem> (*goods)(Context& context, int shopId) = &inShopRow;
};

// How often he has bought it in its present period, by its `limit` and `period` in the table of packages. It is counted
// with each payment.
int timesBought(Context& context, const std::string& playerId, int shopId);
bool isSoldOut(Context& context, const std::string& playerId, int shopId);
// He can buy it anew before its period is over.
void forgetBought(Context& context, const std::string& playerId, int shopId);
// While something is delivered: the Unix second at which he ordered it, and saw what he would get.
int orderedAt(Context& context, const std::string& playerId);

struct ProductEntry {
    ProductEntry(E_ShopType type, Product product) : type(type), product(product), next(first) { first = this; }
    // Null: nobody sells it.
    static const Product* find(E_ShopType type) {
        for (const ProductEntry* one = first; one; one = one->next)
            if (one->type == type) return &one->product;
        return nullptr;
    }
    E_ShopType type;
    Product product;
    const ProductEntry* next;
    inline static const ProductEntry* first = nullptr;
};
template <E_ShopType Type>
struct ForMoney : ProductEntry {
    explicit ForMoney(Product product) : ProductEntry(Type, product) {}
};

}  // namespace server
