#include "server/handlers/rewards.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "server/goals.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

using Items = std::map<int, int>;  // how many by id

static constexpr EItemId runeColours[] = {EItemId::SpriteRed, EItemId::SpriteYellow, EItemId::SpriteBlue,
                                          EItemId::SpriteGreen};

// So many in all, of each colour alike.
static void addRunes(int count, Items& items) {
    constexpr int colours = std::size(runeColours);
    for (int i = 0; i < colours; ++i)
        items[static_cast<int>(runeColours[i])] += count / colours + (i < count % colours ? 1 : 0);
}

// Whom the player's best rank allows.
static std::vector<int> heroesFor(Context& context, const Player& whose, int quality) {
    std::vector<int> heroes;
    if (const Tables::Table* table = context.tables.find("hero_mobile"))
        for (const auto& [hero, cells] : table->rows)
            if (context.tables.number("hero_mobile", hero, "quality") == quality &&
                context.tables.number("hero_mobile", hero, "limit_rank") <= whose.rankMax)
                heroes.push_back(hero);
    return heroes;
}

int drawHero(Context& context, const Player& whose, int quality, const std::vector<int>& others) {
    std::vector<int> heroes = heroesFor(context, whose, quality);
    std::erase_if(heroes, [&](int hero) { return std::ranges::count(others, hero) > 0; });
    if (heroes.empty()) return quality > 1 ? drawHero(context, whose, quality - 1, others) : 0;
    return heroes[context.world.chance() % heroes.size()];
}

// The best up to this one of which his rank allows a hero.
static int openQuality(Context& context, const Player& whose, int quality) {
    while (quality > 1 && heroesFor(context, whose, quality).empty()) --quality;
    return quality;
}

int qualityOfCards(int itemId) {
    const int quality = itemId - static_cast<int>(EItemId::AnyCard) + 1;
    return quality >= 1 && quality <= 3 ? quality : 0;
}

OneItem asGiven(Context& context, const Player& whose, const OneItem& good) {
    const int quality = qualityOfCards(good.itemId), open = openQuality(context, whose, quality);
    if (open == quality) return good;
    return {static_cast<int>(EItemId::AnyCard) + open - 1, good.count * worthOfCard[quality] / worthOfCard[open]};
}

std::vector<OneItem> asGiven(Context& context, const Player& whose, const std::vector<OneItem>& goods) {
    std::vector<OneItem> given;
    for (const OneItem& good : goods) {
        const OneItem one = asGiven(context, whose, good);
        const auto same = std::ranges::find(given, one.itemId, &OneItem::itemId);
        if (same == given.end())
            given.push_back(one);
        else
            same->count += one.count;
    }
    return given;
}

ChestCards cardsIn(Context& context, const Player& whose, int chestId) {
    ChestCards cards;
    const auto add = [&](int quality, const char* column) {
        const int open = openQuality(context, whose, quality);
        if (open > 1) (open == 2 ? cards.rare : cards.legend) += context.tables.number("chest_mobile", chestId, column);
    };
    add(2, "contain_q2");
    add(3, "contain_q3");
    return cards;
}

// Cards of `quality`, spread over a few heroes.
static void addCards(Context& context, const Player& whose, int quality, int count, Items& items,
                     bool bringsNews = false) {
    quality = openQuality(context, whose, quality);
    std::vector<int> heroes = heroesFor(context, whose, quality);
    if (heroes.empty() || count <= 0) return;
    std::ranges::shuffle(heroes, context.world.chance);
    if (bringsNews)
        std::ranges::stable_partition(heroes,
                                      [&](int hero) { return !context.readBook<ItemBook>(whose.id).find(hero); });
    const int kinds = std::min({static_cast<int>(heroes.size()), count, quality == 1 ? 3 : 1});
    for (int i = 0; i < kinds; ++i)
        items[heroes[static_cast<size_t>(i)]] += count / kinds + (i < count % kinds ? 1 : 0);
}

std::vector<OneItem> drawCards(Context& context, const Player& whose, int quality, int count) {
    Items items;
    addCards(context, whose, quality, count, items);
    std::vector<OneItem> cards;
    for (const auto& [hero, number] : items) cards.push_back({hero, number});
    return cards;
}

// A bundle, or cards of any hero, come as what is in them.
static void addGood(Context& context, const Player& whose, int itemId, int count, Items& items) {
    if (count <= 0) return;
    if (itemId == static_cast<int>(EItemId::RuneBundle)) return addRunes(count, items);
    if (qualityOfCards(itemId) == 0) {
        items[itemId] += count;
        return;
    }
    const OneItem cards = asGiven(context, whose, {itemId, count});
    addCards(context, whose, qualityOfCards(cards.itemId), cards.count, items);
}

