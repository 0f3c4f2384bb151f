#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

struct taskConfig {
    int ID = 0;
    std::string name;
    std::string describe;
    int Type = 0;
    int target = 0;
    int Sum = 0;

    COLUMNS(taskConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("describe(v:s)", describe),
            COLUMN("type(v:u)", Type), COLUMN("target(v:u)", target), COLUMN("sum(v:u)", Sum))
};

struct AchieveConfig {
    int ID = 0;
    std::string name;
    std::string describe;
    int target = 0;  // 99: tied to the level package
    int sum = 0;
    int award = 0;
    int type = 0;

    COLUMNS(AchieveConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("describe(v:s)", describe),
            COLUMN("target(v:u)", target), COLUMN("sum(v:u)", sum), COLUMN("award(v:u)", award),
            COLUMN("type(v:u)", type))
};

struct ActivityTaskConfig {
    int id = 0;
    std::string describe;  // a pattern whose {0} is sum
    int target = 0;        // where the task's go button leads
    int sum = 0;           // target count
    int point = 0;         // activity points the task gives, shown as "+" and the number
    int limit = 0;

    COLUMNS(ActivityTaskConfig, COLUMN("id(k:u)", id), COLUMN("describe(v:s)", describe), COLUMN("target(v:u)", target),
            COLUMN("sum(v:u)", sum), COLUMN("point(v:u)", point), COLUMN("limit(v:u)", limit))
};

struct ActivityGiftConfig {
    int id = 0;
    int value = 0;  // activity points needed for the reward
    int rank = 0;
    std::string icon_atlas;
    std::string dec;
    int item_id = 0;
    int item_sum = 0;

    COLUMNS(ActivityGiftConfig, COLUMN("id(k:u)", id), COLUMN("value(v:u)", value), COLUMN("rank(v:u)", rank),
            COLUMN("icon_atlas(v:s)", icon_atlas), COLUMN("dec(v:s)", dec), COLUMN("item_id(v:u)", item_id),
            COLUMN("item_sum(v:u)", item_sum))
};

struct ExpeditionRewardConfig {
    int ID = 0;
    std::string reward;
    int type = 0;
    int number = 0;  // count of the reward shown on the task
    int star = 0;
    int refreshWeight = 0;
    int time = 0;  // duration in hours
    int power = 0;
    int cooldown = 0;
    int refreshPrice = 0;

    COLUMNS(ExpeditionRewardConfig, COLUMN("ID(k:u)", ID), COLUMN("reward(v:s)", reward), COLUMN("type(v:u)", type),
            COLUMN("number(v:u)", number), COLUMN("star(v:u)", star), COLUMN("refreshWeight(v:u)", refreshWeight),
            COLUMN("time(v:u)", time), COLUMN("power(v:u)", power), COLUMN("cooldown(v:u)", cooldown),
            COLUMN("refreshPrice(v:u)", refreshPrice))
};

struct ExpeditionLevelUpConfig {
    int ID = 0;
    int level = 0;
    int floorStars = 0;  // lowest star grade of the tasks offered at this level
    int upperStars = 0;
    int taskNumber = 0;
    int weight[6] = {};
    int levelupType = 0;
    int levelupNumber = 0;

    COLUMNS(ExpeditionLevelUpConfig, COLUMN("ID(k:u)", ID), COLUMN("level(v:u)", level),
            COLUMN("floorStars(v:u)", floorStars), COLUMN("upperStars(v:u)", upperStars),
            COLUMN("taskNumber(v:u)", taskNumber), COLUMN("weight1(v:u)", weight[0]), COLUMN("weight2(v:u)", weight[1]),
            COLUMN("weight3(v:u)", weight[2]), COLUMN("weight4(v:u)", weight[3]), COLUMN("weight5(v:u)", weight[4]),
            COLUMN("weight6(v:u)", weight[5]), COLUMN("levelupType(v:u)", levelupType),
            COLUMN("levelupNumber(v:u)", levelupNumber))
};
