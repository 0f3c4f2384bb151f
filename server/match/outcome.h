#pragma once

#include <string>
#include <vector>

#include "common/enums.h"
#include "common/messages/fight.h"
#include "server/handler.h"

// The outcome of a fight for one of its players. It is stored together with the last move, so that the rewards aren't
// lost if the server restarts before the player requests the result.
namespace server {

struct Room;

// How lists show a player of a past fight.
struct FighterSummary {
    std::string userId, nickName;
    int head = 0, headFrame = 0, cup = 0, level = 0;
    std::vector<OneHero> heroes;
    FIELDS(FighterSummary, userId, nickName, head, headFrame, cup, level, heroes)
};

// What one player did in a fight.
struct FightTally {
    int rounds = 0;           // rounds of both players together
    std::vector<int> lines;   // length of each line that the player drew
    int skills = 0;           // skills that the player's heroes cast
    std::vector<int> called;  // number of the player's heroes who appeared, by colour: green first
    std::vector<int> beaten;  // number of defeated heroes of the rival, by colour
    int baseDamage = 0;       // to the rival's base
    FIELDS(FightTally, rounds, lines, skills, called, beaten, baseDamage)
};

struct FightOutcome {
    std::string room;
    EMatchType type = EMatchType::Fight;
    int cupsAhead = 0;          // the player's cups minus the rival's, before the fight
    int heroId = 0, stage = 0;  // see FightEntry
    RoundEvent end;             // the last event of the fight
    int isSettled = 0;
    GC_Fight_Result_Rspd result;  // who won; contains the rewards once they are paid
    int spot = 0;                 // see FightEntry
    FightTally tally;
    std::vector<OneHero> heroes;  // the player's heroes
    FighterSummary rival;
    int endedAt = 0;  // in Unix seconds
    FIELDS(FightOutcome, room, type, cupsAhead, heroId, stage, end, isSettled, result, spot, tally, heroes, rival,
           endedAt)
};

// Stores the outcome for both players and runs the fight type's `onEnd`. Returns false and changes nothing if the
// outcome is already stored.
bool storeOutcomes(Context& context, const Room& room);
FightTally countActions(const Room& room, int seat);
// Returns null if no fight of the player has ended in this room.
FightOutcome* findOutcome(Context& context, const std::string& playerId, const std::string& room);
// Pays the rewards of a fight, unless they are paid already.
void payUnpaidRewards(Context& context, const std::string& playerId, FightOutcome& fight);
void payUnpaidRewardsOfPlayer(Context& context);

// Returns by how much a ranked fight changes the player's cups. `cupsAhead`: the player's cups minus the rival's.
int cupChange(Context& context, const Player& player, bool isWin, int cupsAhead);

// Runs when the rewards of a fight are paid, except for training fights. Used by features that count fights.
struct RewardedFight {
    const FightOutcome& fight;
    Player& player;
};
using AtFightRewarded = Hook<struct FightRewarded, Context&, const RewardedFight&>;
// Runs when the requesting player gets back the cups that a fight cost. The int is the `fightId` of its result.
using AtCupsReturned = Hook<struct CupsReturned, Context&, int>;

}  // namespace server
