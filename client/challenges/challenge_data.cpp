#include "client/challenges/challenge_data.h"

#include <algorithm>

#include "client/config/item_config.h"
#include "client/config/world_par_config.h"

// In the order of the fields below.
static constexpr Parameter commonOnes[] = {Parameter{55}, Parameter{56}, Parameter{59}, Parameter{60},
                                           Parameter{61}, Parameter{62}, Parameter{66}},
                           finalOnes[] = {Parameter{67}, Parameter{68}, Parameter{71}, Parameter{72},
                                          Parameter{73}, Parameter{74}, Parameter{78}};

ChallengeData::ChallengeData(EChallengeType type) {
    if (type == EChallengeType::None) return;
    const auto& limits = type == EChallengeType::Final ? finalOnes : commonOnes;
    zeroChestId = type == EChallengeType::Final ? 19200 : 19100;
    int* const fields[] = {&unlockRank,     &fees,        &limitLoseCount, &limitWinCount,
                           &limitBaseLevel, &limitBaseHP, &limitPower};
    for (size_t i = 0; i < std::size(fields); ++i) *fields[i] = valueOf(limits[i]);
}

const chestConfig* ChallengeData::GetChestCfgByWinCount(int wins) const {
    return ChestconfigManager::Instance().GetConfig(zeroChestId + wins);
}

int ChallengeActivityData::redPointCount() const {
    return static_cast<int>(std::ranges::count_if(newChallengeDatas, [](const auto& entry) {
        const GlobalChallengeActivity& mode = entry.second;
        return mode.opening == 1 && mode.challengeState == EChallengeState::NoChallenge && mode.startCostGem == 0;
    }));
}

const ChallengeData* ChallengeActivityData::GetChallengeDataByType(EChallengeType type) const {
    if (type == EChallengeType::Final && finalChallenge) return &*finalChallenge;
    return type == EChallengeType::Common && commonChallenge ? &*commonChallenge : nullptr;
}
