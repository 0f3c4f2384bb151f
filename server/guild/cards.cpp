// Members help each other with hero cards. Whoever asks gets five, one by one, from those who can spare one; who gives
// earns gold, guild coins, and points for the week's gifts.
#include <algorithm>
#include <cstdlib>

#include "common/messages/lobby.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/talents.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

// The same hours serve twice: openRequests drops a request after them, and secondsToAskAgain lets
// its asker ask again. So a player's old request has lapsed by the time he may make a new one.
static constexpr Parameter hoursToAskAgain{50308}, pointsADay{50328};
// Of a plain card; the next numbers are those of rarer ones.
static constexpr Parameter goldForCard{50309}, cardsADay{40012};

namespace {
// Open while `given` is below `asked` and its hours haven't run out. `hero` is the card's item id.
struct CardRequest {
    int id = 0, made = 0;  // Unix second
    std::string player;
    int hero = 0, asked = 0, given = 0;
    FIELDS(CardRequest, id, made, player, hero, asked, given)
};
// Of a guild.
struct CardRequestBook {
    std::vector<CardRequest> requests;
    FIELDS(CardRequestBook, requests)
};
// Kept by player and not by guild, so points, score and the wait for the next request go along to
// another guild. `day` and `week` tell giverBook when the numbers beside them are out of date.
struct CardGiverBook {
    int day = 0, points = 0;  // of the running day
    int week = 0, score = 0;
    std::vector<int> taken;  // tiers of that week
    int askedAt = 0;         // Unix second
    FIELDS(CardGiverBook, day, points, week, score, taken, askedAt)
};
}  // namespace

static constexpr const char* giftTiers = "gift_tiers";
static constexpr int legendaryCard = 3;

// For goldForCard, quality 1 gives 50309 and quality 2 gives 50310. Quality counts from 1: a 0
// would read 50308, which is hoursToAskAgain.
static Parameter ofQuality(Parameter plain, int quality) {
    return Parameter(static_cast<int>(plain) + quality - 1);
}

static int qualityOfCard(Context& context, int hero) {
    return context.tables.number("hero_mobile", hero, "quality");
}

// ---- What the guild asks for

static std::vector<CardRequest>& openRequests(Context& context, const std::string& guildId) {
    // The reference leads into the book itself. A call may erase requests and so move the others,
    // and addRequest may move them all, so be done with any request or iterator held from an
    // earlier call before calling again.
    std::vector<CardRequest>& requests = context.book<CardRequestBook>("guild " + guildId).requests;
    // With 8 hours, say, a request made at second 1000 is dropped from second 29800 on, as 29800 -
    // 28800 = 1000 and `<=` includes that very second.
    const int oldest = context.seconds() - context.tables.parameter(hoursToAskAgain) * hour;
    std::erase_if(requests, [&](const CardRequest& one) { return one.given >= one.asked || one.made <= oldest; });
    return requests;
}

// Doesn't look whether the player has a request open already. Callers see to that, by the wait in
// askForCards or by searching the list.
static int addRequest(Context& context, const std::string& guildId, const std::string& playerId, int hero) {
    constexpr int cards = 5;
    const int id = context.lists.next("card request");
    openRequests(context, guildId).push_back({id, context.seconds(), playerId, hero, cards});
    return id;
}

// Residents have their team, and need no cards for it.
static void bringCard(Context& context, const std::string& guildId, CardRequest& request, const std::string& giver) {
    // The card counts even if the asker is a resident or can't be found. Nothing is taken from the
    // giver here: giveCard does that before it calls, and residents give without losing a card.
    ++request.given;
    if (Membership* member = guildBook(context, guildId).find(giver)) ++member->cardsGiven;
    Player* asker = isResident(request.player) ? nullptr : context.find(request.player);
    if (!asker) return;
    give(context, *asker, request.hero, 1);
    tellGuildChanged(context, asker->id);
}

// Leaves `askedAt` in the giver's book as it is, so going to another guild doesn't shorten the
// wait for the next request.
static void dropRequest(Context& context, const std::string& guildId, const std::string& playerId) {
    std::erase_if(openRequests(context, guildId), [&](const CardRequest& one) { return one.player == playerId; });
}
static const AtGuildLeft requestOfWhoLeft{&dropRequest};

