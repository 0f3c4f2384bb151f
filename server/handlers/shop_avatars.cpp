/*
 * Draws a player's avatar offers at the first catalogue of each day and keeps them in a book, so
 * that later catalogues that day show the same ones. Only avatars for gold or gems within the
 * player's highest rank are drawn. The other functions read the offers' details from the table.
 */
#include <algorithm>

#include "server/handlers/items.h"
#include "server/handlers/shop.h"

// The shop offers each player three avatars or frames a day that they don't own. buyAvatar() handles the purchase.
namespace server {

static constexpr const char* avatarOfferTable = "headportrait_mobile";

namespace {
// The avatars and frames that the shop offers to the player.
struct PortraitStallBook {
    // Day of the last draw. It starts at 0, so the first catalogue draws offers.
    int day = 0;
    std::vector<int> portraits;
    FIELDS(PortraitStallBook, day, portraits)
};
}  // namespace

static E_HeadUnlockType offeredAvatarUnlockType(Context& context, int avatar) {
    return static_cast<E_HeadUnlockType>(context.tables.number(avatarOfferTable, avatar, "type"));
}

static void drawAvatarOffers(Context& context, PortraitStallBook& book) {
    constexpr size_t maxOffers = 3;
    book.portraits.clear();
    const ItemBook& owned = context.readBook<ItemBook>(context.player->id);
    for (const auto& [avatar, cells] : context.tables.rows(avatarOfferTable)) {
        const E_HeadUnlockType kind = offeredAvatarUnlockType(context, avatar);
        if ((kind == E_HeadUnlockType::GOLD || kind == E_HeadUnlockType::GEMS) && !owned.find(avatar) &&
            context.tables.number(avatarOfferTable, avatar, "limit_rk") <= context.player->rankMax)
            book.portraits.push_back(avatar);
    }
    // Shuffles before it cuts the list, or the same first rows would be offered each day. The
    // minimum keeps resize() from adding zeros: 7 candidates become 3, but 2 stay 2.
    std::ranges::shuffle(book.portraits, context.serverState.random);
    book.portraits.resize(std::min(book.portraits.size(), maxOffers));
}

static void fillAvatarOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    PortraitStallBook& book = context.editBook<PortraitStallBook>();
    if (context.advanceToToday(book.day)) drawAvatarOffers(context, book);
    if (book.portraits.empty()) return;
    shop.head.opening = 1;
    shop.head.headRemainTime = context.secondsToNextDay();
    // The client's last number is one higher than is_frame: 0 is sent as 1, and 1 as 2.
    for (const int avatar : book.portraits)
        shop.head.headList.push_back({avatar, offeredAvatarUnlockType(context, avatar),
                                      context.tables.number(avatarOfferTable, avatar, "value"),
                                      context.tables.number(avatarOfferTable, avatar, "is_frame") + 1});
}
static const ShopPart fillAvatarOffersPart{&fillAvatarOffers};

}  // namespace server
