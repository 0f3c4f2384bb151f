#pragma once

#include "common/messages/ranking.h"
#include "server/handler.h"

namespace server {

// A player as he stands in a ranking.
RankListItem rankingRow(Visit& visit, const std::string& playerId, int score);

}  // namespace server
