// Fights for a spot of the guilds' team battle.
#include "server/match/kind.h"

namespace server {

// Spots, tickets and heroes that are still fit belong to a guild, and there are none yet.
static std::string mayFightForSpot(Visit&, Entry&) {
    return "There is no team battle now";
}
static const FightKind<EMatchType::GuildTeamBattle> spots{{.mayEnter = &mayFightForSpot}};

}  // namespace server
