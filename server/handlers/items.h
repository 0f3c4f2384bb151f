#pragma once

#include <vector>

#include "common/messages/rewards.h"
#include "common/tables/item_rows.h"
#include "server/handler.h"

namespace server {

// The player's inventory: heroes with their cards and levels, avatars, avatar frames and tickets. Amounts such as gold
// are fields of Player.
struct ItemBook {
    std::vector<OneItem> items;  // here, expireTime and expeditionRemainTime are stored as Unix seconds
    FIELDS(ItemBook, items)

    void initialize(Context& context);
    // Returns null if the player doesn't own the item.
    OneItem* find(int itemId);
    const OneItem* find(int itemId) const;
};

// Special item ids, which stand for an amount, such as gold, or for a random item.
enum class EItemId {
    Exp = 1,
    Coin = 2,
    Gem = 3,
    SpriteRed = 4,
    SpriteYellow = 5,
    SpriteBlue = 6,
    SpriteGreen = 7,
    Cup = 8,
    AnyCard = 11,  // cards of a random hero; RareCard and LegendCard are for rarer heroes
    RareCard = 12,
    LegendCard = 13,
    CopperTicket = 14,
    GoldenTicket = 15,
    RuneBundle = 16,
    ChestKey = 17,
    GuildCoin = 18
};

// Gives the player an item, or an amount such as gold, and sends them the new number. For chests, use giveReward().
void giveItem(Context& context, Player& player, int itemId, int count, int reason = 0);
// Takes items, or an amount such as gold, from the player. If they own too few, returns false and takes nothing.
bool takeItem(Context& context, Player& player, int itemId, int count);
// Gives the player an item for some seconds. If they already have it for a limited time, extends this time. If they own
// it permanently, does nothing.
void lendItem(Context& context, Player& player, int itemId, int seconds);
// Runs when the player has lost an item because its time has expired.
using AtItemExpired = Hook<struct ItemExpired, Context&, Player&, int>;
// Returns the item with the seconds left instead of Unix seconds, as the client expects it.
OneItem itemForClient(const Context& context, OneItem item);
void pushItem(Context& context, const Player& player, const OneItem& item);
void pushInventory(Context& context);

E_ItemType itemTypeOf(Context& context, int itemId);

}  // namespace server
