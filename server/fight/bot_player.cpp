/*
 * Turns a rank and a seed into a complete opponent: name, cups, avatar, frame, base level and a
 * hero for each colour. One Dice, seeded once, passes through the helpers in a fixed order, so the
 * same rules and arguments give the same bot. Adding, removing or reordering a roll changes what
 * is drawn after it.
 */
#include <algorithm>

#include "server/fight/bot.h"
#include "server/fight/state.h"

// Creates the names, avatars and teams of bots, similar to those of real players.
namespace fight {

namespace {

const char* const names[] = {
    "Mia",     "Theo",  "Juna",  "Old Ben", "Pepper",  "Kaito",   "Lotte",   "Marek", "Noor",      "Sam T",
    "Biscuit", "Ines",  "Otto",  "Yuki",    "Hanna B", "Luca",    "Tilda",   "Rook",  "Amira",     "Gus",
    "Nana Jo", "Felix", "Moss",  "Pia",     "Dario",   "Wren",    "Big Al",  "Elif",  "Jonas",     "Cleo",
    "Tomek",   "Sunny", "Marla", "Finn",    "Zora",    "Uncle P", "Rosa",    "Bo",    "Katya",     "Hugo",
    "Mango",   "Selma", "Ravi",  "Dot",     "Anton",   "Lin Lin", "Emre",    "Greta", "Captain K", "Nils",
    "Olive",   "Paolo", "Vera",  "Toast",   "Minh",    "Freya",   "Quentin", "Sis",   "Arlo",      "Bente"};

// Needs a list with at least one element, so both callers check for an empty list first. The
// result refers into that list.
template <class T>
const T& randomElement(const std::vector<T>& all, Dice& dice) {
    return all[static_cast<size_t>(dice.roll(static_cast<int>(all.size())))];
}

std::string randomName(Dice& dice) {
    const std::string name = names[dice.roll(static_cast<int>(std::size(names)))];
    // A quarter of the names end with a number, because players add one when a name is taken.
    const int ending = dice.roll(4);
    return ending == 0 ? name + std::to_string(1 + dice.roll(98)) : name;
}

// Heroes of higher ranks are chosen more often, because players like new heroes.
OneHero randomHero(const Rulebook& rules, int colour, const Rankconfig& rank, int extraLevels, Dice& dice) {
    // Each suitable hero gets 2 + limit_rank entries: three for limit_rank 1, ten for limit_rank
    // 8.
    std::vector<const Heroconfig*> chances;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour && hero.limit_rank <= rank.rank)
            chances.insert(chances.end(), static_cast<size_t>(2 + hero.limit_rank), &hero);
    if (chances.empty()) return {};
    const Heroconfig& hero = *randomElement(chances, dice);
    // Rarer heroes have a lower level, because players get fewer of their cards.
    const int highest = std::max(1, static_cast<int>(hero.power_add.size()));
    // With ai_heroes_floor1 at 6 and no extra levels, quality 1 gives level 6 and quality 3 gives
    // level 4; if power_add has only three entries, both become 3.
    return {.heroId = hero.ID, .level = std::clamp(rank.ai_heroes_floor1 + 1 - hero.quality + extraLevels, 1, highest)};
}

int randomAvatar(const Rulebook& rules, bool isFrame, int rank, Dice& dice) {
    std::vector<int> avatars;
    for (const HeadPortraitConfig& avatar : rules.avatars) {
        const bool isWonByPlaying = avatar.type != E_HeadUnlockType::GIFT && avatar.type != E_HeadUnlockType::MAZE;
        if ((avatar.is_frame != 0) == isFrame && avatar.limit_rk <= rank && isWonByPlaying)
            avatars.push_back(avatar.ID);
    }
    return avatars.empty() ? 0 : randomElement(avatars, dice);
}

}  // namespace

BotPlayer createBotPlayer(const Rulebook& rules, int rankLevel, uint64_t seed, int rivalCup) {
    Dice dice(seed);
    BotPlayer player{.name = randomName(dice)};
    if (rules.ranks.empty()) return player;
    const int index = std::clamp(rankLevel, 1, static_cast<int>(rules.ranks.size())) - 1;
    const Rankconfig& rank = rules.ranks[static_cast<size_t>(index)];
    const bool isTop = index + 1 == static_cast<int>(rules.ranks.size());
    // If the last rank starts at 3000 cups and the rival has 3500, cupsAboveRank is 500 and the
    // bot gets 3350 to 3649 cups, a range around the rival. A rival with 3100 gives 3000 to 3299,
    // because the range never begins below the rank.
    const int cupsAboveRank = isTop ? std::max(rivalCup - rank.cup, 0) : 0;
    const int lowestCups = rank.cup + std::max(cupsAboveRank - 150, 0);
    const int highestCups = isTop ? lowestCups + 300 : rules.ranks[static_cast<size_t>(index + 1)].cup;
    player.cup = lowestCups + dice.roll(std::max(1, highestCups - lowestCups));
    player.head = randomAvatar(rules, false, rank.rank, dice);
    player.headFrame = randomAvatar(rules, true, rank.rank, dice);
    // 500 cups above the rank with cupsForLevel at 100 add 5 levels to the base and, before the
    // clamp, to each hero.
    const int extraLevels = rules.cupsForLevel > 0 ? cupsAboveRank / rules.cupsForLevel : 0;
    player.participant.level = rank.ai_base_floor + extraLevels;
    for (int colour = 1; colour <= 4; ++colour)
        player.participant.heroes.push_back(randomHero(rules, colour, rank, extraLevels, dice));
    return player;
}

}  // namespace fight
