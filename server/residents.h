#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "server/fight/state.h"
#include "server/handler.h"

namespace server {

// Who lives on this server, so that nobody is ever alone on it. A resident is a player like all others, with a name, a
// team and cups, and stands in the same lists. But nobody can log in as one, and he fights by himself. They move in
// when the server first opens its file: some to each rank, and some above the last.
//
// What they do in guilds, in chats and among friends joins in here:
//
//     static void chat(Context& context, Player& resident, int hours) {
//         fight::Dice dice = residentDice(resident.id, "chat", context.seconds() / hour);
//         if (dice.roll(12) < hours) say(context, resident, anyLine(dice));
//     }
//     static const AsResidentsLive chatting{&chat};
//
// It runs once an hour for each of them, at a time of his own, in a context without a player. `hours` have gone by for
// him: more than one when the server was down, but a day at most.
using AsResidentsLive = Hook<struct ResidentsLive, Context&, Player&, int>;
// The last of them has moved in, or the server has started with a full town.
using AtTownFull = Hook<struct TownFull, Context&>;

// Ids of residents begin with a 3, those of people with a 1.
inline bool isResident(std::string_view playerId) {
    return playerId.starts_with('3');
}

// The same numbers whenever it is asked for this hour, so that the same town lives the same life. The owner may also be
// a guild.
fight::Dice residentDice(std::string_view owner, std::string_view what, int hour);

// Those whose cups are nearest to these, best first.
std::vector<std::string> residentsNear(Context& context, int cups, int most);
// Empty in a server without residents.
std::string anyResident(Context& context, fight::Dice& dice);
// Somebody about as good as this player who isn't in a fight, and whom he hasn't met lately. Empty when there is
// nobody.
std::string residentToFight(Context& context, const Player& player);

}  // namespace server
