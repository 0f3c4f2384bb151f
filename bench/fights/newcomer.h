#pragma once

#include <vector>

#include "server/fight/bot.h"
#include "server/server_state.h"

// A simulated new player on the real server. They fight against the rivals that the server finds, claim all rewards and
// level up heroes, with a dozen fights an evening.
struct Newcomer {
    enum class LevelUps { AllHeroes, TeamOnly, OneHeroPerRank, None, WithBoughtCards };
    const char* name;
    LevelUps levelUps;
    fight::BotStrength strength;
};

struct NewcomerFight {
    int rank = 1, rounds = 0;
    bool isWon = false;
    int level = 1, heroLevels = 0, rivalsHeroLevels = 0;  // sums of the four heroes' levels
};

// Plays from the end of the opening fight until the player has passed `lastRank`, or has fought so many times.
std::vector<NewcomerFight> playNewcomer(server::ServerState& serverState, const Newcomer& newcomer, int lastRank,
                                        int mostFights);
