/*
 * Builds hero records from the hero table and the inventory, and answers what a level costs and
 * how strong a team is. GetHeroInfoData() copies the table row, then UpdateHeroInfoData() adds the
 * player's progress. NextLevelCost() relies on the stored rank, so a record has to be updated
 * after the inventory changes, before anyone asks for its cost.
 */
#include "client/heroes/hero_data.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/heroes/talent_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_hepler.h"

HeroRef HeroInfoData::GetHeroInfoData(int heroId) {
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(heroId);
    if (!row) return nullptr;
    const auto hero = std::make_shared<HeroInfoData>();
    hero->ID = row->ID;
    hero->name = UIHepler::GetString(row->name);
    hero->colour = row->colour;
    hero->quality = row->quality;
    hero->limit_rank = row->limit_rank;
    hero->power_base = row->power_base;
    hero->power_add = row->power_add;
    hero->describe = UIHepler::GetString(row->describe);
    hero->skill = row->skill;
    hero->icon = row->icon;
    hero->resource = row->resource;
    hero->resource2 = row->resource2;
    hero->UpdateHeroInfoData();
    return hero;
}

void HeroInfoData::UpdateHeroInfoData() {
    const OneItem* item = ItemProxy::inst().GetItemData(ID);
    // The rank is set first because the power is looked up with it.
    rank = item ? item->level : 0;
    combat = item ? HeroconfigManager::Instance().GetHeroCombat(ID, rank) : 0;
}

HeroLevelCost HeroInfoData::NextLevelCost() const {
    constexpr int levelDiscount = 3;  // number of the talent effect that makes levels cheaper
    HeroLevelCost cost = LevelUpconfigManager::Instance().GetCost(ID, rank);
    // The discount is worked out from the full price and lowers just the gold: with a price of
    // 1000 and a bonus of 100, the cost is 900, and cards and runes stay the same.
    cost.gold -= TalentProxy::inst().BonusOf(levelDiscount, cost.gold);
    return cost;
}

int HeroInfoData::ExperienceOfRise(int heroId, int level) {
    constexpr int experienceBonus = 27;  // number of the talent effect that adds experience
    const int experience = LevelUpconfigManager::Instance().GetLevelUpExp(heroId, level);
    return experience + TalentProxy::inst().BonusOf(experienceBonus, experience);
}

bool HeroInfoData::CheckLevelUp() const {
    const OneItem* item = ItemProxy::inst().GetItemData(ID);
    if (!item) return false;
    const HeroLevelCost cost = NextLevelCost();
    const gameDataPorx& player = gameDataPorx::inst();
    // A cost of 0 cards stands for no further level. Without that test a hero at the top would
    // pass, since any count is at least 0.
    return cost.cards > 0 && item->count >= cost.cards && player._data.coin >= cost.gold &&
           player.GetRuneCountByColor(colour) >= cost.runes;
}

// All four colours get an entry even when the hero is null, and CheckTeamFull() depends on it: it
// looks for null entries, not for missing ones.
HeroTeamData::HeroTeamData(HeroRef green, HeroRef red, HeroRef blue, HeroRef yellow)
    : heroes{{E_HeroColor::GREEN, std::move(green)},
             {E_HeroColor::RED, std::move(red)},
             {E_HeroColor::BLUE, std::move(blue)},
             {E_HeroColor::YELLOW, std::move(yellow)}} {}

// The delegated constructor creates the four empty places first, so colours absent from the list
// remain as null.
HeroTeamData::HeroTeamData(const std::vector<HeroRef>& heroesData) : HeroTeamData(nullptr, nullptr, nullptr, nullptr) {
    for (const HeroRef& hero : heroesData)
        if (hero) heroes[hero->colour] = hero;
}

bool HeroTeamData::CheckTeamFull() const {
    return std::ranges::all_of(heroes, [](const auto& place) { return place.second != nullptr; });
}

int HeroTeamData::GetTeamPower() const {
    int power = 0;
    for (const auto& [colour, hero] : heroes)
        if (hero) power += hero->combat;
    return power;
}

// A new team is assigned instead of clearing the map, because CheckTeamFull() would return true
// for a map without entries.
void HeroTeamData::ClearTeam() {
    *this = HeroTeamData();
}
