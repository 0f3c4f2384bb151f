#include "client/rewards/chest_cards.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/player/game_data_porx.h"
#include "engine/base/format.h"

GuaranteedCards GuaranteedCards::In(const chestConfig& chest) {
    const auto isOpen = [rank = gameDataPorx::inst()._data.rankMax](E_HeroQulity quality) {
        return std::ranges::any_of(HeroconfigManager::Instance().GetAllConfig(), [&](const Heroconfig* hero) {
            return hero->quality == static_cast<int>(quality) && hero->limit_rank <= rank;
        });
    };
    if (!isOpen(E_HeroQulity::Rare)) return {};
    if (!isOpen(E_HeroQulity::Legend)) return {chest.contain_q2 + chest.contain_q3, 0};
    return {chest.contain_q2, chest.contain_q3};
}

std::string RanksOfChest(const chestConfig& chest) {
    int last = 0;
    for (const Rankconfig* rank : RankconfigManager::Instance().GetAllConfig())
        if (std::ranges::count(rank->preview_chest, chest.ID) > 0) last = std::max(last, rank->ID);
    return last > chest.limit_rk ? engine::format("{0}–{1}", chest.limit_rk, last) : std::to_string(chest.limit_rk);
}
