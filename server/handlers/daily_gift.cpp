// A free gift each day. It depends on the day of the week.
#include "common/messages/activities.h"
#include "server/handlers/activities.h"
#include "server/handlers/rewards.h"

namespace server {

namespace {
struct GiftBook {
    int day = 0;  // when the last gift was claimed, in days since 1970
    FIELDS(GiftBook, day)
};
}  // namespace

static OneItem weekdayGift(Context& context, int day) {
    constexpr int sinceMonday = 3;  // day 0 was a Thursday
    const int weekday = (day + sinceMonday) % 7 + 1;
    return {context.tables.number("weekday_gifts", weekday, "item"),
            context.tables.number("weekday_gifts", weekday, "item_sum")};
}

// Returns today's gift, or tomorrow's if the player has claimed today's.
static DailyGift nextDailyGift(Context& context) {
    const bool isTaken = context.readBook<GiftBook>(context.player->id).day == context.day();
    DailyGift gift;
    gift.opening = 1;
    gift.nextTime = isTaken ? context.secondsToNextDay() : 0;
    gift.nextReward =
        withUsefulItems(context, *context.player, weekdayGift(context, context.day() + (isTaken ? 1 : 0)));
    return gift;
}

static void fillDailyGift(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.dailyGift = nextDailyGift(context);
}
static const ActivityPart fillDailyGiftPart{&fillDailyGift};

static void claimDailyGift(Context& context, const CG_Activity_DailyGiftReward_Rqst& request) {
    using Reply = GC_Activity_DailyGiftReward_Rspd;
    if (!context.advanceToToday(context.editBook<GiftBook>().day)) {
        context.addRefusal<Reply>(EServerError::Refused, "You have already had today's gift").dailyGift =
            nextDailyGift(context);
        return;
    }
    constexpr int shownChest = 10101;
    Reply& reply = context.reply<Reply>();
    reply.chestId = shownChest;
    reply.dailyGift = nextDailyGift(context);
    reply.itemList = giveReward(context, *context.player, {weekdayGift(context, context.day())}).items;
}
static const RegisterHandler<&claimDailyGift> claimDailyGiftHandler;

}  // namespace server
