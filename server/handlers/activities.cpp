#include "server/handlers/activities.h"

#include "server/handlers/heroes.h"
#include "server/residents.h"

namespace server {

void pushActivities(Context& context) {
    ActivityPart::fillReply(context, context.reply<GC_Activity_Data_Rspd>());
}

void pushActivities(Context& context, const std::string& playerId) {
    ActivityPart::pushTo<GC_Activity_Data_Rspd>(context, playerId);
}

static const AtLogin activitiesAtLogin{[](Context& context) { pushActivities(context); }};

static void pushActivitiesToPlayer(Context& context, Player& player) {
    if (!isResident(player.id)) pushActivities(context, player.id);
}
// Some activities open when the player reaches a certain rank.
static const AtNewRank pushActivitiesAtNewRankHook{&pushActivitiesToPlayer, 100};
// A hero at the highest level needs no more cards, so packages contain others.
static const AtHighestHeroLevel pushActivitiesAtHighestHeroLevelHook{&pushActivitiesToPlayer, 100};

static void sendActivities(Context& context, const CG_Activity_Data_Rqst& request) {
    pushActivities(context);
}
static const RegisterHandler<&sendActivities> sendActivitiesHandler;

}  // namespace server
