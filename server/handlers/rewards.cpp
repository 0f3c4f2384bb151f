/*
 * Turns goods from the tables, such as chests, bundles of runes and cards of any hero, into the
 * concrete items a player receives. The work has two stages: the add functions collect counts by
 * item id in an ItemCounts map without touching the player, then giveItems() hands out the sum and
 * returns the list to show. On the way, things of no use to the player are exchanged: owned
 * avatars become gems, and cards move to a quality whose heroes can still level up. Draws use the
 * random generator of the server's state.
 */
#include "server/handlers/rewards.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <sstream>

#include "server/goals.h"
#include "server/handlers/chests.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

using ItemCounts = std::map<int, int>;  // count by item id

// The order decides which colours get the remainder in addRunes().
static constexpr EItemId runeItemIds[] = {EItemId::SpriteRed, EItemId::SpriteYellow, EItemId::SpriteBlue,
                                          EItemId::SpriteGreen};

static void addRunes(int count, ItemCounts& items) {
    constexpr int colours = std::size(runeItemIds);
    // The first colours get one more if the count can't be divided evenly: 10 runes make 3 red, 3
    // yellow, 2 blue and 2 green ones.
    for (int i = 0; i < colours; ++i)
        items[static_cast<int>(runeItemIds[i])] += count / colours + (i < count % colours ? 1 : 0);
}

static constexpr int legendQuality = 3;

// Returns the heroes of this quality that the player can already get at their best rank, except `others`.
static std::vector<int> allowedHeroes(Context& context, const Player& player, int quality,
                                      const std::vector<int>& others = {}) {
    std::vector<int> heroes;
    for (const auto& [hero, cells] : context.tables.rows("hero_mobile"))
        if (context.tables.number("hero_mobile", hero, "quality") == quality &&
            context.tables.number("hero_mobile", hero, "limit_rank") <= player.rankMax &&
            std::ranges::count(others, hero) == 0)
            heroes.push_back(hero);
    return heroes;
}

// Returns whether some of these heroes can still level up, and so need cards.
static bool canAnyLevelUp(Context& context, const Player& player, const std::vector<int>& heroes) {
    return std::ranges::any_of(heroes, [&](int hero) { return canLevelUp(context, player.id, hero); });
}

// Removes heroes at the highest level, who need no more cards, unless there are no others.
static void preferHeroesWhoCanLevelUp(Context& context, const Player& player, std::vector<int>& heroes) {
    // The check comes first because erasing would otherwise empty the list when all heroes are at
    // the highest level, and the player would get no cards.
    if (canAnyLevelUp(context, player, heroes))
        std::erase_if(heroes, [&](int hero) { return !canLevelUp(context, player.id, hero); });
}

// Returns the quality if one of its heroes needs cards. Otherwise, returns the next lower quality with such a hero, or
// the next higher one up to `maxQuality`. If no hero needs cards, returns a quality that the player can donate to the
// guild, which takes no legendary cards.
static int usefulQuality(Context& context, const Player& player, int quality, int maxQuality,
                         const std::vector<int>& others = {}) {
    const auto heroes = [&](int one) { return allowedHeroes(context, player, one, others); };
    // For quality 2 with a maximum of 3, the order is 2, 1, 3. If the maximum equals the quality,
    // the second loop doesn't run, so the result can't be higher than what was asked for.
    for (int lower = quality; lower >= 1; --lower)
        if (canAnyLevelUp(context, player, heroes(lower))) return lower;
    for (int higher = quality + 1; higher <= maxQuality; ++higher)
        if (canAnyLevelUp(context, player, heroes(higher))) return higher;
    // Stops at 1 even if that quality has no allowed heroes either, so callers must cope with an
    // empty list.
    int donated = std::min(quality, legendQuality - 1);
    while (donated > 1 && heroes(donated).empty()) --donated;
    return donated;
}

