#include "server/due.h"
#include "server/handlers/orders.h"
#include "server/handlers/shop.h"

// Packages for money in the shop: a promotion package after each new rank, and weekly supplies.
namespace server {

namespace {
struct PromotionBook {
    int rank = 0, since = 0, until = 0;  // Unix seconds
    FIELDS(PromotionBook, rank, since, until)
};
}  // namespace

// ---- The promotion package

static int promotionShopId(Visit& visit) {
    const std::vector<int> rows = shopRowsOfType(visit, E_ShopType::NEW_RANK);
    return rows.empty() ? 0 : rows[0];
}

static void startPromotion(Visit& visit, Player& whose) {
    const int package = promotionShopId(visit);
    const int hours = visit.tables.number("packages", package, "hours");
    visit.book<PromotionBook>(whose.id) = {whose.rankMax, visit.seconds(), visit.seconds() + hours * hour};
    forgetBought(visit, whose.id, package);
}
static const AtNewRank promotions{&startPromotion};

static void addPromotionPackage(Visit& visit, GC_Shop_Data_Rspd& shop) {
    const int package = promotionShopId(visit);
    const PromotionBook& book = visit.look<PromotionBook>(visit.player->id);
    if (package == 0 || visit.seconds() >= book.until || isSoldOut(visit, visit.player->id, package)) return;
    ShopRankPromote& offer = shop.rankPromote;
    offer.opening = 1;
    offer.shopId = package;
    offer.itemId = visit.tables.number("shop_mobile", package, "item_id");
    offer.rank = book.rank;
    offer.startTime = book.since;
    offer.endTime = book.until;
    offer.buyCountLimit = visit.tables.number("packages", package, "limit");
    offer.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
    offer.currencyValue = priceOf(visit, package);
    offer.rewardList = asGiven(visit, *visit.player, packageOf(visit, package));
}
static const ShopPart promotionPart{&addPromotionPackage};

static std::string promotionRefusal(Visit& visit, const Player& player, int shopId) {
    if (visit.seconds() >= visit.look<PromotionBook>(player.id).until) return "This offer is over";
    return isSoldOut(visit, player.id, shopId) ? "This is sold out" : "";
}

static Reward givePackage(Visit& visit, Player& player, int shopId) {
    return reward(visit, player, packageOf(visit, shopId));
}
static const ForMoney<E_ShopType::NEW_RANK> promotionSale{{&promotionRefusal, &givePackage, &packageOf}};

// ---- Weekly supplies

static bool isPrivileged(Visit& visit, const Player& player) {
    bool privileged = false;
    AskPrivilege::run(visit, player, privileged);
    return privileged;
}

static bool isForSubscribers(Visit& visit, int shopId) {
    return visit.tables.number("packages", shopId, "privileged") != 0;
}

static void addWeeklySupplies(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.supplyGift.opening = 1;
    shop.supplyGift.remainTime = beginOf(week, visit.seconds()) + week - visit.seconds();
    for (const int row : shopRowsOfType(visit, E_ShopType::SUPPLY_GIFT)) {
        ShopSupplyGiftItem& gift = shop.supplyGift.supplyGiftList.emplace_back();
        gift.isVip = isForSubscribers(visit, row);
        gift.packageName = visit.tables.text("packages", row, "name");
        gift.shopId = row;
        gift.buyCount = timesBought(visit, visit.player->id, row);
        gift.buyCountLimit = visit.tables.number("packages", row, "limit");
        gift.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        gift.currencyValue = priceOf(visit, row);
        gift.rewardList = asGiven(visit, *visit.player, packageOf(visit, row));
    }
}
static const ShopPart supplyPart{&addWeeklySupplies};

static std::string supplyRefusal(Visit& visit, const Player& player, int shopId) {
    if (isForSubscribers(visit, shopId) && !isPrivileged(visit, player)) return "You need a month card for this";
    return isSoldOut(visit, player.id, shopId) ? "This is sold out" : "";
}
static const ForMoney<E_ShopType::SUPPLY_GIFT> supplySale{{&supplyRefusal, &givePackage, &packageOf}};

}  // namespace server
