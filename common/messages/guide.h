#pragma once

#include "common/wire/message.h"

struct CG_User_SetGuide_Rqst : Request<10113> {
    int guideId = 0;     // main line: the new step; group guide: row's step + 1
    int guideGroup = 0;  // guide group; 1 = main line
    FIELDS(CG_User_SetGuide_Rqst, guideId, guideGroup)
};

struct GC_User_SetGuide_Rspd : Reply<10114> {
    FIELDS(GC_User_SetGuide_Rspd)
};

struct GuideData {
    int guideGroup = 0;  // guide group; 1 = main line
    int guideId = 0;     // stored position of the group
    FIELDS(GuideData, guideGroup, guideId)
};
