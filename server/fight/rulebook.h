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

// The design tables that fights need. If designers change the tables, running fights keep their rulebook.
struct Rulebook {
    // `read` is a function that returns the text of a table, such as "hero_mobile".
    explicit Rulebook(const std::function<std::string(const std::string&)>& read);

    std::map<int, Heroconfig> heroes;
    std::map<int, SkillConfig> skills;
    std::map<int, Buffconfig> buffs;
    std::map<int, TalentConfig> talents;
    std::vector<int> baseHp;        // by player level, from 1
    std::vector<Rankconfig> ranks;  // from rank 1
    std::vector<HeadPortraitConfig> avatars;

    int extraTimeAfter = 20, extraRounds = 20, extraPercent = 25;
    int skillLine = 5, shortestLine = 3, wildPercent = 2;
    int missedTurnsToLose = 3;
    int cupsForLevel = 0;  // on the last rank, bots gain a level for this many more cups; 0: never

    // Returns how many hit points a summoned hero gets for each piece of the line.
    int power(int heroId, int level) const;
    int baseHpAt(int level) const;
};

}  // namespace fight
