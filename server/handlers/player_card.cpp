#include "common/messages/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/residents.h"

// What anybody may see of a player whom he meets in a list, a chat or a fight.
namespace server {

static void showCard(Context& context, const CG_User_DetailData_Rqst& request) {
    const Player& whose = context.readBook<Player>(request.userId);
    if (whose.id.empty()) {
        context.refuse<GC_User_DetailData_Rspd>(EServerError::Refused, "There is no such player");
        return;
    }
    const GuildCard guild = guildOf(context, whose.id);
    // Residents answer the door at any time of the day, as the list of friends says.
    const int seen = context.secondsAway(whose), away = isResident(whose.id) && seen < day ? 0 : seen;
    GC_User_DetailData_Rspd& card = context.reply<GC_User_DetailData_Rspd>();
    card.nickName = whose.nickName;
    card.head = whose.head;
    card.headFrame = whose.headFrame;
    card.cup = whose.cup;
    card.rank = whose.rank;
    card.level = whose.level;
    card.heroList = heroesOf(context, whose.id);
    card.guildId = guild.id;
    card.guildName = guild.name;
    card.guildBadge = guild.badge;
    card.onlineTime = away > 0 ? context.seconds() - away : 0;
    PlayerCardPart::fill(context, whose, card);
}
static const Handles<&showCard> card;

}  // namespace server
