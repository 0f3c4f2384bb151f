#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class EChallengeType { None, Common, Final };
enum class EChallengeState { NoChallenge, InChallenge, EndChallenge };

struct Challenge {
    int opening = 0;  // 1 = this challenge is open
    EChallengeState challengeState = EChallengeState::NoChallenge;
    EChallengeType challengeType = EChallengeType::None;
    int challengeCount = 0;  // runs begun today
    int winCount = 0;        // wins of the current run
    int loseCount = 0;       // losses of the current run
    FIELDS(Challenge, opening, challengeState, challengeType, challengeCount, winCount, loseCount)
};

struct ChallengeList {
    int opening = 0;  // 1 = the challenge feature is open
    Challenge commonChallenge;
    Challenge finalChallenge;
    int lotteryOpening = 0;  // 1 = the lucky wheel is open
    int freeDraw = 0;        // free draws of the lucky wheel
    FIELDS(ChallengeList, opening, commonChallenge, finalChallenge, lotteryOpening, freeDraw)
};

struct GlobalChallengeActivity {
    int opening = 0;     // 1 when the mode is open
    int startTime = 0;   // not read
    int endTime = 0;     // not read
    int remainTime = 0;  // seconds until the mode closes
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;         // not read
    int winCount = 0;               // wins of the current run
    int winCountLimit = 0;          // wins that complete a run
    int loseCount = 0;              // losses of the current run
    int loseCountLimit = 0;         // losses that end a run
    std::vector<int> rewardIdList;  // win steps whose rewards have been claimed
    int startCostGem = 0;           // gems to start a run; 0 = free
    EMatchType matchType = EMatchType::Fight;
    int params1 = 0;  // not read
    int params2 = 0;  // not read
    int params3 = 0;  // not read
    int params4 = 0;  // not read
    int params5 = 0;  // not read
    FIELDS(GlobalChallengeActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem, matchType, params1, params2, params3,
           params4, params5)
};

struct CG_Activity_ChallengeData_Rqst : Request<11712> {
    int none = 0;
    FIELDS(CG_Activity_ChallengeData_Rqst, none)
};

struct GC_Activity_ChallengeData_Rspd : Reply<11713> {
    ChallengeList challengeList;  // player's whole challenge state
    FIELDS(GC_Activity_ChallengeData_Rspd, challengeList)
};

struct CG_Activity_ChallengeStart_Rqst : Request<11714> {
    EChallengeType challengeType = EChallengeType::None;
    FIELDS(CG_Activity_ChallengeStart_Rqst, challengeType)
};

struct GC_Activity_ChallengeStart_Rspd : Reply<11715> {
    ChallengeList challengeList;  // whole challenge state after the run has begun
    FIELDS(GC_Activity_ChallengeStart_Rspd, challengeList)
};

struct CG_Activity_ChallengeReward_Rqst : Request<11716> {
    EChallengeType challengeType = EChallengeType::None;
    FIELDS(CG_Activity_ChallengeReward_Rqst, challengeType)
};

struct GC_Activity_ChallengeReward_Rspd : Reply<11717> {
    int chestId = 0;                // id of the chest whose opening presents the reward
    std::vector<OneItem> itemList;  // items granted, in the order of the reveal
    ChallengeList challengeList;    // whole challenge state after the claim
    FIELDS(GC_Activity_ChallengeReward_Rspd, chestId, itemList, challengeList)
};

struct GC_Activity_GlobalChallengeData_Rspd : Reply<11752> {
    GlobalChallengeActivity globalChallengeActivity;  // state of one timed mode
    FIELDS(GC_Activity_GlobalChallengeData_Rspd, globalChallengeActivity)
};

struct CG_Activity_GlobalChallengeStart_Rqst : Request<11753> {
    EMatchType matchType = EMatchType::Fight;  // the mode to begin
    FIELDS(CG_Activity_GlobalChallengeStart_Rqst, matchType)
};

struct GC_Activity_GlobalChallengeStart_Rspd : Reply<11754> {
    GlobalChallengeActivity globalChallengeActivity;  // state of the timed mode after it has begun
    FIELDS(GC_Activity_GlobalChallengeStart_Rspd, globalChallengeActivity)
};

