// What happened in a fight, for all who count it.
#include <algorithm>

#include "server/fight/state.h"
#include "server/match/room.h"

namespace server {

// They draw by turns, also who misses one.
static std::vector<int> linesOf(const fight::Fight& fight, int player) {
    const int first = fight.roundId() % 2 == 1 ? fight.mover() : 1 - fight.mover();
    const std::vector<std::string>& moves = fight.moves();
    std::vector<int> lines;
    for (size_t i = first == player ? 0 : 1; i < moves.size(); i += 2)
        if (BoardCell::ParseList(moves[i])) lines.push_back(1 + static_cast<int>(std::ranges::count(moves[i], ',')));
    return lines;
}

FightTally tallyOf(const Room& room, int seat) {
    const fight::Fight& fight = *room.fight;
    const fight::Deeds& deeds = fight.state().sides[seat].deeds;
    FightTally tally{.rounds = fight.roundId(),
                     .lines = linesOf(fight, seat),
                     .skills = deeds.skills,
                     .baseDamage = deeds.baseDamage};
    for (int colour = 1; colour <= 4; ++colour) {
        tally.called.push_back(deeds.called[static_cast<size_t>(colour)]);
        tally.beaten.push_back(deeds.beaten[static_cast<size_t>(colour)]);
    }
    return tally;
}

}  // namespace server
