#pragma once

#include "common/enums.h"

// What this build runs on.
struct SDKUtil {
    static EPlatform GetCurrPlatform() { return EPlatform::Quell; }
    static EOsType GetCurrOSType() { return EOsType::Android; }
};
