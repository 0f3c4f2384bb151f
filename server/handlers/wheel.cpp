// Two lucky wheels with eight prizes each. A turn costs a ticket, the copper wheel has a free one every day, and every
// midnight there are new prizes.
#include <algorithm>
#include <random>

#include "common/messages/activities.h"
#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/adverts.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter freeTurnsADay{50312}, moreForSubscribers{11007}, gemsForCopper{50313}, gemsForGolden{50314},
    gemsForPrizes{50315}, opensAtRank{50322};
static constexpr int prizesOnWheel = 8, turnsAtOnce = 10, mostTickets = 999;

namespace {
struct Wheel {
    std::vector<LotterySlot> slots;
    int day = 0;  // that they are for
    FIELDS(Wheel, slots, day)
};
struct WheelBook {
    Wheel copper, golden;
    int freeDay = 0, freeUsed = 0;
    std::vector<LotteryRecord> won;  // lately, the newest first
    FIELDS(WheelBook, copper, golden, freeDay, freeUsed, won)
};
// What all players have won.
struct WinnersBook {
    std::vector<LotteryRecord> won;
    FIELDS(WinnersBook, won)
};

struct WheelKind {
    ELotteryType type;
    Wheel WheelBook::*wheel;
    EItemId ticket;
    Parameter price;
    EAdType video;  // for new prizes
    Goal goal;
};
}  // namespace

static constexpr WheelKind wheelKinds[] = {{ELotteryType::CommonLevel, &WheelBook::copper, EItemId::CopperTicket,
                                            gemsForCopper, EAdType::LotteryRefreshCommon, Goal::CopperWheel},
                                           {ELotteryType::HighLevel, &WheelBook::golden, EItemId::GoldenTicket,
                                            gemsForGolden, EAdType::LotteryRefreshHigh, Goal::GoldenWheel}};

// ---- Prizes

static int prizeRow(const WheelKind& kind, int place) {
    return static_cast<int>(kind.type) * 10 + place;
}

// Cards are of one hero, whom the player sees before he turns. Where his rank allows no such hero yet, he gets as much
// in cards of a lesser one.
static void nameHero(Context& context, const Player& player, const std::vector<LotterySlot>& others,
                     LotterySlot& prize) {
    const int quality = qualityOfCards(prize.itemId);
    if (quality == 0) return;
    std::vector<int> taken;
    for (const LotterySlot& other : others) taken.push_back(other.itemId);
    const int hero = drawHero(context, player, quality, taken);
    const int found = std::clamp(context.tables.number("hero_mobile", hero, "quality"), 1, quality);
    prize.itemId = hero;
    prize.count *= worthOfCard[quality] / worthOfCard[found];
}

static void putPrizes(Context& context, const WheelKind& kind) {
    Wheel& wheel = context.book<WheelBook>().*kind.wheel;
    wheel = {{}, context.day()};
    for (int place = 1; place <= prizesOnWheel; ++place) {
        const int row = prizeRow(kind, place);
        LotterySlot prize;
        prize.slotId = place;
        prize.itemId = context.tables.number("wheel", row, "item");
        prize.count = context.tables.number("wheel", row, "item_sum");
        nameHero(context, *context.player, wheel.slots, prize);
        wheel.slots.push_back(prize);
    }
}

// What is out leaves its share to the others.
static int shareOf(Context& context, const WheelKind& kind, const LotterySlot& prize) {
    return prize.isOut ? 0 : context.tables.number("wheel", prizeRow(kind, prize.slotId), "share");
}

static LotterySlot& turnWheel(Context& context, const WheelKind& kind, Wheel& wheel) {
    std::vector<int> shares;
    for (const LotterySlot& prize : wheel.slots) shares.push_back(shareOf(context, kind, prize));
    std::discrete_distribution<int> place(shares.begin(), shares.end());
    return wheel.slots[static_cast<size_t>(place(context.world.chance))];
}

// ---- What the player sees of it

static int freeTurns(Context& context) {
    const WheelBook& book = context.readBook<WheelBook>(context.player->id);
    const int used = book.freeDay == context.day() ? book.freeUsed : 0;
    bool isPrivileged = false;
    AskPrivilege::run(context, *context.player, isPrivileged);
    const int more = isPrivileged ? context.tables.parameter(moreForSubscribers) : 0;
    return std::max(context.tables.parameter(freeTurnsADay) + more - used, 0);
}

