#pragma once

#include <vector>

#include "common/messages/rewards.h"
#include "common/tables/item_rows.h"
#include "server/handler.h"

namespace server {

// What a player owns piece by piece: heroes with their cards and level, avatars and frames, tickets. Amounts such as
// gold stand in Player.
struct ItemBook {
    std::vector<OneItem> items;  // an expireTime or expeditionRemainTime is the Unix second at which that ends
    FIELDS(ItemBook, items)

    void begin(Context& context);
    // Null for what he doesn't own.
    OneItem* find(int itemId);
    const OneItem* find(int itemId) const;
};

// The ids under which amounts stand in lists of items.
enum class EItemId {
    Exp = 1,
    Coin = 2,
    Gem = 3,
    SpriteRed = 4,
    SpriteYellow = 5,
    SpriteBlue = 6,
    SpriteGreen = 7,
    Cup = 8,
    AnyCard = 11,  // of a hero whom chance names
    RareCard = 12,
    LegendCard = 13,
    CopperTicket = 14,
    GoldenTicket = 15,
    RuneBundle = 16,
    ChestKey = 17,
    GuildCoin = 18
};

// Gives an amount or a piece as it is, and tells the player. Rewards go by reward(), which also opens them.
void give(Context& context, Player& whose, int itemId, int count, int reason = 0);
// False, and he keeps all, when he has fewer.
bool take(Context& context, Player& whose, int itemId, int count);
// A piece that ends after so many seconds, or so much later if he has it already. What he owns for good stays.
void lend(Context& context, Player& whose, int itemId, int seconds);
// It has ended, and he has it no more.
using AtLoss = Hook<struct ItemLost, Context&, Player&, int>;
// As the client reads it: times are seconds left.
OneItem asShown(const Context& context, OneItem item);
// After a change to one of his pieces.
void tellItem(Context& context, const Player& whose, const OneItem& item);
// The whole inventory.
void tellItems(Context& context);

E_ItemType kindOf(Context& context, int itemId);

}  // namespace server
