// Requests and replies of challenges: start a run, and take its rewards.
#include "client/activities/activity_proxy.h"

// The replies to loading, starting and claiming are handled alike, because each brings the
// challenge data with it. A request therefore needs no handling of its own result.
void ActivityProxy::ListenForChallenges() {
    PATCHABLE(ActivityProxy::ListenForChallenges);
    m_listening.to(this, &ActivityProxy::ChallengeChanged<GC_Activity_ChallengeData_Rspd>);
    m_listening.to(this, &ActivityProxy::ChallengeChanged<GC_Activity_ChallengeStart_Rspd>);
    m_listening.to(this, &ActivityProxy::ChallengeChanged<GC_Activity_ChallengeReward_Rspd>);
    m_listening.to(this, &ActivityProxy::TimedModeChanged<GC_Activity_GlobalChallengeData_Rspd>);
    m_listening.to(this, &ActivityProxy::TimedModeChanged<GC_Activity_GlobalChallengeStart_Rspd>);
    m_listening.to(this, &ActivityProxy::TimedModeChanged<GC_Activity_GlobalChallengeReward_Rspd>);
}

// A template, so that the reply types need no common base; errorCode and challengeList are enough.
// A reply with an error leaves the stored data as it was.
template <class Reply>
void ActivityProxy::ChallengeChanged(const Reply& reply) {
    PATCHABLE(ActivityProxy::ChallengeChanged<Reply>, reply);
    if (reply.errorCode == 0) SetChallengeData(reply.challengeList);
}

template <class Reply>
void ActivityProxy::TimedModeChanged(const Reply& reply) {
    PATCHABLE(ActivityProxy::TimedModeChanged<Reply>, reply);
    if (reply.errorCode == 0) SetCopyChallengeData(reply.globalChallengeActivity);
}

void ActivityProxy::GetActivityChallengeData() {
    PATCHABLE(ActivityProxy::GetActivityChallengeData);
    CG_Activity_ChallengeData_Rqst().Send(0);
}

// Changes no local state. The run appears in the data once a successful reply has passed through
// ChallengeChanged.
void ActivityProxy::StartChallenge(EChallengeType type) {
    PATCHABLE(ActivityProxy::StartChallenge, type);
    CG_Activity_ChallengeStart_Rqst{.challengeType = type}.Send(0);
}

void ActivityProxy::ClaimRewardChallenge(EChallengeType type) {
    PATCHABLE(ActivityProxy::ClaimRewardChallenge, type);
    CG_Activity_ChallengeReward_Rqst{.challengeType = type}.Send(0);
}

void ActivityProxy::GlobalChallengeStartChallenge(EMatchType type) {
    PATCHABLE(ActivityProxy::GlobalChallengeStartChallenge, type);
    CG_Activity_GlobalChallengeStart_Rqst{.matchType = type}.Send(0);
}

// Here step goes out as the rewardId without any shift, so a caller that starts from a row index
// counted from 0 has to convert it first.
void ActivityProxy::GlobalChallengeRewardChallenge(EMatchType type, int step) {
    PATCHABLE(ActivityProxy::GlobalChallengeRewardChallenge, type, step);
    CG_Activity_GlobalChallengeReward_Rqst{.matchType = type, .rewardId = step}.Send(0);
}
