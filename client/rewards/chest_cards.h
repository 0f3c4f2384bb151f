#pragma once

#include <string>

struct chestConfig;

// What a chest holds of rare cards for this player. Where his best rank allows no such hero yet, it holds lesser ones.
struct SureCards {
    int rare = 0, legend = 0;

    static SureCards In(const chestConfig& chest);
};

// The ranks whose fights bring this chest, "4–6"; of any other chest the first that has it.
std::string RanksOfChest(const chestConfig& chest);
