// Two lucky wheels with eight prizes each, which change every day. A spin costs a ticket, or is free.
#include <algorithm>
#include <random>

#include "common/messages/activities.h"
#include "server/goals.h"
#include "server/handlers/activities.h"
#include "server/handlers/adverts.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/subscriptions.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter freeSpinsPerDay{50312}, extraSpinsForSubscribers{11007}, gemsForCopperTicket{50313},
    gemsForGoldenTicket{50314}, gemsForNewPrizes{50315}, wheelUnlockRank{50322};
// maxTickets limits one purchase, not the number of tickets a player may own.
static constexpr int prizesOnWheel = 8, spinsAtOnce = 10, maxTickets = 999;

namespace {
// Without slots, the wheel has never been drawn. The day decides when new prizes are due; the
// second is compared with requests to find those made while older prizes were on screen.
struct Wheel {
    std::vector<LotterySlot> slots;
    int day = 0;      // day for which the prizes were drawn
    int drawnAt = 0;  // Unix second at which they were drawn
    FIELDS(Wheel, slots, day, drawnAt)
};
struct WheelBook {
    Wheel copper, golden;
    // freeUsed is valid only if freeDay is today. For another day freeSpinsLeft assumes 0, and the
    // next free spin resets the count.
    int freeDay = 0, freeUsed = 0;
    std::vector<LotteryRecord> won;  // the player's latest prizes, newest first
    FIELDS(WheelBook, copper, golden, freeDay, freeUsed, won)
};
// The latest prizes of all players.
struct WinnersBook {
    std::vector<LotteryRecord> won;
    FIELDS(WinnersBook, won)
};

// Holds what differs between the two wheels. The member pointer picks the wheel inside a given
// player's WheelBook, so the same functions serve both.
struct WheelKind {
    ELotteryType type;
    Wheel WheelBook::*wheel;
    EItemId ticket;
    Parameter price;
    EAdType replacementAdvert;  // advert that replaces the prizes
    Goal goal;
};
}  // namespace

// spinAsResident takes the first entry as the copper wheel, so the order matters.
static constexpr WheelKind wheelKinds[] = {{ELotteryType::CommonLevel, &WheelBook::copper, EItemId::CopperTicket,
                                            gemsForCopperTicket, EAdType::LotteryRefreshCommon, Goal::CopperWheel},
                                           {ELotteryType::HighLevel, &WheelBook::golden, EItemId::GoldenTicket,
                                            gemsForGoldenTicket, EAdType::LotteryRefreshHigh, Goal::GoldenWheel}};

// ---- Prizes

static int wheelPrizeRow(const WheelKind& kind, int slot) {
    // Slots run from 1 to 8, so steps of ten keep the wheels' rows apart: a type with the value 2
    // and slot 3 give row 23.
    return static_cast<int>(kind.type) * 10 + slot;
}

// Replaces cards for any hero by cards of one hero, so that players see the hero before they spin. If no hero of this
// quality needs cards, the prize becomes cards of another quality, worth the same.
static void chooseHeroForCards(Context& context, const Player& player, const std::vector<LotterySlot>& others,
                               LotterySlot& prize) {
    // With 0 the item isn't a card for any hero, and the prize stays as the table gives it.
    const int quality = anyCardQuality(prize.itemId);
    if (quality == 0) return;
    std::vector<int> taken;
    // Collects the items on the wheel so that the same hero isn't offered twice. The ids are
    // copied before prize changes, because prize may itself be an element of others.
    for (const LotterySlot& other : others) taken.push_back(other.itemId);
    const int hero = pickRandomHero(context, player, quality, taken);
    prize.itemId = hero;
    // Converts by the quality of the hero who was picked, since it may differ from the quality
    // asked for. A hero whose table value is 0 counts as quality 1.
    prize.count =
        cardsOfSameValue(prize.count, quality, std::max(context.tables.number("hero_mobile", hero, "quality"), 1));
}

