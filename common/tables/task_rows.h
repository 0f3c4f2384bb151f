#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

// A row of task_mobile.csv.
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

// A row of achievement_mobile.csv.
struct AchieveConfig {
    int ID = 0;
    std::string name;
    std::string describe;
    int target = 0;  // what the player has to do; 99: reach a player level, which only pays with the level package
    int sum = 0;
    int award = 0;
    int type = 0;

    COLUMNS(AchieveConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("describe(v:s)", describe),
            COLUMN("target(v:u)", target), COLUMN("sum(v:u)", sum), COLUMN("award(v:u)", award),
            COLUMN("type(v:u)", type))
};

// A row of activitytask_mobile.csv: a daily task.
struct ActivityTaskConfig {
    int id = 0;
    std::string describe;  // "{0}" stands for `sum`
    int target = 0;        // the window that the task's button opens
    int sum = 0;           // how often the player has to do it
    int point = 0;         // points that the player gets
    int limit = 0;

    COLUMNS(ActivityTaskConfig, COLUMN("id(k:u)", id), COLUMN("describe(v:s)", describe), COLUMN("target(v:u)", target),
            COLUMN("sum(v:u)", sum), COLUMN("point(v:u)", point), COLUMN("limit(v:u)", limit))
};

// A row of activitygift_mobile.csv: a reward for the points that daily tasks give.
struct ActivityGiftConfig {
    int id = 0;
    int value = 0;  // points that the player needs on one day
    int rank = 0;
    std::string icon_atlas;
    std::string dec;
    int item_id = 0;
    int item_sum = 0;

    COLUMNS(ActivityGiftConfig, COLUMN("id(k:u)", id), COLUMN("value(v:u)", value), COLUMN("rank(v:u)", rank),
            COLUMN("icon_atlas(v:s)", icon_atlas), COLUMN("dec(v:s)", dec), COLUMN("item_id(v:u)", item_id),
            COLUMN("item_sum(v:u)", item_sum))
};

// A row of expeditionreward_mobile.csv: an expedition.
struct ExpeditionRewardConfig {
    int ID = 0;
    std::string reward;
    int type = 0;
    int number = 0;  // amount of the reward
    int star = 0;
    int refreshWeight = 0;
    int time = 0;  // hours
    int power = 0;
    int cooldown = 0;
    int refreshPrice = 0;

    COLUMNS(ExpeditionRewardConfig, COLUMN("ID(k:u)", ID), COLUMN("reward(v:s)", reward), COLUMN("type(v:u)", type),
            COLUMN("number(v:u)", number), COLUMN("star(v:u)", star), COLUMN("refreshWeight(v:u)", refreshWeight),
            COLUMN("time(v:u)", time), COLUMN("power(v:u)", power), COLUMN("cooldown(v:u)", cooldown),
            COLUMN("refreshPrice(v:u)", refreshPrice))
};

// A row of expeditionlevelup_mobile.csv: which expeditions are offered on a level.
struct ExpeditionLevelUpConfig {
    int ID = 0;
    int level = 0;
    int floorStars = 0;  // fewest stars of the expeditions on offer
    int upperStars = 0;
    int taskNumber = 0;
    int weight[6] = {};     // chance of 1, 2... 6 stars, in percent
    int levelupType = 0;    // stars that an expedition needs to count for the next level
    int levelupNumber = 0;  // number of such expeditions for the next level; 0: there is none

    COLUMNS(ExpeditionLevelUpConfig, COLUMN("ID(k:u)", ID), COLUMN("level(v:u)", level),
            COLUMN("floorStars(v:u)", floorStars), COLUMN("upperStars(v:u)", upperStars),
            COLUMN("taskNumber(v:u)", taskNumber), COLUMN("weight1(v:u)", weight[0]), COLUMN("weight2(v:u)", weight[1]),
            COLUMN("weight3(v:u)", weight[2]), COLUMN("weight4(v:u)", weight[3]), COLUMN("weight5(v:u)", weight[4]),
            COLUMN("weight6(v:u)", weight[5]), COLUMN("levelupType(v:u)", levelupType),
            COLUMN("levelupNumber(v:u)", levelupNumber))
};
