#include "server/handlers/items.h"

#include <algorithm>
#include <map>

#include "server/goals.h"
#include "server/handlers/heroes.h"
#include "server/job.h"

namespace server {

static constexpr Parameter cardsAtFirst{50204};

E_ItemType kindOf(Context& context, int itemId) {
    return static_cast<E_ItemType>(context.tables.number("item_mobile", itemId, "type"));
}

const OneItem* ItemBook::find(int itemId) const {
    const auto found = std::ranges::find(items, itemId, &OneItem::itemId);
    return found == items.end() ? nullptr : &*found;
}
OneItem* ItemBook::find(int itemId) {
    return const_cast<OneItem*>(std::as_const(*this).find(itemId));
}

void ItemBook::begin(Context& context) {
    const int cards = context.tables.parameter(cardsAtFirst);
    for (const int hero : firstTeam(context)) items.push_back({hero, cards, 1});
    if (const Tables::Table* heads = context.tables.find("headportrait_mobile"))
        for (const auto& [head, cells] : heads->rows)
            if (context.tables.number("headportrait_mobile", head, "type") == 0) items.push_back({head, 1});
}

OneItem asShown(const Context& context, OneItem item) {
    if (item.expireTime > 0) item.expireTime = std::max(item.expireTime - context.seconds(), 1);
    item.expeditionRemainTime = std::max(item.expeditionRemainTime - context.seconds(), 0);
    item.expeditionState = item.expeditionRemainTime > 0;
    return item;
}

void tellItem(Context& context, const Player& whose, const OneItem& item) {
    context.pushTo<GC_Item_Change_Rspd>(whose.id).item = asShown(context, item);
}

void tellItems(Context& context) {
    GC_Item_Data_Rspd& reply = context.reply<GC_Item_Data_Rspd>();
    for (const OneItem& item : context.book<ItemBook>().items) reply.itemList.push_back(asShown(context, item));
    reply.itemList.push_back({static_cast<int>(EItemId::ChestKey), context.player->chestKeys});
}

static std::string endOfLoan(const Player& whose, int itemId) {
    return whose.id + " " + std::to_string(itemId);
}

static void keepForGood(Context& context, const Player& whose, OneItem& item) {
    item.expireTime = 0;
    context.cancelJob("item", endOfLoan(whose, item.itemId));
}

// Null for what lies in the inventory, piece by piece.
static const Amount* amountOf(int itemId) {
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
    return amount == amounts.end() ? nullptr : &amount->second;
}

bool take(Context& context, Player& whose, int itemId, int count) {
    if (const Amount* amount = amountOf(itemId)) return context.change(whose, *amount, -count);
    const OneItem* item = context.readBook<ItemBook>(whose.id).find(itemId);
    if (!item || item->count < count) return false;
    give(context, whose, itemId, -count);
    return true;
}

void give(Context& context, Player& whose, int itemId, int count, int reason) {
    if (const Amount* amount = amountOf(itemId)) {
        context.change(whose, *amount, count, reason);
        return;
    }
    ItemBook& book = context.book<ItemBook>(whose.id);
    OneItem* item = book.find(itemId);
    const bool isNew = !item;
    if (isNew) item = &book.items.emplace_back(OneItem{itemId, 0, kindOf(context, itemId) == E_ItemType::HERO ? 1 : 0});
    item->count += count;
    if (count > 0 && item->expireTime > 0) keepForGood(context, whose, *item);
    tellItem(context, whose, *item);
    if (!isNew) return;
    context.pushTo<GC_Item_New_Rspd>(whose.id).itemId = itemId;
    if (kindOf(context, itemId) == E_ItemType::HERO)
        AtGoal::run(context, whose, Goal::HeroesOwned,
                    static_cast<int>(std::ranges::count_if(book.items, [&](const OneItem& one) {
                        return kindOf(context, one.itemId) == E_ItemType::HERO;
                    })));
}

void lend(Context& context, Player& whose, int itemId, int seconds) {
    const OneItem* owned = context.book<ItemBook>(whose.id).find(itemId);
    if (owned && owned->expireTime == 0) return;
    const int until = (owned ? owned->expireTime : context.seconds()) + seconds;
    if (!owned) give(context, whose, itemId, 1);
    OneItem& item = *context.book<ItemBook>(whose.id).find(itemId);
    item.expireTime = until;
    context.schedule("item", until, endOfLoan(whose, itemId));
    tellItem(context, whose, item);
}

static void takeBack(Context& context, const std::string& owner) {
    const size_t gap = owner.find(' ');
    Player* player = context.find(owner.substr(0, gap));
    const int itemId = std::atoi(owner.c_str() + gap + 1);
    if (!player) return;
    std::vector<OneItem>& items = context.book<ItemBook>(player->id).items;
    std::erase_if(items, [&](const OneItem& item) { return item.itemId == itemId; });
    tellItem(context, *player, {itemId});
    AtLoss::run(context, *player, itemId);
}
static const Job<&takeBack> loans{"item"};

static void sendItems(Context& context, const CG_Item_Data_Rqst& request) {
    tellItems(context);
    tellHeroes(context);  // the client ties its line-up to the inventory that came last
}
static const Handles<&sendItems> itemData;

}  // namespace server