// Fills in the prize for its slot.
static void choosePrize(Context& context, const Player& player, const WheelKind& kind, const Wheel& wheel,
                        LotterySlot& prize) {
    // Starts again from the table's item, because the slot may hold a hero chosen earlier. isOut
    // isn't touched, so a slot that is out of the draw stays out when its prize is replaced.
    const int row = wheelPrizeRow(kind, prize.slotId);
    prize.itemId = context.tables.number("wheel", row, "item");
    prize.count = context.tables.number("wheel", row, "item_sum");
    chooseHeroForCards(context, player, wheel.slots, prize);
}

static void replaceWheelPrizes(Context& context, const WheelKind& kind) {
    Wheel& wheel = context.editBook<WheelBook>().*kind.wheel;
    // Empties the wheel first, so that the old heroes don't count as taken and no isOut carries
    // over.
    wheel = {{}, context.day(), context.seconds()};
    for (int slot = 1; slot <= prizesOnWheel; ++slot) {
        LotterySlot prize{.slotId = slot};
        choosePrize(context, *context.player, kind, wheel, prize);
        // Added before the next prize is chosen, because choosePrize reads the wheel to avoid
        // heroes who are already on it.
        wheel.slots.push_back(prize);
    }
}

// Replaces cards of heroes who have reached the highest level since the prizes were drawn.
static void replaceUselessPrizes(Context& context, Player& player) {
    for (const WheelKind& kind : wheelKinds) {
        Wheel& wheel = context.editBook<WheelBook>(player.id).*kind.wheel;
        for (LotterySlot& prize : wheel.slots) {
            if (itemTypeOf(context, prize.itemId) != E_ItemType::HERO || canLevelUp(context, player.id, prize.itemId))
                continue;
            choosePrize(context, player, kind, wheel, prize);
            // The new time makes spins requested with the old prizes on screen outdated, so that
            // spinWheel refuses them.
            wheel.drawnAt = context.seconds();
        }
    }
}
static const AtHighestHeroLevel replaceUselessPrizesHook{&replaceUselessPrizes};

// Replaces the prizes of an earlier day. Returns false if the wheel has today's prizes already.
static bool renewWheelPrizesIfDue(Context& context, const WheelKind& kind) {
    // A wheel that was never drawn has day 0, so a player's first visit draws prizes too.
    if ((context.readBook<WheelBook>(context.player->id).*kind.wheel).day == context.day()) return false;
    replaceWheelPrizes(context, kind);
    return true;
}

// Returns the prize's weight in the draw. Some prizes can be won only once, and have no weight afterwards.
static int prizeWeight(Context& context, const WheelKind& kind, const LotterySlot& prize) {
    // Only the ratio of the weights matters. With shares of 50, 30 and 20, losing the last prize
    // leaves chances of 50 / 80 = 62.5% and 30 / 80 = 37.5%.
    return prize.isOut ? 0 : context.tables.number("wheel", wheelPrizeRow(kind, prize.slotId), "share");
}

static LotterySlot& drawWheelPrize(Context& context, const WheelKind& kind, Wheel& wheel) {
    std::vector<int> weights;
    // Built anew for each spin, because a big prize won earlier among the same ten must have
    // weight 0 by now. The wheel must have slots: for an empty list the distribution returns index
    // 0, which wouldn't exist.
    for (const LotterySlot& prize : wheel.slots) weights.push_back(prizeWeight(context, kind, prize));
    std::discrete_distribution<int> draw(weights.begin(), weights.end());
    return wheel.slots[static_cast<size_t>(draw(context.serverState.random))];
}

// ---- What the client shows

static int freeSpinsLeft(Context& context, bool isSubscriber) {
    // Only reads the book, so an older day counts as 0 used without being reset here.
    const WheelBook& book = context.readBook<WheelBook>(context.player->id);
    const int used = book.freeDay == context.day() ? book.freeUsed : 0;
    const int extraSpins = isSubscriber ? context.tables.parameter(extraSpinsForSubscribers) : 0;
    // The limit matters when benefits end during the day: with 1 free spin and 2 extra ones, all 3
    // used, the sum becomes 1 + 0 - 3 = -2.
    return std::max(context.tables.parameter(freeSpinsPerDay) + extraSpins - used, 0);
}

static int freeSpinsLeft(Context& context) {
    return freeSpinsLeft(context, isSubscriber(context, context.player->id));
}

