#include <algorithm>
#include <ctime>

#include "common/messages/account.h"
#include "server/handler.h"

// Rewarded adverts: an id is given out, and only that id ends one.
namespace server {

static constexpr int kinds = 15, viewsADay = 10, refused = 1;

static void startAdvert(Visit& visit, const CG_Ad_Start_Rqst& request) {
    Player& player = *visit.player;
    const int day = static_cast<int>(std::time(nullptr) / 86400);
    if (player.adDay != day) player.adViews.clear();
    player.adDay = day;
    player.adViews.resize(kinds + 1);
    const bool known = request.adType >= 1 && request.adType <= kinds;
    if (!known || player.adViews[static_cast<size_t>(request.adType)] >= viewsADay) {
        visit.answer<GC_Ad_Start_Rspd>(refused, "No more adverts today").adType = request.adType;
        return;
    }
    player.openAdvert = player.lastAdvert += 1;
    player.openAdvertType = request.adType;
    GC_Ad_Start_Rspd& reply = visit.answer<GC_Ad_Start_Rspd>();
    reply.adType = request.adType;
    reply.adId = std::to_string(player.openAdvert);
}
static const Handles<&startAdvert> start;

static void endAdvert(Visit& visit, const CG_Ad_End_Rqst& request) {
    Player& player = *visit.player;
    // Some clients send no id; the kind must fit all the same.
    const bool fits = player.openAdvert != 0 && player.openAdvertType == request.adType &&
                      (request.adId.empty() || request.adId == std::to_string(player.openAdvert));
    visit.answer<GC_Ad_End_Rspd>(fits ? 0 : refused, fits ? "" : "This advert isn't known").adType = request.adType;
    if (!fits) return;
    player.openAdvert = 0;
    ++player.adViews[static_cast<size_t>(request.adType)];
}
static const Handles<&endAdvert> end;

}  // namespace server
