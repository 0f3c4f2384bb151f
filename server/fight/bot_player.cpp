#include <algorithm>

#include "server/fight/bot.h"
#include "server/fight/state.h"

// Who sits at the other end: nobody to be suspicious of, and nobody to be afraid of.
namespace fight {

namespace {

const char* const names[] = {
    "Mia",     "Theo",  "Juna",  "Old Ben", "Pepper",  "Kaito",   "Lotte",   "Marek", "Noor",      "Sam T",
    "Biscuit", "Ines",  "Otto",  "Yuki",    "Hanna B", "Luca",    "Tilda",   "Rook",  "Amira",     "Gus",
    "Nana Jo", "Felix", "Moss",  "Pia",     "Dario",   "Wren",    "Big Al",  "Elif",  "Jonas",     "Cleo",
    "Tomek",   "Sunny", "Marla", "Finn",    "Zora",    "Uncle P", "Rosa",    "Bo",    "Katya",     "Hugo",
    "Mango",   "Selma", "Ravi",  "Dot",     "Anton",   "Lin Lin", "Emre",    "Greta", "Captain K", "Nils",
    "Olive",   "Paolo", "Vera",  "Toast",   "Minh",    "Freya",   "Quentin", "Sis",   "Arlo",      "Bente"};

template <class T>
const T& oneOf(const std::vector<T>& all, Dice& dice) {
    return all[static_cast<size_t>(dice.roll(static_cast<int>(all.size())))];
}

std::string anyName(Dice& dice) {
    const std::string name = names[dice.roll(static_cast<int>(std::size(names)))];
    // Many names are taken.
    const int ending = dice.roll(4);
    return ending == 0 ? name + std::to_string(1 + dice.roll(98)) : name;
}

// People like what they have just won, so heroes of the newer ranks come more often.
OneHero anyHero(const Rulebook& rules, int colour, const Rankconfig& rank, int more, Dice& dice) {
    std::vector<const Heroconfig*> chances;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour && hero.limit_rank <= rank.rank)
            chances.insert(chances.end(), static_cast<size_t>(2 + hero.limit_rank), &hero);
    if (chances.empty()) return {};
    const Heroconfig& hero = *oneOf(chances, dice);
    // Cards of the better heroes are rarer: they are as strong at a lower level.
    const int highest = std::max(1, static_cast<int>(hero.power_add.size()));
    return {.heroId = hero.ID, .level = std::clamp(rank.ai_heroes_floor1 + 1 - hero.quality + more, 1, highest)};
}

int anyFace(const Rulebook& rules, bool isFrame, int rank, Dice& dice) {
    std::vector<int> faces;
    for (const HeadPortraitConfig& face : rules.faces) {
        const bool isFromFights = face.type != E_HeadUnlockType::GIFT && face.type != E_HeadUnlockType::MAZE;
        if ((face.is_frame != 0) == isFrame && face.limit_rk <= rank && isFromFights) faces.push_back(face.ID);
    }
    return faces.empty() ? 0 : oneOf(faces, dice);
}

}  // namespace

BotPlayer botPlayer(const Rulebook& rules, int rankLevel, uint64_t seed, int rivalCup) {
    Dice dice(seed);
    BotPlayer player{.name = anyName(dice)};
    if (rules.ranks.empty()) return player;
    const int index = std::clamp(rankLevel, 1, static_cast<int>(rules.ranks.size())) - 1;
    const Rankconfig& rank = rules.ranks[static_cast<size_t>(index)];
    const bool isTop = index + 1 == static_cast<int>(rules.ranks.size());
    const int above = isTop ? std::max(rivalCup - rank.cup, 0) : 0;
    const int least = rank.cup + std::max(above - 150, 0);
    const int most = isTop ? least + 300 : rules.ranks[static_cast<size_t>(index + 1)].cup;
    player.cup = least + dice.roll(std::max(1, most - least));
    player.head = anyFace(rules, false, rank.rank, dice);
    player.headFrame = anyFace(rules, true, rank.rank, dice);
    const int more = rules.cupsForLevel > 0 ? above / rules.cupsForLevel : 0;
    player.fighter.level = rank.ai_base_floor + more;
    for (int colour = 1; colour <= 4; ++colour)
        player.fighter.heroes.push_back(anyHero(rules, colour, rank, more, dice));
    return player;
}

}  // namespace fight
