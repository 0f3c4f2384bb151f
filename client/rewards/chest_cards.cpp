#include "client/rewards/chest_cards.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "engine/base/format.h"

// Returns whether the player's best rank allows a hero of this quality. With `needsCards`, heroes at the highest level
// don't count.
static bool canGetHero(int quality, bool needsCards) {
    return std::ranges::any_of(HeroconfigManager::Instance().GetAllConfig(), [&](const Heroconfig* hero) {
        const OneItem* owned = ItemProxy::inst().GetItemData(hero->ID);
        return hero->quality == quality && hero->limit_rank <= gameDataPorx::inst()._data.rankMax &&
               (!needsCards || LevelUpconfigManager::Instance().GetCost(hero->ID, owned ? owned->level : 1).cards > 0);
    });
}

// Returns the quality of the cards that the player gets instead of cards of this quality. The server has the same rule.
static E_HeroQulity usefulQuality(E_HeroQulity quality) {
    for (int lower = static_cast<int>(quality); lower >= static_cast<int>(E_HeroQulity::General); --lower)
        if (canGetHero(lower, true)) return static_cast<E_HeroQulity>(lower);
    return canGetHero(static_cast<int>(E_HeroQulity::Rare), false) ? E_HeroQulity::Rare : E_HeroQulity::General;
}

GuaranteedCards GuaranteedCards::In(const chestConfig& chest) {
    GuaranteedCards cards;
    const auto add = [&](E_HeroQulity quality, int count) {
        if (quality == E_HeroQulity::Rare) cards.rare += count;
        if (quality == E_HeroQulity::Legend) cards.legend += count;
    };
    add(usefulQuality(E_HeroQulity::Rare), chest.contain_q2);
    add(usefulQuality(E_HeroQulity::Legend), chest.contain_q3);
    return cards;
}

std::string RanksOfChest(const chestConfig& chest) {
    int last = 0;
    for (const Rankconfig* rank : RankconfigManager::Instance().GetAllConfig())
        if (std::ranges::count(rank->preview_chest, chest.ID) > 0) last = std::max(last, rank->ID);
    return last > chest.limit_rk ? engine::format("{0}–{1}", chest.limit_rk, last) : std::to_string(chest.limit_rk);
}
