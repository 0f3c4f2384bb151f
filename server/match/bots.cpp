// Simulated opponents for players who find no real one.
#include "server/match/room.h"
#include "server/residents.h"

namespace server {

// Prefers a resident as the opponent, and makes up a bot only if none is found or the fight type
// is for a single player. Either way, the seat takes over the stage of the search.
Seat createBotSeat(Context& context, const FightSearch& search) {
    const Player& rival = *context.findPlayer(search.playerId);
    const FightType* fightType = FightType::find(search.type);
    const std::string resident = fightType && fightType->isSinglePlayer ? "" : chooseResidentRival(context, rival);
    if (!resident.empty()) return createSeat(context, {.playerId = resident, .entry = {.stage = search.entry.stage}});

    // The same seed makes the bot and its user id, so the id shows which seed the bot came from.
    const uint64_t seed = context.serverState.random();
    const fight::BotPlayer bot = fight::createBotPlayer(*currentRulebook(context), rival.rank, seed, rival.cup);
    Seat seat;
    seat.participant = bot.participant;
    seat.participant.userId = "2" + std::to_string(seed);
    seat.nickName = bot.name;
    seat.head = bot.head;
    seat.headFrame = bot.headFrame;
    seat.cup = bot.cup;
    seat.botRank = rival.rank;
    seat.entry.stage = search.entry.stage;
    return seat;
}

}  // namespace server
