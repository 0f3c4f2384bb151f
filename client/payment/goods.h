#pragma once

#include <vector>

#include "common/messages/rewards.h"

// What is in a package, as offers tell it at a glance. Of two alike the last one counts.
struct Goods {
    int gold = 0, gems = 0, runes = 0;
    int chest = 0;   // 0: none
    int head = 0;    // an avatar or a frame; 0: none
    int others = 0;  // cards, tickets, keys: so many kinds

    static Goods Of(const std::vector<OneItem>& items);
};
