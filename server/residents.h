#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "server/fight/state.h"
#include "server/handler.h"

namespace server {

// Residents are simulated players, so that real players always find opponents and guilds. A resident has a name, a team
// and cups like any player, and is in the same lists, but nobody can log in as a resident. The server creates them when
// it first opens its database: the same number for each rank, and some with more cups than the last rank needs.
//
// Other features add what residents do in guilds and chats:
//
//     static void chat(Context& context, Player& resident, int hours) {
//         fight::Dice dice = residentDice(resident.id, "chat", context.seconds() / hour);
//         if (dice.roll(12) < hours) say(context, resident, randomLine(dice));
//     }
//     static const AtResidentHour chatHook{&chat};
//
// These callbacks run once an hour for each resident, in a context without a player. `hours` is the number of hours
// since the last run: usually 1, and up to 24 if the server was down.
using AtResidentHour = Hook<struct ResidentHour, Context&, Player&, int>;
// Runs when all residents have been created, and at each later start of the server.
using AtResidentsReady = Hook<struct ResidentsReady, Context&>;

// Ids of residents begin with 3, those of real players with 1.
inline bool isResident(std::string_view playerId) {
    return playerId.starts_with('3');
}

// Returns random numbers that depend only on the arguments, so a repeated run gives the same results. `owner` is the id
// of a resident or a guild, for example, and `what` the purpose, such as "chat".
fight::Dice residentDice(std::string_view owner, std::string_view what, int hour);

// Returns the residents whose number of cups is closest to `cups`, the one with the most cups first.
std::vector<std::string> residentsNearCups(Context& context, int cups, int maxCount);
// Returns the id of a random resident, or an empty text if the server has none.
std::string randomResident(Context& context, fight::Dice& dice);
// Chooses a resident of similar strength who isn't in a fight and whom the player hasn't fought lately. Remembers the
// choice. Returns an empty text if there is none.
std::string chooseResidentRival(Context& context, const Player& player);

}  // namespace server
