// What the player asks of offers, and what their answers change.
#include "client/activities/activity_proxy.h"

void ActivityProxy::ListenForOffers() {}

void ActivityProxy::GetDailyReward() {
    PATCHABLE(ActivityProxy::GetDailyReward);
    CG_Activity_DayReward_Rqst().Send(0);
}

void ActivityProxy::ActivitySelectHero(int id, int heroId) {
    PATCHABLE(ActivityProxy::ActivitySelectHero, id, heroId);
    CG_Activity_SelectHero_Rqst request;
    request.id = id;
    request.selectedHeroId = heroId;
    request.Send(0);
}

void ActivityProxy::LimitedTimePackageResetRqst() {
    PATCHABLE(ActivityProxy::LimitedTimePackageResetRqst);
    CG_Activity_LimitedTimePackageReset_Rqst().Send(1);
}

void ActivityProxy::LimitWeekPackageButRqst(int packageId) {
    PATCHABLE(ActivityProxy::LimitWeekPackageButRqst, packageId);
    CG_Activity_GemPackageBuy_Rqst request;
    request.packageId = packageId;
    request.Send(0);
}
