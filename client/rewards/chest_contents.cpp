/*
 * Works out what a chest gives from its table row, adding the player's talent bonuses to gold and
 * cards, and collects its other items in one list.
 */
#include "client/rewards/chest_contents.h"

#include <algorithm>

#include "client/config/item_config.h"
#include "client/heroes/talent_proxy.h"
#include "client/shop/shop_proxy.h"

// Numbers of the effects in the talent table.
static constexpr int moreGoldInChests = 2, moreCardsInChests = 22;

int goldInChest(int amount) {
    return amount + TalentProxy::inst().BonusOf(moreGoldInChests, amount);
}

int cardsInChest(const chestConfig& chest) {
    constexpr int fromFights = 3;
    // The bonus is computed from the row's sum and added to it. Chests of other types give the
    // plain sum.
    return chest.sum + (chest.type == fromFights ? TalentProxy::inst().BonusOf(moreCardsInChests, chest.sum) : 0);
}

std::vector<OneItem> otherItemsInChest(const chestConfig& chest) {
    std::vector<OneItem> items;
    if (chest.stone > 0) items.push_back({ShopProxy::ItemOf(E_CurrencyType::RUNE_PACKAGE), chest.stone});
    // Ids and counts are parallel lists, so the shorter one sets the limit: three ids with two
    // counts give at most two items. An id of 0 is an empty slot.
    for (size_t i = 0; i < std::min(chest.itemList.size(), chest.itemList_sum.size()); ++i)
        if (chest.itemList[i] != 0) items.push_back({chest.itemList[i], chest.itemList_sum[i]});
    return items;
}
