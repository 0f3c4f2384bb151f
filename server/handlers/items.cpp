/*
 * Gives, takes and lends items, and tells the client about each change. giveItem() is the centre:
 * ids that stand for an amount go to context.change(), and the others become entries in ItemBook.
 * takeItem() calls it with a negative count, and lendItem() adds an end time and schedules a job
 * that later removes the item. The book stores times as Unix seconds, so items pass through
 * itemForClient() before they are sent.
 */
#include "server/handlers/items.h"

#include <algorithm>
#include <map>

#include "server/goals.h"
#include "server/handlers/heroes.h"
#include "server/job.h"

namespace server {

static constexpr Parameter startingCards{50204};

E_ItemType itemTypeOf(Context& context, int itemId) {
    return static_cast<E_ItemType>(context.tables.number("item_mobile", itemId, "type"));
}

const OneItem* ItemBook::find(int itemId) const {
    // The pointer is valid until the vector grows or shrinks. Look the item up again after a call
    // that may add or remove one.
    const auto found = std::ranges::find(items, itemId, &OneItem::itemId);
    return found == items.end() ? nullptr : &*found;
}
OneItem* ItemBook::find(int itemId) {
    // as_const() selects the const overload; without it, this function would call itself forever.
    // Casting const away is allowed because the book itself isn't const here.
    return const_cast<OneItem*>(std::as_const(*this).find(itemId));
}

void ItemBook::initialize(Context& context) {
    const int cards = context.tables.parameter(startingCards);
    // The values are id, count and level, so each starter hero begins at level 1 with some cards.
    for (const int hero : starterTeam(context)) items.push_back({hero, cards, 1});
    for (const auto& [head, cells] : context.tables.rows("headportrait_mobile"))
        if (context.tables.number("headportrait_mobile", head, "type") == 0) items.push_back({head, 1});
}

OneItem itemForClient(const Context& context, OneItem item) {
    // 0 means permanent and stays 0. An item that is due but not yet removed shows 1 second, so
    // that it doesn't look permanent: at second 1000, an end at 1060 gives 60, and one at 990
    // gives 1.
    if (item.expireTime > 0) item.expireTime = std::max(item.expireTime - context.seconds(), 1);
    item.expeditionRemainTime = std::max(item.expeditionRemainTime - context.seconds(), 0);
    item.expeditionState = item.expeditionRemainTime > 0;
    return item;
}

void pushItem(Context& context, const Player& player, const OneItem& item) {
    context.pushTo<GC_Item_Change_Rspd>(player.id).item = itemForClient(context, item);
}

void pushInventory(Context& context) {
    GC_Item_Data_Rspd& reply = context.reply<GC_Item_Data_Rspd>();
    for (const OneItem& item : context.editBook<ItemBook>().items)
        reply.itemList.push_back(itemForClient(context, item));
    // Chest keys are a field of Player, not an entry in the book, so they are added by hand.
    reply.itemList.push_back({static_cast<int>(EItemId::ChestKey), context.player->chestKeys});
}

static std::string expiryJobOwner(const Player& player, int itemId) {
    // removeExpiredItem() splits this text at the first space, so a player id must not contain
    // one.
    return player.id + " " + std::to_string(itemId);
}

static void makeItemPermanent(Context& context, const Player& player, OneItem& item) {
    item.expireTime = 0;
    // Without this, the job would still delete the item at the old end time.
    context.cancelJob("item", expiryJobOwner(player, item.itemId));
}

// Returns the kind of amount for which this item id stands, such as gold. Returns null for an item of the inventory.
static const Amount* amountKindOf(int itemId) {
    static const std::map<EItemId, Amount> amounts = {
        {EItemId::Exp, Amount::Exp},
        {EItemId::Coin, Amount::Coin},
        {EItemId::Gem, Amount::Gem},
        {EItemId::SpriteRed, Amount::SpriteRed},
        {EItemId::SpriteYellow, Amount::SpriteYellow},
        {EItemId::SpriteBlue, Amount::SpriteBlue},
        {EItemId::SpriteGreen, Amount::SpriteGreen},
        {EItemId::Cup, Amount::Cup},
        {EItemId::ChestKey, Amount::ChestKey},
        {EItemId::GuildCoin, Amount::GuildCoin},
    };
    const auto amount = amounts.find(static_cast<EItemId>(itemId));
    // The map is static and const, so the pointer stays valid. Tickets aren't in the map and
    // therefore count as items of the inventory.
    return amount == amounts.end() ? nullptr : &amount->second;
}

bool takeItem(Context& context, Player& player, int itemId, int count) {
    if (const Amount* amount = amountKindOf(itemId)) return context.change(player, *amount, -count);
    const OneItem* item = context.readBook<ItemBook>(player.id).find(itemId);
    if (!item || item->count < count) return false;
    // The entry stays in the book even at a count of 0, so a hero without cards keeps its level.
    giveItem(context, player, itemId, -count);
    return true;
}

void giveItem(Context& context, Player& player, int itemId, int count, int reason) {
    if (const Amount* amount = amountKindOf(itemId)) {
        context.change(player, *amount, count, reason);
        return;
    }
    ItemBook& book = context.editBook<ItemBook>(player.id);
    OneItem* item = book.find(itemId);
    const bool isNew = !item;
    // A new hero starts at level 1, other items at 0. Adding an entry can move the others in
    // memory, which makes older pointers into the book invalid.
    if (isNew)
        item = &book.items.emplace_back(OneItem{itemId, 0, itemTypeOf(context, itemId) == E_ItemType::HERO ? 1 : 0});
    item->count += count;
    // Receiving a lent item for good ends its time limit. Taking some away, with a negative count,
    // doesn't.
    if (count > 0 && item->expireTime > 0) makeItemPermanent(context, player, *item);
    pushItem(context, player, *item);
    if (!isNew) return;
    context.pushTo<GC_Item_New_Rspd>(player.id).itemId = itemId;
    // The new hero is already in the book, so the goal gets the total including it.
    if (itemTypeOf(context, itemId) == E_ItemType::HERO)
        AtGoalProgress::run(context, player, Goal::HeroesOwned,
                            static_cast<int>(std::ranges::count_if(book.items, [&](const OneItem& one) {
                                return itemTypeOf(context, one.itemId) == E_ItemType::HERO;
                            })));
}

void lendItem(Context& context, Player& player, int itemId, int seconds) {
    const OneItem* owned = context.editBook<ItemBook>(player.id).find(itemId);
    if (owned && owned->expireTime == 0) return;
    // Extends from the old end, not from now: with an end at 1060, another 100 seconds give 1160.
    const int until = (owned ? owned->expireTime : context.seconds()) + seconds;
    if (!owned) giveItem(context, player, itemId, 1);
    // Looked up again, because giveItem() may have added the entry and moved the vector's
    // contents.
    OneItem& item = *context.editBook<ItemBook>(player.id).find(itemId);
    item.expireTime = until;
    // Uses the same owner text as makeItemPermanent(), which can then cancel this job.
    context.schedule("item", until, expiryJobOwner(player, itemId));
    pushItem(context, player, item);
}

static void removeExpiredItem(Context& context, const std::string& owner) {
    const size_t gap = owner.find(' ');
    Player* player = context.findPlayer(owner.substr(0, gap));
    // For "p7 20002", the space is at 2, the player is "p7", and the number is read from position
    // 3.
    const int itemId = std::atoi(owner.c_str() + gap + 1);
    if (!player) return;
    std::vector<OneItem>& items = context.editBook<ItemBook>(player->id).items;
    std::erase_if(items, [&](const OneItem& item) { return item.itemId == itemId; });
    // An item with just an id has a count of 0, which tells the client that it is gone. The hook
    // runs last, when the book no longer contains the item.
    pushItem(context, *player, {itemId});
    AtItemExpired::run(context, *player, itemId);
}
static const Job<&removeExpiredItem> removeExpiredItemJob{"item"};

static void sendInventory(Context& context, const CG_Item_Data_Rqst& request) {
    pushInventory(context);
    pushTeamAndTrials(context);  // the client needs the team after each inventory, to find its heroes in it
}
static const RegisterHandler<&sendInventory> sendInventoryHandler;

}  // namespace server
