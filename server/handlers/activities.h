#pragma once

#include <string>

#include "common/messages/activities.h"
#include "server/handler.h"

namespace server {

// Sends the requesting player all activities: offers, gifts and challenges. Call this whenever an activity has changed.
// Each feature adds its own activities as an ActivityPart. The client shows all others as closed.
void pushActivities(Context& context);
// Sends the activities to any player. Jobs need this, as they have no requesting player.
void pushActivities(Context& context, const std::string& playerId);
using ActivityPart = Hook<struct ActivityParts, Context&, GC_Activity_Data_Rspd&>;

}  // namespace server
