#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

// A row of events_mobile.csv: a reward of a timed challenge mode.
struct Eventsconfig {
    int ID = 0;
    int type = 0;     // the mode, as in EventsBannerConfig
    int victory = 0;  // wins that the player needs
    std::string reward;
    int reward_type = 0;  // 1 item, 2 chest
    int itemID = 0;       // item id, or a chest's id minus 10100; see reward_type
    int number = 0;

    COLUMNS(Eventsconfig, COLUMN("ID(k:u)", ID), COLUMN("type(v:u)", type), COLUMN("victory(v:u)", victory),
            COLUMN("reward(v:s)", reward), COLUMN("reward_type(v:u)", reward_type), COLUMN("item_id(v:u)", itemID),
            COLUMN("number(v:u)", number))
};

// A row of eventsbanner_mobile.csv: how a timed challenge mode is shown.
struct EventsBannerConfig {
    int ID = 0;
    int type = 0;
    std::string name;
    std::string resource;  // banner picture in the UI package "common"
    std::string icon;      // picture in the same package

    COLUMNS(EventsBannerConfig, COLUMN("ID(k:u)", ID), COLUMN("type(v:u)", type), COLUMN("name(v:s)", name),
            COLUMN("resource(v:s)", resource), COLUMN("icon(v:s)", icon))
};