// Returns 0 if the player can't get any hero of the chosen quality apart from `others`.
int pickRandomHero(Context& context, const Player& player, int quality, const std::vector<int>& others) {
    const int useful = usefulQuality(context, player, quality, legendQuality, others);
    std::vector<int> heroes = allowedHeroes(context, player, useful, others);
    preferHeroesWhoCanLevelUp(context, player, heroes);
    return heroes.empty() ? 0 : heroes[context.serverState.random() % heroes.size()];
}

// The three cards of any hero have consecutive ids: AnyCard is quality 1, AnyCard + 2 is quality
// 3. Other ids give 0.
int anyCardQuality(int itemId) {
    const int quality = itemId - static_cast<int>(EItemId::AnyCard) + 1;
    return quality >= 1 && quality <= legendQuality ? quality : 0;
}

// Rounds up in favour of the player. If a card were worth 10 gold and a new one 4, 3 cards would
// become (30 + 3) / 4 = 8. With equal qualities the count stays the same.
int cardsOfSameValue(int count, int quality, int newQuality) {
    return (count * goldPerCard[quality] + goldPerCard[newQuality] - 1) / goldPerCard[newQuality];
}

bool ownsAvatar(Context& context, const std::string& playerId, int itemId) {
    const OneItem* owned = context.readBook<ItemBook>(playerId).find(itemId);
    // An avatar with an expiry time doesn't count as owned, so getting it again isn't turned into
    // gems.
    return owned && owned->expireTime == 0 && itemTypeOf(context, itemId) == E_ItemType::HEAD_PORTRAIT;
}

OneItem withUsefulItems(Context& context, const Player& player, const OneItem& good) {
    if (ownsAvatar(context, player.id, good.itemId))
        return {static_cast<int>(EItemId::Gem), good.count * gemsForOwnedAvatar};
    const int quality = anyCardQuality(good.itemId);
    if (quality == 0) return good;
    // May also choose a higher quality, unlike the draws from a chest. The count is converted to
    // keep the value in gold.
    const int useful = usefulQuality(context, player, quality, legendQuality);
    return {static_cast<int>(EItemId::AnyCard) + useful - 1, cardsOfSameValue(good.count, quality, useful)};
}

std::vector<OneItem> withUsefulItems(Context& context, const Player& player, const std::vector<OneItem>& goods) {
    std::vector<OneItem> given;
    for (const OneItem& good : goods) {
        const OneItem one = withUsefulItems(context, player, good);
        // Different goods can become the same item, for example when cards of qualities 1 and 2
        // both turn into quality 1. They are then shown as one entry, at the place of the first.
        const auto same = std::ranges::find(given, one.itemId, &OneItem::itemId);
        if (same == given.end())
            given.push_back(one);
        else
            same->count += one.count;
    }
    return given;
}

SpecialCardCounts countSpecialCards(Context& context, const Player& player, int chestId) {
    SpecialCardCounts cards;
    const auto add = [&](int quality, const char* column) {
        // Makes the same choice as addDrawnCards(), so both must change together. Legendary cards
        // that would be drawn as rare ones count as rare, and those that fall to quality 1 don't
        // count.
        const int useful = usefulQuality(context, player, quality, quality);
        if (useful > 1)
            (useful == 2 ? cards.rare : cards.legend) += context.tables.number("chest_mobile", chestId, column);
    };
    add(2, "contain_q2");
    add(3, "contain_q3");
    return cards;
}

// Adds cards of a few random heroes of this quality.
static void addDrawnCards(Context& context, const Player& player, int quality, int count, ItemCounts& items,
                          bool prefersNewHeroes = false) {
    quality = usefulQuality(context, player, quality, quality);
    std::vector<int> heroes = allowedHeroes(context, player, quality);
    // The count may be negative if a chest's special cards exceed its sum.
    if (heroes.empty() || count <= 0) return;
    preferHeroesWhoCanLevelUp(context, player, heroes);
    std::ranges::shuffle(heroes, context.serverState.random);
    // Moves heroes without any cards to the front. Being stable, it keeps the shuffled order
    // within both groups.
    if (prefersNewHeroes)
        std::ranges::stable_partition(heroes,
                                      [&](int hero) { return !context.readBook<ItemBook>(player.id).find(hero); });
    // Common cards are spread over up to three heroes, better ones go to a single hero, and no
    // hero is picked without a card. 10 common cards for three heroes make 4, 3 and 3.
    const int kinds = std::min({static_cast<int>(heroes.size()), count, quality == 1 ? 3 : 1});
    for (int i = 0; i < kinds; ++i)
        items[heroes[static_cast<size_t>(i)]] += count / kinds + (i < count % kinds ? 1 : 0);
}

