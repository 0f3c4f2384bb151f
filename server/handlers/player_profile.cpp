#include "common/messages/guild.h"
#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/residents.h"

// The profile that other players see.
namespace server {

static void sendPlayerProfile(Context& context, const CG_User_DetailData_Rqst& request) {
    const Player& player = context.readBook<Player>(request.userId);
    if (player.id.empty())
        return context.refuse<GC_User_DetailData_Rspd>(EServerError::Refused, "There is no such player");
    const GuildSummary guild = guildOf(context, player.id);
    // Residents (simulated players) count as online if they played within a day, as in the friend list.
    const int seen = context.secondsOffline(player), away = isResident(player.id) && seen < day ? 0 : seen;
    GC_User_DetailData_Rspd& profile = context.reply<GC_User_DetailData_Rspd>();
    copyPublicData(player, profile);
    profile.heroList = teamHeroes(context, player.id);
    profile.guildId = guild.id;
    profile.guildName = guild.name;
    profile.guildBadge = guild.badge;
    profile.onlineTime = away > 0 ? context.seconds() - away : 0;
    PlayerProfilePart::fillReply(context, player, profile);
}
static const RegisterHandler<&sendPlayerProfile> sendPlayerProfileHandler;

}  // namespace server
