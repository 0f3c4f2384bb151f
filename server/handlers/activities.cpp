#include "server/handlers/activities.h"

#include "server/residents.h"

namespace server {

void pushActivities(Context& context) {
    ActivityPart::fillReply(context, context.reply<GC_Activity_Data_Rspd>());
}

void pushActivities(Context& context, const std::string& playerId) {
    ActivityPart::pushTo<GC_Activity_Data_Rspd>(context, playerId);
}

static const AtLogin activitiesAtLogin{[](Context& context) { pushActivities(context); }};

// Some activities open when the player reaches a certain rank.
static void pushActivitiesAtNewRank(Context& context, Player& player) {
    if (!isResident(player.id)) pushActivities(context, player.id);
}
static const AtNewRank pushActivitiesAtNewRankHook{&pushActivitiesAtNewRank, 100};

static void sendActivities(Context& context, const CG_Activity_Data_Rqst& request) {
    pushActivities(context);
}
static const RegisterHandler<&sendActivities> sendActivitiesHandler;

}  // namespace server
