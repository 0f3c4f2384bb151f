#include "server/goals.h"

#include <algorithm>

#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/guild.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"

namespace server {

// All others are reached in fights, and with what these bring.
static constexpr struct {
    Goal goal;
    int request;
} ways[] = {{Goal::FriendlyFight, CG_Friend_FightRequest_Rqst::wCmd},
            {Goal::FreeChest, CG_Shop_FreeChest_Rqst::wCmd},
            {Goal::CopperWheel, CG_Activity_LotteryDraw_Rqst::wCmd},
            {Goal::GoldenWheel, CG_Activity_LotteryDraw_Rqst::wCmd},
            {Goal::Mine, CG_Base_GoldReward_Rqst::wCmd},
            {Goal::ExpeditionSent, CG_Expedition_Dispatch_Rqst::wCmd},
            {Goal::Expedition, CG_Expedition_Reward_Rqst::wCmd},
            {Goal::CardGiven, CG_Guild_Donate_Rqst::wCmd},
            {Goal::CardsAsked, CG_Guild_DonateRequest_Rqst::wCmd}};

bool canBeReached(Goal goal) {
    const auto way = std::ranges::find_if(ways, [&](const auto& one) { return one.goal == goal; });
    return way == std::end(ways) || HandlerEntry::find(way->request);
}

}  // namespace server
