#pragma once

#include <cstdint>
#include <string>

#include "server/fight/fight.h"

// Simulated opponents: the moves they make, and the teams they play with.
namespace fight {

// Returns the line that a typical player of this rank would draw now. Depends only on the fight and the rank.
std::string chooseBotMove(const Fight& fight, int rank);

struct BotStrength {
    int longestLine = 25;      // the bot doesn't find longer lines
    float errorShare = 0;      // random error of its ratings, relative to the best possible hero
    int simulatedReplies = 0;  // how many of the rival's possible next lines the bot simulates
    int simulatedLines = 24;   // how many of its own possible lines the bot simulates
    bool playsWorst = false;
};
std::string chooseBotMove(const Fight& fight, const BotStrength& strength);

struct BotPlayer {
    FightParticipant participant;  // the heroes and their levels are typical for the rank; the caller sets the user id
    std::string name;
    int head = 0, headFrame = 0;  // item ids
    int cup = 0;
};
// Creates a bot as strong as typical players of this rank. On the last rank, `rivalCup` determines the strength.
BotPlayer createBotPlayer(const Rulebook& rules, int rank, uint64_t seed, int rivalCup = 0);

}  // namespace fight
