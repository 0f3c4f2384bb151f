#pragma once

#include "common/messages/account.h"
#include "server/handler.h"

namespace server {

// Returns how many more adverts of this type the player may watch today.
int advertsLeft(Context& context, const std::string& playerId, EAdType type);
// Runs when the player has watched an advert to its end. The feature that offered the advert gives the reward.
using AtAdvertWatched = Hook<struct AdvertWatched, Context&, EAdType>;
// Like AtAdvertWatched, but with the request, which can name a task that the player wants to replace.
using AtAdvertEndRequest = Hook<struct AdvertEndRequest, Context&, const CG_Ad_End_Rqst&>;

}  // namespace server
