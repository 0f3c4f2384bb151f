#pragma once

#include <vector>

#include "common/messages/rewards.h"

struct chestConfig;

// Returns how much gold the player gets for this amount in a chest's table row. Talents raise it.
int goldInChest(int amount);
// Returns how many cards the player gets from the chest. Talents add cards to chests from fights.
int cardsInChest(const chestConfig& chest);
// Returns what the chest contains besides gold, gems and cards: runes or keys, for example.
std::vector<OneItem> otherItemsInChest(const chestConfig& chest);