static int countTickets(Context& context, const WheelKind& kind) {
    const OneItem* tickets = context.readBook<ItemBook>(context.player->id).find(static_cast<int>(kind.ticket));
    return tickets ? tickets->count : 0;
}

static LotteryData wheelData(Context& context, const WheelKind& kind) {
    const Wheel& wheel = context.readBook<WheelBook>(context.player->id).*kind.wheel;
    LotteryData data;
    data.lotteryType = kind.type;
    data.slotList = wheel.slots;
    data.lotteryItem = countTickets(context, kind);
    // After midnight, a spin can still return the prizes of the day before. The client then gets
    // one second instead of the time to the next midnight, since new prizes are due already.
    data.nextRefreshTime = wheel.day == context.day() ? context.secondsToNextDay() : 1;
    data.refreshOpening = data.lotteryItemBuyOpening = 1;
    data.refreshCostGem = context.tables.parameter(gemsForNewPrizes);
    data.lotteryItemBuyCost = context.tables.parameter(kind.price);
    data.lotteryDraw = data.lotteryDrawCostItemCount = spinsAtOnce;
    // Free spins exist only for the copper wheel, so the golden one reports 0.
    data.freeDraw = kind.type == ELotteryType::CommonLevel ? freeSpinsLeft(context) : 0;
    return data;
}

static bool hasUnlockedWheels(Context& context) {
    return context.player->rankMax >= context.tables.parameter(wheelUnlockRank);
}

static void fillWheelState(Context& context, GC_Activity_Data_Rspd& reply) {
    if (!hasUnlockedWheels(context)) return;
    reply.challengeList.lotteryOpening = 1;
    reply.challengeList.freeDraw = freeSpinsLeft(context);
}
static const ActivityPart fillWheelStatePart{&fillWheelState};

static void fillWheelAdvertCounts(Context& context, GC_User_Data_Rspd& data) {
    data.adLotteryRefreshCommonCount = advertsLeft(context, context.player->id, EAdType::LotteryRefreshCommon);
    data.adLotteryRefreshHighCount = advertsLeft(context, context.player->id, EAdType::LotteryRefreshHigh);
}
static const PlayerDataPart fillWheelAdvertCountsPart{&fillWheelAdvertCounts};

// ---- Requests

// Returns the wheel that the request names. If there is none, or the player can't use the wheels yet, refuses the
// request and returns null.
template <class Reply, class Request>
static const WheelKind* findWheelOrRefuse(Context& context, const Request& request) {
    const auto kind = std::ranges::find(wheelKinds, request.lotteryType, &WheelKind::type);
    const bool isKnown = kind != std::end(wheelKinds);
    // The pointer leads into the static table of wheels, so it stays valid after the return.
    if (isKnown && hasUnlockedWheels(context)) return kind;
    context.refuse<Reply>(EServerError::Refused, isKnown ? "The wheels aren't open yet" : "The request can't be read");
    return nullptr;
}

static void sendWheel(Context& context, const CG_Activity_LotteryData_Rqst& request) {
    using Reply = GC_Activity_LotteryData_Rspd;
    const WheelKind* kind = findWheelOrRefuse<Reply>(context, request);
    if (!kind) return;
    renewWheelPrizesIfDue(context, *kind);
    context.reply<Reply>().lotteryData = wheelData(context, *kind);
}
static const RegisterHandler<&sendWheel> sendWheelHandler;

static void buyNewWheelPrizes(Context& context, const CG_Activity_LotteryRefresh_Rqst& request) {
    using Reply = GC_Activity_LotteryRefresh_Rspd;
    const WheelKind* kind = findWheelOrRefuse<Reply>(context, request);
    if (!kind) return;
    // If the present prizes are new to the player, send them without payment instead of replacing them.
    const bool isNew =
        renewWheelPrizesIfDue(context, *kind) ||
        isOutdated(context, request, (context.readBook<WheelBook>(context.player->id).*kind->wheel).drawnAt);
    // A renewal counts as new prizes by itself: a player who asks at 00:01 with yesterday's prizes
    // on screen gets today's for nothing. Only prizes the player has already seen cost gems to
    // replace.
    if (!isNew) {
        if (!context.change(Amount::Gem, -context.tables.parameter(gemsForNewPrizes)))
            return context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        replaceWheelPrizes(context, *kind);
    }
    context.reply<Reply>().lotteryData = wheelData(context, *kind);
}
static const RegisterHandler<&buyNewWheelPrizes> buyNewWheelPrizesHandler;

