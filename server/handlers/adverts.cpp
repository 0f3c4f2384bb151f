#include "server/handlers/adverts.h"

#include <algorithm>
#include <numeric>

#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/player_data.h"

// Rewarded adverts. Each start gets an id, and only the advert that was started last can be ended.
namespace server {

static constexpr Parameter maxAdvertsPerDay{50317};

static constexpr size_t advertTypeCount = 15;

namespace {
struct AdvertBook {
    std::vector<int> views;  // adverts watched on `day`, by EAdType
    int day = 0;
    int last = 0, open = 0;  // ids of the last advert and of the running one; 0: none
    EAdType openType{};
    FIELDS(AdvertBook, views, day, last, open, openType)
};
}  // namespace

static AdvertBook& advertBookForToday(Context& context, const std::string& playerId) {
    AdvertBook& book = context.editBook<AdvertBook>(playerId);
    if (context.advanceToToday(book.day)) book.views.clear();
    book.views.resize(advertTypeCount + 1);
    return book;
}

// Returns how many more adverts the player may watch today, of all types together.
static int advertsLeftOfAllTypes(Context& context, const std::string& playerId) {
    const std::vector<int>& views = advertBookForToday(context, playerId).views;
    return std::max(context.tables.parameter(maxAdvertsPerDay) - std::accumulate(views.begin(), views.end(), 0), 0);
}

int advertsLeft(Context& context, const std::string& playerId, EAdType type) {
    const int typeNumber = static_cast<int>(type);
    const int watched = advertBookForToday(context, playerId).views[static_cast<size_t>(typeNumber)];
    const int left = context.tables.number("adverts", typeNumber, "views") - watched;
    return std::clamp(left, 0, advertsLeftOfAllTypes(context, playerId));
}

static void startAdvert(Context& context, const CG_Ad_Start_Rqst& request) {
    AdvertBook& book = advertBookForToday(context, context.player->id);
    const bool isValidType = request.adType >= EAdType::FreeChest && request.adType <= EAdType::ShopCardRefresh;
    if (!isValidType || advertsLeft(context, context.player->id, request.adType) == 0) {
        context.addRefusal<GC_Ad_Start_Rspd>(EServerError::Refused, "No more of these videos today").adType =
            request.adType;
        return;
    }
    book.open = book.last += 1;
    book.openType = request.adType;
    GC_Ad_Start_Rspd& reply = context.reply<GC_Ad_Start_Rspd>();
    reply.adType = request.adType;
    reply.adId = std::to_string(book.open);
}
static const RegisterHandler<&startAdvert> startAdvertHandler;

static void endAdvert(Context& context, const CG_Ad_End_Rqst& request) {
    AdvertBook& book = advertBookForToday(context, context.player->id);
    // Some clients send no id, so check the type as well.
    const bool isRunning = book.open != 0 && book.openType == request.adType &&
                           (request.adId.empty() || request.adId == std::to_string(book.open));
    if (!isRunning) {
        context.addRefusal<GC_Ad_End_Rspd>(EServerError::Refused, "This video isn't available").adType = request.adType;
        return;
    }
    book.open = 0;
    ++book.views[static_cast<size_t>(request.adType)];
    AtAdvertWatched::run(context, request.adType);
    AtAdvertEndRequest::run(context, request);
    AtGoalProgress::run(context, *context.player, Goal::Advert, 1);
    // After the day's last advert, the client must hide the adverts of all other types, too.
    if (advertsLeftOfAllTypes(context, context.player->id) == 0) {
        sendPlayerData(context);
        pushActivities(context);
    }
    context.reply<GC_Ad_End_Rspd>().adType = request.adType;
}
static const RegisterHandler<&endAdvert> endAdvertHandler;

}  // namespace server