std::vector<OneItem> goodsIn(Context& context, const std::string& table, int row, const std::string& items,
                             const std::string& counts) {
    std::istringstream ids(context.tables.text(table, row, items)), sums(context.tables.text(table, row, counts));
    std::vector<OneItem> goods;
    for (std::string id, sum; std::getline(ids, id, ':') && std::getline(sums, sum, ':');)
        if (std::atoi(id.c_str()) != 0) goods.push_back({std::atoi(id.c_str()), std::atoi(sum.c_str())});
    return goods;
}

static constexpr const char* chestTable = "chest_mobile";

bool canGive(Context& context, int itemId) {
    return context.tables.hasRow(chestTable, itemId) ||
           (context.tables.hasRow("item_mobile", itemId) && kindOf(context, itemId) != E_ItemType::CHEST);
}

static void addContents(Context& context, const Player& whose, int chestId, Items& items,
                        const std::vector<OneItem>& cards = {}) {
    const auto number = [&](const char* column) { return context.tables.number(chestTable, chestId, column); };
    const int least = number("gold_min"), most = std::max(number("gold_max"), least);
    const int gold = std::uniform_int_distribution(least, most)(context.world.chance);
    items[static_cast<int>(EItemId::Coin)] += gold + talentGain(context, whose.id, TalentEffect::ChestGold, gold);
    items[static_cast<int>(EItemId::Gem)] += number("gem");
    addRunes(number("stone"), items);
    for (const OneItem& one : goodsIn(context, chestTable, chestId))
        addGood(context, whose, one.itemId, one.count, items);
    for (const OneItem& card : cards) items[card.itemId] += card.count;
    if (!cards.empty()) return;
    const int rare = number("contain_q2"), legend = number("contain_q3");
    constexpr int wonInFights = 3;
    const int more =
        number("type") == wonInFights ? talentGain(context, whose.id, TalentEffect::ChestCards, number("sum")) : 0;
    addCards(context, whose, 1, number("sum") + more - rare - legend, items, chestId == firstChest);
    addCards(context, whose, 2, rare, items);
    addCards(context, whose, 3, legend, items);
}

static std::vector<OneItem> giveAll(Context& context, Player& whose, const Items& items, int reason) {
    std::vector<OneItem> shown;
    for (const auto& [item, count] : items) {
        if (count <= 0) continue;
        // A slip in a table costs nobody the rest, and no client gets to see what it can't know.
        if (!context.tables.hasRow("item_mobile", item)) {
            context.log("nobody knows item " + std::to_string(item) + ", which " + whose.id + " should have got");
            continue;
        }
        shown.push_back({item, count});
        give(context, whose, item, count, reason);
    }
    std::ranges::stable_sort(shown, {}, [&](const OneItem& item) {
        return kindOf(context, item.itemId) == E_ItemType::HERO
                   ? context.tables.number("item_mobile", item.itemId, "quality")
                   : 0;
    });
    return shown;
}

std::vector<OneItem> openChest(Context& context, Player& whose, int chestId) {
    return openChest(context, whose, chestId, {});
}

std::vector<OneItem> openChest(Context& context, Player& whose, int chestId, const std::vector<OneItem>& cards) {
    Items items;
    addContents(context, whose, chestId, items, cards);
    AtGoal::run(context, whose, Goal::Chest, 1);
    return giveAll(context, whose, items, 0);
}

int chestFor(Context& context, const Player& whose, int chestId) {
    static constexpr int ofLeagues[] = {10121, 10201, 10211, 10221};
    if (!std::ranges::count(ofLeagues, chestId)) return chestId;
    return chestId + std::max(context.tables.number("rank_mobile", whose.rank, "group"), 1) - 1;
}

Reward reward(Context& context, Player& whose, const std::vector<OneItem>& goods, int reason) {
    Reward reward;
    Items items;
    int opened = 0;
    for (const OneItem& one : goods) {
        if (one.count <= 0) continue;
        const int chest = chestFor(context, whose, one.itemId);
        if (!context.tables.hasRow(chestTable, chest)) {
            addGood(context, whose, one.itemId, one.count, items);
            continue;
        }
        reward.chestId = chest;
        for (int i = 0; i < one.count; ++i) addContents(context, whose, chest, items);
        opened += one.count;
    }
    if (opened > 0) AtGoal::run(context, whose, Goal::Chest, opened);
    reward.items = giveAll(context, whose, items, reason);
    return reward;
}

Reward reward(Context& context, Player& whose, int itemId, int count, int reason) {
    return reward(context, whose, {OneItem{itemId, count}}, reason);
}

}  // namespace server
