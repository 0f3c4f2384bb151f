#pragma once

#include <string>

#include "common/tables/item_rows.h"
#include "server/handler.h"
#include "server/handlers/rewards.h"

namespace server {

inline std::vector<OneItem> itemsInShopRow(Context& context, int shopId) {
    return itemsInRow(context, "shop_mobile", shopId, "item_id");
}
inline std::vector<OneItem> itemsInPackage(Context& context, int shopId) {
    return itemsInRow(context, "packages", shopId);
}

// A product that is sold for real money. Each feature registers its products by their type in the shop's table:
//
//     static std::string refusalReason(Context& context, const Player& player, int shopId) { ... }
//     static Reward deliver(Context& context, Player& player, int shopId) { ... }
//     static const RegisterProduct<E_ShopType::MAZE_PASS> pass{{&refusalReason, &deliver, &itemsInPackage}};
struct Product {
    // Returns why the player can't buy the product, or an empty text if they can. refusals.csv translates the reason.
    // This is only called before the payment: a paid product is always delivered.
    std::string (*refusalReason)(Context& context, const Player& player, int shopId);
    // Gives the product to the player, even if they are offline. Returns what the client shows. Must also send all
    // changes, except for the shop's catalogue and the activities: these are sent after each delivery.
    Reward (*deliver)(Context& context, Player& player, int shopId);
    // Returns the items that the tables must contain. If one is missing, the product isn't sold and paid orders wait.
    std::vector<OneItem> (*requiredItems)(Context& context, int shopId) = &itemsInShopRow;
    // Returns the hero for whom the player orders the product. Null: the product isn't for a certain hero.
    int (*orderedHero)(Context& context, const Player& player, int shopId) = nullptr;
};

// Returns how often a player has bought the product in the current period. packages.csv contains the length of periods.
int timesBought(Context& context, const std::string& playerId, int shopId);
bool isSoldOut(Context& context, const std::string& playerId, int shopId);
// Makes the product available again before its period is over.
void resetPurchases(Context& context, const std::string& playerId, int shopId);
// Returns the Unix second at which the player ordered the product that is being delivered. For use in `deliver`.
int timeOfDeliveredOrder(Context& context, const std::string& playerId);
// Returns what Product::orderedHero() returned for the order that is being delivered, or 0. For use in `deliver`.
int heroOfDeliveredOrder(Context& context, const std::string& playerId);

struct ProductEntry {
    ProductEntry(E_ShopType type, Product product) : type(type), product(product), next(first) { first = this; }
    // Returns null if no feature sells this type.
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
struct RegisterProduct : ProductEntry {
    explicit RegisterProduct(Product product) : ProductEntry(Type, product) {}
};

}  // namespace server