std::vector<OneItem> drawCards(Context& context, const Player& player, int quality, int count) {
    ItemCounts items;
    addDrawnCards(context, player, quality, count, items);
    std::vector<OneItem> cards;
    for (const auto& [hero, number] : items) cards.push_back({hero, number});
    return cards;
}

// Adds an item, or what the player gets instead: for example, cards of certain heroes for cards of any hero.
static void addUnpackedItem(Context& context, const Player& player, int itemId, int count, ItemCounts& items) {
    if (count <= 0) return;
    // From here on only `good` counts, since the item may have become gems or cards of another
    // quality.
    const OneItem good = withUsefulItems(context, player, {itemId, count});
    if (good.itemId == static_cast<int>(EItemId::RuneBundle))
        addRunes(good.count, items);
    else if (const int quality = anyCardQuality(good.itemId))
        addDrawnCards(context, player, quality, good.count, items);
    else
        items[good.itemId] += good.count;
    if (itemTypeOf(context, good.itemId) != E_ItemType::HEAD_PORTRAIT) return;
    // The player can own an avatar only once, so replace further ones by gems.
    int& avatars = items[good.itemId];
    // With 3 copies, one stays and two become gems. Earlier goods are included, because `avatars`
    // is the running sum. The reference survives the insertion of the gems, as std::map doesn't
    // move its elements.
    items[static_cast<int>(EItemId::Gem)] += (avatars - 1) * gemsForOwnedAvatar;
    avatars = 1;
}

std::vector<OneItem> itemsInRow(Context& context, const std::string& table, int row, const std::string& items,
                                const std::string& counts) {
    std::istringstream ids(context.tables.text(table, row, items)), sums(context.tables.text(table, row, counts));
    std::vector<OneItem> goods;
    // Reads both lists in step and stops at the shorter one. An id of 0 is left out together with
    // its count: "7:0:9" with "1:2:3" gives 1 of item 7 and 3 of item 9.
    for (std::string id, sum; std::getline(ids, id, ':') && std::getline(sums, sum, ':');)
        if (std::atoi(id.c_str()) != 0) goods.push_back({std::atoi(id.c_str()), std::atoi(sum.c_str())});
    return goods;
}

static constexpr const char* chestTable = "chest_mobile";

// An item of the type CHEST needs a row in the table of chests, because without one it can't be
// unpacked.
bool canGiveReward(Context& context, int itemId) {
    return context.tables.hasRow(chestTable, itemId) ||
           (context.tables.hasRow("item_mobile", itemId) && itemTypeOf(context, itemId) != E_ItemType::CHEST);
}

static void addChestContent(Context& context, const Player& player, int chestId, ItemCounts& items,
                            const std::vector<OneItem>& cards = {}) {
    const auto number = [&](const char* column) { return context.tables.number(chestTable, chestId, column); };
    // std::uniform_int_distribution requires that the minimum isn't above the maximum. A lower
    // maximum is raised, which makes the amount fixed.
    const int minGold = number("gold_min"), maxGold = std::max(number("gold_max"), minGold);
    const int gold = std::uniform_int_distribution(minGold, maxGold)(context.serverState.random);
    items[static_cast<int>(EItemId::Coin)] += gold + talentBonus(context, player.id, TalentEffect::ChestGold, gold);
    items[static_cast<int>(EItemId::Gem)] += number("gem");
    addRunes(number("stone"), items);
    for (const OneItem& one : itemsInRow(context, chestTable, chestId))
        addUnpackedItem(context, player, one.itemId, one.count, items);
    for (const OneItem& card : cards) items[card.itemId] += card.count;
    // Cards that the caller has chosen replace the draw, but not the gold, gems, runes and items
    // above. An empty list means that cards are drawn.
    if (!cards.empty()) return;
    const int rare = number("contain_q2"), legend = number("contain_q3");
    constexpr int chestFromFight = 3;
    const int extraCards =
        number("type") == chestFromFight ? talentBonus(context, player.id, TalentEffect::ChestCards, number("sum")) : 0;
    // "sum" includes the special cards, so they are subtracted here. With a sum of 20, 2 extra, 3
    // rare and 1 legendary card, 18 common ones remain.
    addDrawnCards(context, player, 1, number("sum") + extraCards - rare - legend, items, chestId == starterChest);
    addDrawnCards(context, player, 2, rare, items);
    addDrawnCards(context, player, 3, legend, items);
}

