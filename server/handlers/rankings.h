#pragma once

#include "common/messages/ranking.h"
#include "server/handler.h"

namespace server {

// Returns a player's row for any ranking. The client shows `score` where the cups are.
RankListItem rankingRow(Context& context, const std::string& playerId, int score);

}  // namespace server
