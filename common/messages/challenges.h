/*
 * Declares the state of two kinds of challenges and the messages that carry it. Common and Final
 * travel together in a ChallengeList, and a request picks one of them by EChallengeType. A timed
 * mode travels alone in a GlobalChallengeActivity and is picked by EMatchType. Each start or
 * reward reply carries the state record again beside its own result. A reply's number is that of
 * its request plus one, such as 11714 and 11715.
 */
#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

// Common and Final are two challenges that are always open. In a run, the player fights until a certain number of wins
// or losses, and gets a chest for the wins.
enum class EChallengeType { None, Common, Final };
// EndChallenge: the run is over, and the player can take the reward.
enum class EChallengeState { NoChallenge, InChallenge, EndChallenge };

// Unlike GlobalChallengeActivity, this record has no limits for wins or losses, so a reader can't
// work out from the counts whether a run has ended and must go by challengeState.
struct Challenge {
    int opening = 0;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    // Starts as None even inside a ChallengeList. The place in commonChallenge or finalChallenge
    // doesn't set it, so whoever fills the record has to.
    EChallengeType challengeType = EChallengeType::None;
    int challengeCount = 0;  // runs that the player has begun today
    int winCount = 0;        // in this run
    int loseCount = 0;       // in this run
    // As in all records here, FIELDS repeats every member in the order of declaration. A new
    // member has to be added to both, because the macro sees only the names that it is given.
    FIELDS(Challenge, opening, challengeState, challengeType, challengeCount, winCount, loseCount)
};

// The two challenges are fixed members and not a vector, so a further always-open challenge would
// need a member here as well as a value in EChallengeType. The record also carries the state of
// the lucky wheels, which therefore comes with every reply that holds this list.
struct ChallengeList {
    int opening = 0;
    Challenge commonChallenge;
    Challenge finalChallenge;
    int lotteryOpening = 0;  // 1: the lucky wheels are open for the player
    int freeDraw = 0;        // free draws left on the common lucky wheel
    FIELDS(ChallengeList, opening, commonChallenge, finalChallenge, lotteryOpening, freeDraw)
};

// A timed mode: a challenge that is open for some days, with special rules.
struct GlobalChallengeActivity {
    int opening = 0;     // 1: the mode is open
    int startTime = 0;   // Unix seconds
    int endTime = 0;     // Unix seconds
    // Relative, so a countdown from it doesn't depend on the receiver's clock, as one computed
    // from endTime would. With an endTime of 5000, at time 4400 this is 600.
    int remainTime = 0;  // seconds until the mode closes
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;         // runs that the player has begun
    // Unlike Challenge::winCount, this goes on across runs, while loseCount below belongs to one
    // run. After a run with 3 wins and another with 2, it is 5.
    int winCount = 0;               // wins in all runs together
    int winCountLimit = 0;          // number of wins that give a reward
    int loseCount = 0;              // in this run
    // With a limit of 3, a run with a loseCount of 2 ends at the next loss.
    int loseCountLimit = 0;         // losses that end a run
    // A list can show gaps, which a single highest number couldn't. With a winCount of 3 and the
    // list 1, 3, the reward for the second win is still to be taken.
    std::vector<int> rewardIdList;  // wins whose rewards the player has taken, from 1
    int startCostGem = 0;           // price of the next run in gems; 0: free
    // Tells which timed mode the record describes. The default is an ordinary value and not a
    // "none", so a record that leaves it unset claims to be about Fight.
    EMatchType matchType = EMatchType::Fight;
    int params1 = 0;  // unused
    int params2 = 0;  // unused
    int params3 = 0;  // unused
    int params4 = 0;  // unused
    int params5 = 0;  // unused
    FIELDS(GlobalChallengeActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem, matchType, params1, params2, params3,
           params4, params5)
};

// Needs no parameter, because the reply describes both challenges at once.
struct CG_Activity_ChallengeData_Rqst : Request<11712, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Activity_ChallengeData_Rqst, none)
};

struct GC_Activity_ChallengeData_Rspd : Reply<11713> {
    ChallengeList challengeList;
    FIELDS(GC_Activity_ChallengeData_Rspd, challengeList)
};

struct CG_Activity_ChallengeStart_Rqst : Request<11714> {
    // The default names neither challenge, so the sender has to set it.
    EChallengeType challengeType = EChallengeType::None;
    FIELDS(CG_Activity_ChallengeStart_Rqst, challengeType)
};

