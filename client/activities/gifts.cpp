// Gifts: the subscribers' chest, the day's gift and those on the road of cups.
#include "client/activities/activity_proxy.h"

void ActivityProxy::ListenForGifts() {}

void ActivityProxy::OpenFreeChest() {
    PATCHABLE(ActivityProxy::OpenFreeChest);
    CG_Activity_FreeChest_Rqst().Send(0);
}

void ActivityProxy::GetWeekDailyGiftReward() {
    PATCHABLE(ActivityProxy::GetWeekDailyGiftReward);
    CG_Activity_DailyGiftReward_Rqst().Send(0);
}

void ActivityProxy::ClaimRoadReward(int id) {
    PATCHABLE(ActivityProxy::ClaimRoadReward, id);
    CG_Activity_GloryRoadReward_Rqst request;
    request.id = id;
    request.Send(0);
}