static void dropRequests(Context& context, const std::string& guildId) {
    context.book<CardRequestBook>("guild " + guildId) = {};
}
static const AtGuildClosed requestsOfAll{&dropRequests};

// ---- What a giver has earned

static int flagOf(Context& context, const CardGiverBook& book, int tier) {
    // The client gets these as 0, 1 and 2. The names end with this function, so sendLeftTiers and
    // collectTier compare with 1, which must stay the number of Ready.
    enum { NotYet, Ready, Taken };
    // Looked at first, because the score stays high after collecting and would make the tier Ready
    // again.
    if (std::ranges::count(book.taken, tier)) return Taken;
    return book.score >= context.tables.number(giftTiers, tier, "score") ? Ready : NotYet;
}

static std::vector<int> allTiers(Context& context) {
    std::vector<int> ids;
    if (const Tables::Table* table = context.tables.find(giftTiers))
        for (const auto& [id, cells] : table->rows) ids.push_back(id);
    return ids;
}

// What he has earned and not collected isn't lost with the week.
static void sendLeftTiers(Context& context, const std::string& playerId, const CardGiverBook& book) {
    // The goods of all tiers that are Ready go into one letter. With a score of 25, tiers at 10,
    // 20 and 40, and the first collected, it holds the goods of the tier at 20.
    constexpr int letter = 45;
    std::vector<OneItem> left;
    for (const int tier : allTiers(context))
        if (flagOf(context, book, tier) == 1)
            std::ranges::copy(goodsIn(context, giftTiers, tier), std::back_inserter(left));
    if (!left.empty()) post(context, playerId, {.row = letter, .gifts = left});
}

// No timer ends the day or the week: the first call after the turn clears what has run out. Take
// the book from here, since reading it directly could show yesterday's points.
static CardGiverBook& giverBook(Context& context, const std::string& playerId) {
    CardGiverBook& book = context.book<CardGiverBook>(playerId);
    if (context.isNewDay(book.day)) book.points = 0;
    if (context.isNewWeek(book.week)) {
        // Must come before the score and the list are cleared, since flagOf needs the old values
        // of both.
        sendLeftTiers(context, playerId, book);
        book.score = 0;
        book.taken.clear();
    }
    return book;
}

// Whoever has left his guild gets the rest of the week, too.
static void endHisWeek(Context& context) {
    giverBook(context, context.player->id);
}
static const AtLogin weekAtLogin{&endHisWeek};

// Two for a plain card: so many as make the day's points with the cards that one can give a day.
static int pointsFor(Context& context, int quality) {
    // Whole division drops the rest: with 100 points and 15 cards a day, a card brings 100 / 15 =
    // 6. The 1 keeps a parameter of 0 from becoming the divisor.
    return context.tables.parameter(pointsADay) / std::max(context.tables.parameter(ofQuality(cardsADay, quality)), 1);
}
// The talent's value counts in plain cards: 5 of them at 2 points raise 100 to 110. This is no
// strict cap, for giveCard compares before it adds: with a limit of 100, a card worth 6 still
// leads from 98 to 104.
static int mostPoints(Context& context, const std::string& playerId) {
    return context.tables.parameter(pointsADay) +
           talentValue(context, playerId, TalentEffect::Gifts) * pointsFor(context, 1);
}

static int secondsToAskAgain(Context& context, const CardGiverBook& book) {
    if (book.askedAt == 0) return 0;
    return std::max(book.askedAt + context.tables.parameter(hoursToAskAgain) * hour - context.seconds(), 0);
}

static void tellOwnCards(Context& context, GC_Guild_Data_Rspd& reply) {
    const std::string& player = context.player->id;
    const CardGiverBook& book = giverBook(context, player);
    reply.guildData.donateCoin = book.points;
    reply.guildData.donateCoinMax = mostPoints(context, player);
    reply.guildData.donateRequestCd = secondsToAskAgain(context, book);
}
static const GuildDataPart ownCards{&tellOwnCards};

