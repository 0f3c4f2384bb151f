#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

enum class E_GuideTriggerType { NONE = 0, COMPLETE_LAST_STEP = 1, ACHIEVE_RANK = 2 };

// A row of guide_mobile.csv: a step of the tutorial.
struct GuideConfig {
    int ID = 0;
    int group = 0;
    int step = 0;  // number in its group, from 1
    E_GuideTriggerType type = E_GuideTriggerType::NONE;
    int type_value = 0;  // the rank for ACHIEVE_RANK
    std::string desc;
    int tips = 0;    // 1: the text is shown
    int tipPos = 0;  // place of the text: 0 below, 1 above, 2 between, 3 at the bottom
    int arrow = 0;   // 1: the pointing hand is shown
    std::string uiName;
    std::string targetName;
    int arrowDirection = 0;  // 0: the hand is above the target, 1: at its corner
    int border = 0;
    int nextID = 0;
    int special = 0;
    int mask = 0;  // 1: everything but the target is dark
    int pressNum = 0;
    std::string rectArea;
    std::string posOffset;  // position of the hole in the mask, such as "10_20"; "0_0": on the target
    std::string scaleDirection;

    COLUMNS(GuideConfig, COLUMN("id(k:u)", ID), COLUMN("group(v:u)", group), COLUMN("step(v:u)", step),
            COLUMN("type(v:u)", type), COLUMN("value(v:u)", type_value), COLUMN("desc(v:s)", desc),
            COLUMN("tips(v:u)", tips), COLUMN("tipPos(v:u)", tipPos), COLUMN("arrow(v:u)", arrow),
            COLUMN("uiName(v:s)", uiName), COLUMN("targetName(v:s)", targetName),
            COLUMN("arrowDirection(v:u)", arrowDirection), COLUMN("border(v:u)", border), COLUMN("nextID(v:u)", nextID),
            COLUMN("special(v:u)", special), COLUMN("mask(v:u)", mask), COLUMN("pressNum(v:u)", pressNum),
            COLUMN("rectArea(v:s)", rectArea), COLUMN("posOffset(v:s)", posOffset),
            COLUMN("scaleDirection(v:s)", scaleDirection))
};

// A row of guideboard_mobile.csv: a piece of the opening fight, in the order in which the pieces appear.
struct GuideBoardConfig {
    int ID = 0;
    std::string position;
    int type = 0;  // colour of the piece
    int tag = 0;
    int skillid = 0;

    COLUMNS(GuideBoardConfig, COLUMN("id(k:u)", ID), COLUMN("position(v:s)", position), COLUMN("type(v:u)", type),
            COLUMN("tag(v:u)", tag), COLUMN("skillID(v:u)", skillid))
};
