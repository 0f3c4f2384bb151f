// Runs of challenges: begun, fought, and paid at their end.
#include "client/activities/activity_proxy.h"

void ActivityProxy::ListenForChallenges() {}

void ActivityProxy::GetActivityChallengeData() {
    PATCHABLE(ActivityProxy::GetActivityChallengeData);
    CG_Activity_ChallengeData_Rqst().Send(0);
}

void ActivityProxy::StartChallenge(EChallengeType type) {
    PATCHABLE(ActivityProxy::StartChallenge, type);
    CG_Activity_ChallengeStart_Rqst request;
    request.challengeType = type;
    request.Send(0);
}

void ActivityProxy::ClaimRewardChallenge(EChallengeType type) {
    PATCHABLE(ActivityProxy::ClaimRewardChallenge, type);
    CG_Activity_ChallengeReward_Rqst request;
    request.challengeType = type;
    request.Send(0);
}

void ActivityProxy::GlobalChallengeStartChallenge(EMatchType type) {
    PATCHABLE(ActivityProxy::GlobalChallengeStartChallenge, type);
    CG_Activity_GlobalChallengeStart_Rqst request;
    request.matchType = type;
    request.Send(0);
}

void ActivityProxy::GlobalChallengeRewardChallenge(EMatchType type, int step) {
    PATCHABLE(ActivityProxy::GlobalChallengeRewardChallenge, type, step);
    CG_Activity_GlobalChallengeReward_Rqst request;
    request.matchType = type;
    request.rewardId = step;
    request.Send(0);
}
