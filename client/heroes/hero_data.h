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

// Data of a hero: the row of the hero table, and the player's progress with the hero. The team and the collection share
// one record, so a change shows in both.
struct HeroInfoData {
    int ID = 0;
    std::string name;  // in the player's language, like `describe`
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
    int heroTrialLevel = 0;  // number of trials that the hero has passed
    int combat = 0;          // power; 0 if the player doesn't own the hero
    int rank = 0;            // level, not the player's rank; 0 if the player doesn't own the hero
    E_HeroState state = E_HeroState::None;
    int expeditionRemainTime = 0;  // seconds

    FIELDS(HeroInfoData, ID, name, colour, quality, limit_rank, power_base, power_add, describe, skill, icon, resource,
           resource2, heroTrialLevel, combat, rank, state, expeditionRemainTime)

    // Returns null if there is no such hero.
    static HeroRef GetHeroInfoData(int heroId);
    // Updates level and power from the inventory.
    void UpdateHeroInfoData();
    // Returns what the next level costs this player. Talents may have made it cheaper.
    HeroLevelCost NextLevelCost() const;
    // Returns how much experience the player gets when a hero of this level rises to the next one.
    static int ExperienceOfRise(int heroId, int level);
    // Whether the player has the cards, the gold and the runes for the next level.
    bool CheckLevelUp() const;
};

// A team with one hero of each colour. `heroes` has all four colours; null means that there is no hero.
struct HeroTeamData {
    std::map<E_HeroColor, HeroRef> heroes;

    HeroTeamData(HeroRef green, HeroRef red, HeroRef blue, HeroRef yellow);
    // If there are two heroes of the same colour, the later one is used.
    explicit HeroTeamData(const std::vector<HeroRef>& heroesData = {});
    bool CheckTeamFull() const;
    int GetTeamPower() const;
    void ClearTeam();
};

struct HeroModel {
    HeroTeamData battleTeam;
    std::map<int, HeroRef> heroes;  // all that the player owns
};