// The first of the tier's goods stands for all of them, so an empty list must be caught before
// goods[0] is read.
static std::string iconOfTier(Context& context, int tier) {
    const std::vector<OneItem> goods = goodsIn(context, giftTiers, tier);
    if (goods.empty()) return "";
    const std::string icon = context.tables.text("item_mobile", goods[0].itemId, "icon_small");
    return kindOf(context, goods[0].itemId) == E_ItemType::CHEST ? "Chest/" + icon : icon;
}

static DonationActivityData weekOf(Context& context, const CardGiverBook& book) {
    DonationActivityData data;
    // Seconds left, not a point in time. If the week began at second 1000 and it is now 5000,
    // 604800 - 4000 = 600800 are left.
    data.resetTime = periodStart(week, context.seconds()) + week - context.seconds();
    data.score = book.score;
    data.rewardFlag1 = flagOf(context, book, 1);
    data.rewardFlag2 = flagOf(context, book, 2);
    data.rewardFlag3 = flagOf(context, book, 3);
    data.rewardFlag4 = flagOf(context, book, 4);
    return data;
}

// ---- Requests

static void sendCardRequests(Context& context, const CG_Guild_DonateList_Rqst& request) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty()) {
        context.refuse<GC_Guild_DonateList_Rspd>(EServerError::Refused, "You are in no guild");
        return;
    }
    GC_Guild_DonateList_Rspd& reply = context.reply<GC_Guild_DonateList_Rspd>();
    for (const CardRequest& one : openRequests(context, guildId)) {
        const Player* asker = context.find(one.player);
        if (!asker) continue;
        GuildDonateData& row = reply.donateList.emplace_back();
        row.requestId = one.id;
        // The client gets the request's age in seconds, while the book keeps the second at which
        // it was made.
        row.requestTime = context.seconds() - one.made;
        row.requesterUserId = one.player;
        row.requesterNickName = asker->nickName;
        row.requesterHead = asker->head;
        row.requesterHeadFrame = asker->headFrame;
        row.activePassport = hasPass(context, one.player);
        row.requestItemId = one.hero;
        row.requestItemCount = one.asked;
        row.donateItemCount = one.given;
    }
    for (const int tier : allTiers(context))
        reply.donationConfig.configList.push_back({tier, context.tables.number(giftTiers, tier, "score"),
                                                   iconOfTier(context, tier), goodsIn(context, giftTiers, tier)});
    reply.donationData = weekOf(context, giverBook(context, context.player->id));
}
static const Handles<&sendCardRequests> cardRequests;

// The refusals that change nothing come first, and `take` comes last because it removes the card.
// After it nothing may refuse any more, or the giver would lose a card for nothing.
static void giveCard(Context& context, const CG_Guild_Donate_Rqst& request) {
    const auto refuse = [&](auto code, const char* why) { context.refuse<GC_Guild_Donate_Rspd>(code, why); };
    Player& player = *context.player;
    const std::string guildId = guildIdOf(context, player.id);
    if (guildId.empty()) return refuse(EServerError::Refused, "You are in no guild");
    std::vector<CardRequest>& requests = openRequests(context, guildId);
    // Searched in the giver's own guild, so an id from another guild isn't found, nor one filled
    // or lapsed since the client got its list.
    const auto wish = std::ranges::find(requests, request.requestId, &CardRequest::id);
    if (wish == requests.end()) return refuse(EServerError::Refused, "They have all the cards they asked for");
    if (wish->player == player.id) return refuse(EServerError::Refused, "These cards are for you");
    CardGiverBook& book = giverBook(context, player.id);
    if (book.points >= mostPoints(context, player.id))
        return refuse(EGuildError::NoMoreToday, "You have given as much as you can today");
    if (!take(context, player, wish->hero, 1))
        return refuse(EServerError::TooPoor, "You have no card of this hero to give");

    const int quality = qualityOfCard(context, wish->hero), points = pointsFor(context, quality);
    const int gold = context.tables.parameter(ofQuality(goldForCard, quality));
    bringCard(context, guildId, *wish, player.id);
    book.points += points;
    // A plain card counts 1 and a rarer one 3: three plain and two rarer ones make 3 + 6 = 9. The
    // day's limit on points holds this score back, too.
    book.score += quality == 1 ? 1 : 3;
    if (isResident(wish->player)) residentsSpeak(context, guildId, "thanks", player.id);
    context.reply<GC_Guild_Donate_Rspd>();
    context.change(Amount::Coin, gold + talentGain(context, player.id, TalentEffect::GiftGold, gold));
    context.change(Amount::GuildCoin, points);
    AtGoal::run(context, player, Goal::CardGiven, 1);
    tellGuildChanged(context, player.id);
}
static const Handles<&giveCard> cardGift;

