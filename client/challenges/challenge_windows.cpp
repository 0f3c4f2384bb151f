// Opens the hall of challenges, the way into a run, its progress and its end.
#include "client/activities/activity_sys.h"

void ActivitySys::ListenForChallenges() {}

bool ActivitySys::CheckShowChallengeType(E_ChallengeOrderType type) {
    PATCHABLE(ActivitySys::CheckShowChallengeType, type);
    return false;
}
void ActivitySys::ShowChallengeView() {}
void ActivitySys::RefreshChallengeView() {}
void ActivitySys::ShowEnterChallengeView(EChallengeType type) {}
void ActivitySys::ShowEnterChallengeView(EMatchType type) {}
void ActivitySys::ShowChallengeModeDesView(EChallengeType type) {}
void ActivitySys::ShowChallengeCopyModeDesView(EMatchType type) {}
void ActivitySys::ShowChallengeInfoView(EChallengeType type, bool isfightover, bool isWin) {}
void ActivitySys::ShowChallengeInfoView(EMatchType type, bool isfightover, bool isWin) {}
void ActivitySys::ShowChallengeWinView() {}