// Holds the whole list and not just the started challenge, so the receiver can replace its copy in
// one step.
struct GC_Activity_ChallengeStart_Rspd : Reply<11715> {
    ChallengeList challengeList;
    FIELDS(GC_Activity_ChallengeStart_Rspd, challengeList)
};

// The type is enough here, because a run of Common or Final gives one chest for all its wins.
// Timed modes reward single wins and so need a rewardId too.
struct CG_Activity_ChallengeReward_Rqst : Request<11716> {
    EChallengeType challengeType = EChallengeType::None;
    FIELDS(CG_Activity_ChallengeReward_Rqst, challengeType)
};

struct GC_Activity_ChallengeReward_Rspd : Reply<11717> {
    int chestId = 0;                // the opened chest
    std::vector<OneItem> itemList;  // contents of the chest
    ChallengeList challengeList;
    FIELDS(GC_Activity_ChallengeReward_Rspd, chestId, itemList, challengeList)
};

// Describes one mode per message. The receiver tells modes apart by the matchType inside the
// record.
struct GC_Activity_GlobalChallengeData_Rspd : Reply<11752> {
    GlobalChallengeActivity globalChallengeActivity;
    FIELDS(GC_Activity_GlobalChallengeData_Rspd, globalChallengeActivity)
};

// Begins a run in a timed mode.
struct CG_Activity_GlobalChallengeStart_Rqst : Request<11753> {
    EMatchType matchType = EMatchType::Fight;
    FIELDS(CG_Activity_GlobalChallengeStart_Rqst, matchType)
};

// Has the same content as GC_Activity_GlobalChallengeData_Rspd, so one routine can take in both.
struct GC_Activity_GlobalChallengeStart_Rspd : Reply<11754> {
    GlobalChallengeActivity globalChallengeActivity;
    FIELDS(GC_Activity_GlobalChallengeStart_Rspd, globalChallengeActivity)
};

struct CG_Activity_GlobalChallengeReward_Rqst : Request<11755> {
    EMatchType matchType = EMatchType::Fight;
    // Counts wins over all runs, as winCount does. After 3 wins in the first run, the first win of
    // the second run is number 4.
    int rewardId = 0;  // number of the win, from 1
    FIELDS(CG_Activity_GlobalChallengeReward_Rqst, matchType, rewardId)
};

struct GC_Activity_GlobalChallengeReward_Rspd : Reply<11756> {
    int chestId = 0;                // the opened chest; 0: none
    // Can be filled without a chest, so a reader shouldn't take a chestId of 0 to mean that there
    // was no reward.
    std::vector<OneItem> itemList;  // what the player got
    GlobalChallengeActivity globalChallengeActivity;
    FIELDS(GC_Activity_GlobalChallengeReward_Rspd, chestId, itemList, globalChallengeActivity)
};

// The records and messages below are unused: timed modes use GlobalChallengeActivity.

