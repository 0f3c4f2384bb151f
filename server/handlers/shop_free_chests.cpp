/*
 * Keeps two free chests per player, which share one timer. No background job refills them:
 * updateFreeChests() catches up on the elapsed time whenever a catalogue, a claim or an advert
 * needs the book, so it must run before the book is used. A claim empties a chest and starts the
 * timer if it isn't running, while an advert fills one at once.
 */
#include <algorithm>

#include "server/goals.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"

// The shop has two free chests ("picnic baskets"). An opened chest takes a while to become ready again.
namespace server {

static constexpr Parameter minutesPerFreeChest{50112};

// freeChestOffer() reads exactly two entries, so a different count needs changes there too.
static constexpr int freeChestId = 10101, freeChestCount = 2;

namespace {
struct BasketBook {
    std::vector<int> ready;  // one number per chest; 1: ready
    int nextAt = 0;          // Unix second at which the next chest becomes ready; 0: all are
    FIELDS(BasketBook, ready, nextAt)

    void initialize(Context&) { ready.assign(freeChestCount, 1); }
};
}  // namespace

// Makes one chest ready. Returns false if all are ready already.
static bool refillFreeChest(BasketBook& book) {
    // Takes the first empty chest, so chest 1 is refilled before chest 2.
    const auto empty = std::ranges::find(book.ready, 0);
    if (empty == book.ready.end()) return false;
    *empty = 1;
    return true;
}

static BasketBook& updateFreeChests(Context& context) {
    const int wait = context.tables.parameter(minutesPerFreeChest) * 60;
    BasketBook& book = context.editBook<BasketBook>();
    while (book.nextAt != 0 && book.nextAt <= context.seconds()) {
        refillFreeChest(book);
        // Counts from the planned time, not from now, so no waiting time is lost. With a wait of
        // 600 seconds, both chests empty and nextAt 1000, a request at 1700 fills one for 1000 and
        // one for 1600, and then stops the timer.
        book.nextAt = std::ranges::count(book.ready, 0) > 0 && wait > 0 ? book.nextAt + wait : 0;
    }
    return book;
}

static ShopFreeChest freeChestOffer(Context& context, const BasketBook& book) {
    ShopFreeChest offer;
    offer.opening = 1;
    offer.rewardTime = book.nextAt;
    offer.chestId1 = book.ready[0];
    offer.chestId2 = book.ready[1];
    return offer;
}

static void fillFreeChestOffer(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.freeChest = freeChestOffer(context, updateFreeChests(context));
}
static const ShopPart fillFreeChestOfferPart{&fillFreeChestOffer};

static void claimFreeChest(Context& context, const CG_Shop_FreeChest_Rqst& request) {
    BasketBook& book = updateFreeChests(context);
    // The client counts chests from 1. An id of 0 wraps around to a huge index, which the size
    // check below refuses before the list is read.
    const size_t index = static_cast<size_t>(request.chestId) - 1;
    if (index >= book.ready.size() || book.ready[index] == 0) {
        sendShopCatalogue(context);
        context.addRefusal<GC_Shop_FreeChest_Rspd>(EServerError::Refused, "This chest isn't ready yet").freeChest =
            freeChestOffer(context, book);
        return;
    }
    book.ready[index] = 0;
    // A running timer isn't restarted: if it ends at 1600, opening the second chest at 1300 leaves
    // it at 1600.
    if (book.nextAt == 0) book.nextAt = context.seconds() + context.tables.parameter(minutesPerFreeChest) * 60;
    GC_Shop_FreeChest_Rspd& reply = context.reply<GC_Shop_FreeChest_Rspd>();
    reply.freeChest = freeChestOffer(context, book);
    reply.itemList = openChest(context, *context.player, freeChestId);
    AtGoalProgress::run(context, *context.player, Goal::FreeChest, 1);
}
static const RegisterHandler<&claimFreeChest> claimFreeChestHandler;

static void refillFreeChestAfterAdvert(Context& context, EAdType type) {
    if (type != EAdType::FreeChest) return;
    BasketBook& book = updateFreeChests(context);
    refillFreeChest(book);
    // Stops the timer when both chests are ready. Otherwise the next claim would keep the old
    // time, and its chest would be ready too early.
    if (std::ranges::count(book.ready, 0) == 0) book.nextAt = 0;
    sendPlayerData(context);  // contains the number of adverts left
    sendShopCatalogue(context);
}
static const AtAdvertWatched refillFreeChestAfterAdvertHook{&refillFreeChestAfterAdvert};

static void fillFreeChestAdvertCount(Context& context, GC_User_Data_Rspd& data) {
    data.adFreeChestCount = advertsLeft(context, context.player->id, EAdType::FreeChest);
}
static const PlayerDataPart fillFreeChestAdvertCountPart{&fillFreeChestAdvertCount};

}  // namespace server
