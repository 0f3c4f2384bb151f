#include <algorithm>

#include "server/handlers/activities.h"
#include "server/handlers/rewards.h"

// Gifts along the road of cups: each is there for whoever has come so far, once.
namespace server {

namespace {
struct CupRoadBook {
    std::vector<int> taken;  // rows of the table
    FIELDS(CupRoadBook, taken)
};
}  // namespace

static constexpr const char* road = "gloryroad_mobile";

static void showRoad(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.gloryRoad.opening = 1;
    reply.gloryRoad.rewardList = context.readBook<CupRoadBook>(context.player->id).taken;
}
static const ActivityPart roadPart{&showRoad};

static void collectOnRoad(Context& context, const CG_Activity_GloryRoadReward_Rqst& request) {
    const auto refuse = [&](const char* why) {
        context.refuse<GC_Activity_GloryRoadReward_Rspd>(EServerError::Refused, why).id = request.id;
    };
    if (!context.tables.hasRow(road, request.id) ||
        context.player->cup < context.tables.number(road, request.id, "value"))
        return refuse("The road hasn't led you there yet");
    std::vector<int>& taken = context.book<CupRoadBook>().taken;
    if (std::ranges::count(taken, request.id) > 0) return refuse("You have collected it already");
    taken.push_back(request.id);
    GC_Activity_GloryRoadReward_Rspd& reply = context.reply<GC_Activity_GloryRoadReward_Rspd>();
    reply.id = request.id;
    const Reward gift = reward(context, *context.player, goodsIn(context, road, request.id, "item_id"));
    reply.chestId = gift.chestId;
    reply.itemList = gift.items;
}
static const Handles<&collectOnRoad> collectingOnRoad;

}  // namespace server