static void replaceWheelPrizesForAdvert(Context& context, EAdType type) {
    // Adverts that belong to neither wheel end here. For the others, the reply is the same message
    // as for prizes bought with gems.
    const auto kind = std::ranges::find(wheelKinds, type, &WheelKind::replacementAdvert);
    if (kind == std::end(wheelKinds)) return;
    replaceWheelPrizes(context, *kind);
    context.reply<GC_Activity_LotteryRefresh_Rspd>().lotteryData = wheelData(context, *kind);
}
static const AtAdvertWatched replaceWheelPrizesForAdvertHook{&replaceWheelPrizesForAdvert};

static void buyWheelTickets(Context& context, const CG_Activity_LotteryBuyItem_Rqst& request) {
    using Reply = GC_Activity_LotteryBuyItem_Rspd;
    const WheelKind* kind = findWheelOrRefuse<Reply>(context, request);
    if (!kind) return;
    // A count below 1 has to stop here, because the payment is the negated product: -5 tickets
    // would add gems instead of taking them.
    if (request.buyCount < 1 || request.buyCount > maxTickets)
        return context.refuse<Reply>(EServerError::Refused, "The request can't be read");
    if (!context.change(Amount::Gem, -request.buyCount * context.tables.parameter(kind->price)))
        return context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
    giveItem(context, *context.player, static_cast<int>(kind->ticket), request.buyCount);
    context.reply<Reply>().lotteryData = wheelData(context, *kind);
}
static const RegisterHandler<&buyWheelTickets> buyWheelTicketsHandler;

static void addWinRecord(std::vector<LotteryRecord>& list, const LotteryRecord& record) {
    constexpr size_t maxRecords = 50;
    // Each call adds one record, so removing one from the end is enough to keep at most 50.
    list.insert(list.begin(), record);
    if (list.size() > maxRecords) list.pop_back();
}

// Doesn't replace yesterday's prizes after midnight, because the client may still show them.
static void spinWheel(Context& context, const CG_Activity_LotteryDraw_Rqst& request) {
    using Reply = GC_Activity_LotteryDraw_Rspd;
    const WheelKind* kind = findWheelOrRefuse<Reply>(context, request);
    if (!kind) return;
    if (request.times != 1 && request.times != spinsAtOnce)
        return context.refuse<Reply>(EServerError::Refused, "The request can't be read");
    WheelBook& book = context.editBook<WheelBook>();
    Wheel& wheel = book.*kind->wheel;
    // Only a single spin of the copper wheel can be free. Ten at once cost ten tickets even if
    // free spins are left.
    const bool canBeFree = kind->type == ELotteryType::CommonLevel && request.times == 1;
    const bool isFree = canBeFree && freeSpinsLeft(context) > 0;
    // Subscribers have more free spins. If their benefits have just ended, the screen may still show a free spin.
    const bool isFreeForSubscribers = canBeFree && freeSpinsLeft(context, true) > 0;
    // Differs from 0 only if a subscriber could spin for free but this player can't. With 1 free
    // spin, 2 extra and 1 used, a subscriber has 2 left and others have 0. A request made before
    // the benefits ended is then refused as outdated, instead of costing a ticket while the screen
    // showed a free spin.
    const int pricedAt = isFreeForSubscribers && !isFree ? benefitsEndedAt(context, context.player->id) : 0;
    if (refuseIfOutdated<Reply>(context, request, std::max(wheel.drawnAt, pricedAt))) return;
    if (!isFree && countTickets(context, *kind) < request.times)
        return context.refuse<Reply>(EServerError::TooPoor, "Not enough tickets");
    // Happens if the player spins before the wheel was ever loaded. drawWheelPrize needs slots to
    // choose from.
    if (wheel.slots.empty()) replaceWheelPrizes(context, *kind);
    if (isFree) {
        // Without this reset, spins of an earlier day would use up today's.
        if (context.advanceToToday(book.freeDay)) book.freeUsed = 0;
        ++book.freeUsed;
    } else {
        giveItem(context, *context.player, static_cast<int>(kind->ticket), -request.times);
    }
    Reply& reply = context.reply<Reply>();
    std::vector<OneItem> won;
    for (int i = 0; i < request.times; ++i) {
        // Refers to the stored slot, so isOut, set below, already applies to the next spin of this
        // loop.
        LotterySlot& prize = drawWheelPrize(context, *kind, wheel);
        const int isBigPrize = context.tables.number("wheel", wheelPrizeRow(*kind, prize.slotId), "big");
        prize.isOut = isBigPrize;
        won.push_back({prize.itemId, prize.count});
        reply.results.push_back(prize.slotId);
        reply.itemList.push_back({prize.itemId, prize.count, 0, isBigPrize});
        addWinRecord(book.won, {"", prize.itemId, prize.count});
        // All players and residents use this one book, so the list is common to everyone.
        addWinRecord(context.editBook<WinnersBook>("wheel").won, {context.player->nickName, prize.itemId, prize.count});
    }
    giveReward(context, *context.player, won);
    // Free spins count towards the goal as well, and ten at once count as ten.
    AtGoalProgress::run(context, *context.player, kind->goal, request.times);
    // Read last, so that the reply shows the tickets, free spins and slots as they are after the
    // spin.
    reply.lotteryData = wheelData(context, *kind);
}
static const RegisterHandler<&spinWheel> spinWheelHandler;

