#pragma once

#include <string>

struct chestConfig;

// The rare and legendary cards that a chest is sure to contain. If the player's best rank doesn't allow such heroes
// yet, or if all of them are at the highest level, the chest contains lesser cards instead.
struct GuaranteedCards {
    int rare = 0, legend = 0;

    static GuaranteedCards In(const chestConfig& chest);
};

// Returns the ranks whose fights give this chest, such as "4–6". For other chests, returns the first rank that can get
// it.
std::string RanksOfChest(const chestConfig& chest);
