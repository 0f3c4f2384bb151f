// Who sits down when nobody else waits.
#include "server/match/room.h"
#include "server/residents.h"

namespace server {

Seat botFor(Visit& visit, const Search& search) {
    const Player& rival = *visit.find(search.playerId);
    const KindOfFight* kind = KindOfFight::find(search.type);
    const std::string resident = kind && kind->isAlone ? "" : residentToFight(visit, rival);
    if (!resident.empty()) return seatFor(visit, {.playerId = resident, .entry = {.stage = search.entry.stage}});

    const uint64_t seed = visit.world.chance();
    const fight::BotPlayer bot = fight::botPlayer(*rulebook(visit), rival.rank, seed, rival.cup);
    Seat seat;
    seat.fighter = bot.fighter;
    seat.fighter.userId = "2" + std::to_string(seed);
    seat.nickName = bot.name;
    seat.head = bot.head;
    seat.headFrame = bot.headFrame;
    seat.cup = bot.cup;
    seat.botRank = rival.rank;
    seat.entry.stage = search.entry.stage;
    return seat;
}

}  // namespace server
