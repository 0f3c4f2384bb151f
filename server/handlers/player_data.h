#pragma once

#include "server/handler.h"

namespace server {

// The player's whole record, as the client needs it after each login.
void tellPlayerData(Visit& visit, const Player& player);

}  // namespace server