// In seconds. Five cards from residents alone take 5 * 180 = 900 seconds, a quarter of an hour.
static constexpr int untilHelp = 3 * 60;

static void askForCards(Context& context, const CG_Guild_DonateRequest_Rqst& request) {
    using Reply = GC_Guild_DonateRequest_Rspd;
    const auto refuse = [&](const char* why) -> Reply& { return context.refuse<Reply>(EServerError::Refused, why); };
    const std::string& player = context.player->id;
    const int hero = request.requestItemId;
    const std::string guildId = guildIdOf(context, player);
    CardGiverBook& book = giverBook(context, player);
    if (guildId.empty()) {
        refuse("You are in no guild");
    } else if (const int wait = secondsToAskAgain(context, book); wait > 0) {
        refuse("You have asked for cards already").donateRequestCd = wait;
    } else if (kindOf(context, hero) != E_ItemType::HERO || !context.readBook<ItemBook>(player).find(hero)) {
        refuse("Choose a hero first");
    } else if (qualityOfCard(context, hero) >= legendaryCard) {
        refuse("Nobody gives cards of legends away");
    } else {
        book.askedAt = context.seconds();
        const int id = addRequest(context, guildId, player, hero);
        // The job gets a single text, such as "17 42" for request 42 of guild 17. helpOut cuts it
        // at the first space, so a guild's id may not contain one.
        context.schedule("card help", context.seconds() + untilHelp, guildId + " " + std::to_string(id));
        context.reply<Reply>();
        AtGoal::run(context, *context.player, Goal::CardsAsked, 1);
    }
}
static const Handles<&askForCards> cardWish;

// The client only says that the rest has arrived.
static void openGift(Context& context, const OneItem& gift) {
    if (kindOf(context, gift.itemId) != E_ItemType::CHEST) {
        reward(context, *context.player, gift.itemId, gift.count);
        return;
    }
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    Reward chest = reward(context, *context.player, gift.itemId, gift.count);
    reveal.chestId = chest.chestId;
    reveal.itemList = std::move(chest.items);
}

static void collectTier(Context& context, const CG_Guild_DonationActivityReward_Rqst& request) {
    using Reply = GC_Guild_DonationActivityReward_Rspd;
    // If the week has turned since the client looked, this call posts the goods by letter and sets
    // the score back to 0. The request is then refused below, so the goods aren't given twice.
    CardGiverBook& book = giverBook(context, context.player->id);
    // The id comes from the client, and flagOf doesn't check that there is such a tier. A flag
    // other than 1 means too low a score or a tier collected already.
    if (!context.tables.hasRow(giftTiers, request.donationId) || flagOf(context, book, request.donationId) != 1) {
        context.refuse<Reply>(EServerError::Refused, "There is nothing to collect").donationData =
            weekOf(context, book);
        return;
    }
    // Noted before weekOf runs, so that the reply already shows the tier as collected.
    book.taken.push_back(request.donationId);
    context.reply<Reply>().donationData = weekOf(context, book);
    for (const OneItem& gift : goodsIn(context, giftTiers, request.donationId)) openGift(context, gift);
}
static const Handles<&collectTier> tierReward;

// ---- What residents do

