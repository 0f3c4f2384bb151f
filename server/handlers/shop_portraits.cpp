/*
 * Fills the shop's portrait section from a short list that is stored for each player. When the day
 * changes, a random choice is drawn from the portraits that cost gold or gems, fit the player's
 * highest rank and aren't owned yet. The list stays as it is until the next draw.
 */
#include <algorithm>

#include "server/handlers/items.h"
#include "server/handlers/shop.h"

// Offers three avatars or frames that the player doesn't own, new ones each day. profile.cpp handles their purchase.
namespace server {

static constexpr const char* portraitTable = "headportrait_mobile";

namespace {
struct PortraitStallBook {
    int day = 0;
    std::vector<int> portraits;
    FIELDS(PortraitStallBook, day, portraits)
};
}  // namespace

static E_HeadUnlockType unlockTypeOf(Context& context, int portrait) {
    return static_cast<E_HeadUnlockType>(context.tables.number(portraitTable, portrait, "type"));
}

static void drawPortraitOffers(Context& context, PortraitStallBook& book) {
    constexpr size_t mostOffers = 3;
    book.portraits.clear();
    const ItemBook& owned = context.readBook<ItemBook>(context.player->id);
    // Without the table, the list stays empty and addPortraitOffers leaves the section closed.
    if (const Tables::Table* table = context.tables.find(portraitTable))
        for (const auto& [portrait, cells] : table->rows) {
            const E_HeadUnlockType kind = unlockTypeOf(context, portrait);
            if ((kind == E_HeadUnlockType::GOLD || kind == E_HeadUnlockType::GEMS) && !owned.find(portrait) &&
                context.tables.number(portraitTable, portrait, "limit_rk") <= context.player->rankMax)
                book.portraits.push_back(portrait);
        }
    // Shuffling before the cut gives each candidate the same chance. Of ten candidates three
    // remain, while two both stay. Without std::min, resize() would fill a short list with
    // portraits of id 0.
    std::ranges::shuffle(book.portraits, context.world.chance);
    book.portraits.resize(std::min(book.portraits.size(), mostOffers));
}

static void addPortraitOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    PortraitStallBook& book = context.book<PortraitStallBook>();
    if (context.isNewDay(book.day)) drawPortraitOffers(context, book);
    if (book.portraits.empty()) return;
    shop.head.opening = 1;
    shop.head.headRemainTime = context.secondsToNextDay();
    // Type and price are read from the table each time, as the book stores only ids. The last
    // number is 1 for an avatar and 2 for a frame, if "is_frame" is 0 or 1.
    for (const int portrait : book.portraits)
        shop.head.headList.push_back({portrait, unlockTypeOf(context, portrait),
                                      context.tables.number(portraitTable, portrait, "value"),
                                      context.tables.number(portraitTable, portrait, "is_frame") + 1});
}
static const ShopPart portraitPart{&addPortraitOffers};

}  // namespace server
