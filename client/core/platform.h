#pragma once

enum class EPlatform { Test = 0, Google = 1, Ios = 2, Vantrel = 10, VantrelIos = 11, Quell = 20, QuellIos = 21 };
enum class EOsType { None = 0, Android = 1, Ios = 2 };

// What this build runs on.
struct SDKUtil {
    static EPlatform GetCurrPlatform() { return EPlatform::Quell; }
    static EOsType GetCurrOSType() { return EOsType::Android; }
};
