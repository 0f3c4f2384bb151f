#include "server/handlers/activities.h"

#include "server/residents.h"

namespace server {

void tellActivities(Context& context) {
    ActivityPart::fill(context, context.reply<GC_Activity_Data_Rspd>());
}

void tellActivities(Context& context, const std::string& playerId) {
    GC_Activity_Data_Rspd& reply = context.pushTo<GC_Activity_Data_Rspd>(playerId);
    const RequestingPlayer asking = context.player;
    context.enter(playerId);
    ActivityPart::fill(context, reply);
    context.player = asking;
}

static const AtLogin whatIsOn{[](Context& context) { tellActivities(context); }};

// Some of it opens by rank.
static void tellWhatOpens(Context& context, Player& player) {
    if (!isResident(player.id)) tellActivities(context, player.id);
}
static const AtNewRank newRank{&tellWhatOpens, 100};

static void sendActivities(Context& context, const CG_Activity_Data_Rqst& request) {
    tellActivities(context);
}
static const Handles<&sendActivities> activityData;

}  // namespace server
