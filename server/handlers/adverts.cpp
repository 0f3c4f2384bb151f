#include "server/handlers/adverts.h"

#include <algorithm>
#include <numeric>

#include "server/goals.h"

// Rewarded adverts: an id is given out, and only that id ends one.
namespace server {

static constexpr Parameter videosADay{50317};

static constexpr size_t kinds = 15;

namespace {
struct AdvertBook {
    std::vector<int> views;  // of the running day, by EAdType
    int day = 0;             // the day they count for
    int last = 0, open = 0;
    EAdType openType{};
    FIELDS(AdvertBook, views, day, last, open, openType)
};
}  // namespace

static AdvertBook& bookOf(Context& context, const std::string& playerId) {
    AdvertBook& book = context.book<AdvertBook>(playerId);
    if (context.isNewDay(book.day)) book.views.clear();
    book.views.resize(kinds + 1);
    return book;
}

int advertsLeft(Context& context, const std::string& playerId, EAdType type) {
    // So many of this kind, and so many of all together.
    const std::vector<int>& views = bookOf(context, playerId).views;
    const int kind = static_cast<int>(type);
    const int left = context.tables.number("adverts", kind, "views") - views[static_cast<size_t>(kind)];
    const int leftInAll = context.tables.parameter(videosADay) - std::accumulate(views.begin(), views.end(), 0);
    return std::max(std::min(left, leftInAll), 0);
}

static void startAdvert(Context& context, const CG_Ad_Start_Rqst& request) {
    AdvertBook& book = bookOf(context, context.player->id);
    const bool known = request.adType >= EAdType::FreeChest && request.adType <= EAdType::ShopCardRefresh;
    if (!known || advertsLeft(context, context.player->id, request.adType) == 0) {
        context.refuse<GC_Ad_Start_Rspd>(EServerError::Refused, "No more adverts today").adType = request.adType;
        return;
    }
    book.open = book.last += 1;
    book.openType = request.adType;
    GC_Ad_Start_Rspd& reply = context.reply<GC_Ad_Start_Rspd>();
    reply.adType = request.adType;
    reply.adId = std::to_string(book.open);
}
static const Handles<&startAdvert> start;

static void endAdvert(Context& context, const CG_Ad_End_Rqst& request) {
    AdvertBook& book = bookOf(context, context.player->id);
    // Some clients send no id; the kind must fit all the same.
    const bool fits = book.open != 0 && book.openType == request.adType &&
                      (request.adId.empty() || request.adId == std::to_string(book.open));
    if (!fits) {
        context.refuse<GC_Ad_End_Rspd>(EServerError::Refused, "This advert isn't known").adType = request.adType;
        return;
    }
    book.open = 0;
    ++book.views[static_cast<size_t>(request.adType)];
    AtAdvert::run(context, request.adType);
    AtAdvertFor::run(context, request);
    AtGoal::run(context, *context.player, Goal::Advert, 1);
    context.reply<GC_Ad_End_Rspd>().adType = request.adType;
}
static const Handles<&endAdvert> end;

}  // namespace server
