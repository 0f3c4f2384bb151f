#pragma once

#include "common/enums.h"

// The platform and the operating system that the client reports to the server.
struct SDKUtil {
    static EPlatform GetCurrPlatform() { return EPlatform::Quell; }
    static EOsType GetCurrOSType() { return EOsType::Android; }
};