static std::vector<OneItem> giveItems(Context& context, Player& player, const ItemCounts& items, int reason) {
    std::vector<OneItem> shown;
    for (const auto& [item, count] : items) {
        // Chests without gems or runes still leave entries with the count 0 in the map.
        if (count <= 0) continue;
        // Skip items that the tables lack, so that the player still gets the others.
        if (!context.tables.hasRow("item_mobile", item)) {
            context.log("player " + player.id + " didn't get item " + std::to_string(item) +
                        ", because there is no such item");
            continue;
        }
        shown.push_back({item, count});
        giveItem(context, player, item, count, reason);
    }
    // Other items get the key 0 and come first, then heroes by rising quality, so the best cards
    // end the list. Equal keys stay in the order of their ids.
    std::ranges::stable_sort(shown, {}, [&](const OneItem& item) {
        return itemTypeOf(context, item.itemId) == E_ItemType::HERO
                   ? context.tables.number("item_mobile", item.itemId, "quality")
                   : 0;
    });
    return shown;
}

std::vector<OneItem> openChest(Context& context, Player& player, int chestId) {
    return openChest(context, player, chestId, {});
}

std::vector<OneItem> openChest(Context& context, Player& player, int chestId, const std::vector<OneItem>& cards) {
    ItemCounts items;
    addChestContent(context, player, chestId, items, cards);
    AtGoalProgress::run(context, player, Goal::Chest, 1);
    return giveItems(context, player, items, 0);
}

int resolveLeagueChest(Context& context, const Player& player, int chestId) {
    static constexpr int leagueChests[] = {10121, 10201, 10211, 10221};
    if (!std::ranges::count(leagueChests, chestId)) return chestId;
    // The chests for the groups of ranks have consecutive ids: 10121 becomes 10123 in group 3.
    // Group 0 is treated as 1. The current rank counts here, not the highest one.
    return chestId + std::max(context.tables.number("rank_mobile", player.rank, "group"), 1) - 1;
}

// Collects everything before giving it, so that equal items from several goods add up and an
// avatar that occurs twice is noticed.
Reward giveReward(Context& context, Player& player, const std::vector<OneItem>& goods, int reason) {
    Reward reward;
    ItemCounts items;
    int opened = 0;
    for (const OneItem& one : goods) {
        if (one.count <= 0) continue;
        const int chest = resolveLeagueChest(context, player, one.itemId);
        if (!context.tables.hasRow(chestTable, chest)) {
            addUnpackedItem(context, player, one.itemId, one.count, items);
            continue;
        }
        // With several kinds of chests, the client is told the last one, while the items are those
        // of all.
        reward.chestId = chest;
        // Each chest is rolled separately, so two of the same kind can differ in gold and cards.
        for (int i = 0; i < one.count; ++i) addChestContent(context, player, chest, items);
        opened += one.count;
    }
    if (opened > 0) AtGoalProgress::run(context, player, Goal::Chest, opened);
    reward.items = giveItems(context, player, items, reason);
    return reward;
}

Reward giveReward(Context& context, Player& player, int itemId, int count, int reason) {
    return giveReward(context, player, {OneItem{itemId, count}}, reason);
}

}  // namespace server
