/*
 * Adds two kinds of packages to the shop, each with a part that fills the shop's data and a
 * product entry that refuses or delivers a purchase. A new rank opens a promotion for a limited
 * time in the player's PromotionBook, and both the shop part and the refusal check read that book.
 * The weekly offers keep no book here and rest on the purchase counts alone. Both kinds share one
 * delivery function, which gives the items listed for the shop row.
 */
#include "server/handlers/orders.h"
#include "server/handlers/shop.h"
#include "server/handlers/subscriptions.h"
#include "server/job.h"

// Packages that the shop sells for money: a promotion package after each new rank, and weekly supplies.
namespace server {

namespace {
// The player's latest promotion. A new rank overwrites it, and with the default `until` of 0 there
// is no offer before the first one.
struct PromotionBook {
    int rank = 0, since = 0, until = 0;  // `since` and `until` are Unix seconds
    FIELDS(PromotionBook, rank, since, until)
};
}  // namespace

// ---- The promotion package

static int promotionShopId(Context& context) {
    // Just the first row of this type is used, and 0 stands for no such row.
    const std::vector<int> rows = shopRowsOfType(context, E_ShopType::NEW_RANK);
    return rows.empty() ? 0 : rows[0];
}

static void startPromotion(Context& context, Player& player) {
    const int package = promotionShopId(context);
    const int hours = context.tables.number("packages", package, "hours");
    context.editBook<PromotionBook>(player.id) = {player.rankMax, context.seconds(), context.seconds() + hours * hour};
    // The same shop row serves for each new rank, so the purchases made at an earlier rank must
    // not count against this offer.
    resetPurchases(context, player.id, package);
}
static const AtNewRank startPromotionHook{&startPromotion};

static void fillPromotionOffer(Context& context, GC_Shop_Data_Rspd& shop) {
    const int package = promotionShopId(context);
    const PromotionBook& book = context.readBook<PromotionBook>(context.player->id);
    // A return here leaves the promotion part of the message at its defaults. The end second
    // itself is already too late, as in promotionRefusalReason.
    if (package == 0 || context.seconds() >= book.until || isSoldOut(context, context.player->id, package)) return;
    ShopRankPromote& offer = shop.rankPromote;
    offer.opening = 1;
    offer.shopId = package;
    offer.itemId = context.tables.number("shop_mobile", package, "item_id");
    // This is the highest rank at the start of the promotion, which can differ from the player's
    // current rank.
    offer.rank = book.rank;
    offer.startTime = book.since;
    offer.endTime = book.until;
    offer.buyCountLimit = context.tables.number("packages", package, "limit");
    offer.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
    offer.currencyValue = priceOf(context, package);
    offer.rewardList = withUsefulItems(context, *context.player, itemsInPackage(context, package));
}
static const ShopPart fillPromotionOfferPart{&fillPromotionOffer};

// An empty text means that the purchase may go on. The end time is checked again because the
// player may have opened the shop before it passed.
static std::string promotionRefusalReason(Context& context, const Player& player, int shopId) {
    if (context.seconds() >= context.readBook<PromotionBook>(player.id).until) return "This offer has ended";
    return isSoldOut(context, player.id, shopId) ? "This is sold out" : "";
}

static Reward deliverShopPackage(Context& context, Player& player, int shopId) {
    return giveReward(context, player, itemsInPackage(context, shopId));
}
static const RegisterProduct<E_ShopType::NEW_RANK> promotionProduct{
    {&promotionRefusalReason, &deliverShopPackage, &itemsInPackage}};

// ---- Weekly supplies

static bool isPackageForSubscribers(Context& context, int shopId) {
    return context.tables.number("packages", shopId, "privileged") != 0;
}

static void fillWeeklySupplyOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.supplyGift.opening = 1;
    // If the current period began 1000 seconds ago, this gives a week less 1000 seconds.
    shop.supplyGift.remainTime = periodStart(week, context.seconds()) + week - context.seconds();
    for (const int row : shopRowsOfType(context, E_ShopType::SUPPLY_GIFT)) {
        ShopSupplyGiftItem& gift = shop.supplyGift.supplyGiftList.emplace_back();
        gift.isVip = isPackageForSubscribers(context, row);
        gift.packageName = context.tables.text("packages", row, "name");
        gift.shopId = row;
        // Unlike the promotion, a sold-out package stays in the list, with its count next to its
        // limit.
        gift.buyCount = timesBought(context, context.player->id, row);
        gift.buyCountLimit = context.tables.number("packages", row, "limit");
        gift.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
        gift.currencyValue = priceOf(context, row);
        gift.rewardList = withUsefulItems(context, *context.player, itemsInPackage(context, row));
    }
}
static const ShopPart fillWeeklySupplyOffersPart{&fillWeeklySupplyOffers};

static std::string supplyRefusalReason(Context& context, const Player& player, int shopId) {
    // This check comes first, so a player without benefits reads about the month card even when
    // the package is sold out.
    if (isPackageForSubscribers(context, shopId) && !isSubscriber(context, player.id))
        return "You need a month card for this";
    return isSoldOut(context, player.id, shopId) ? "This is sold out" : "";
}
static const RegisterProduct<E_ShopType::SUPPLY_GIFT> supplyProduct{
    {&supplyRefusalReason, &deliverShopPackage, &itemsInPackage}};

}  // namespace server
