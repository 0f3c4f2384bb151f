#pragma once

#include <string>
#include <vector>

#include "common/messages/account.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "server/handler.h"

struct GC_User_DetailData_Rspd;

namespace server {

void sendPlayerData(Context& context);

// Adds a feature's data to the player's data.
using PlayerDataPart = Hook<struct PlayerData, Context&, GC_User_Data_Rspd&>;

// These hooks add a feature's news, such as new mail, to the reply to a login or a heartbeat.
using LoginPart = Hook<struct LoginParts, Context&, GC_User_Login_Rspd&>;
using HeartbeatPart = Hook<struct HeartbeatParts, Context&, const CG_Heartbeat_Rqst&, GC_Heartbeat_Rspd&>;

// Runs when a player's amount, such as gold or cups, has changed. The last argument is the difference.
using AtAmountChanged = Hook<struct Change, Context&, const Player&, Amount, int>;

// Runs when an expedition with a hero borrowed from a guild member returns. Arguments: the id of the hero's owner, and
// the expedition's number of stars.
using AtGuildHelp = Hook<struct GuildHelp, Context&, const std::string&, int>;

// Adds a feature's data to the profile that others see, such as the player's role in the guild.
using PlayerProfilePart = Hook<struct PlayerProfileParts, Context&, const Player&, GC_User_DetailData_Rspd&>;

// Returns the rank of players with this many cups.
int rankForCups(Context& context, int cups);
// Returns how many runes of each colour a player can collect in fights.
int runeLimit(Context& context, const Player& player);
// Sends the player their limit, unless it is still `before`.
void pushRuneLimitChange(Context& context, const Player& player, int before, int reason = 0);

// The first step of the tutorial after the opening fight.
constexpr int stepAfterOpeningFight = 10;
int tutorialStep(Context& context);

// Runs when the player has won the opening fight. The client plays this fight without the server.
using AtOpeningFightWon = Hook<struct OpeningFightWon, Context&, Player&>;

}  // namespace server
