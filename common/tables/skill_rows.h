/*
 * Holds the rows of the tables for skills, buffs and talents, as plain data that the COLUMNS lists
 * connect to the csv columns. Code elsewhere refers to these rows by id: a hero's row names its
 * skill that way, and skill_names.h lists the ids of skills and buffs with special code. An id in
 * the data therefore cannot change alone.
 */
#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

// Zero is a real type here, so a row that was never filled looks like an Asset talent.
enum class E_TalentType { Asset = 0, Fight = 1, Support = 2 };

// A row of skill_mobile.csv.
struct SkillConfig {
    // The number that Heroconfig::skill refers to.
    int ID = 0;
    std::string name;
    // A plain number, while Heroconfig has E_HeroColor for its colour.
    int colour = 0;
    std::string describle;
    int target = 0;
    int range = 0;
    int range_value = 0;
    int time = 0;
    int type = 0;
    int buffid = 0;
    // For example, 150 on a hero with 200 hit points gives a strength of 300.
    int value = 0;  // strength, in percent of the hit points of the hero who casts it
    std::string icon;
    std::string resource;
    std::string resource2;
    std::string sound_skill_cast;
    std::string yell;
    std::string sound_skill_hit;
    int skill_action = 0;
    std::string orientation;
    std::string features;

    COLUMNS(SkillConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("colour(v:u)", colour),
            COLUMN("describe(v:s)", describle), COLUMN("target(v:u)", target), COLUMN("range(v:u)", range),
            COLUMN("range_value(v:u)", range_value), COLUMN("time(v:u)", time), COLUMN("type(v:u)", type),
            COLUMN("buffid(v:u)", buffid), COLUMN("value(v:u)", value), COLUMN("icon(v:s)", icon),
            COLUMN("resource(v:s)", resource), COLUMN("resource2(v:s)", resource2),
            COLUMN("sound_skill_cast(v:s)", sound_skill_cast), COLUMN("yell(v:s)", yell),
            COLUMN("sound_skill_hit(v:s)", sound_skill_hit), COLUMN("skill_action(v:u)", skill_action),
            COLUMN("orientation(v:s)", orientation), COLUMN("features(v:s)", features))
};

// A row of buff_mobile.csv.
struct Buffconfig {
    // Buffs with special code are found by the constants in BuffId, which have to match this
    // column.
    int ID = 0;
    std::string name;
    std::string describe;
    int type = 0;
    int effect = 0;
    int effect_value = 0;
    int last = 0;
    std::string icon;
    std::string resource;
    std::string sound_buff;

    COLUMNS(Buffconfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("describe(v:s)", describe),
            COLUMN("type(v:u)", type), COLUMN("effect(v:u)", effect), COLUMN("effect_value(v:u)", effect_value),
            COLUMN("last(v:u)", last), COLUMN("icon(v:s)", icon), COLUMN("resource(v:s)", resource),
            COLUMN("sound_buff(v:s)", sound_buff))
};

// A row of talent_mobile.csv.
struct TalentConfig {
    int ID = 0;
    std::string name;
    std::string describe;
    int maxlevel = 0;
    // Dividing by 10 gives the row and the remainder gives the column, which leaves room for
    // columns up to 9.
    int position = 0;  // row and column on the talent page: 31 is row 3, column 1
    E_TalentType type = E_TalentType::Asset;
    int effect = 0;
    // A list, whereas a buff has a single effect_value.
    std::vector<int> effect_value;
    int last = 0;
    int condition = 0;
    int condition2 = 0;  // talent points for each level
    std::string icon;

    COLUMNS(TalentConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("describe(v:s)", describe),
            COLUMN("maxlevel(v:i)", maxlevel), COLUMN("position(v:i)", position), COLUMN("type(v:i)", type),
            COLUMN("effect(v:i)", effect), COLUMN("effect_value(list:u)", effect_value), COLUMN("last(v:i)", last),
            COLUMN("condition(v:i)", condition), COLUMN("condition2(v:i)", condition2), COLUMN("icon(v:s)", icon))
};
