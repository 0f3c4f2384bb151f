#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

struct Eventsconfig {
    int ID = 0;
    int type = 0;
    int victory = 0;  // the win count at which this reward is reached
    std::string reward;
    int reward_type = 0;
    int itemID = 0;  // reward item (or chest number, see reward_type)
    int number = 0;

    COLUMNS(Eventsconfig, COLUMN("ID(k:u)", ID), COLUMN("type(v:u)", type), COLUMN("victory(v:u)", victory),
            COLUMN("reward(v:s)", reward), COLUMN("reward_type(v:u)", reward_type), COLUMN("item_id(v:u)", itemID),
            COLUMN("number(v:u)", number))
};

struct EventsBannerConfig {
    int ID = 0;
    int type = 0;
    std::string name;
    std::string resource;  // name of the mode's banner picture in the common UI package
    std::string icon;      // name of the mode's icon in the same package, same address form

    COLUMNS(EventsBannerConfig, COLUMN("ID(k:u)", ID), COLUMN("type(v:u)", type), COLUMN("name(v:s)", name),
            COLUMN("resource(v:s)", resource), COLUMN("icon(v:s)", icon))
};
