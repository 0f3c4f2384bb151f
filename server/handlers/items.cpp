#include "server/handlers/items.h"

#include <algorithm>
#include <map>

#include "server/due.h"
#include "server/goals.h"
#include "server/handlers/heroes.h"

namespace server {

static constexpr Parameter cardsAtFirst{50204};

E_ItemType kindOf(Visit& visit, int itemId) {
    return static_cast<E_ItemType>(visit.tables.number("item_mobile", itemId, "type"));
}

const OneItem* ItemBook::find(int itemId) const {
    const auto found = std::ranges::find(items, itemId, &OneItem::itemId);
    return found == items.end() ? nullptr : &*found;
}
OneItem* ItemBook::find(int itemId) {
    return const_cast<OneItem*>(std::as_const(*this).find(itemId));
}

void ItemBook::begin(Visit& visit) {
    const int cards = visit.tables.parameter(cardsAtFirst);
    for (const int hero : firstTeam(visit)) items.push_back({hero, cards, 1});
    if (const Tables::Table* heads = visit.tables.find("headportrait_mobile"))
        for (const auto& [head, cells] : heads->rows)
            if (visit.tables.number("headportrait_mobile", head, "type") == 0) items.push_back({head, 1});
}

OneItem asShown(const Visit& visit, OneItem item) {
    if (item.expireTime > 0) item.expireTime = std::max(item.expireTime - visit.seconds(), 1);
    item.expeditionRemainTime = std::max(item.expeditionRemainTime - visit.seconds(), 0);
    item.expeditionState = item.expeditionRemainTime > 0;
    return item;
}

void tellItem(Visit& visit, const Player& whose, const OneItem& item) {
    visit.tell<GC_Item_Change_Rspd>(whose.id).item = asShown(visit, item);
}

void tellItems(Visit& visit) {
    GC_Item_Data_Rspd& reply = visit.answer<GC_Item_Data_Rspd>();
    for (const OneItem& item : visit.book<ItemBook>().items) reply.itemList.push_back(asShown(visit, item));
    reply.itemList.push_back({static_cast<int>(EItemId::ChestKey), visit.player->chestKeys});
}

static std::string endOfLoan(const Player& whose, int itemId) {
    return whose.id + " " + std::to_string(itemId);
}

static void keepForGood(Visit& visit, const Player& whose, OneItem& item) {
    item.expireTime = 0;
    visit.notDue("item", endOfLoan(whose, item.itemId));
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

bool take(Visit& visit, Player& whose, int itemId, int count) {
    if (const Amount* amount = amountOf(itemId)) return visit.change(whose, *amount, -count);
    const OneItem* item = visit.look<ItemBook>(whose.id).find(itemId);
    if (!item || item->count < count) return false;
    give(visit, whose, itemId, -count);
    return true;
}

void give(Visit& visit, Player& whose, int itemId, int count, int reason) {
    if (const Amount* amount = amountOf(itemId)) {
        visit.change(whose, *amount, count, reason);
        return;
    }
    ItemBook& book = visit.book<ItemBook>(whose.id);
    OneItem* item = book.find(itemId);
    const bool isNew = !item;
    if (isNew) item = &book.items.emplace_back(OneItem{itemId, 0, kindOf(visit, itemId) == E_ItemType::HERO ? 1 : 0});
    item->count += count;
    if (count > 0 && item->expireTime > 0) keepForGood(visit, whose, *item);
    tellItem(visit, whose, *item);
    if (!isNew) return;
    visit.tell<GC_Item_New_Rspd>(whose.id).itemId = itemId;
    if (kindOf(visit, itemId) == E_ItemType::HERO)
        AtGoal::run(visit, whose, Goal::HeroesOwned,
                    static_cast<int>(std::ranges::count_if(book.items, [&](const OneItem& one) {
                        return kindOf(visit, one.itemId) == E_ItemType::HERO;
                    })));
}

void lend(Visit& visit, Player& whose, int itemId, int seconds) {
    const OneItem* owned = visit.book<ItemBook>(whose.id).find(itemId);
    if (owned && owned->expireTime == 0) return;
    const int until = (owned ? owned->expireTime : visit.seconds()) + seconds;
    if (!owned) give(visit, whose, itemId, 1);
    OneItem& item = *visit.book<ItemBook>(whose.id).find(itemId);
    item.expireTime = until;
    visit.due("item", until, endOfLoan(whose, itemId));
    tellItem(visit, whose, item);
}

static void takeBack(Visit& visit, const std::string& owner) {
    const size_t gap = owner.find(' ');
    Player* player = visit.find(owner.substr(0, gap));
    const int itemId = std::atoi(owner.c_str() + gap + 1);
    if (!player) return;
    std::vector<OneItem>& items = visit.book<ItemBook>(player->id).items;
    std::erase_if(items, [&](const OneItem& item) { return item.itemId == itemId; });
    tellItem(visit, *player, {itemId});
    AtLoss::run(visit, *player, itemId);
}
static const Due<&takeBack> loans{"item"};

static void sendItems(Visit& visit, const CG_Item_Data_Rqst& request) {
    tellItems(visit);
    tellHeroes(visit);  // the client ties its line-up to the inventory that came last
}
static const Handles<&sendItems> itemData;

}  // namespace server
