#include <algorithm>

#include "server/goals.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"

// Two free chests, called picnic baskets. After a player has opened one, it takes a while to become ready again.
namespace server {

static constexpr Parameter minutesPerFreeChest{50112};

static constexpr int picnicBasket = 10101, freeChestSlots = 2;

namespace {
struct BasketBook {
    std::vector<int> ready;  // one per chest; 1: it is ready
    int nextAt = 0;          // Unix second at which the next chest is ready; 0: all are
    FIELDS(BasketBook, ready, nextAt)

    void begin(Context&) { ready.assign(freeChestSlots, 1); }
};
}  // namespace

// Makes one chest ready. Returns false if all of them are.
static bool refillOneChest(BasketBook& book) {
    const auto empty = std::ranges::find(book.ready, 0);
    if (empty == book.ready.end()) return false;
    *empty = 1;
    return true;
}

static BasketBook& updatedFreeChests(Context& context) {
    const int wait = context.tables.parameter(minutesPerFreeChest) * 60;
    BasketBook& book = context.book<BasketBook>();
    while (book.nextAt != 0 && book.nextAt <= context.seconds()) {
        refillOneChest(book);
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

static void addFreeChests(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.freeChest = freeChestOffer(context, updatedFreeChests(context));
}
static const ShopPart freeChestPart{&addFreeChests};

static void claimFreeChest(Context& context, const CG_Shop_FreeChest_Rqst& request) {
    BasketBook& book = updatedFreeChests(context);
    const size_t place = static_cast<size_t>(request.chestId) - 1;
    if (place >= book.ready.size() || book.ready[place] == 0) {
        sendShopCatalogue(context);
        context.refuse<GC_Shop_FreeChest_Rspd>(EServerError::Refused, "This chest isn't ready yet").freeChest =
            freeChestOffer(context, book);
        return;
    }
    book.ready[place] = 0;
    if (book.nextAt == 0) book.nextAt = context.seconds() + context.tables.parameter(minutesPerFreeChest) * 60;
    GC_Shop_FreeChest_Rspd& reply = context.reply<GC_Shop_FreeChest_Rspd>();
    reply.freeChest = freeChestOffer(context, book);
    reply.itemList = openChest(context, *context.player, picnicBasket);
    AtGoal::run(context, *context.player, Goal::FreeChest, 1);
}
static const Handles<&claimFreeChest> freeChestClaims;

// Watching a video makes a free chest ready at once.
static void refillByAdvert(Context& context, EAdType type) {
    if (type != EAdType::FreeChest) return;
    BasketBook& book = updatedFreeChests(context);
    refillOneChest(book);
    if (std::ranges::count(book.ready, 0) == 0) book.nextAt = 0;
    tellPlayerData(context);  // it has the number of videos left
    sendShopCatalogue(context);
}
static const AtAdvert freeChestAdvert{&refillByAdvert};

static void addFreeChestAdverts(Context& context, GC_User_Data_Rspd& data) {
    data.adFreeChestCount = advertsLeft(context, context.player->id, EAdType::FreeChest);
}
static const PlayerDataPart freeChestAdverts{&addFreeChestAdverts};

}  // namespace server
