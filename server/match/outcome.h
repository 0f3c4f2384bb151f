#pragma once

#include <string>
#include <vector>

#include "common/enums.h"
#include "common/messages/fight.h"
#include "server/handler.h"

// How a fight ended for one of the two. It is saved with its last blow, so that what he won waits for him even when the
// server starts anew before he asks.
namespace server {

struct Room;

// Somebody who fought, as lists show him later.
struct FighterCard {
    std::string userId, nickName;
    int head = 0, headFrame = 0, cup = 0, level = 0;
    std::vector<OneHero> heroes;
    FIELDS(FighterCard, userId, nickName, head, headFrame, cup, level, heroes)
};

// What a player did in a fight.
struct FightTally {
    int rounds = 0;           // of both
    std::vector<int> lines;   // the length of each that he drew
    int skills = 0;           // that his heroes cast
    std::vector<int> called;  // his heroes who stood up, by colour: green first
    std::vector<int> beaten;  // the rival's heroes who fell, likewise
    int baseDamage = 0;       // to the rival's base
    FIELDS(FightTally, rounds, lines, skills, called, beaten, baseDamage)
};

struct FightOutcome {
    std::string room;
    EMatchType type = EMatchType::Fight;
    int cupsAhead = 0;          // of his rival
    int heroId = 0, stage = 0;  // as in his Entry
    RoundEvent end;             // the last thing that his client plays
    int isSettled = 0;
    GC_Fight_Result_Rspd result;  // who won; with the rewards once it is settled
    int spot = 0;                 // as in his Entry
    FightTally tally;
    std::vector<OneHero> heroes;  // his own
    FighterCard rival;
    int endedAt = 0;  // in Unix seconds
    FIELDS(FightOutcome, room, type, cupsAhead, heroId, stage, end, isSettled, result, spot, tally, heroes, rival,
           endedAt)
};

// Notes for both how it ended, and tells the kind of fight. False, and nothing happens, when all of it is known
// already.
bool noteEnd(Context& context, const Room& room);
FightTally tallyOf(const Room& room, int seat);
// Null for a room where no fight of his has ended.
FightOutcome* outcomeOf(Context& context, const std::string& playerId, const std::string& room);
// Pays what it brings, once.
void settle(Context& context, const std::string& playerId, FightOutcome& fight);
void settleAll(Context& context);

// Cups that a ranked fight brings or costs him; `cupsAhead` of his rival.
int cupsFor(Context& context, const Player& player, bool isWin, int cupsAhead);

// For all who count fights, when one is paid: tasks, history, seasons. A training counts for nobody.
struct FightEnd {
    const FightOutcome& fight;
    Player& player;
};
using AtFightEnd = Hook<struct FightEnded, Context&, const FightEnd&>;

}  // namespace server
