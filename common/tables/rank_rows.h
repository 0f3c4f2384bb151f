#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

// A row of rank_mobile.csv: a rank that players reach with cups.
struct Rankconfig {
    int ID = 0;
    int rank = 0;
    int cup = 0;  // cups that the player needs
    std::string name;
    std::string resource;
    int gold = 0;             // reward for reaching the rank
    std::vector<int> unlock;  // ids of the heroes who can be won from this rank on
    int gift = 0;
    std::vector<int> shop_chest;
    int task_chest = 0;
    std::vector<int> preview_chest;  // ids of the chests that fights give at this rank: wood, iron, gold
    std::string battlemap;
    int group = 0;  // number of the league
    std::string group_name;
    std::string group_resource;  // the league's icon in the UI package "common"
    int ai_heroes_floor1 = 0;    // the lobby warns players whose heroes are weaker than on this level
    int ai_base_floor = 0;       // the lobby also warns players below this level

    COLUMNS(Rankconfig, COLUMN("ID(k:u)", ID), COLUMN("rank(v:u)", rank), COLUMN("cup(v:u)", cup),
            COLUMN("name(v:s)", name), COLUMN("resource(v:s)", resource), COLUMN("gold(v:u)", gold),
            COLUMN("unlock(list:u)", unlock), COLUMN("gift(v:u)", gift), COLUMN("shop_chest(list:u)", shop_chest),
            COLUMN("task_chest(v:u)", task_chest), COLUMN("preview_chest(list:u)", preview_chest),
            COLUMN("battlemap(v:s)", battlemap), COLUMN("group(v:u)", group), COLUMN("group_name(v:s)", group_name),
            COLUMN("group_resource(v:s)", group_resource), COLUMN("ai_heroes_floor1(v:u)", ai_heroes_floor1),
            COLUMN("ai_base_floor(v:u)", ai_base_floor))
};

// A row of base_mobile.csv: what a player level gives.
struct Baseconfig {
    int ID = 0;
    int level = 0;
    int health_point = 0;  // of the player's base in fights
    int stone_max = 0;     // fights give no runes beyond this number, which counts for each colour
    std::string dec;
    int exp = 0;  // experience to the next level; 0: there is none

    COLUMNS(Baseconfig, COLUMN("id(k:u)", ID), COLUMN("level(v:u)", level), COLUMN("health_point(v:u)", health_point),
            COLUMN("stone_max(v:u)", stone_max), COLUMN("dec(v:s)", dec), COLUMN("exp(v:u)", exp))
};

// A row of goldcar_mobile.csv: a level of the gold mine.
struct GoldCarconfig {
    int ID = 0;
    int level = 0;
    int type = 0;
    int value = 0;  // gold per hour
    int max = 0;    // gold that the mine can hold
    std::string dec;
    int cost_stone = 0;  // runes of each colour for the next level
    int cost_gold = 0;   // gold for the next level; 0: there is none

    COLUMNS(GoldCarconfig, COLUMN("id(k:u)", ID), COLUMN("level(v:u)", level), COLUMN("type(v:u)", type),
            COLUMN("value(v:u)", value), COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec),
            COLUMN("cost_stone(v:u)", cost_stone), COLUMN("cost_gold(v:u)", cost_gold))
};

// A row of gloryroad_mobile.csv: a reward for reaching a number of cups.
struct gloryroadconfig {
    int ID = 0;
    int value = 0;  // cups that the player needs
    int rank = 0;   // the client shows the reward next to this rank
    int item_id = 0;
    int item_sum = 0;

    COLUMNS(gloryroadconfig, COLUMN("id(k:u)", ID), COLUMN("value(v:u)", value), COLUMN("rank(v:u)", rank),
            COLUMN("item_id(v:u)", item_id), COLUMN("item_sum(v:u)", item_sum))
};
