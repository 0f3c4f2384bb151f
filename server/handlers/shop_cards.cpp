#include <algorithm>
#include <utility>

#include "server/handlers/adverts.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/job.h"

// Cards of three heroes. They are replaced each day, or earlier for gems or a video.
namespace server {

static constexpr Parameter gemsForNewCards{50332};
static constexpr Parameter unlockRanksOfCards[] = {Parameter{10004}, Parameter{10005}, Parameter{10006}};

static constexpr const char* cardOfferTable = "card_offers";

namespace {
struct CardStallBook {
    std::vector<ShopCardItem> cards;
    int until = 0;  // Unix second at which the cards are replaced
    int since = 0;  // Unix second of the last daily replacement
    int name = 0;   // id of this set of cards; grows with each replacement
    FIELDS(CardStallBook, cards, until, since, name)
};
}  // namespace

// Draws a hero quality by the chances that the table gives this place.
static int drawQuality(Context& context, size_t place) {
    const std::string column = "share" + std::to_string(place + 1);
    int dice = static_cast<int>(context.world.chance() % 100);
    for (int quality = 1; quality <= 3; ++quality)
        if ((dice -= context.tables.number(cardOfferTable, quality, column)) < 0) return quality;
    return 1;
}

static void drawCardOffers(Context& context, CardStallBook& book) {
    std::vector<int> heroes;
    book.name = std::max(context.seconds(), book.name + 1);
    book.cards.clear();
    for (size_t place = 0; place < std::size(unlockRanksOfCards); ++place) {
        const int hero = drawHero(context, *context.player, drawQuality(context, place), heroes);
        heroes.push_back(hero);
        const int quality = context.tables.number("hero_mobile", hero, "quality");
        const auto number = [&](const char* column) { return context.tables.number(cardOfferTable, quality, column); };
        ShopCardItem& card = book.cards.emplace_back();
        card.itemId = hero;
        card.count = number("count");
        card.currencyType = static_cast<E_CurrencyType>(number("currency"));
        card.currencyValue = number("cost");
        card.buyCountLimit = number("limit");
    }
}

static CardStallBook& todaysCards(Context& context) {
    CardStallBook& book = context.book<CardStallBook>();
    if (context.seconds() < book.until) return book;
    book.until = context.seconds() + context.secondsToNextDay();
    book.since = context.seconds();
    drawCardOffers(context, book);
    return book;
}

static ShopCard cardOffer(Context& context) {
    const CardStallBook& book = todaysCards(context);
    ShopCard offer;
    offer.opening = 1;
    offer.startTime = book.name;
    offer.endTime = book.until;
    offer.cardList = book.cards;
    offer.refreshOpening = 1;
    offer.refreshCostGem = context.tables.parameter(gemsForNewCards);
    return offer;
}

static void addCardOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.card = cardOffer(context);
}
static const ShopPart cardPart{&addCardOffers};

// Whether the player saw these cards: a request names only a card's place, and the cards may have been replaced since.
// Some clients also send which set they show; to the others nothing is sold for a few seconds after the daily
// replacement.
static bool hasSeenCards(Context& context, const CardStallBook& book, const CG_Shop_Buy_Rqst& request) {
    constexpr int secondsToRefresh = 5;
    return request.lastTs != 0 ? request.lastTs == book.name : context.seconds() - book.since >= secondsToRefresh;
}

static void buyCards(Context& context, const CG_Shop_Buy_Rqst& request) {
    const auto refuse = [&](const char* why) { refusePurchase(context, request, EServerError::Refused, why); };
    CardStallBook& book = todaysCards(context);
    const size_t place = static_cast<size_t>(request.itemId);
    if (request.itemId < 0 || place >= book.cards.size()) return refuse("This isn't for sale");
    if (!hasSeenCards(context, book, request)) return refuse("There are other cards now");
    if (context.player->rankMax < context.tables.parameter(unlockRanksOfCards[place]))
        return refuse("Your rank is too low for this");
    ShopCardItem& card = book.cards[place];
    if (card.buyCount >= card.buyCountLimit) return refuse("This is sold out");
    if (!takePrice(context, request, card.currencyType, card.currencyValue)) return;
    ++card.buyCount;
    give(context, *context.player, card.itemId, card.count);
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(context, request, request.itemId);
    reply.shopId = card.itemId;
    reply.itemList = {{card.itemId, card.count}};
}
static const Sells<E_ShopBuyType::CARD> cardSale{&buyCards};

// ---- Replacing the cards early

static void replaceCardOffers(Context& context) {
    drawCardOffers(context, todaysCards(context));
    context.reply<GC_Shop_CardRefresh_Rspd>().card = cardOffer(context);
}

static void replaceCardsForGems(Context& context, const CG_Shop_CardRefresh_Rqst& request) {
    if (context.change(Amount::Gem, -context.tables.parameter(gemsForNewCards))) return replaceCardOffers(context);
    context.refuse<GC_Shop_CardRefresh_Rspd>(EServerError::TooPoor, "Not enough gems");
}
static const Handles<&replaceCardsForGems> cardRefresh;

static void replaceCardsByAdvert(Context& context, EAdType type) {
    if (type == EAdType::ShopCardRefresh) replaceCardOffers(context);
}
static const AtAdvert cardAdvert{&replaceCardsByAdvert};

static void addCardAdverts(Context& context, GC_User_Data_Rspd& data) {
    data.adShopCardRefreshCount = advertsLeft(context, context.player->id, EAdType::ShopCardRefresh);
}
static const PlayerDataPart cardAdverts{&addCardAdverts};

}  // namespace server
