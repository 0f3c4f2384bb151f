#pragma once

#include <vector>

#include "server/fight/bot.h"
#include "server/world.h"

// A new player on the real server: he meets whom it finds for him, takes whatever it gives him, and lets his heroes
// rise. He fights a dozen times an evening.
struct Newcomer {
    enum class Raises { WhatHeCan, HisTeam, OneHeroARank, Nothing, WithBoughtCards };
    const char* name;
    Raises raises;
    fight::BotStrength draws;
};

struct NewcomersFight {
    int rank = 1, rounds = 0;
    bool isWon = false;
    int level = 1, heroLevels = 0, rivalsHeroLevels = 0;  // of all four together
};

// From behind the opening fight until he leaves this rank for the next one, or has fought so often.
std::vector<NewcomersFight> play(server::World& world, const Newcomer& newcomer, int lastRank, int mostFights);
