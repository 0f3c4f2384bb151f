#pragma once

#include "common/messages/ranking.h"
#include "server/handler.h"

namespace server {

// Returns a player's row for any ranking. The client shows `score` in the column for cups.
RankListItem rankingRow(Context& context, const std::string& playerId, int score);

}  // namespace server
