#pragma once

#include <string>

#include "server/handler.h"

namespace server {

// The current season in Unix seconds. Seasons begin on a Monday and follow each other without a gap.
int seasonBegin(Context& context);
int seasonEnd(Context& context);

// Returns whether the player has this season's pass. It highlights their name for others.
bool hasSeasonPass(Context& context, const std::string& playerId);

}  // namespace server
