/*
 * Copies the rule tables into arrays indexed by id minus the first id, so that skill() and buff()
 * need no search.
 */
#include "server/fight/fight_constants.h"

namespace fight {

FightConstants::FightConstants(const Rulebook& rules, const Team& first, const Team& second)
    : teams{first, second},
      extraTimeAfter(rules.extraTimeAfter),
      extraRounds(rules.extraRounds),
      extraPercent(rules.extraPercent),
      skillLine(rules.skillLine),
      shortestLine(rules.shortestLine),
      wildPercent(rules.wildPercent) {
    // An id below firstSkill wraps to a huge index and is skipped. Id 30063 gets index 62; index
    // 63 keeps its defaults for unknown ids.
    for (const auto& [id, row] : rules.skills)
        if (const size_t index = static_cast<size_t>(id - firstSkill); index < skills.size() - 1)
            skills[index] = {row.colour, row.target, row.range,    row.range_value, ERoundEventType{row.type},
                             row.buffid, row.value,  row.time != 0};
    for (const auto& [id, row] : rules.buffs)
        if (const size_t index = static_cast<size_t>(id - firstBuff); index < buffs.size())
            buffs[index] = {row.effect_value, row.last};
    for (const auto& [id, row] : rules.heroes)
        if (row.atkType != 0) passiveHeroes.push_back(id);
}

}  // namespace fight
