#include "client/activities/activity_sys.h"

void ActivitySys::OnEnter() {
    PATCHABLE(ActivitySys::OnEnter);
    ListenForOffers();
    ListenForGifts();
    ListenForChallenges();
}

void ActivitySys::Forget() {
    PATCHABLE(ActivitySys::Forget);
    ForgetOffers();
    isFightOver = isWin = false;
}

void ActivitySys::ListenForGifts() {}

void ActivitySys::OpenLotteryView(ELotteryType type) {}
