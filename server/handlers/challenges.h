#pragma once

#include <vector>

#include "common/messages/challenges.h"
#include "server/handler.h"

namespace server {

// The player's run of a challenge that is always open. They can play only one of these challenges at a time.
struct ChallengeBook {
    EChallengeType type = EChallengeType::None;
    EChallengeState state = EChallengeState::NoChallenge;
    int wins = 0, losses = 0;
    int day = 0, commonRuns = 0, finalRuns = 0;  // runs started on `day`
    FIELDS(ChallengeBook, type, state, wins, losses, day, commonRuns, finalRuns)

    bool isRunning() const { return state == EChallengeState::InChallenge; }
};

// The player's progress in the timed mode that they played last. Wins add up over all runs until the mode closes.
struct TimedModeBook {
    int season = 0;  // counts the openings of timed modes since 1970
    EMatchType type = EMatchType::Fight;
    EChallengeState state = EChallengeState::NoChallenge;
    int wins = 0, losses = 0, runs = 0;
    std::vector<int> claimed;  // numbers of the wins whose prizes were claimed
    FIELDS(TimedModeBook, season, type, state, wins, losses, runs, claimed)
};

bool isTimedModeOpen(Context& context, EMatchType type);
// Returns whether the mode is open and the requesting player has started a run in it.
bool canFightInTimedMode(Context& context, EMatchType type);

// Adds a result to the player's run, if they have one. Enough wins or losses end the run.
void countChallengeResult(Context& context, const Player& player, bool isWin);
void countTimedModeResult(Context& context, const Player& player, EMatchType type, bool isWin);

void pushChallenges(Context& context);
void pushTimedMode(Context& context, EMatchType type);

}  // namespace server