struct MirrorActivity {
    int opening = 0;
    int startTime = 0;
    int endTime = 0;
    int remainTime = 0;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;
    int winCount = 0;
    int winCountLimit = 0;
    int loseCount = 0;
    int loseCountLimit = 0;
    std::vector<int> rewardIdList;
    int startCostGem = 0;
    FIELDS(MirrorActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

// Has no limits, no rewardIdList and no price, unlike the other three records of this group.
struct WinLoseReversalActivity {
    int opening = 0;
    int startTime = 0;
    int endTime = 0;
    int remainTime = 0;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;
    int winCount = 0;
    int loseCount = 0;
    FIELDS(WinLoseReversalActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           loseCount)
};

// Has the same members in the same order as MirrorActivity and ChooseHeroActivity. They are also
// the first twelve of GlobalChallengeActivity, which adds matchType and so can serve several
// modes.
struct MysteryHeroActivity {
    int opening = 0;
    int startTime = 0;
    int endTime = 0;
    int remainTime = 0;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;
    int winCount = 0;
    int winCountLimit = 0;
    int loseCount = 0;
    int loseCountLimit = 0;
    std::vector<int> rewardIdList;
    int startCostGem = 0;
    FIELDS(MysteryHeroActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

struct ChooseHeroActivity {
    int opening = 0;
    int startTime = 0;
    int endTime = 0;
    int remainTime = 0;
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;
    int winCount = 0;
    int winCountLimit = 0;
    int loseCount = 0;
    int loseCountLimit = 0;
    std::vector<int> rewardIdList;
    int startCostGem = 0;
    FIELDS(ChooseHeroActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

struct GC_Activity_MirrorData_Rspd : Reply<11730> {
    MirrorActivity mirrorActivity;
    FIELDS(GC_Activity_MirrorData_Rspd, mirrorActivity)
};

// Carries no matchType, because in this group the message type itself stands for the mode.
struct CG_Activity_MirrorStart_Rqst : Request<11731> {
    int none = 0;
    FIELDS(CG_Activity_MirrorStart_Rqst, none)
};

struct GC_Activity_MirrorStart_Rspd : Reply<11732> {
    MirrorActivity mirrorActivity;
    FIELDS(GC_Activity_MirrorStart_Rspd, mirrorActivity)
};

struct CG_Activity_MirrorReward_Rqst : Request<11733> {
    int rewardId = 0;
    FIELDS(CG_Activity_MirrorReward_Rqst, rewardId)
};

struct GC_Activity_MirrorReward_Rspd : Reply<11734> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    MirrorActivity mirrorActivity;
    FIELDS(GC_Activity_MirrorReward_Rspd, chestId, itemList, mirrorActivity)
};

struct GC_Activity_MysteryHeroData_Rspd : Reply<11735> {
    MysteryHeroActivity mysteryHeroActivity;
    FIELDS(GC_Activity_MysteryHeroData_Rspd, mysteryHeroActivity)
};

struct CG_Activity_MysteryHeroStart_Rqst : Request<11736> {
    int none = 0;
    FIELDS(CG_Activity_MysteryHeroStart_Rqst, none)
};

struct GC_Activity_MysteryHeroStart_Rspd : Reply<11737> {
    MysteryHeroActivity mysteryHeroActivity;
    FIELDS(GC_Activity_MysteryHeroStart_Rspd, mysteryHeroActivity)
};

struct CG_Activity_MysteryHeroReward_Rqst : Request<11738> {
    int rewardId = 0;
    FIELDS(CG_Activity_MysteryHeroReward_Rqst, rewardId)
};

struct GC_Activity_MysteryHeroReward_Rspd : Reply<11739> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    MysteryHeroActivity mysteryHeroActivity;
    FIELDS(GC_Activity_MysteryHeroReward_Rspd, chestId, itemList, mysteryHeroActivity)
};

struct GC_Activity_ChooseHeroData_Rspd : Reply<11740> {
    ChooseHeroActivity chooseHeroActivity;
    FIELDS(GC_Activity_ChooseHeroData_Rspd, chooseHeroActivity)
};

struct CG_Activity_ChooseHeroStart_Rqst : Request<11741> {
    int none = 0;
    FIELDS(CG_Activity_ChooseHeroStart_Rqst, none)
};

struct GC_Activity_ChooseHeroStart_Rspd : Reply<11742> {
    ChooseHeroActivity chooseHeroActivity;
    FIELDS(GC_Activity_ChooseHeroStart_Rspd, chooseHeroActivity)
};

struct CG_Activity_ChooseHeroReward_Rqst : Request<11743> {
    int rewardId = 0;
    FIELDS(CG_Activity_ChooseHeroReward_Rqst, rewardId)
};

struct GC_Activity_ChooseHeroReward_Rspd : Reply<11744> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    ChooseHeroActivity chooseHeroActivity;
    FIELDS(GC_Activity_ChooseHeroReward_Rspd, chestId, itemList, chooseHeroActivity)
};

struct GC_Activity_WinLoseReversalData_Rspd : Reply<11745> {
    WinLoseReversalActivity winLoseReversalActivity;
    FIELDS(GC_Activity_WinLoseReversalData_Rspd, winLoseReversalActivity)
};

struct CG_Activity_WinLoseReversalStart_Rqst : Request<11746> {
    int none = 0;
    FIELDS(CG_Activity_WinLoseReversalStart_Rqst, none)
};

struct GC_Activity_WinLoseReversalStart_Rspd : Reply<11747> {
    WinLoseReversalActivity winLoseReversalActivity;
    FIELDS(GC_Activity_WinLoseReversalStart_Rspd, winLoseReversalActivity)
};

// Names no win, which fits WinLoseReversalActivity: that record has no list of rewards taken.
struct CG_Activity_WinLoseReversalReward_Rqst : Request<11748> {
    int none = 0;
    FIELDS(CG_Activity_WinLoseReversalReward_Rqst, none)
};

struct GC_Activity_WinLoseReversalReward_Rspd : Reply<11749> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    WinLoseReversalActivity winLoseReversalActivity;
    FIELDS(GC_Activity_WinLoseReversalReward_Rspd, chestId, itemList, winLoseReversalActivity)
};
