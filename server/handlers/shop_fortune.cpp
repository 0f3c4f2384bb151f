#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/job.h"

// Each player can buy the fortune chest once a day. The shop shows its cards, which are drawn daily.
namespace server {

static constexpr const char* fortuneChestTable = "chest_mobile";

namespace {
struct FortuneBook {
    int day = 0, bought = 0;
    std::vector<OneItem> cards;  // in today's chest
    FIELDS(FortuneBook, day, bought, cards)
};
}  // namespace

static int chestInShopRow(Context& context, int shopId) {
    return context.tables.number("shop_mobile", shopId, "item_id");
}

static FortuneBook& updateFortuneChest(Context& context, int chest) {
    FortuneBook& book = context.editBook<FortuneBook>();
    if (!context.advanceToToday(book.day)) return book;
    const auto number = [&](const char* column) { return context.tables.number(fortuneChestTable, chest, column); };
    // The client has room for four heroes: three common ones and a better one. So draw all common cards at once, with
    // those that replace better cards at lower ranks.
    const auto [rare, legend] = countSpecialCards(context, *context.player, chest);
    book.bought = 0;
    book.cards.clear();
    // The client shows the cards in this order: the rarest first.
    for (const auto& [quality, count] : {std::pair{3, legend}, {2, rare}, {1, number("sum") - rare - legend}})
        for (const OneItem& card : drawCards(context, *context.player, quality, count)) book.cards.push_back(card);
    // Players below the required rank get new cards each time, because a higher rank allows better ones.
    if (context.player->rankMax < number("limit_rk")) book.day = 0;
    return book;
}

// Makes the shop draw new cards for a chest that the player hasn't bought today, because the old ones may be of the
// hero who has just reached the highest level.
static void drawFortuneCardsAgain(Context& context, Player& player) {
    FortuneBook& book = context.editBook<FortuneBook>(player.id);
    if (book.bought == 0) book.day = 0;
}
static const AtHighestHeroLevel drawFortuneCardsAgainHook{&drawFortuneCardsAgain};

static void fillFortuneChestOffer(Context& context, GC_Shop_Data_Rspd& shop) {
    const std::vector<int> rows = shopRowsOfType(context, E_ShopType::FORTUNE);
    if (rows.empty()) return;
    ShopFortuneChest& offer = shop.fortuneChest;
    offer.chestId = chestInShopRow(context, rows[0]);
    const auto number = [&](const char* column) {
        return context.tables.number(fortuneChestTable, offer.chestId, column);
    };
    const FortuneBook& book = updateFortuneChest(context, offer.chestId);
    offer.opening = 1;
    offer.unlockRank = number("limit_rk");
    offer.coinCountMin = number("gold_min");
    offer.coinCountMax = number("gold_max");
    offer.currencyType = static_cast<E_CurrencyType>(context.tables.number("shop_mobile", rows[0], "cost_type"));
    offer.currencyValue = priceOf(context, rows[0]);
    for (const OneItem& cards : book.cards) {
        offer.poolList.push_back({cards.itemId, cards.count});
        const int quality = context.tables.number("hero_mobile", cards.itemId, "quality");
        (quality == 3 ? offer.cardCountQ3 : quality == 2 ? offer.cardCountQ2 : offer.cardCount) += cards.count;
    }
    offer.buyCount = book.bought;
    offer.buyCountLimit = 1;
}
static const ShopPart fillFortuneChestOfferPart{&fillFortuneChestOffer};

static void buyFortuneChest(Context& context, const CG_Shop_Buy_Rqst& request) {
    const auto refuse = [&](const char* why) { refusePurchase(context, request, EServerError::Refused, why); };
    const std::vector<int> rows = shopRowsOfType(context, E_ShopType::FORTUNE);
    const int chest = rows.empty() ? 0 : chestInShopRow(context, rows[0]);
    if (chest == 0 || request.itemId != chest) return refuse("This isn't for sale");
    if (context.player->rankMax < context.tables.number(fortuneChestTable, chest, "limit_rk"))
        return refuse("Your rank is too low for this");
    const int shownDay = context.readBook<FortuneBook>(context.player->id).day;
    FortuneBook& book = updateFortuneChest(context, chest);
    // Another request may have drawn today's cards already, while the player still saw yesterday's.
    if (shownDay != book.day || isOutdated(context, request, book.day * day)) return refuse("There are new cards now");
    if (book.bought > 0) return refuse("This is sold out");
    const auto currency = static_cast<E_CurrencyType>(context.tables.number("shop_mobile", rows[0], "cost_type"));
    if (!takePrice(context, request, currency, priceOf(context, rows[0]))) return;
    book.bought = 1;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(context, request, chest);
    reply.itemList = openChest(context, *context.player, chest, book.cards);
}
static const RegisterPurchaseHandler<E_ShopBuyType::FORTUNE> buyFortuneChestHandler{&buyFortuneChest};

}  // namespace server
