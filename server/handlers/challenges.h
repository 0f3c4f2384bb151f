#pragma once

#include <vector>

#include "common/messages/challenges.h"
#include "server/handler.h"

namespace server {

// The run of a lasting challenge; a player has one at a time.
struct ChallengeBook {
    EChallengeType type = EChallengeType::None;
    EChallengeState state = EChallengeState::NoChallenge;
    int wins = 0, losses = 0;
    int day = 0, commonRuns = 0, finalRuns = 0;  // begun today
    FIELDS(ChallengeBook, type, state, wins, losses, day, commonRuns, finalRuns)

    bool runs() const { return state == EChallengeState::InChallenge; }
};

// What a player has reached in the timed mode that is open, or that he played last. Wins stay over all his runs in it.
struct TimedModeBook {
    int season = 0;  // which opening of a mode, counted since 1970
    EMatchType type = EMatchType::Fight;
    EChallengeState state = EChallengeState::NoChallenge;
    int wins = 0, losses = 0, runs = 0;
    std::vector<int> claimed;  // wins whose prizes he has
    FIELDS(TimedModeBook, season, type, state, wins, losses, runs, claimed)
};

// Whether this timed mode is on today.
bool isTimedModeOpen(Context& context, EMatchType type);
// Whether he may fight in this mode now.
bool runsTimedMode(Context& context, EMatchType type);

// A fight of a run has ended. Whoever fights without one, by a debug command, loses and wins nothing.
void countChallenge(Context& context, const Player& player, bool isWin);
void countTimedMode(Context& context, const Player& player, EMatchType type, bool isWin);

// News for the player who asks.
void tellChallenges(Context& context);
void tellTimedMode(Context& context, EMatchType type);

}  // namespace server
