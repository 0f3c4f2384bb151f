#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/enums.h"
#include "engine/base/fields.h"

struct HeroLevelCost;
enum class E_HeroState { None = 0, ExpeditionDispatch = 1 };

struct HeroInfoData;
using HeroRef = std::shared_ptr<HeroInfoData>;

// A hero as the windows show him: his row of the hero table, and how far the player has brought him. The line-up and
// the collection share one record, so that what changes shows in both.
struct HeroInfoData {
    int ID = 0;
    std::string name;  // in the player's language, as describe
    E_HeroColor colour = E_HeroColor::NONE;
    int quality = 0;
    int limit_rank = 0;
    int power_base = 0;
    std::vector<int> power_add;  // power by level
    std::string describe;
    int skill = 0;
    std::string icon;
    std::string resource;
    std::string resource2;
    int heroTrialLevel = 0;  // trials he has passed
    int combat = 0;          // power; 0 for a hero that the player doesn't own, as his rank
    int rank = 0;            // his level
    E_HeroState state = E_HeroState::None;
    int expeditionRemainTime = 0;  // seconds

    FIELDS(HeroInfoData, ID, name, colour, quality, limit_rank, power_base, power_add, describe, skill, icon, resource,
           resource2, heroTrialLevel, combat, rank, state, expeditionRemainTime)

    // Null for an id without a hero.
    static HeroRef GetHeroInfoData(int heroId);
    // Level and power again from the inventory.
    void UpdateHeroInfoData();
    // What it takes from this player, whose talents may make it cheaper.
    HeroLevelCost NextLevelCost() const;
    // What the player learns from a hero's rise to the level after this one.
    static int ExperienceOfRise(int heroId, int level);
    // Whether the player has the cards, the gold and the runes for the next level.
    bool CheckLevelUp() const;
};

// One hero of each colour. A colour without a hero is there too, as null.
struct HeroTeamData {
    std::map<E_HeroColor, HeroRef> heroes;

    HeroTeamData(HeroRef green, HeroRef red, HeroRef blue, HeroRef yellow);
    // Of two heroes of one colour the later one counts.
    explicit HeroTeamData(const std::vector<HeroRef>& heroesData = {});
    bool CheckTeamFull() const;
    int GetTeamPower() const;
    void ClearTeam();
};

struct HeroModel {
    HeroTeamData battleTeam;
    std::map<int, HeroRef> heroes;  // all that the player owns
};
