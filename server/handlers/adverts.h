#pragma once

#include "common/messages/account.h"
#include "server/handler.h"

namespace server {

// How many more of this kind the player may watch today.
int advertsLeft(Visit& visit, const std::string& playerId, EAdType type);
// He has watched one to its end: what it was for follows.
using AtAdvert = Joint<struct AdvertWatched, Visit&, EAdType>;
// The same for who must know more, such as which task the player wants to change.
using AtAdvertFor = Joint<struct AdvertWatchedFor, Visit&, const CG_Ad_End_Rqst&>;

}  // namespace server
