/*
 * Reads from the screen what an offer gives or costs, and compares it with what the player really
 * got or paid. Promise::add turns pictures and numbers into a range for each item, and opens
 * chests to count their contents. The difference of two results of readOwnedAmounts gives the
 * received amounts, which findFaults checks against these ranges. Both sides must use the same
 * item numbers: runes of all colours count as one item, and so do cards of heroes whom the offer
 * doesn't name.
 */
#include "tests/play/promises.h"

#include <ostream>
#include <regex>
#include <utility>

#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "engine/toolkit/component.h"
#include "tests/numbers_in.h"
#include "tests/play/play_test.h"
#include "tests/play/shown_prices.h"
#include "tests/server/owned_items.h"

namespace {

constexpr int experience = 1, gold = 2, gems = 3, firstRune = 4, lastRune = 7, runes = 16, guildCoins = 18;
constexpr int commonCards = 11, rareCards = 12, legendCards = 13;
constexpr int allCards = -1;  // no item: stands for the cards of all heroes together

// Adds the experience of the finished levels, so that a new level doesn't look like a loss. With
// 50 at level 3, and 100 and 200 for levels 1 and 2, the total is 350.
int totalExperience(const GC_User_Data_Rspd& player) {
    int sum = player.exp;
    for (int level = 1; level < player.level; ++level) sum += BaseconfigManager::Instance().GetLevelConfig(level)->exp;
    return sum;
}

std::string textOf(const engine::ui::Widget& widget) {
    const auto* button = dynamic_cast<const engine::ui::Component*>(&widget);
    const engine::ui::Widget* title = button ? button->child("title") : nullptr;
    return shownText(title ? *title : widget);
}

std::string withoutScheme(const std::string& url) {
    constexpr std::string_view scheme = "ui://";
    return url.starts_with(scheme) ? url.substr(scheme.size()) : url;
}

// Returns the address of the first picture in a text.
std::string pictureIn(const std::string& text) {
    static const std::regex pictures("<img src='([^']*)'");
    std::smatch found;
    return std::regex_search(text, found, pictures) ? std::string(found[1]) : "";
}

bool isChest(const std::string& picture) {
    return picture.find("Chest/") != std::string::npos || picture.ends_with("/sign_info");
}

// Returns the item that a picture shows, or 0 if there is none. Not for chests, as several have the same picture.
int itemInPicture(const std::string& url) {
    // Built at the first call, so the item tables must be loaded by then. emplace keeps what is
    // there already: the three fixed pictures win over the tables, and of items with the same icon
    // the first one counts.
    static const std::map<std::string, int> items = [] {
        std::map<std::string, int> all = {{"common/gold", gold}, {"common/gem", gems}, {"common/hero_card", allCards}};
        for (const Itemconfig* row : ItemconfigManager::Instance().GetAllConfig())
            for (const std::string& icon : {UIHepler::GetItemBigIcon(row->ID), UIHepler::GetItemSmallIcon(row->ID)})
                all.emplace(withoutScheme(icon), row->ID);
        return all;
    }();
    const std::string picture = withoutScheme(url);
    if (picture.starts_with("Shop/gold")) return gold;
    if (picture.starts_with("Shop/gems")) return gems;
    if (picture.starts_with("common/rune_")) return runes;
    const auto item = items.find(picture);
    return item == items.end() ? 0 : item->second;
}

std::string nameOf(int item) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item);
    return item == allCards ? "cards" : std::to_string(item) + (row ? " (" + row->name + ")" : "");
}

// Returns the item that stands for any cards of this hero's quality, or 0 if the item isn't a hero.
int cardsLike(int hero) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(hero);
    // Quality counts from 1: quality 2 gives 11 + 2 - 1 = 12, the rare cards.
    return row && row->type == E_ItemType::HERO ? commonCards + row->quality - 1 : 0;
}

}  // namespace

Amounts readOwnedAmounts(TestGame& game) {
    // Asks the server instead of the client, so that a wrong display can't hide what the player
    // really has.
    TestClient sameAccount = connectAsSamePlayer(game);
    Amounts all = ownedItems(sameAccount);
    const GC_User_Data_Rspd player = sameAccount.data();
    all[experience] = totalExperience(player);
    all[guildCoins] = player.guildCoin;
    const RuneData& own = player.runeData;
    all[runes] = own.spriteRed + own.spriteGreen + own.spriteBlue + own.spriteYellow;
    return all;
}

Amounts difference(const Amounts& now, const Amounts& before) {
    Amounts change = now;
    // An item that is missing in `now` starts at 0 and becomes negative: 5 before and none now
    // gives -5.
    for (const auto& [item, count] : before) change[item] -= count;
    std::erase_if(change, [](const auto& one) { return one.second == 0; });
    return change;
}

// ---- Reading the screen

std::vector<int> numbersOn(const TestGame& game, const std::string& path) {
    return game.shows(path) ? numbersWithoutMarkup(textOf(*game.find(path))) : std::vector<int>();
}

// Returns the number in a text, or both numbers of a range such as "40 - 60". In a price such as "25/20", the second
// number counts; the first one is what the player has. An empty text stands for one item.
Promise::Range Promise::readNumber(const std::string& text) {
    if (text.empty()) return {1, 1};
    const std::vector<int> numbers = numbersWithoutMarkup(text);
    if (numbers.empty()) return {};
    static const std::regex ownedAndPrice("[0-9]/[0-9]");
    if (std::regex_search(text, ownedAndPrice)) return {numbers.back(), numbers.back()};
    const bool isRange = text.find(" - ") != std::string::npos;
    return {numbers.front(), isRange ? numbers.back() : numbers.front()};
}