struct CG_Activity_GlobalChallengeReward_Rqst : Request<11755> {
    EMatchType matchType = EMatchType::Fight;
    int rewardId = 0;  // win step claimed, from 1
    FIELDS(CG_Activity_GlobalChallengeReward_Rqst, matchType, rewardId)
};

struct GC_Activity_GlobalChallengeReward_Rspd : Reply<11756> {
    int chestId = 0;                                  // chest of the reveal; 0 or less = none
    std::vector<OneItem> itemList;                    // items granted, in the order of the reveal
    GlobalChallengeActivity globalChallengeActivity;  // state of the timed mode after the claim
    FIELDS(GC_Activity_GlobalChallengeReward_Rspd, chestId, itemList, globalChallengeActivity)
};

struct MirrorActivity {
    int opening = 0;     // 1 = the mode is open
    int startTime = 0;   // server time stamp
    int endTime = 0;     // server time stamp
    int remainTime = 0;  // seconds left in the period when sent
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;         // player's challenge count in the mode
    int winCount = 0;               // wins of the current run
    int winCountLimit = 0;          // most wins a run can reach
    int loseCount = 0;              // losses of the current run
    int loseCountLimit = 0;         // losses that end a run
    std::vector<int> rewardIdList;  // win steps whose rewards have been claimed
    int startCostGem = 0;           // gems to start a run; 0 = free
    FIELDS(MirrorActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

struct WinLoseReversalActivity {
    int opening = 0;     // 1 = the mode is open
    int startTime = 0;   // server time stamp
    int endTime = 0;     // server time stamp
    int remainTime = 0;  // seconds left in the period when sent
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;  // player's challenge count in the mode
    int winCount = 0;        // wins of the current run
    int loseCount = 0;       // losses of the current run
    FIELDS(WinLoseReversalActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           loseCount)
};

struct MysteryHeroActivity {
    int opening = 0;     // 1 = the mode is open
    int startTime = 0;   // server time stamp
    int endTime = 0;     // server time stamp
    int remainTime = 0;  // seconds left in the period when sent
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;         // player's challenge count in the mode
    int winCount = 0;               // wins of the current run
    int winCountLimit = 0;          // most wins a run can reach
    int loseCount = 0;              // losses of the current run
    int loseCountLimit = 0;         // losses that end a run
    std::vector<int> rewardIdList;  // win steps whose rewards have been claimed
    int startCostGem = 0;           // gems to start a run; 0 = free
    FIELDS(MysteryHeroActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

struct ChooseHeroActivity {
    int opening = 0;     // 1 = the mode is open
    int startTime = 0;   // server time stamp
    int endTime = 0;     // server time stamp
    int remainTime = 0;  // seconds left in the period when sent
    EChallengeState challengeState = EChallengeState::NoChallenge;
    int challengeCount = 0;         // player's challenge count in the mode
    int winCount = 0;               // wins of the current run
    int winCountLimit = 0;          // most wins a run can reach
    int loseCount = 0;              // losses of the current run
    int loseCountLimit = 0;         // losses that end a run
    std::vector<int> rewardIdList;  // win steps whose rewards have been claimed
    int startCostGem = 0;           // gems to start a run; 0 = free
    FIELDS(ChooseHeroActivity, opening, startTime, endTime, remainTime, challengeState, challengeCount, winCount,
           winCountLimit, loseCount, loseCountLimit, rewardIdList, startCostGem)
};

struct GC_Activity_MirrorData_Rspd : Reply<11730> {
    MirrorActivity mirrorActivity;  // mode's state
    FIELDS(GC_Activity_MirrorData_Rspd, mirrorActivity)
};

struct CG_Activity_MirrorStart_Rqst : Request<11731> {
    int none = 0;
    FIELDS(CG_Activity_MirrorStart_Rqst, none)
};

struct GC_Activity_MirrorStart_Rspd : Reply<11732> {
    MirrorActivity mirrorActivity;  // mode's state after the start
    FIELDS(GC_Activity_MirrorStart_Rspd, mirrorActivity)
};

struct CG_Activity_MirrorReward_Rqst : Request<11733> {
    int rewardId = 0;  // win step to claim
    FIELDS(CG_Activity_MirrorReward_Rqst, rewardId)
};

struct GC_Activity_MirrorReward_Rspd : Reply<11734> {
    int chestId = 0;                // chest shown; 0 = no chest
    std::vector<OneItem> itemList;  // items granted
    MirrorActivity mirrorActivity;  // mode's state after the claim
    FIELDS(GC_Activity_MirrorReward_Rspd, chestId, itemList, mirrorActivity)
};

struct GC_Activity_MysteryHeroData_Rspd : Reply<11735> {
    MysteryHeroActivity mysteryHeroActivity;  // mode's state
    FIELDS(GC_Activity_MysteryHeroData_Rspd, mysteryHeroActivity)
};

struct CG_Activity_MysteryHeroStart_Rqst : Request<11736> {
    int none = 0;
    FIELDS(CG_Activity_MysteryHeroStart_Rqst, none)
};

struct GC_Activity_MysteryHeroStart_Rspd : Reply<11737> {
    MysteryHeroActivity mysteryHeroActivity;  // mode's state after the start
    FIELDS(GC_Activity_MysteryHeroStart_Rspd, mysteryHeroActivity)
};

struct CG_Activity_MysteryHeroReward_Rqst : Request<11738> {
    int rewardId = 0;  // win step to claim
    FIELDS(CG_Activity_MysteryHeroReward_Rqst, rewardId)
};

struct GC_Activity_MysteryHeroReward_Rspd : Reply<11739> {
    int chestId = 0;                          // chest shown; 0 = no chest
    std::vector<OneItem> itemList;            // items granted
    MysteryHeroActivity mysteryHeroActivity;  // mode's state after the claim
    FIELDS(GC_Activity_MysteryHeroReward_Rspd, chestId, itemList, mysteryHeroActivity)
};

struct GC_Activity_ChooseHeroData_Rspd : Reply<11740> {
    ChooseHeroActivity chooseHeroActivity;  // mode's state
    FIELDS(GC_Activity_ChooseHeroData_Rspd, chooseHeroActivity)
};

struct CG_Activity_ChooseHeroStart_Rqst : Request<11741> {
    int none = 0;
    FIELDS(CG_Activity_ChooseHeroStart_Rqst, none)
};

struct GC_Activity_ChooseHeroStart_Rspd : Reply<11742> {
    ChooseHeroActivity chooseHeroActivity;  // mode's state after the start
    FIELDS(GC_Activity_ChooseHeroStart_Rspd, chooseHeroActivity)
};

struct CG_Activity_ChooseHeroReward_Rqst : Request<11743> {
    int rewardId = 0;  // win step to claim
    FIELDS(CG_Activity_ChooseHeroReward_Rqst, rewardId)
};

struct GC_Activity_ChooseHeroReward_Rspd : Reply<11744> {
    int chestId = 0;                        // chest shown; 0 = no chest
    std::vector<OneItem> itemList;          // items granted
    ChooseHeroActivity chooseHeroActivity;  // mode's state after the claim
    FIELDS(GC_Activity_ChooseHeroReward_Rspd, chestId, itemList, chooseHeroActivity)
};

struct GC_Activity_WinLoseReversalData_Rspd : Reply<11745> {
    WinLoseReversalActivity winLoseReversalActivity;  // mode's state
    FIELDS(GC_Activity_WinLoseReversalData_Rspd, winLoseReversalActivity)
};

struct CG_Activity_WinLoseReversalStart_Rqst : Request<11746> {
    int none = 0;
    FIELDS(CG_Activity_WinLoseReversalStart_Rqst, none)
};

struct GC_Activity_WinLoseReversalStart_Rspd : Reply<11747> {
    WinLoseReversalActivity winLoseReversalActivity;  // mode's state after the start
    FIELDS(GC_Activity_WinLoseReversalStart_Rspd, winLoseReversalActivity)
};

struct CG_Activity_WinLoseReversalReward_Rqst : Request<11748> {
    int none = 0;
    FIELDS(CG_Activity_WinLoseReversalReward_Rqst, none)
};

struct GC_Activity_WinLoseReversalReward_Rspd : Reply<11749> {
    int chestId = 0;                                  // chest shown; 0 = no chest
    std::vector<OneItem> itemList;                    // items granted
    WinLoseReversalActivity winLoseReversalActivity;  // mode's state after the claim
    FIELDS(GC_Activity_WinLoseReversalReward_Rspd, chestId, itemList, winLoseReversalActivity)
};
