#include <algorithm>

#include "server/handlers/items.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"

// The fortune chest: on sale once a day. Its cards are drawn daily and shown beforehand, its gold is a surprise.
namespace server {

static constexpr const char* fortuneChestTable = "chest_mobile";

namespace {
struct FortuneBook {
    int day = 0, bought = 0;
    std::vector<OneItem> cards;  // in today's chest
    FIELDS(FortuneBook, day, bought, cards)
};
}  // namespace

static int chestInShopRow(Visit& visit, int shopId) {
    return visit.tables.number("shop_mobile", shopId, "item_id");
}

static FortuneBook& todaysFortuneChest(Visit& visit, int chest) {
    FortuneBook& book = visit.book<FortuneBook>();
    if (!visit.isNewDay(book.day)) return book;
    const auto number = [&](const char* column) { return visit.tables.number(fortuneChestTable, chest, column); };
    const int rare = number("contain_q2"), legend = number("contain_q3");
    book.bought = 0;
    book.cards.clear();
    // The client shows the cards in this order: the rarest first.
    for (const auto& [quality, count] : {std::pair{3, legend}, {2, rare}, {1, number("sum") - rare - legend}})
        for (const OneItem& card : drawCards(visit, *visit.player, quality, count)) {
            const auto same = std::ranges::find(book.cards, card.itemId, &OneItem::itemId);
            if (same == book.cards.end())
                book.cards.push_back(card);
            else
                same->count += card.count;
        }
    // Until the player may buy the chest, draw anew each time: with a higher rank, better cards are possible.
    if (visit.player->rankMax < number("limit_rk")) book.day = 0;
    return book;
}

static void addFortuneChest(Visit& visit, GC_Shop_Data_Rspd& shop) {
    const std::vector<int> rows = shopRowsOfType(visit, E_ShopType::FORTUNE);
    if (rows.empty()) return;
    ShopFortuneChest& offer = shop.fortuneChest;
    offer.chestId = chestInShopRow(visit, rows[0]);
    const auto number = [&](const char* column) {
        return visit.tables.number(fortuneChestTable, offer.chestId, column);
    };
    const FortuneBook& book = todaysFortuneChest(visit, offer.chestId);
    offer.opening = 1;
    offer.unlockRank = number("limit_rk");
    offer.coinCountMin = number("gold_min");
    offer.coinCountMax = number("gold_max");
    offer.currencyType = static_cast<E_CurrencyType>(visit.tables.number("shop_mobile", rows[0], "cost_type"));
    offer.currencyValue = priceOf(visit, rows[0]);
    for (const OneItem& cards : book.cards) {
        offer.poolList.push_back({cards.itemId, cards.count});
        const int quality = visit.tables.number("hero_mobile", cards.itemId, "quality");
        (quality == 3 ? offer.cardCountQ3 : quality == 2 ? offer.cardCountQ2 : offer.cardCount) += cards.count;
    }
    offer.buyCount = book.bought;
    offer.buyCountLimit = 1;
}
static const ShopPart fortuneChestPart{&addFortuneChest};

static void buyFortuneChest(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    const auto refuse = [&](const char* why) { refusePurchase(visit, request, EServerError::Refused, why); };
    const std::vector<int> rows = shopRowsOfType(visit, E_ShopType::FORTUNE);
    const int chest = rows.empty() ? 0 : chestInShopRow(visit, rows[0]);
    if (chest == 0 || request.itemId != chest) return refuse("This isn't for sale");
    if (visit.player->rankMax < visit.tables.number(fortuneChestTable, chest, "limit_rk"))
        return refuse("Your rank is too low for this");
    const int shownDay = visit.look<FortuneBook>(visit.player->id).day;
    FortuneBook& book = todaysFortuneChest(visit, chest);
    if (shownDay != book.day) return refuse("There are other cards now");
    if (book.bought > 0) return refuse("This is sold out");
    const auto currency = static_cast<E_CurrencyType>(visit.tables.number("shop_mobile", rows[0], "cost_type"));
    if (!takePrice(visit, request, currency, priceOf(visit, rows[0]))) return;
    book.bought = 1;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(visit, request, chest);
    reply.itemList = openChest(visit, *visit.player, chest, book.cards);
}
static const Sells<E_ShopBuyType::FORTUNE> fortuneSale{&buyFortuneChest};

}  // namespace server
