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

static OneItem giftOf(Context& context, int day) {
    constexpr int sinceMonday = 3;  // the first day that counts was a Thursday
    const int weekday = (day + sinceMonday) % 7 + 1;
    return {context.tables.number("weekday_gifts", weekday, "item"),
            context.tables.number("weekday_gifts", weekday, "item_sum")};
}

// Today's, or tomorrow's once he has that.
static DailyGift nextGift(Context& context) {
    const bool isTaken = context.readBook<GiftBook>(context.player->id).day == context.day();
    DailyGift gift;
    gift.opening = 1;
    gift.nextTime = isTaken ? context.secondsToNextDay() : 0;
    gift.nextReward = asGiven(context, *context.player, giftOf(context, context.day() + (isTaken ? 1 : 0)));
    return gift;
}

static void addGift(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.dailyGift = nextGift(context);
}
static const ActivityPart dayGift{&addGift};

static void takeGift(Context& context, const CG_Activity_DailyGiftReward_Rqst& request) {
    using Reply = GC_Activity_DailyGiftReward_Rspd;
    if (!context.isNewDay(context.book<GiftBook>().day)) {
        context.refuse<Reply>(EServerError::Refused, "You have had today's gift").dailyGift = nextGift(context);
        return;
    }
    constexpr int basket = 10101;
    Reply& reply = context.reply<Reply>();
    reply.chestId = basket;
    reply.dailyGift = nextGift(context);
    reply.itemList = reward(context, *context.player, {giftOf(context, context.day())}).items;
}
static const Handles<&takeGift> takingGift;

}  // namespace server
