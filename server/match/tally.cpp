// Counts what players did in a fight.
#include <algorithm>

#include "server/fight/state.h"
#include "server/match/room.h"

namespace server {

// Returns the lengths of a player's lines. The players take turns, and missed turns are in the list of moves, too.
static std::vector<int> lineLengths(const fight::Fight& fight, int player) {
    const int first = fight.roundId() % 2 == 1 ? fight.mover() : 1 - fight.mover();
    const std::vector<std::string>& moves = fight.moves();
    std::vector<int> lines;
    for (size_t i = first == player ? 0 : 1; i < moves.size(); i += 2)
        if (BoardCell::ParseList(moves[i])) lines.push_back(1 + static_cast<int>(std::ranges::count(moves[i], ',')));
    return lines;
}

FightTally countActions(const Room& room, int seat) {
    const fight::Fight& fight = *room.fight;
    const fight::FightStats& stats = fight.state().sides[seat].stats;
    FightTally tally{.rounds = fight.roundId(),
                     .lines = lineLengths(fight, seat),
                     .skills = stats.skills,
                     .baseDamage = stats.baseDamage};
    for (int colour = 1; colour <= 4; ++colour) {
        tally.called.push_back(stats.summoned[static_cast<size_t>(colour)]);
        tally.beaten.push_back(stats.defeated[static_cast<size_t>(colour)]);
    }
    return tally;
}

}  // namespace server
