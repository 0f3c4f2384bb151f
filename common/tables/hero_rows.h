#pragma once

#include <string>
#include <vector>

#include "common/enums.h"
#include "common/tables/column.h"

// A row of hero_mobile.csv.
struct Heroconfig {
    int ID = 0;
    std::string name;
    E_HeroColor colour = E_HeroColor::NONE;
    int quality = 0;
    int limit_rank = 0;          // rank from which players can win the hero
    int power_base = 0;          // power shown until the player owns the hero
    std::vector<int> power_add;  // power at level 1, 2, 3...
    std::string describe;
    int skill = 0;  // id in skill_mobile.csv
    std::string icon;
    std::string resource;
    std::string resource2;
    int flight = 0;
    int evil = 0;
    std::string sound_atk;
    std::string sound_hit;
    std::string sound_death;
    int atkType = 0;          // 1: the hero only attacks with skills
    std::string sound_stand;  // played when the hero appears on the board
    int is_standBy = 0;       // 1: the hero poses after an attack

    COLUMNS(Heroconfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("colour(v:u)", colour),
            COLUMN("quality(v:u)", quality), COLUMN("limit_rank(v:u)", limit_rank),
            COLUMN("power_base(v:u)", power_base), COLUMN("power_add(list:u)", power_add),
            COLUMN("describe(v:s)", describe), COLUMN("skill(v:u)", skill), COLUMN("icon(v:s)", icon),
            COLUMN("resource(v:s)", resource), COLUMN("resource2(v:s)", resource2), COLUMN("flight(v:i)", flight),
            COLUMN("evil(v:i)", evil), COLUMN("sound_atk(v:s)", sound_atk), COLUMN("sound_atk_hit(v:s)", sound_hit),
            COLUMN("sound_death(v:s)", sound_death), COLUMN("rage(v:i)", atkType),
            COLUMN("sond_standby(v:s)", sound_stand), COLUMN("is_standby(v:u)", is_standBy))
};

// A row of levelupcost_mobile.csv: what the levels of a hero cost.
struct LevelUpConfig {
    int ID = 0;
    std::string name;
    std::vector<int> level[21];  // cards, gold and runes to the next level; level[0] is for a hero on level 1
    int exp[20] = {};            // experience that the player gets for the same step

    COLUMNS(LevelUpConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("level1(list:u)", level[0]),
            COLUMN("level2(list:u)", level[1]), COLUMN("level3(list:u)", level[2]), COLUMN("level4(list:u)", level[3]),
            COLUMN("level5(list:u)", level[4]), COLUMN("level6(list:u)", level[5]), COLUMN("level7(list:u)", level[6]),
            COLUMN("level8(list:u)", level[7]), COLUMN("level9(list:u)", level[8]), COLUMN("level10(list:u)", level[9]),
            COLUMN("level11(list:u)", level[10]), COLUMN("level12(list:u)", level[11]),
            COLUMN("level13(list:u)", level[12]), COLUMN("level14(list:u)", level[13]),
            COLUMN("level15(list:u)", level[14]), COLUMN("level16(list:u)", level[15]),
            COLUMN("level17(list:u)", level[16]), COLUMN("level18(list:u)", level[17]),
            COLUMN("level19(list:u)", level[18]), COLUMN("level20(list:u)", level[19]),
            COLUMN("level21(list:u)", level[20]), COLUMN("exp1(v:u)", exp[0]), COLUMN("exp2(v:u)", exp[1]),
            COLUMN("exp3(v:u)", exp[2]), COLUMN("exp4(v:u)", exp[3]), COLUMN("exp5(v:u)", exp[4]),
            COLUMN("exp6(v:u)", exp[5]), COLUMN("exp7(v:u)", exp[6]), COLUMN("exp8(v:u)", exp[7]),
            COLUMN("exp9(v:u)", exp[8]), COLUMN("exp10(v:u)", exp[9]), COLUMN("exp11(v:u)", exp[10]),
            COLUMN("exp12(v:u)", exp[11]), COLUMN("exp13(v:u)", exp[12]), COLUMN("exp14(v:u)", exp[13]),
            COLUMN("exp15(v:u)", exp[14]), COLUMN("exp16(v:u)", exp[15]), COLUMN("exp17(v:u)", exp[16]),
            COLUMN("exp18(v:u)", exp[17]), COLUMN("exp19(v:u)", exp[18]), COLUMN("exp20(v:u)", exp[19]))
};

// A row of trial_mobile.csv: one stage of a hero's trials, which are training fights against the server.
struct TrialConfig {
    int id = 0;
    int hero = 0;  // id of the hero on trial
    E_HeroColor hero_colour = E_HeroColor::NONE;
    std::string name;
    int card1_lv = 0;   // level of the opponent's heroes of quality 1
    int card2_lv = 0;   // the same for quality 2
    int card3_lv = 0;   // the same for quality 3
    int base_lv = 0;    // player level of the opponent
    int reward_id = 0;  // item id
    int sum = 0;
    int stage = 0;         // from 1
    int power_demand = 0;  // power that the hero needs

    COLUMNS(TrialConfig, COLUMN("id(k:u)", id), COLUMN("hero(v:u)", hero), COLUMN("hero_colour(v:u)", hero_colour),
            COLUMN("name(v:s)", name), COLUMN("card1_lv(v:u)", card1_lv), COLUMN("card2_lv(v:u)", card2_lv),
            COLUMN("card3_lv(v:u)", card3_lv), COLUMN("base_lv(v:u)", base_lv), COLUMN("reward_id(v:u)", reward_id),
            COLUMN("sum(v:u)", sum), COLUMN("stage(v:u)", stage), COLUMN("power_demand(v:u)", power_demand))
};