static void sendWinners(Context& context, const CG_Activity_LotteryRecord_Rqst& request) {
    GC_Activity_LotteryRecord_Rspd& reply = context.reply<GC_Activity_LotteryRecord_Rspd>();
    reply.serverRecordList = context.readBook<WinnersBook>("wheel").won;
    reply.userRecordList = context.readBook<WheelBook>(context.player->id).won;
}
static const RegisterHandler<&sendWinners> sendWinnersHandler;

// ---- Residents

// Residents (simulated players) spin the copper wheel once a day. They only appear in the list of winners.
static void spinAsResident(Context& context, Player& resident, int hours) {
    fight::Dice dice = residentDice(resident.id, "wheel", context.seconds() / hour);
    // The chance is hours out of 24. Called for one hour, it is 1 / 24, which makes about one spin
    // a day.
    if (dice.roll(24) >= hours) return;
    const WheelKind& kind = wheelKinds[0];
    int at = dice.roll(100);
    LotterySlot prize;
    // Takes shares off the roll until it falls below 0. If the first shares are 30 and 25, a roll
    // of 40 becomes 10 and then -15, so slot 2 wins. If the shares add up to less than 100, the
    // highest rolls end at the last slot.
    for (int slot = 1; slot <= prizesOnWheel && at >= 0; ++slot) {
        const int row = wheelPrizeRow(kind, slot);
        prize = {slot, context.tables.number("wheel", row, "item"), context.tables.number("wheel", row, "item_sum")};
        at -= context.tables.number("wheel", row, "share");
    }
    // A resident has no stored wheel, so there are no other prizes to avoid.
    chooseHeroForCards(context, resident, {}, prize);
    addWinRecord(context.editBook<WinnersBook>("wheel").won, {resident.nickName, prize.itemId, prize.count});
}
static const AtResidentHour spinAsResidentHook{&spinAsResident};

// The debug commands "copper 10" and "golden 10" give 10 tickets.
static void runTicketCommand(Context& context, const std::string& name, int count, bool& isHandled) {
    // Leaves isHandled as it was for other names, so that it is set only for the two commands
    // known here.
    if (name != "copper" && name != "golden") return;
    giveItem(context, *context.player,
             static_cast<int>(name == "copper" ? EItemId::CopperTicket : EItemId::GoldenTicket), count);
    isHandled = true;
}
static const DebugCommand runTicketCommandHook{&runTicketCommand};

}  // namespace server