static int ticketsFor(Context& context, const WheelKind& kind) {
    const OneItem* tickets = context.readBook<ItemBook>(context.player->id).find(static_cast<int>(kind.ticket));
    return tickets ? tickets->count : 0;
}

static LotteryData shownWheel(Context& context, const WheelKind& kind) {
    const Wheel& wheel = context.readBook<WheelBook>(context.player->id).*kind.wheel;
    LotteryData data;
    data.lotteryType = kind.type;
    data.slotList = wheel.slots;
    data.lotteryItem = ticketsFor(context, kind);
    data.nextRefreshTime = wheel.day == context.day() ? context.secondsToNextDay() : 1;
    data.refreshOpening = data.lotteryItemBuyOpening = 1;
    data.refreshCostGem = context.tables.parameter(gemsForPrizes);
    data.lotteryItemBuyCost = context.tables.parameter(kind.price);
    data.lotteryDraw = data.lotteryDrawCostItemCount = turnsAtOnce;
    data.freeDraw = kind.type == ELotteryType::CommonLevel ? freeTurns(context) : 0;
    return data;
}

static bool isWheelOpen(Context& context) {
    return context.player->rankMax >= context.tables.parameter(opensAtRank);
}

static void addWheel(Context& context, GC_Activity_Data_Rspd& reply) {
    if (!isWheelOpen(context)) return;
    reply.challengeList.lotteryOpening = 1;
    reply.challengeList.freeDraw = freeTurns(context);
}
static const ActivityPart wheelPart{&addWheel};

static void addVideos(Context& context, GC_User_Data_Rspd& data) {
    data.adLotteryRefreshCommonCount = advertsLeft(context, context.player->id, EAdType::LotteryRefreshCommon);
    data.adLotteryRefreshHighCount = advertsLeft(context, context.player->id, EAdType::LotteryRefreshHigh);
}
static const PlayerDataPart wheelVideos{&addVideos};

// ---- Requests

// Null, and refused, when there is no such wheel, or not yet.
template <class Reply, class Request>
static const WheelKind* wheelIn(Context& context, const Request& request) {
    const auto kind = std::ranges::find(wheelKinds, request.lotteryType, &WheelKind::type);
    const bool isKnown = kind != std::end(wheelKinds);
    if (isKnown && isWheelOpen(context)) return kind;
    context.refuse<Reply>(EServerError::Refused, isKnown ? "The wheels aren't open yet" : "The request can't be read");
    return nullptr;
}

static void showWheel(Context& context, const CG_Activity_LotteryData_Rqst& request) {
    using Reply = GC_Activity_LotteryData_Rspd;
    const WheelKind* kind = wheelIn<Reply>(context, request);
    if (!kind) return;
    if ((context.readBook<WheelBook>(context.player->id).*kind->wheel).day != context.day()) putPrizes(context, *kind);
    context.reply<Reply>().lotteryData = shownWheel(context, *kind);
}
static const Handles<&showWheel> showingWheel;

