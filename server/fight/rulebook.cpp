/*
 * Turns the text of the design tables into the maps, lists and numbers that fights look up. The
 * constructor reads each table once through `read`; afterwards power and baseHpAt answer from
 * memory and tolerate levels outside the table.
 */
#include "server/fight/rulebook.h"

#include <algorithm>

namespace fight {

namespace {

struct ParameterRow {
    int id = 0, value = 0;
    COLUMNS(ParameterRow, COLUMN("id(k:u)", id), COLUMN("val(v:u)", value))
};

template <class Row>
std::map<int, Row> readRowsById(const std::string& text) {
    std::map<int, Row> all;
    // If an id occurs twice, emplace keeps the first row.
    for (Row& row : readRows<Row>(text)) all.emplace(row.ID, std::move(row));
    return all;
}

}  // namespace

Rulebook::Rulebook(const std::function<std::string(const std::string&)>& read)
    : heroes(readRowsById<Heroconfig>(read("hero_mobile"))),
      skills(readRowsById<SkillConfig>(read("skill_mobile"))),
      buffs(readRowsById<Buffconfig>(read("buff_mobile"))),
      talents(readRowsById<TalentConfig>(read("talent_mobile"))),
      ranks(readRows<Rankconfig>(read("rank_mobile"))),
      avatars(readRows<HeadPortraitConfig>(read("headportrait_mobile"))) {
    for (const Baseconfig& row : readRows<Baseconfig>(read("base_mobile"))) baseHp.push_back(row.health_point);
    // Parameters that the table lacks keep their defaults from the header, as does `extraRounds`,
    // which has no id here.
    const std::map<int, int*> valuesById = {
        {50008, &extraTimeAfter}, {50009, &extraPercent},      {50010, &skillLine},   {50011, &shortestLine},
        {50012, &wildPercent},    {50014, &missedTurnsToLose}, {50334, &cupsForLevel}};
    for (const ParameterRow& row : readRows<ParameterRow>(read("worldpar_mobile")))
        if (const auto found = valuesById.find(row.id); found != valuesById.end()) *found->second = row.value;
}

int Rulebook::power(int heroId, int level) const {
    const auto hero = heroes.find(heroId);
    if (hero == heroes.end() || hero->second.power_add.empty()) return 1;
    const std::vector<int>& powers = hero->second.power_add;
    // Levels start from 1 and are limited to the table: with three entries, level 0 reads the
    // first and level 7 the third.
    return powers[static_cast<size_t>(std::clamp(level, 1, static_cast<int>(powers.size())) - 1)];
}

int Rulebook::baseHpAt(int level) const {
    if (baseHp.empty()) return 1;
    return baseHp[static_cast<size_t>(std::clamp(level, 1, static_cast<int>(baseHp.size())) - 1)];
}

}  // namespace fight
