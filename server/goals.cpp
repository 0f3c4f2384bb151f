/*
 * Tells whether a goal can be reached on this server, by looking up the request that the goal
 * depends on and asking the handler registry whether a handler for that request exists.
 */
#include "server/goals.h"

#include <algorithm>

#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/guild.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"

namespace server {

// The request by which a player makes progress towards each goal. All other goals are reached in fights.
static constexpr struct {
    Goal goal;
    int request;
} requestsByGoal[] = {{Goal::FriendlyFight, CG_Friend_FightRequest_Rqst::wCmd},
                      {Goal::FreeChest, CG_Shop_FreeChest_Rqst::wCmd},
                      {Goal::CopperWheel, CG_Activity_LotteryDraw_Rqst::wCmd},
                      {Goal::GoldenWheel, CG_Activity_LotteryDraw_Rqst::wCmd},
                      {Goal::Mine, CG_Base_GoldReward_Rqst::wCmd},
                      {Goal::ExpeditionSent, CG_Expedition_Dispatch_Rqst::wCmd},
                      {Goal::Expedition, CG_Expedition_Reward_Rqst::wCmd},
                      {Goal::CardGiven, CG_Guild_Donate_Rqst::wCmd},
                      {Goal::CardsAsked, CG_Guild_DonateRequest_Rqst::wCmd}};

bool canReachGoal(Goal goal) {
    const auto entry = std::ranges::find_if(requestsByGoal, [&](const auto& one) { return one.goal == goal; });
    // A goal without a table row counts as reachable. The comparison with the end must come first,
    // because `entry` points at no row then. Both wheel goals share one request, so they are
    // reachable or unreachable together.
    return entry == std::end(requestsByGoal) || HandlerEntry::find(entry->request);
}

}  // namespace server
