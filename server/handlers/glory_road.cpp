/*
 * Hands out a gift once the player's cups reach the value in a table row, and remembers the
 * collected rows for each player. The activity reply reports these rows, and a collect request
 * checks the row, the cups and the record before it gives anything.
 */
#include <algorithm>

#include "server/handlers/activities.h"
#include "server/handlers/rewards.h"

// The glory road, in records "cup road": one-time gifts for reaching certain numbers of cups.
namespace server {

namespace {
struct CupRoadBook {
    std::vector<int> taken;  // table rows of the collected gifts
    FIELDS(CupRoadBook, taken)
};
}  // namespace

static constexpr const char* gloryRoadTable = "gloryroad_mobile";

static void fillGloryRoad(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.gloryRoad.opening = 1;
    reply.gloryRoad.rewardList = context.readBook<CupRoadBook>(context.player->id).taken;
}
static const ActivityPart fillGloryRoadPart{&fillGloryRoad};

static void collectGloryRoadGift(Context& context, const CG_Activity_GloryRoadReward_Rqst& request) {
    const auto refuse = [&](const char* why) {
        context.addRefusal<GC_Activity_GloryRoadReward_Rspd>(EServerError::Refused, why).id = request.id;
    };
    // The id comes from the client, so hasRow() is asked before the value is read. The current
    // cups count: for a value of 300, 299 are refused and 300 are enough.
    if (!context.tables.hasRow(gloryRoadTable, request.id) ||
        context.player->cup < context.tables.number(gloryRoadTable, request.id, "value"))
        return refuse("The road hasn't led you there yet");
    std::vector<int>& taken = context.editBook<CupRoadBook>().taken;
    if (std::ranges::count(taken, request.id) > 0) return refuse("You have collected it already");
    // Recorded before the gift is given, so that a repeated request is refused above.
    taken.push_back(request.id);
    GC_Activity_GloryRoadReward_Rspd& reply = context.reply<GC_Activity_GloryRoadReward_Rspd>();
    reply.id = request.id;
    const Reward gift =
        giveReward(context, *context.player, itemsInRow(context, gloryRoadTable, request.id, "item_id"));
    reply.chestId = gift.chestId;
    reply.itemList = gift.items;
}
static const RegisterHandler<&collectGloryRoadGift> collectGloryRoadGiftHandler;

}  // namespace server
