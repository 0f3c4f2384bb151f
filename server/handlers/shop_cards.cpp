#include <algorithm>
#include <utility>

#include "server/handlers/adverts.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/job.h"

// The shop sells cards of three heroes. They are replaced each day, or earlier for gems or an advert.
namespace server {

static constexpr Parameter gemsForNewCards{50332};
static constexpr Parameter unlockRanksOfCards[] = {Parameter{10004}, Parameter{10005}, Parameter{10006}};

static constexpr const char* cardOfferTable = "card_offers";

namespace {
// The cards that the shop offers to the player.
struct CardStallBook {
    std::vector<ShopCardItem> cards;
    int until = 0;  // Unix second of the next daily replacement
    int since = 0;  // Unix second of the last daily replacement
    int name = 0;   // id of these three offers; grows with each replacement
    FIELDS(CardStallBook, cards, until, since, name)
};
}  // namespace

// Draws a hero quality for the offer at this index. The table contains the chances.
static int drawHeroQuality(Context& context, size_t index) {
    const std::string column = "share" + std::to_string(index + 1);
    int dice = static_cast<int>(context.serverState.random() % 100);
    for (int quality = 1; quality <= 3; ++quality)
        if ((dice -= context.tables.number(cardOfferTable, quality, column)) < 0) return quality;
    return 1;
}

// Returns an offer for this index, with another hero than the present offers.
static ShopCardItem drawCardOffer(Context& context, const Player& player, const CardStallBook& book, size_t index) {
    std::vector<int> heroes;
    for (const ShopCardItem& card : book.cards) heroes.push_back(card.itemId);
    ShopCardItem card;
    card.itemId = pickRandomHero(context, player, drawHeroQuality(context, index), heroes);
    const int quality = context.tables.number("hero_mobile", card.itemId, "quality");
    const auto number = [&](const char* column) { return context.tables.number(cardOfferTable, quality, column); };
    card.count = number("count");
    card.currencyType = static_cast<E_CurrencyType>(number("currency"));
    card.currencyValue = number("cost");
    card.buyCountLimit = number("limit");
    return card;
}

static void changeOfferId(Context& context, CardStallBook& book) {
    book.name = std::max(context.seconds(), book.name + 1);
}

static void drawCardOffers(Context& context, CardStallBook& book) {
    changeOfferId(context, book);
    book.cards.clear();
    for (size_t index = 0; index < std::size(unlockRanksOfCards); ++index)
        book.cards.push_back(drawCardOffer(context, *context.player, book, index));
}

// Replaces cards of a hero who has just reached the highest level.
static void replaceUselessCards(Context& context, Player& player) {
    CardStallBook& book = context.editBook<CardStallBook>(player.id);
    for (size_t index = 0; index < book.cards.size(); ++index) {
        if (canLevelUp(context, player.id, book.cards[index].itemId)) continue;
        book.cards[index] = drawCardOffer(context, player, book, index);
        changeOfferId(context, book);
    }
}
static const AtHighestHeroLevel replaceUselessCardsHook{&replaceUselessCards};

static CardStallBook& updateCardOffers(Context& context) {
    CardStallBook& book = context.editBook<CardStallBook>();
    if (context.seconds() < book.until) return book;
    book.until = context.seconds() + context.secondsToNextDay();
    book.since = context.seconds();
    drawCardOffers(context, book);
    return book;
}

static ShopCard cardOffersForClient(Context& context) {
    const CardStallBook& book = updateCardOffers(context);
    ShopCard offer;
    offer.opening = 1;
    offer.startTime = book.name;
    offer.endTime = book.until;
    offer.cardList = book.cards;
    offer.refreshOpening = 1;
    offer.refreshCostGem = context.tables.parameter(gemsForNewCards);
    return offer;
}

static void fillCardOffers(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.card = cardOffersForClient(context);
}
static const ShopPart fillCardOffersPart{&fillCardOffers};

// Returns whether the player saw these offers. A request names only an index, and the offers may have been replaced.
// Some clients also send the offers' id. Other clients can't buy for some seconds after the daily replacement.
static bool hasSeenCards(Context& context, const CardStallBook& book, const CG_Shop_Buy_Rqst& request) {
    constexpr int secondsToRefresh = 5;
    return request.lastTs != 0 ? request.lastTs == book.name : context.seconds() - book.since >= secondsToRefresh;
}

static void buyCards(Context& context, const CG_Shop_Buy_Rqst& request) {
    const auto refuse = [&](const char* why) { refusePurchase(context, request, EServerError::Refused, why); };
    CardStallBook& book = updateCardOffers(context);
    const size_t index = static_cast<size_t>(request.itemId);
    if (request.itemId < 0 || index >= book.cards.size()) return refuse("This isn't for sale");
    if (!hasSeenCards(context, book, request)) return refuse("There are new cards now");
    if (context.player->rankMax < context.tables.parameter(unlockRanksOfCards[index]))
        return refuse("Your rank is too low for this");
    ShopCardItem& card = book.cards[index];
    if (card.buyCount >= card.buyCountLimit) return refuse("This is sold out");
    if (!takePrice(context, request, card.currencyType, card.currencyValue)) return;
    ++card.buyCount;
    giveItem(context, *context.player, card.itemId, card.count);
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(context, request, request.itemId);
    reply.shopId = card.itemId;
    reply.itemList = {{card.itemId, card.count}};
}
static const RegisterPurchaseHandler<E_ShopBuyType::CARD> buyCardsHandler{&buyCards};

// ---- Replacing the cards early

static void replaceAndSendCardOffers(Context& context) {
    drawCardOffers(context, updateCardOffers(context));
    context.reply<GC_Shop_CardRefresh_Rspd>().card = cardOffersForClient(context);
}

static void replaceCardsForGems(Context& context, const CG_Shop_CardRefresh_Rqst& request) {
    // If today's cards have come while the player still saw yesterday's, these are the new cards, and cost nothing.
    const int shown = request.lastTs != 0 ? request.lastTs : context.readBook<CardStallBook>(context.player->id).name;
    if (updateCardOffers(context).name != shown) {
        context.reply<GC_Shop_CardRefresh_Rspd>().card = cardOffersForClient(context);
        return;
    }
    if (context.change(Amount::Gem, -context.tables.parameter(gemsForNewCards)))
        return replaceAndSendCardOffers(context);
    context.refuse<GC_Shop_CardRefresh_Rspd>(EServerError::TooPoor, "Not enough gems");
}
static const RegisterHandler<&replaceCardsForGems> replaceCardsForGemsHandler;

static void replaceCardsAfterAdvert(Context& context, EAdType type) {
    if (type == EAdType::ShopCardRefresh) replaceAndSendCardOffers(context);
}
static const AtAdvertWatched replaceCardsAfterAdvertHook{&replaceCardsAfterAdvert};

static void fillCardAdvertCount(Context& context, GC_User_Data_Rspd& data) {
    data.adShopCardRefreshCount = advertsLeft(context, context.player->id, EAdType::ShopCardRefresh);
}
static const PlayerDataPart fillCardAdvertCountPart{&fillCardAdvertCount};

}  // namespace server