static void buyPrizes(Context& context, const CG_Activity_LotteryRefresh_Rqst& request) {
    using Reply = GC_Activity_LotteryRefresh_Rspd;
    const WheelKind* kind = wheelIn<Reply>(context, request);
    if (!kind) return;
    if (!context.change(Amount::Gem, -context.tables.parameter(gemsForPrizes))) {
        context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    putPrizes(context, *kind);
    context.reply<Reply>().lotteryData = shownWheel(context, *kind);
}
static const Handles<&buyPrizes> buyingPrizes;

static void prizesForVideo(Context& context, EAdType type) {
    const auto kind = std::ranges::find(wheelKinds, type, &WheelKind::video);
    if (kind == std::end(wheelKinds)) return;
    putPrizes(context, *kind);
    context.reply<GC_Activity_LotteryRefresh_Rspd>().lotteryData = shownWheel(context, *kind);
}
static const AtAdvert wheelVideo{&prizesForVideo};

static void buyTickets(Context& context, const CG_Activity_LotteryBuyItem_Rqst& request) {
    using Reply = GC_Activity_LotteryBuyItem_Rspd;
    const WheelKind* kind = wheelIn<Reply>(context, request);
    if (!kind) return;
    if (request.buyCount < 1 || request.buyCount > mostTickets) {
        context.refuse<Reply>(EServerError::Refused, "The request can't be read");
        return;
    }
    if (!context.change(Amount::Gem, -request.buyCount * context.tables.parameter(kind->price))) {
        context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    give(context, *context.player, static_cast<int>(kind->ticket), request.buyCount);
    context.reply<Reply>().lotteryData = shownWheel(context, *kind);
}
static const Handles<&buyTickets> buyingTickets;

static void keepRecord(std::vector<LotteryRecord>& list, const LotteryRecord& record) {
    constexpr size_t most = 50;
    list.insert(list.begin(), record);
    if (list.size() > most) list.pop_back();
}

// Prizes stay as he saw them until he asks for the wheel again: new ones never come between a tap and its turn.
static void drawPrizes(Context& context, const CG_Activity_LotteryDraw_Rqst& request) {
    using Reply = GC_Activity_LotteryDraw_Rspd;
    const WheelKind* kind = wheelIn<Reply>(context, request);
    if (!kind) return;
    if (request.times != 1 && request.times != turnsAtOnce) {
        context.refuse<Reply>(EServerError::Refused, "The request can't be read");
        return;
    }
    const bool isFree = kind->type == ELotteryType::CommonLevel && request.times == 1 && freeTurns(context) > 0;
    if (!isFree && ticketsFor(context, *kind) < request.times) {
        context.refuse<Reply>(EServerError::TooPoor, "Not enough tickets");
        return;
    }
    WheelBook& book = context.book<WheelBook>();
    Wheel& wheel = book.*kind->wheel;
    if (wheel.slots.empty()) putPrizes(context, *kind);
    if (isFree) {
        if (context.isNewDay(book.freeDay)) book.freeUsed = 0;
        ++book.freeUsed;
    } else {
        give(context, *context.player, static_cast<int>(kind->ticket), -request.times);
    }
    Reply& reply = context.reply<Reply>();
    std::vector<OneItem> won;
    for (int i = 0; i < request.times; ++i) {
        LotterySlot& prize = turnWheel(context, *kind, wheel);
        const int isBig = context.tables.number("wheel", prizeRow(*kind, prize.slotId), "big");
        prize.isOut = isBig;
        won.push_back({prize.itemId, prize.count});
        reply.results.push_back(prize.slotId);
        reply.itemList.push_back({prize.itemId, prize.count, 0, isBig});
        keepRecord(book.won, {"", prize.itemId, prize.count});
        keepRecord(context.book<WinnersBook>("wheel").won, {context.player->nickName, prize.itemId, prize.count});
    }
    reward(context, *context.player, won);
    AtGoal::run(context, *context.player, kind->goal, request.times);
    reply.lotteryData = shownWheel(context, *kind);
}
static const Handles<&drawPrizes> drawingPrizes;

static void showWinners(Context& context, const CG_Activity_LotteryRecord_Rqst& request) {
    GC_Activity_LotteryRecord_Rspd& reply = context.reply<GC_Activity_LotteryRecord_Rspd>();
    reply.serverRecordList = context.readBook<WinnersBook>("wheel").won;
    reply.userRecordList = context.readBook<WheelBook>(context.player->id).won;
}
static const Handles<&showWinners> showingWinners;

// ---- Others at the fair

// Each of them turns the copper wheel about once a day. What he wins is only told.
static void turnAsResident(Context& context, Player& resident, int hours) {
    fight::Dice dice = residentDice(resident.id, "wheel", context.seconds() / hour);
    if (dice.roll(24) >= hours) return;
    const WheelKind& kind = wheelKinds[0];
    int at = dice.roll(100);
    LotterySlot prize;
    for (int place = 1; place <= prizesOnWheel && at >= 0; ++place) {
        const int row = prizeRow(kind, place);
        prize = {place, context.tables.number("wheel", row, "item"), context.tables.number("wheel", row, "item_sum")};
        at -= context.tables.number("wheel", row, "share");
    }
    nameHero(context, resident, {}, prize);
    keepRecord(context.book<WinnersBook>("wheel").won, {resident.nickName, prize.itemId, prize.count});
}
static const AsResidentsLive residentsTurn{&turnAsResident};

// "copper 10" and "golden 10" are tickets.
static void giveTickets(Context& context, const std::string& name, int count, bool& known) {
    if (name != "copper" && name != "golden") return;
    give(context, *context.player, static_cast<int>(name == "copper" ? EItemId::CopperTicket : EItemId::GoldenTicket),
         count);
    known = true;
}
static const DebugCommand ticketGift{&giveTickets};

}  // namespace server
