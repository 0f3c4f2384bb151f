#pragma once

#include "server/handler.h"

namespace server {

// Somebody has favours who had none.
using AtFavours = Hook<struct Favours, Context&, const Player&>;

// What subscribers get on top of so much gold from a win.
int favourGold(Context& context, const Player& player, int gold);
// A win brings so much to anybody. His windows tell what the favours of a day make of it, or would. `isLarger`: it is
// one of those that count several times.
void noteWin(Context& context, const Player& player, bool isLarger, int gold, int runes);

}  // namespace server
