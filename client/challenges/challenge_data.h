#pragma once

#include <map>
#include <optional>

#include "common/enums.h"
#include "common/messages/challenges.h"

struct chestConfig;
struct Eventsconfig;

// The entries of the challenge hall, in their order. The timed modes above 4 have the numbers of their kind of fight.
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

// The kind of fight of a timed mode's entry; Fight for any other number.
EMatchType matchTypeOf(E_ChallengeOrderType entry);

// One of the two lasting challenges, with its limits from the world's parameters.
struct ChallengeData {
    explicit ChallengeData(EChallengeType type = EChallengeType::None);

    bool opening = false;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    EChallengeType challengeType = EChallengeType::None;
    int winCount = 0, loseCount = 0;
    int runsLeft = 0;     // that can be begun today
    int zeroChestId = 0;  // the chest for no win; the next ones follow it
    int unlockRank = 0;
    int fees = 0;  // gold
    int limitWinCount = 0, limitLoseCount = 0;
    int limitPower = 0, limitBaseLevel = 0, limitBaseHP = 0;

    // Null when there is none.
    const chestConfig* GetChestCfgByWinCount(int wins) const;
};

// What lies in a chest beside gold and cards; item 0 when there is nothing, or no such chest.
OneItem extraOf(const chestConfig* chest);

// The item that a prize of a timed mode brings, as icons know it.
int prizeOf(const Eventsconfig& row);
// Some win's prize waits for the player.
bool hasPrize(const GlobalChallengeActivity& mode);
bool isClaimable(const GlobalChallengeActivity& mode, int step);

struct ChallengeActivityData {
    bool opening = false;
    EChallengeType currentType = EChallengeType::None;  // with a run
    EMatchType curMathchType = EMatchType::Challenge;   // of the fight that runs, or was last
    // Made anew with each news; keep no pointer.
    std::optional<ChallengeData> commonChallenge, finalChallenge;
    std::map<EMatchType, GlobalChallengeActivity> newChallengeDatas;  // the timed modes
    int lotteryOpening = 0, lotteryFreeCount = 0;

    // Modes that could be begun for nothing.
    int redPointCount() const;
    // Null without a run.
    const ChallengeData* GetCurrentChallengeData() const { return GetChallengeDataByType(currentType); }
    const ChallengeData* GetChallengeDataByType(EChallengeType type) const;
    bool IsTimedMode(EMatchType type) const { return newChallengeDatas.contains(type); }
    // Null for a mode that nobody has told of.
    const GlobalChallengeActivity* GetTimedMode(EMatchType type) const;
};
