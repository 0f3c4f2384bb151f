#include "server/handlers/activities.h"

namespace server {

void tellActivities(Visit& visit) {
    ActivityPart::fill(visit, visit.answer<GC_Activity_Data_Rspd>());
}

static const AtLogin whatIsOn{&tellActivities};

static void sendActivities(Visit& visit, const CG_Activity_Data_Rqst& request) {
    tellActivities(visit);
}
static const Handles<&sendActivities> data;

}  // namespace server