// The cells are collected in `shown` first, because only after the last one is it known whether
// the window has a sum of all cards. A negative `times` makes the amounts a price for findFaults.
void Promise::add(TestGame& game, const std::string& place, const std::vector<Cell>& cells, int times) {
    std::map<int, Range> shown;
    for (const Cell& cell : cells) {
        const std::string number = place + "/" + cell.number;
        const std::string sign = cell.picture.empty() ? number : place + "/" + cell.picture;
        if (!game.shows(sign) || !(cell.number.empty() || game.shows(number))) continue;
        std::string text = cell.number.empty() ? "" : textOf(*game.find(number));
        std::string picture = game.find(sign)->icon();
        if (cell.picture.empty() && cell.item == 0) {
            picture = pictureIn(text);
            // Without a picture in the text, find returns npos and the whole text goes; the cell
            // is then skipped below.
            text.erase(0, text.find("<img"));  // the number comes after the picture
        }
        if (picture.empty() && cell.item == 0) continue;
        Range count = readNumber(text);
        if (isChest(picture)) {
            const bool isButton = game.find(sign)->touchable();
            EXPECT_TRUE(game.tap(isButton ? sign : place) && game.shows("BoxInfoView"))
                << "a tap on the chest must show what is inside";
            for (const int rank : numbersOn(game, "BoxInfoView/ranktitle"))
                EXPECT_LE(rank, gameDataPorx::inst()._data.rankMax) << "the player can get this chest now";
            // The contents count once for each chest, instead of the chest itself. Two chests with
            // 40 to 60 gold each add 80 to 120 gold.
            add(game, "BoxInfoView", chestContents, times * count.least);
            ShopSys::inst().HideBoxInfoView(false);
            game.run(0.1);
            continue;
        }
        const int item = cell.item != 0 ? cell.item : itemInPicture(picture);
        EXPECT_NE(item, 0) << "no item has the picture " << picture << " of " << sign;
        // A maximum promises nothing for certain, so the least is 0, and the percentages below
        // leave it so.
        if (cell.isMaximum) count.least = 0;
        if (!cell.percent.empty())
            for (const int percent : numbersOn(game, place + "/" + cell.percent)) {
                // Several percentages build on each other: 100 with 10 and 20 percent becomes 110
                // and then 132.
                count.least += count.least * percent / 100;
                count.most += count.most * percent / 100;
            }
        shown[item].least += count.least;
        shown[item].most += count.most;
    }
    // Where a window counts all cards, the numbers of rare and legendary cards are parts of this sum.
    const bool hasSum = shown.contains(allCards);
    for (const auto& [item, count] : shown) {
        const bool isAnyCard = item >= commonCards && item <= legendCards;
        // These minimums are kept even where a sum covers the cards: 20 cards in all, with 5 rare
        // and 1 legendary, promise 20 cards with at least 5 rare and 1 legendary among them.
        // Without a sum, the three kinds are added up instead.
        if (item == rareCards || item == legendCards) m_betterCards[item] += times * count.least;
        if (isAnyCard && hasSum) continue;
        Range& sum = m_items[isAnyCard ? allCards : item >= firstRune && item <= lastRune ? runes : item];
        sum.least += times * count.least;
        sum.most += times * count.most;
    }
}

// ---- Comparing

std::string Promise::Range::text() const {
    return std::to_string(least) + (least == most ? "" : " to " + std::to_string(most));
}

void PrintTo(const Promise& promise, std::ostream* out) {
    for (const auto& [item, count] : promise.m_items) *out << count.text() << " of " << nameOf(item) << "; ";
    for (const auto& [item, least] : promise.m_betterCards)
        *out << "at least " << least << " of " << nameOf(item) << "; ";
}

std::vector<std::string> Promise::findFaults(Amounts received) const {
    // Cards of heroes whom the offer doesn't name count together.
    Amounts cards;
    for (auto& [item, count] : received)
        if (const int kind = cardsLike(item); kind != 0 && !m_items.contains(item)) {
            // The count by quality is kept for the check of the better cards. The hero's own count
            // becomes 0, so that the cards aren't also reported as unexpected. 3 cards of a rare
            // hero give 3 under 12 and 3 under allCards.
            cards[kind] += count;
            cards[allCards] += std::exchange(count, 0);
        }
    if (cards[allCards] != 0) received[allCards] = cards[allCards];
    // Promised items that didn't come must be compared too, so they get a count of 0; existing
    // counts stay.
    for (const auto& [item, count] : m_items) received.try_emplace(item, 0);
    std::vector<std::string> faults;
    for (const auto& [item, count] : received) {
        const auto promise = m_items.find(item);
        // What the screen didn't mention gets an empty range, so unexpected gains and costs are
        // faults too.
        const Range range = promise == m_items.end() ? Range() : promise->second;
        if (count >= range.least && count <= range.most) continue;
        // Prices are negative on both sides and change their sign for the message: -20 against -25
        // says that 20 were asked and 25 paid.
        const bool isPrice = range.least < 0 || count < 0;
        faults.push_back(isPrice ? "the screen asked for " + std::to_string(-range.least) + " of " + nameOf(item) +
                                       ", but the player paid " + std::to_string(-count)
                                 : "the screen promised " + range.text() + " of " + nameOf(item) +
                                       ", but the player got " + std::to_string(count));
    }
    // More good cards than promised are fine, so only the minimum is checked.
    for (const auto& [item, least] : m_betterCards)
        if (cards[item] < least)
            faults.push_back("the screen promised at least " + std::to_string(least) + " of " + nameOf(item) +
                             ", but the player got " + std::to_string(cards[item]));
    return faults;
}
