#pragma once

#include "common/messages/account.h"
#include "server/handler.h"

namespace server {

// How many more of this kind the player may watch today.
int advertsLeft(Context& context, const std::string& playerId, EAdType type);
// He has watched one to its end: what it was for follows.
using AtAdvert = Hook<struct AdvertWatched, Context&, EAdType>;
// The same for who must know more, such as which task the player wants to change.
using AtAdvertFor = Hook<struct AdvertWatchedFor, Context&, const CG_Ad_End_Rqst&>;

}  // namespace server
