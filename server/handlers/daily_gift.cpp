// A gift from the town, another one for each day of the week.
#include "common/messages/activities.h"
#include "server/handlers/activities.h"
#include "server/handlers/rewards.h"

namespace server {

namespace {
struct GiftBook {
    int day = 0;  // on which he took the last one
    FIELDS(GiftBook, day)
};
}  // namespace

static OneItem giftOf(Visit& visit, int day) {
    constexpr int sinceMonday = 3;  // the first day that counts was a Thursday
    const int weekday = (day + sinceMonday) % 7 + 1;
    return {visit.tables.number("weekday_gifts", weekday, "item"),
            visit.tables.number("weekday_gifts", weekday, "item_sum")};
}

// Today's, or tomorrow's once he has that.
static DailyGift nextGift(Visit& visit) {
    const bool isTaken = visit.look<GiftBook>(visit.player->id).day == visit.day();
    DailyGift gift;
    gift.opening = 1;
    gift.nextTime = isTaken ? visit.secondsToNextDay() : 0;
    gift.nextReward = asGiven(visit, *visit.player, giftOf(visit, visit.day() + (isTaken ? 1 : 0)));
    return gift;
}

static void addGift(Visit& visit, GC_Activity_Data_Rspd& reply) {
    reply.dailyGift = nextGift(visit);
}
static const ActivityPart dayGift{&addGift};

static void takeGift(Visit& visit, const CG_Activity_DailyGiftReward_Rqst& request) {
    using Reply = GC_Activity_DailyGiftReward_Rspd;
    if (!visit.isNewDay(visit.book<GiftBook>().day)) {
        visit.refuse<Reply>(EServerError::Refused, "You have had today's gift").dailyGift = nextGift(visit);
        return;
    }
    constexpr int basket = 10101;
    Reply& reply = visit.answer<Reply>();
    reply.chestId = basket;
    reply.dailyGift = nextGift(visit);
    reply.itemList = reward(visit, *visit.player, {giftOf(visit, visit.day())}).items;
}
static const Handles<&takeGift> takingGift;

}  // namespace server
