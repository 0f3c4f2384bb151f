#pragma once

#include "common/wire/message.h"

// The player has finished a step of the tutorial.
struct CG_User_SetGuide_Rqst : Request<10113, Repeated::Ignored> {
    int guideId = 0;     // the next step
    int guideGroup = 0;  // part of the tutorial: 1 is the main part, and each other one explains a feature
    FIELDS(CG_User_SetGuide_Rqst, guideId, guideGroup)
};

struct GC_User_SetGuide_Rspd : Reply<10114> {
    FIELDS(GC_User_SetGuide_Rspd)
};

// How far the player is in one part of the tutorial.
struct GuideData {
    int guideGroup = 0;  // as in CG_User_SetGuide_Rqst
    int guideId = 0;     // the next step
    FIELDS(GuideData, guideGroup, guideId)
};
