#include <algorithm>
#include <utility>

#include "server/due.h"
#include "server/handlers/adverts.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"

// Cards of three heroes. They are replaced each day, or earlier for gems or a video.
namespace server {

static constexpr Parameter gemsForOthers{50332};
static constexpr Parameter ranksOfCards[] = {Parameter{10004}, Parameter{10005}, Parameter{10006}};

static constexpr const char* cardOffers = "card_offers";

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
static int qualityAt(Visit& visit, size_t place) {
    const std::string column = "share" + std::to_string(place + 1);
    int dice = static_cast<int>(visit.world.chance() % 100);
    for (int quality = 1; quality <= 3; ++quality)
        if ((dice -= visit.tables.number(cardOffers, quality, column)) < 0) return quality;
    return 1;
}

static void layOut(Visit& visit, CardStallBook& stall) {
    std::vector<int> heroes;
    stall.name = std::max(visit.seconds(), stall.name + 1);
    stall.cards.clear();
    for (size_t place = 0; place < std::size(ranksOfCards); ++place) {
        const int hero = drawHero(visit, *visit.player, qualityAt(visit, place), heroes);
        heroes.push_back(hero);
        const int quality = visit.tables.number("hero_mobile", hero, "quality");
        const auto number = [&](const char* column) { return visit.tables.number(cardOffers, quality, column); };
        ShopCardItem& card = stall.cards.emplace_back();
        card.itemId = hero;
        card.count = number("count");
        card.currencyType = static_cast<E_CurrencyType>(number("currency"));
        card.currencyValue = number("cost");
        card.buyCountLimit = number("limit");
    }
}

static CardStallBook& cardStall(Visit& visit) {
    CardStallBook& stall = visit.book<CardStallBook>();
    if (visit.seconds() < stall.until) return stall;
    stall.until = visit.seconds() + visit.secondsToNextDay();
    stall.since = visit.seconds();
    layOut(visit, stall);
    return stall;
}

static ShopCard shown(Visit& visit) {
    const CardStallBook& stall = cardStall(visit);
    ShopCard offer;
    offer.opening = 1;
    offer.startTime = stall.name;
    offer.endTime = stall.until;
    offer.cardList = stall.cards;
    offer.refreshOpening = 1;
    offer.refreshCostGem = visit.tables.parameter(gemsForOthers);
    return offer;
}

static void showCards(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.card = shown(visit);
}
static const ShopPart cardStalls{&showCards};

// Whether the player saw these cards: a request names only a card's place, and the cards may have been replaced since.
// Some clients also send which set they show; to the others nothing is sold for a few seconds after the daily
// replacement.
static bool hasSeen(Visit& visit, const CardStallBook& stall, const CG_Shop_Buy_Rqst& request) {
    constexpr int longestWay = 5;  // seconds
    return request.lastTs != 0 ? request.lastTs == stall.name : visit.seconds() - stall.since >= longestWay;
}

static void buyCards(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    const auto refuse = [&](const char* why) { refuseSale(visit, request, EServerError::Refused, why); };
    CardStallBook& stall = cardStall(visit);
    const size_t place = static_cast<size_t>(request.itemId);
    if (request.itemId < 0 || place >= stall.cards.size()) return refuse("This isn't for sale");
    if (!hasSeen(visit, stall, request)) return refuse("There are other cards now");
    if (visit.player->rankMax < visit.tables.parameter(ranksOfCards[place]))
        return refuse("Your rank is too low for this");
    ShopCardItem& card = stall.cards[place];
    if (card.buyCount >= card.buyCountLimit) return refuse("This is sold out");
    if (!takePrice(visit, request, card.currencyType, card.currencyValue)) return;
    ++card.buyCount;
    give(visit, *visit.player, card.itemId, card.count);
    GC_Shop_Buy_Rspd& reply = sold(visit, request, request.itemId);
    reply.shopId = card.itemId;
    reply.itemList = {{card.itemId, card.count}};
}
static const Sells<E_ShopBuyType::CARD> cardSale{&buyCards};

// ---- Replacing the cards early

static void bringOthers(Visit& visit) {
    layOut(visit, cardStall(visit));
    visit.answer<GC_Shop_CardRefresh_Rspd>().card = shown(visit);
}

static void refreshCards(Visit& visit, const CG_Shop_CardRefresh_Rqst& request) {
    if (visit.change(Amount::Gem, -visit.tables.parameter(gemsForOthers))) return bringOthers(visit);
    visit.refuse<GC_Shop_CardRefresh_Rspd>(EServerError::TooPoor, "Not enough gems");
}
static const Handles<&refreshCards> cardRefresh;

static void refreshByAdvert(Visit& visit, EAdType type) {
    if (type == EAdType::ShopCardRefresh) bringOthers(visit);
}
static const AtAdvert cardAdvert{&refreshByAdvert};

static void tellCardAdverts(Visit& visit, GC_User_Data_Rspd& data) {
    data.adShopCardRefreshCount = advertsLeft(visit, visit.player->id, EAdType::ShopCardRefresh);
}
static const PlayerDataPart cardAdverts{&tellCardAdverts};

}  // namespace server
