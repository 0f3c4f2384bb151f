/*
 * Sorts a package's items into fields, first by configured type and then by item id. Items without
 * a configuration row are skipped and don't count among the others.
 */
#include "client/payment/goods.h"

#include "client/config/item_config.h"

Goods Goods::Of(const std::vector<OneItem>& items) {
    // These are item ids. Runes have id 16 as well as 4 to 7, so item 5 with a count of 20 sets
    // runes to 20.
    constexpr int gold = 2, gems = 3, runes = 16, firstRune = 4, lastRune = 7;
    Goods goods;
    for (const OneItem& item : items) {
        const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item.itemId);
        if (!row) continue;
        if (row->type == E_ItemType::CHEST)
            goods.chest = item.itemId;
        else if (row->type == E_ItemType::HEAD_PORTRAIT)
            goods.head = item.itemId;
        else if (item.itemId == gold)
            goods.gold = item.count;
        else if (item.itemId == gems)
            goods.gems = item.count;
        else if (item.itemId == runes || (item.itemId >= firstRune && item.itemId <= lastRune))
            goods.runes = item.count;
        else
            ++goods.others;
    }
    return goods;
}
