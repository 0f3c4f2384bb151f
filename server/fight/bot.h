#pragma once

#include <cstdint>
#include <string>

#include "server/fight/fight.h"

// Somebody to play against at any hour.
namespace fight {

// The line that a player of this rank draws for the mover of the fight. The same fight gives the same line.
std::string botMove(const Fight& fight, int rank);

struct BotStrength {
    int longestLine = 25;  // it doesn't see longer ones
    float misjudges = 0;   // how far off it is about a line, as a share of what the best one brings
    int answers = 0;       // how many of the rival's next lines it thinks of
    int tries = 24;        // how many of its own it thinks through
    bool takesWorst = false;
};
std::string botMove(const Fight& fight, const BotStrength& strength);

struct BotPlayer {
    Fighter fighter;  // heroes and levels as they are common at the rank; the caller gives it a user id
    std::string name;
    int head = 0, headFrame = 0;  // item ids
    int cup = 0;
};
// Above the last rank he grows with the cups of who meets him.
BotPlayer botPlayer(const Rulebook& rules, int rank, uint64_t seed, int rivalCup = 0);

}  // namespace fight
