#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

struct Rankconfig {
    int ID = 0;
    int rank = 0;
    int cup = 0;  // cups at which this rank is reached
    std::string name;
    std::string resource;
    int gold = 0;             // gold shown as the reward of reaching the rank
    std::vector<int> unlock;  // ids of the heroes that become available at this rank
    int gift = 0;
    std::vector<int> shop_chest;
    int task_chest = 0;
    std::vector<int> preview_chest;  // chest ids shown in the rank reward window
    std::string battlemap;
    int group = 0;  // id of the ranking group the rank belongs to
    std::string group_name;
    std::string group_resource;  // icon of that group in the UI package "common"
    int ai_heroes_floor1 = 0;
    int ai_base_floor = 0;  // player level used as the floor of the same warning

    COLUMNS(Rankconfig, COLUMN("ID(k:u)", ID), COLUMN("rank(v:u)", rank), COLUMN("cup(v:u)", cup),
            COLUMN("name(v:s)", name), COLUMN("resource(v:s)", resource), COLUMN("gold(v:u)", gold),
            COLUMN("unlock(list:u)", unlock), COLUMN("gift(v:u)", gift), COLUMN("shop_chest(list:u)", shop_chest),
            COLUMN("task_chest(v:u)", task_chest), COLUMN("preview_chest(list:u)", preview_chest),
            COLUMN("battlemap(v:s)", battlemap), COLUMN("group(v:u)", group), COLUMN("group_name(v:s)", group_name),
            COLUMN("group_resource(v:s)", group_resource), COLUMN("ai_heroes_floor1(v:u)", ai_heroes_floor1),
            COLUMN("ai_base_floor(v:u)", ai_base_floor))
};

struct Baseconfig {
    int ID = 0;
    int level = 0;
    int health_point = 0;  // hit points of the player's base at this level
    int stone_max = 0;     // fights bring runes up to so many of each colour
    std::string dec;
    int exp = 0;

    COLUMNS(Baseconfig, COLUMN("id(k:u)", ID), COLUMN("level(v:u)", level), COLUMN("health_point(v:u)", health_point),
            COLUMN("stone_max(v:u)", stone_max), COLUMN("dec(v:s)", dec), COLUMN("exp(v:u)", exp))
};

struct GoldCarconfig {
    int ID = 0;
    int level = 0;
    int type = 0;
    int value = 0;
    int max = 0;
    std::string dec;
    int cost_stone = 0;
    int cost_gold = 0;  // gold needed to raise the mine from this level

    COLUMNS(GoldCarconfig, COLUMN("id(k:u)", ID), COLUMN("level(v:u)", level), COLUMN("type(v:u)", type),
            COLUMN("value(v:u)", value), COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec),
            COLUMN("cost_stone(v:u)", cost_stone), COLUMN("cost_gold(v:u)", cost_gold))
};

struct gloryroadconfig {
    int ID = 0;
    int value = 0;  // cups needed for the reward
    int rank = 0;   // rank level under which the reward is shown
    int item_id = 0;
    int item_sum = 0;

    COLUMNS(gloryroadconfig, COLUMN("id(k:u)", ID), COLUMN("value(v:u)", value), COLUMN("rank(v:u)", rank),
            COLUMN("item_id(v:u)", item_id), COLUMN("item_sum(v:u)", item_sum))
};