// Somebody's request gets a card every few minutes, as long as there is a resident in the guild.
static void helpOut(Context& context, const std::string& owner) {
    const size_t gap = owner.find(' ');
    const std::string guildId = owner.substr(0, gap);
    std::vector<CardRequest>& requests = openRequests(context, guildId);
    // The request is missing if it was filled, has lapsed, or its asker has left the guild. The
    // job then ends without scheduling another.
    const auto wish = std::ranges::find(requests, std::atoi(owner.c_str() + gap + 1), &CardRequest::id);
    std::vector<std::string> helpers;
    for (const Membership& one : lookAtGuild(context, guildId).members)
        if (isResident(one.player)) helpers.push_back(one.player);
    if (wish == requests.end() || helpers.empty()) return;
    fight::Dice dice = residentDice(guildId, "card help", context.seconds());
    bringCard(context, guildId, *wish, helpers[static_cast<size_t>(dice.roll(static_cast<int>(helpers.size())))]);
    if (wish->given < wish->asked) context.schedule("card help", context.seconds() + untilHelp, owner);
}
static const Job<&helpOut> cardHelp{"card help"};

// A hero of whom somebody in the guild could give a card; else any.
static int heroToAskFor(Context& context, const std::string& guildId, const Player& resident, fight::Dice& dice) {
    // A hero stands here once for each member who has him, so one whom three members have is three
    // times as likely to be drawn as one whom a single member has.
    std::vector<int> heroes;
    for (const Membership& one : lookAtGuild(context, guildId).members) {
        if (isResident(one.player)) continue;
        for (const OneItem& item : context.readBook<ItemBook>(one.player).items)
            if (item.count > 0 && kindOf(context, item.itemId) == E_ItemType::HERO &&
                qualityOfCard(context, item.itemId) < legendaryCard)
                heroes.push_back(item.itemId);
    }
    constexpr int others = 4;  // one in so many is for somebody whom they may not have
    if (heroes.empty() || dice.roll(others) == 0) return drawHero(context, resident, 1);
    return heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
}

// They keep a few requests open, and fill those of other residents in some hours.
static void shareCards(Context& context, Player& resident, int hours) {
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty()) return;
    // `few` and `many` are numbers of open requests; the other two are hours. A resident gives a
    // card if a roll of 8 is below `hours`: one chance in eight for one hour, and certain from 8
    // on.
    constexpr int few = 2, many = 4, cardEvery = 8, wishEvery = 10;  // hours
    fight::Dice dice = residentDice(resident.id, "cards", context.seconds() / hour);
    std::vector<CardRequest>& requests = openRequests(context, guildId);
    const auto isOfResidents = [](const CardRequest& one) { return isResident(one.player); };
    // Stops one short of full: of 5 cards, residents give 4 here and leave the last for a player.
    // A call brings at most one card to each request, and bringCard doesn't change the length of
    // the list, so the loop may go on.
    for (CardRequest& one : requests)
        if (isOfResidents(one) && one.player != resident.id && one.given + 1 < one.asked &&
            dice.roll(cardEvery) < hours)
            bringCard(context, guildId, one, resident.id);
    const auto open = std::ranges::count_if(requests, isOfResidents);
    const bool hasOwn = std::ranges::count(requests, resident.id, &CardRequest::player) > 0;
    // With fewer than 2 requests of residents open he asks at once, with 4 or more not at all.
    // With 2 or 3, one hour gives him one chance in ten.
    if (hasOwn || open >= many || (open >= few && dice.roll(wishEvery) >= hours)) return;
    // A 0 means that there is no hero to ask for. No "card help" job is scheduled, since other
    // residents give in the loop above.
    if (const int hero = heroToAskFor(context, guildId, resident, dice))
        addRequest(context, guildId, resident.id, hero);
}
static const AsResidentsLive sharing{&shareCards};

// ---- For trying out

// "score 25" of this week; "wish 20002": a neighbour asks for cards of this hero.
static void tryCards(Context& context, const std::string& name, int value, bool& known) {
    const std::string guildId = guildIdOf(context, context.player->id);
    // Replaces the score and leaves `taken` alone, so a tier collected this week stays collected.
    if (name == "score") giverBook(context, context.player->id).score = value;
    if (name == "wish")
        for (const Membership& one : lookAtGuild(context, guildId).members)
            if (one.player != context.player->id &&
                !std::ranges::count(openRequests(context, guildId), one.player, &CardRequest::player)) {
                addRequest(context, guildId, one.player, value);
                break;
            }
    known = known || name == "score" || name == "wish";
}
static const DebugCommand cardCommand{&tryCards};

}  // namespace server
