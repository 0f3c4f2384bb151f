#pragma once

#include "common/messages/player.h"
#include "server/handler.h"

namespace server {

// The player's whole record, as the client needs it after each login.
void tellPlayerData(Visit& visit);

// What a feature adds to it, from its own record.
using PlayerDataPart = Joint<struct PlayerData, Visit&, GC_User_Data_Rspd&>;

// Most runes of each colour that the player can hold; and his client hears of it when that isn't `before` any more.
int runeRoom(Visit& visit, const Player& player);
void tellRuneRoom(Visit& visit, const Player& player, int before, int reason = 0);

// How far the player has come in the guide. The opening fight takes the steps before afterOpening.
constexpr int afterOpening = 10;
int guideStep(Visit& visit);

}  // namespace server
