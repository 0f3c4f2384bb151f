#pragma once

#include <vector>

#include "common/messages/rewards.h"

// The contents of a package by kind of item. If two items have the same kind, only the last one counts.
struct Goods {
    int gold = 0, gems = 0, runes = 0;
    int chest = 0;   // item id; 0: none
    int head = 0;    // item id of an avatar or its frame; 0: none
    int others = 0;  // number of other items, such as cards or tickets

    static Goods Of(const std::vector<OneItem>& items);
};
