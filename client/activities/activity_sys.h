#pragma once

#include "client/core/system_registry.h"
#include "common/enums.h"

enum class EChallengeType;

// Drives the activity windows. The feature is still to come.
class ActivitySys : public TSingletonHotfix<ActivitySys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowChallengeView() {}
    void ShowChallengeInfoView(EMatchType type, bool isfightover, bool isWin) {}
    void ShowChallengeInfoView(EChallengeType type, bool isfightover, bool isWin) {}
    void ShowChallengeWinView() {}
    void ShowFirstChargeView(bool isAutoPop) {}
    void ShowDailyOfferView() {}
    void ShowLimitedChargeView(bool isAutoPop) {}
    void ShowRemainChargeView(bool isAutoPop) {}
    void ShowExtraGemView(bool isAutoPop) {}
};
