#include <algorithm>

#include "server/handlers/items.h"
#include "server/handlers/shop.h"

// Offers three avatars or frames that the player doesn't own, new ones each day. profile.cpp handles their purchase.
namespace server {

static constexpr const char* portraitRows = "headportrait_mobile";

namespace {
struct PortraitStallBook {
    int day = 0;
    std::vector<int> portraits;
    FIELDS(PortraitStallBook, day, portraits)
};
}  // namespace

static E_HeadUnlockType priceKind(Visit& visit, int portrait) {
    return static_cast<E_HeadUnlockType>(visit.tables.number(portraitRows, portrait, "type"));
}

static void hangUp(Visit& visit, PortraitStallBook& stall) {
    constexpr size_t places = 3;
    stall.portraits.clear();
    const ItemBook& owned = visit.look<ItemBook>(visit.player->id);
    if (const Tables::Table* table = visit.tables.find(portraitRows))
        for (const auto& [portrait, cells] : table->rows) {
            const E_HeadUnlockType kind = priceKind(visit, portrait);
            if ((kind == E_HeadUnlockType::GOLD || kind == E_HeadUnlockType::GEMS) && !owned.find(portrait) &&
                visit.tables.number(portraitRows, portrait, "limit_rk") <= visit.player->rankMax)
                stall.portraits.push_back(portrait);
        }
    std::ranges::shuffle(stall.portraits, visit.world.chance);
    stall.portraits.resize(std::min(stall.portraits.size(), places));
}

static void showPortraits(Visit& visit, GC_Shop_Data_Rspd& shop) {
    PortraitStallBook& stall = visit.book<PortraitStallBook>();
    if (visit.isNewDay(stall.day)) hangUp(visit, stall);
    if (stall.portraits.empty()) return;
    shop.head.opening = 1;
    shop.head.headRemainTime = visit.secondsToNextDay();
    for (const int portrait : stall.portraits)
        shop.head.headList.push_back({portrait, priceKind(visit, portrait),
                                      visit.tables.number(portraitRows, portrait, "value"),
                                      visit.tables.number(portraitRows, portrait, "is_frame") + 1});
}
static const ShopPart portraitStall{&showPortraits};

}  // namespace server
