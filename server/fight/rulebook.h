#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/tables/hero_rows.h"
#include "common/tables/item_rows.h"
#include "common/tables/rank_rows.h"
#include "common/tables/skill_rows.h"

namespace fight {

// What the design tables say about fights. A running fight keeps the book that it began with, whatever designers save.
struct Rulebook {
    // `read` gives a table's text by its name: "hero_mobile".
    explicit Rulebook(const std::function<std::string(const std::string&)>& read);

    std::map<int, Heroconfig> heroes;
    std::map<int, SkillConfig> skills;
    std::map<int, Buffconfig> buffs;
    std::map<int, TalentConfig> talents;
    std::vector<int> baseHp;        // by player level, from 1
    std::vector<Rankconfig> ranks;  // from rank 1
    std::vector<HeadPortraitConfig> faces;

    int extraTimeAfter = 20, extraRounds = 20, extraPercent = 25;
    int skillLine = 5, shortestLine = 3, wildPercent = 2;
    int missedTurnsToLose = 3;
    int cupsForLevel = 0;  // above the last rank bots gain a level for so many; 0: never

    // Hit points that a hero brings for each piece of its line.
    int power(int heroId, int level) const;
    int baseHpAt(int level) const;
};

}  // namespace fight
