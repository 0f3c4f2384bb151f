#include "server/handlers/activities.h"

#include "server/residents.h"

namespace server {

void tellActivities(Visit& visit) {
    ActivityPart::fill(visit, visit.answer<GC_Activity_Data_Rspd>());
}

void tellActivities(Visit& visit, const std::string& playerId) {
    GC_Activity_Data_Rspd& reply = visit.tell<GC_Activity_Data_Rspd>(playerId);
    const RequestingPlayer asking = visit.player;
    visit.enter(playerId);
    ActivityPart::fill(visit, reply);
    visit.player = asking;
}

static const AtLogin whatIsOn{[](Visit& visit) { tellActivities(visit); }};

// Some of it opens by rank.
static void tellWhatOpens(Visit& visit, Player& player) {
    if (!isResident(player.id)) tellActivities(visit, player.id);
}
static const AtNewRank newRank{&tellWhatOpens, 100};

static void sendActivities(Visit& visit, const CG_Activity_Data_Rqst& request) {
    tellActivities(visit);
}
static const Handles<&sendActivities> activityData;

}  // namespace server
