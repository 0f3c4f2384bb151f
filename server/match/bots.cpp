// Who sits down when nobody else waits.
#include "server/match/room.h"
#include "server/residents.h"

namespace server {

Seat botFor(Context& context, const Search& search) {
    const Player& rival = *context.find(search.playerId);
    const KindOfFight* kind = KindOfFight::find(search.type);
    const std::string resident = kind && kind->isAlone ? "" : residentToFight(context, rival);
    if (!resident.empty()) return seatFor(context, {.playerId = resident, .entry = {.stage = search.entry.stage}});

    const uint64_t seed = context.world.chance();
    const fight::BotPlayer bot = fight::botPlayer(*rulebook(context), rival.rank, seed, rival.cup);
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
