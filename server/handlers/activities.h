#pragma once

#include <string>

#include "common/messages/activities.h"
#include "server/handler.h"

namespace server {

// All offers, gifts and challenges of the player who asks, in one answer. Whoever has something on adds it; what nobody
// adds counts as closed. It goes out at each login, and whenever one of them has changed.
void tellActivities(Context& context);
// The same to anybody, such as who has paid and isn't asking.
void tellActivities(Context& context, const std::string& playerId);
using ActivityPart = Hook<struct ActivityParts, Context&, GC_Activity_Data_Rspd&>;

}  // namespace server
