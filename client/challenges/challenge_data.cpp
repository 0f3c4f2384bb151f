/*
 * Holds the rules for challenges: their limits, the ids of their chests and prizes, and which
 * prizes can be taken. The constructor fills a permanent challenge from the game's parameters,
 * while timed modes are looked up by match type in the data from the server. Whether a prize is
 * claimable follows from the wins and the list of steps already rewarded, so no separate flag has
 * to be kept up to date.
 */
#include "client/challenges/challenge_data.h"

#include <algorithm>

#include "client/config/event_config.h"
#include "client/config/item_config.h"
#include "client/config/world_par_config.h"
#include "client/rewards/chest_contents.h"

// The parameters with the limits, in the order of `fields` below.
static constexpr Parameter commonLimits[] = {Parameter{55}, Parameter{56}, Parameter{59}, Parameter{60},
                                             Parameter{61}, Parameter{62}, Parameter{66}},
                           finalLimits[] = {Parameter{67}, Parameter{68}, Parameter{71}, Parameter{72},
                                            Parameter{73}, Parameter{74}, Parameter{78}};

ChallengeData::ChallengeData(EChallengeType type) {
    if (type == EChallengeType::None) return;
    const auto& limits = type == EChallengeType::Final ? finalLimits : commonLimits;
    zeroChestId = type == EChallengeType::Final ? 19200 : 19100;
    // Each field is paired with the parameter at the same position: unlockRank gets parameter 55,
    // or 67 for the final challenge. A new field needs an entry at the same place in both tables.
    int* const fields[] = {&unlockRank,     &fees,        &limitLoseCount, &limitWinCount,
                           &limitBaseLevel, &limitBaseHP, &limitPower};
    for (size_t i = 0; i < std::size(fields); ++i) *fields[i] = valueOf(limits[i]);
}

const chestConfig* ChallengeData::GetChestCfgByWinCount(int wins) const {
    // Three wins in the common challenge give chest 19100 + 3 = 19103.
    return ChestconfigManager::Instance().GetConfig(zeroChestId + wins);
}

EMatchType matchTypeOf(E_ChallengeOrderType entry) {
    using enum E_ChallengeOrderType;
    const int number = static_cast<int>(entry);
    // These three entries lie one below their match types: MIRROR_CHALLENGE is 2 and becomes 3.
    if (entry >= MIRROR_CHALLENGE && entry <= CHOOSE_CHALLENGE) return static_cast<EMatchType>(number + 1);
    const bool isMode = entry == ExtraTime || (entry >= Activity1 && entry <= Activity10);
    // Both permanent challenges and the unused numbers between ExtraTime and Activity1 end up as
    // Fight.
    return isMode ? static_cast<EMatchType>(number) : EMatchType::Fight;
}

OneItem firstListedItem(const chestConfig* chest) {
    const std::vector<OneItem> items = chest ? otherItemsInChest(*chest) : std::vector<OneItem>();
    return items.empty() ? OneItem() : items.front();
}

int prizeItemId(const Eventsconfig& row) {
    constexpr int isChest = 2, firstChest = 10100;
    // A chest with itemID 5 becomes item 10105, while any other reward with itemID 5 stays item 5.
    return row.reward_type == isChest ? firstChest + row.itemID : row.itemID;
}

bool isClaimable(const GlobalChallengeActivity& mode, int step) {
    // Steps start at 1. Step 0 would pass this test even without a win, so callers must rule it
    // out.
    return step <= mode.winCount && std::ranges::count(mode.rewardIdList, step) == 0;
}

bool hasPrize(const GlobalChallengeActivity& mode) {
    for (int step = 1; step <= mode.winCountLimit; ++step)
        if (isClaimable(mode, step)) return true;
    return false;
}

const GlobalChallengeActivity* ChallengeActivityData::GetTimedMode(EMatchType type) const {
    const auto found = newChallengeDatas.find(type);
    return found == newChallengeDatas.end() ? nullptr : &found->second;
}

int ChallengeActivityData::redPointCount() const {
    return static_cast<int>(std::ranges::count_if(newChallengeDatas, [](const auto& entry) {
        const GlobalChallengeActivity& mode = entry.second;
        // A mode counts only if it is open, has no run in progress and costs no gems to start.
        return mode.opening == 1 && mode.challengeState == EChallengeState::NoChallenge && mode.startCostGem == 0;
    }));
}

const ChallengeData* ChallengeActivityData::GetChallengeDataByType(EChallengeType type) const {
    // If the final challenge is asked for but hasn't been set, the next line returns null, as the
    // type isn't Common either.
    if (type == EChallengeType::Final && finalChallenge) return &*finalChallenge;
    return type == EChallengeType::Common && commonChallenge ? &*commonChallenge : nullptr;
}
