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

static E_HeadUnlockType unlockTypeOf(Visit& visit, int portrait) {
    return static_cast<E_HeadUnlockType>(visit.tables.number(portraitTable, portrait, "type"));
}

static void drawPortraitOffers(Visit& visit, PortraitStallBook& book) {
    constexpr size_t mostOffers = 3;
    book.portraits.clear();
    const ItemBook& owned = visit.look<ItemBook>(visit.player->id);
    if (const Tables::Table* table = visit.tables.find(portraitTable))
        for (const auto& [portrait, cells] : table->rows) {
            const E_HeadUnlockType kind = unlockTypeOf(visit, portrait);
            if ((kind == E_HeadUnlockType::GOLD || kind == E_HeadUnlockType::GEMS) && !owned.find(portrait) &&
                visit.tables.number(portraitTable, portrait, "limit_rk") <= visit.player->rankMax)
                book.portraits.push_back(portrait);
        }
    std::ranges::shuffle(book.portraits, visit.world.chance);
    book.portraits.resize(std::min(book.portraits.size(), mostOffers));
}

static void addPortraitOffers(Visit& visit, GC_Shop_Data_Rspd& shop) {
    PortraitStallBook& book = visit.book<PortraitStallBook>();
    if (visit.isNewDay(book.day)) drawPortraitOffers(visit, book);
    if (book.portraits.empty()) return;
    shop.head.opening = 1;
    shop.head.headRemainTime = visit.secondsToNextDay();
    for (const int portrait : book.portraits)
        shop.head.headList.push_back({portrait, unlockTypeOf(visit, portrait),
                                      visit.tables.number(portraitTable, portrait, "value"),
                                      visit.tables.number(portraitTable, portrait, "is_frame") + 1});
}
static const ShopPart portraitPart{&addPortraitOffers};

}  // namespace server
