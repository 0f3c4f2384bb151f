#pragma once

#include <map>
#include <optional>

#include "common/enums.h"
#include "common/messages/challenges.h"

struct chestConfig;
struct Eventsconfig;

// The entries in the list of challenges, in their order. From 6 on, they have the numbers of their match types.
enum class E_ChallengeOrderType {
    COMMON_CHALLENGE,
    FINAL_CHALLENGE,
    MIRROR_CHALLENGE,
    MYSTERY_CHALLENGE,
    CHOOSE_CHALLENGE,
    ExtraTime = 6,
    Activity1 = 13,
    Activity10 = 22,
    NUM = 23
};

// Returns the match type of a timed mode, or Fight for any other entry.
EMatchType matchTypeOf(E_ChallengeOrderType entry);

// One of the two permanent challenges. Its limits are parameters of the game.
struct ChallengeData {
    explicit ChallengeData(EChallengeType type = EChallengeType::None);

    bool opening = false;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    EChallengeType challengeType = EChallengeType::None;
    int winCount = 0, loseCount = 0;
    int runsLeft = 0;     // how many runs can still be started today
    int zeroChestId = 0;  // the chest for 0 wins; the chests for more wins have the next ids
    int unlockRank = 0;
    int fees = 0;  // gold
    int limitWinCount = 0, limitLoseCount = 0;
    int limitPower = 0, limitBaseLevel = 0, limitBaseHP = 0;

    // Returns null if there is no such chest.
    const chestConfig* GetChestCfgByWinCount(int wins) const;
};

// Returns the item that a chest contains besides gold and cards, or item 0 if there is none.
OneItem firstListedItem(const chestConfig* chest);

// Returns the item id of a prize in a timed mode. Chests have their own numbers there, which are converted.
int prizeItemId(const Eventsconfig& row);
// Returns whether the player can take a prize.
bool hasPrize(const GlobalChallengeActivity& mode);
bool isClaimable(const GlobalChallengeActivity& mode, int step);

struct ChallengeActivityData {
    bool opening = false;
    EChallengeType currentType = EChallengeType::None;  // the challenge that the player has started
    EMatchType curMathchType = EMatchType::Challenge;   // match type of the current or last fight
    // Replaced by each update, so don't keep pointers to them.
    std::optional<ChallengeData> commonChallenge, finalChallenge;
    std::map<EMatchType, GlobalChallengeActivity> newChallengeDatas;  // the timed modes
    int lotteryOpening = 0, lotteryFreeCount = 0;

    // Returns the number of modes that can be started for free.
    int redPointCount() const;
    // Returns null if the player has started no challenge.
    const ChallengeData* GetCurrentChallengeData() const { return GetChallengeDataByType(currentType); }
    const ChallengeData* GetChallengeDataByType(EChallengeType type) const;
    bool IsTimedMode(EMatchType type) const { return newChallengeDatas.contains(type); }
    // Returns null if the server hasn't sent this mode.
    const GlobalChallengeActivity* GetTimedMode(EMatchType type) const;
};
