#pragma once

#include <cstdint>
#include <string>

#include "server/fight/fight.h"

// Somebody to play against at any hour.
namespace fight {

struct BotMove {
    std::string line;
    int seconds = 0;  // how long a person would look at the board first
};
struct BotStrength {
    int longestLine = 25;  // longer ones it doesn't see
    float misjudges = 0;   // how far off it is about a line, as a share of what the best one brings
    int answers = 0;       // of the rival that it thinks of
    int tries = 24;        // lines that it thinks through
};
BotMove botMove(const Fight& fight, const BotStrength& strength);
// What a player of this rank draws for the mover of the fight. The same fight gives the same move.
BotMove botMove(const Fight& fight, int rank);

struct BotPlayer {
    Fighter fighter;  // heroes and levels as they are common at the rank; the caller gives it a user id
    std::string name;
    int head = 0, headFrame = 0;  // item ids
    int cup = 0;
};
BotPlayer botPlayer(const Rulebook& rules, int rank, uint64_t seed);

}  // namespace fight
