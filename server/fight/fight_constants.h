#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "common/round/records.h"
#include "server/fight/rulebook.h"
#include "server/fight/state.h"

namespace fight {

// Effects of talents on a fight. The numbers are those of the talent table.
enum class Talent {
    BaseHp = 11,
    BaseArmour,
    BaseRepair,
    FirstHero,
    LongLine,
    VeryLongLine,
    HeroDamage,
    BaseDamage,
    DamageWhenLosing
};

struct Team {
    struct Hero {
        int id = 0, power = 1, skill = 0;
    };
    std::array<Hero, 5> heroes;                       // by colour
    std::array<int, 20> talentPercent{}, talentId{};  // by the number of the Talent
    int strikePercent = 100;
    std::string userId;

    int talentPercentOf(Talent talent) const { return talentPercent[static_cast<size_t>(talent)]; }
    // Returns what a talent adds to an amount: at least 1, or 0 if the player doesn't have the talent.
    int talentBonus(Talent talent, int amount) const {
        return static_cast<int>((static_cast<int64_t>(amount) * talentPercentOf(talent) + 99) / 100);
    }
};

constexpr int firstSkill = 30001;

// The rules and teams, which don't change during a fight. Arrays make them fast, as bots simulate many rounds.
struct FightConstants {
    // A row of the skill table. The second line of this table explains `target` and `range`.
    struct Skill {
        int colour = 0, target = 0, range = 0, count = 0;
        ERoundEventType event{};
        int buff = 0, percent = 0;
        bool isCastLate = false;  // cast after the skills that strengthen the hero
    };
    struct Buff {
        int percent = 0, turns = 0;
    };
    FightConstants(const Rulebook& rules, const Team& first, const Team& second);

    Team teams[2];
    std::array<Skill, 64> skills;  // the last one does nothing; it stands for unknown ids
    std::array<Buff, lastBuff - firstBuff + 1> buffs;
    std::vector<int> passiveHeroes;  // ids of heroes that attack only with skills
    int extraTimeAfter, extraRounds, extraPercent, skillLine, shortestLine, wildPercent;

    const Skill& skill(int id) const {
        return skills[std::min(static_cast<size_t>(id - firstSkill), skills.size() - 1)];
    }
    const Buff& buff(int id) const { return buffs[static_cast<size_t>(id - firstBuff)]; }
};

}  // namespace fight
