#pragma once

struct chestConfig;

// Returns how much gold the player gets for this amount in a chest's table row. Talents raise it.
int goldInChest(int amount);
// Returns how many cards the player gets from the chest. Talents add cards to chests from fights.
int cardsInChest(const chestConfig& chest);
