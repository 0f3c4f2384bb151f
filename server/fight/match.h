#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "common/round/records.h"
#include "server/fight/rulebook.h"
#include "server/fight/state.h"

namespace fight {

// What a talent changes in a fight, as numbered in the talent table.
enum class Talent {
    BaseHp = 11,
    BaseArmour,
    BaseMends,
    FirstHero,
    LongLine,
    VeryLongLine,
    StrikeHeroes,
    StrikeBase,
    StrikeWhenLosing
};

struct Team {
    struct Hero {
        int id = 0, power = 1, skill = 0;
    };
    std::array<Hero, 5> heroes;                       // by colour
    std::array<int, 20> talentPercent{}, talentId{};  // by Talent
    int strikePercent = 100;
    std::string userId;

    int talent(Talent one) const { return talentPercent[static_cast<size_t>(one)]; }
    // What a talent adds to an amount. Even the smallest is felt.
    int gain(Talent one, int amount) const {
        return static_cast<int>((static_cast<int64_t>(amount) * talent(one) + 99) / 100);
    }
};

constexpr int firstSkill = 30001;

// What stays the same during a fight, laid out for the many rounds that bots try.
struct Match {
    // A row of the skill table, whose comment line tells what target and range mean.
    struct Skill {
        int colour = 0, target = 0, range = 0, count = 0;
        ERoundEventType event{};
        int buff = 0, percent = 0;
        bool isLate = false;  // cast after those that prepare the hero
    };
    struct Buff {
        int percent = 0, turns = 0;
    };
    Match(const Rulebook& rules, const Team& first, const Team& second);

    Team teams[2];
    std::array<Skill, 64> skills;  // the last one does nothing
    std::array<Buff, lastBuff - firstBuff + 1> buffs;
    std::vector<int> idlers;  // heroes that never attack by themselves
    int extraTimeAfter, extraRounds, extraPercent, skillLine, shortestLine, wildPercent;

    const Skill& skill(int id) const {
        return skills[std::min(static_cast<size_t>(id - firstSkill), skills.size() - 1)];
    }
    const Buff& buff(int id) const { return buffs[static_cast<size_t>(id - firstBuff)]; }
};

}  // namespace fight
