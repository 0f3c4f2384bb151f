// Guild members donate hero cards to each other. A member requests five cards of a hero. Members who donate a card get
// gold, guild coins, and points for weekly rewards.
#include <algorithm>
#include <cstdlib>

#include "common/messages/lobby.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/handlers/season_pass.h"
#include "server/handlers/talents.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter requestCooldownHours{50308}, dailyPoints{50328};
// These parameters are for common cards. The ids after each of them are for rare and legendary cards.
static constexpr Parameter goldPerDonation{50309}, dailyCards{40012};

namespace {
// A request is open while `given` is below `asked` and the cooldown hours since `made` haven't
// passed. `activeCardRequests` removes it after that.
struct CardRequest {
    int id = 0, made = 0;  // `made`: Unix second
    std::string player;
    int hero = 0, asked = 0, given = 0;
    FIELDS(CardRequest, id, made, player, hero, asked, given)
};
// There is one such book for each guild, under the key "guild " and the guild's id.
struct CardRequestBook {
    std::vector<CardRequest> requests;
    FIELDS(CardRequestBook, requests)
};
// There is one such book for each player. `day` and `week` tell which period the points and the
// score belong to, so get the book through `updateGiverBook`, which clears outdated values first.
struct CardGiverBook {
    int day = 0, points = 0;  // the points that were earned on this day
    int week = 0, score = 0;  // the score that was earned in this week
    std::vector<int> taken;   // rewards claimed this week, as rows of gift_tiers.csv
    // Zero means that the player has never asked. The time is kept apart from the request, so the
    // cooldown goes on when the request is filled early or deleted because the player left the
    // guild.
    int askedAt = 0;          // Unix second of the player's last request for cards
    FIELDS(CardGiverBook, day, points, week, score, taken, askedAt)
};
}  // namespace

static constexpr const char* rewardTierTable = "gift_tiers";
// Heroes of this quality or above can't be requested. Common cards have quality 1.
static constexpr int legendaryCard = 3;

// Relies on the ids of the three qualities following each other. For gold, quality 1 gives 50309
// and quality 3 gives 50309 + 3 - 1 = 50311.
static Parameter parameterForQuality(Parameter forCommonCards, int quality) {
    return Parameter(static_cast<int>(forCommonCards) + quality - 1);
}

static int cardQuality(Context& context, int hero) {
    return context.tables.number("hero_mobile", hero, "quality");
}

// ---- Open requests

static std::vector<CardRequest>& activeCardRequests(Context& context, const std::string& guildId) {
    // The result refers to the list inside the guild's book, so changes to it are changes to the
    // book. Another call can erase elements and shift the rest, so don't keep iterators or
    // references to single requests across calls.
    std::vector<CardRequest>& requests = context.editBook<CardRequestBook>("guild " + guildId).requests;
    // The same parameter limits how often a player can ask. A request therefore lapses at the
    // moment when its player may ask again, and a player doesn't collect several open requests.
    const int oldest = context.seconds() - context.tables.parameter(requestCooldownHours) * hour;
    std::erase_if(requests, [&](const CardRequest& one) { return one.given >= one.asked || one.made <= oldest; });
    return requests;
}

// Returns the id of the new request, which `requestCards` puts into the job for resident
// donations. The caller checks the cooldown and the hero; nothing is checked here.
static int addCardRequest(Context& context, const std::string& guildId, const std::string& playerId, int hero) {
    constexpr int cardsPerRequest = 5;
    const int id = context.lists.nextNumber("card request");
    activeCardRequests(context, guildId).push_back({id, context.seconds(), playerId, hero, cardsPerRequest});
    return id;
}

// Adds a card to the request, and gives it to the requesting player unless this is a resident (a simulated player).
static void deliverCard(Context& context, const std::string& guildId, CardRequest& request, const std::string& giver) {
    // A request that becomes full here stays in the list until the next call of
    // `activeCardRequests`. The callers depend on this, as they go on using the request or loop
    // over the list after the delivery.
    ++request.given;
    // The donation counts for the giver only if the giver is found among the members of this
    // guild.
    if (Membership* member = editGuildBook(context, guildId).find(giver)) ++member->cardsGiven;
    Player* requester = isResident(request.player) ? nullptr : context.findPlayer(request.player);
    // For a resident the work ends here: the counters have changed, but no item is created.
    if (!requester) return;
    giveItem(context, *requester, request.hero, 1);
    pushGuildChanged(context, requester->id);
}

// Runs when a player leaves a guild, so that members can't go on donating to someone outside. The
// player's own `askedAt` stays as it is.
static void deleteCardRequestsOfPlayer(Context& context, const std::string& guildId, const std::string& playerId) {
    std::erase_if(activeCardRequests(context, guildId), [&](const CardRequest& one) { return one.player == playerId; });
}
static const AtGuildLeft deleteCardRequestsOfPlayerHook{&deleteCardRequestsOfPlayer};

static void deleteCardRequestsOfGuild(Context& context, const std::string& guildId) {
    context.editBook<CardRequestBook>("guild " + guildId) = {};
}
static const AtGuildClosed deleteCardRequestsOfGuildHook{&deleteCardRequestsOfGuild};

// ---- Points and weekly rewards

namespace {
enum TierState { TierLocked, TierReady, TierClaimed };  // the client uses the same numbers
}  // namespace

// Claimed tiers must be checked first, because their score is normally still high enough and they
// would look ready to be claimed again.
static TierState rewardTierState(Context& context, const CardGiverBook& book, int tier) {
    if (std::ranges::count(book.taken, tier)) return TierClaimed;
    return book.score >= context.tables.number(rewardTierTable, tier, "score") ? TierReady : TierLocked;
}

static std::vector<int> rewardTiers(Context& context) {
    std::vector<int> ids;
    for (const auto& [id, cells] : context.tables.rows(rewardTierTable)) ids.push_back(id);
    return ids;
}

// Mails the rewards of a week that the player has earned but not claimed.
static void mailUnclaimedRewards(Context& context, const std::string& playerId, const CardGiverBook& book) {
    constexpr int mailRow = 45;
    std::vector<OneItem> left;
    for (const int tier : rewardTiers(context))
        if (rewardTierState(context, book, tier) == TierReady)
            std::ranges::copy(itemsInRow(context, rewardTierTable, tier), std::back_inserter(left));
    if (!left.empty()) sendMail(context, playerId, {.row = mailRow, .gifts = left});
}

// Brings the player's book up to date and returns it for reading or changing. The day and the week
// are renewed separately: a new day clears only the points, and a new week clears the score and
// the claimed tiers.
static CardGiverBook& updateGiverBook(Context& context, const std::string& playerId) {
    CardGiverBook& book = context.editBook<CardGiverBook>(playerId);
    if (context.advanceToToday(book.day)) book.points = 0;
    if (context.advanceToThisWeek(book.week)) {
        // Must run before the score and the claimed tiers are cleared, since both are needed to
        // find out which rewards are left over.
        mailUnclaimedRewards(context, playerId, book);
        book.score = 0;
        book.taken.clear();
    }
    return book;
}

// Mails unclaimed rewards of last week at login, even if the player has left the guild.
static void renewGiverBookAtLogin(Context& context) {
    updateGiverBook(context, context.player->id);
}
static const AtLogin renewGiverBookAtLoginHook{&renewGiverBookAtLogin};

// Rarer cards give more points, so a player can donate fewer of them a day.
static int pointsPerCard(Context& context, int quality) {
    // The division rounds down. With 60 daily points and 20 daily cards, a card gives 3 points;
    // with 7 daily cards it gives 60 / 7 = 8. The lower bound of 1 prevents a division by zero
    // when the parameter is 0.
    return context.tables.parameter(dailyPoints) /
           std::max(context.tables.parameter(parameterForQuality(dailyCards, quality)), 1);
}
// The talent effect counts in common cards. With 60 daily points, 3 points for a common card and
// an effect of 2, the limit is 60 + 2 * 3 = 66 points.
static int maxDonationPoints(Context& context, const std::string& playerId) {
    return context.tables.parameter(dailyPoints) +
           totalTalentEffect(context, playerId, TalentEffect::ExtraDonations) * pointsPerCard(context, 1);
}

static int secondsToNextCardRequest(Context& context, const CardGiverBook& book) {
    if (book.askedAt == 0) return 0;
    // With a cooldown of 8 hours, a player who asked 10000 seconds ago has to wait 28800 - 10000 =
    // 18800 seconds. After the cooldown the difference is negative, and the result is 0.
    return std::max(book.askedAt + context.tables.parameter(requestCooldownHours) * hour - context.seconds(), 0);
}

// Adds the player's donation numbers to the guild data. The book is updated first, so the points
// of an earlier day aren't shown as today's.
static void fillDonationData(Context& context, GC_Guild_Data_Rspd& reply) {
    const std::string& player = context.player->id;
    const CardGiverBook& book = updateGiverBook(context, player);
    reply.guildData.donateCoin = book.points;
    reply.guildData.donateCoinMax = maxDonationPoints(context, player);
    reply.guildData.donateRequestCd = secondsToNextCardRequest(context, book);
}
static const GuildDataPart fillDonationDataPart{&fillDonationData};

// A talent raises the number of cards that a player can donate in a day.
static void pushDonationLimit(Context& context, const Player& player) {
    // Players without a guild have no donation limit to show, so they get no message.
    if (!guildIdOf(context, player.id).empty()) pushGuildChanged(context, player.id);
}
static const AtTalentsChanged pushDonationLimitHook{&pushDonationLimit};

// The first item of the tier stands for the whole reward. Icons of chests get the prefix "Chest/".
static std::string rewardTierIcon(Context& context, int tier) {
    const std::vector<OneItem> goods = itemsInRow(context, rewardTierTable, tier);
    // `goods[0]` below needs at least one item.
    if (goods.empty()) return "";
    const std::string icon = context.tables.text("item_mobile", goods[0].itemId, "icon_small");
    return itemTypeOf(context, goods[0].itemId) == E_ItemType::CHEST ? "Chest/" + icon : icon;
}

static DonationActivityData weeklyDonationData(Context& context, const CardGiverBook& book) {
    DonationActivityData data;
    // This is the time left and not a date: if the week began 200000 seconds ago, it is 604800 -
    // 200000 = 404800.
    data.resetTime = periodStart(week, context.seconds()) + week - context.seconds();
    data.score = book.score;
    // The message has one fixed field for each of the rows 1 to 4 of the reward table, so these
    // ids must exist there. The value is the number of the `TierState`.
    data.rewardFlag1 = rewardTierState(context, book, 1);
    data.rewardFlag2 = rewardTierState(context, book, 2);
    data.rewardFlag3 = rewardTierState(context, book, 3);
    data.rewardFlag4 = rewardTierState(context, book, 4);
    return data;
}

// ---- Requests

static void sendCardRequestList(Context& context, const CG_Guild_DonateList_Rqst& request) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty())
        return context.refuse<GC_Guild_DonateList_Rspd>(EServerError::Refused, "You aren't in a guild");
    GC_Guild_DonateList_Rspd& reply = context.reply<GC_Guild_DonateList_Rspd>();
    for (const CardRequest& one : activeCardRequests(context, guildId)) {
        const Player* requester = context.findPlayer(one.player);
        // Name and pictures come from the requester's player data, so a request is left out of the
        // list when there is none.
        if (!requester) continue;
        GuildDonateData& row = reply.donateList.emplace_back();
        // Seconds since the request was made, not the Unix second that `made` holds.
        row.requestId = one.id;
        row.requestTime = context.seconds() - one.made;
        row.requesterUserId = one.player;
        row.requesterNickName = requester->nickName;
        row.requesterHead = requester->head;
        row.requesterHeadFrame = requester->headFrame;
        row.activePassport = hasSeasonPass(context, one.player);
        row.requestItemId = one.hero;
        row.requestItemCount = one.asked;
        row.donateItemCount = one.given;
    }
    // The tiers are sent with their scores, icons and items, so the client gets the reward table
    // from here. How far the player has come is in `donationData`.
    for (const int tier : rewardTiers(context))
        reply.donationConfig.configList.push_back({tier, context.tables.number(rewardTierTable, tier, "score"),
                                                   rewardTierIcon(context, tier),
                                                   itemsInRow(context, rewardTierTable, tier)});
    reply.donationData = weeklyDonationData(context, updateGiverBook(context, context.player->id));
}
static const RegisterHandler<&sendCardRequestList> sendCardRequestListHandler;

// Makes all checks before it changes anything for the donation. Then the card moves, the points
// and the score grow, and the giver is paid.
static void donateCard(Context& context, const CG_Guild_Donate_Rqst& request) {
    const auto refuse = [&](auto code, const char* why) { context.refuse<GC_Guild_Donate_Rspd>(code, why); };
    Player& player = *context.player;
    const std::string guildId = guildIdOf(context, player.id);
    if (guildId.empty()) return refuse(EServerError::Refused, "You aren't in a guild");
    // Full and expired requests are already gone from this list, so a request that the client
    // still shows may be missing here.
    std::vector<CardRequest>& requests = activeCardRequests(context, guildId);
    const auto openRequest = std::ranges::find(requests, request.requestId, &CardRequest::id);
    if (openRequest == requests.end()) return refuse(EServerError::Refused, "This request for cards is over");
    if (openRequest->player == player.id) return refuse(EServerError::Refused, "You can't give cards to yourself");
    CardGiverBook& book = updateGiverBook(context, player.id);
    // Only the points before this donation count. With 65 of 66 points a card is still accepted,
    // whatever it is worth, and the total may end above the limit.
    if (book.points >= maxDonationPoints(context, player.id))
        return refuse(EGuildError::NoMoreToday, "You have given as much as you can today");
    // This is the last check because it also takes the card. A refusal after it would cost the
    // player a card for nothing.
    if (!takeItem(context, player, openRequest->hero, 1))
        return refuse(EServerError::TooPoor, "You have no cards of this hero to give");

    const int quality = cardQuality(context, openRequest->hero), points = pointsPerCard(context, quality);
    const int gold = context.tables.parameter(parameterForQuality(goldPerDonation, quality));
    deliverCard(context, guildId, *openRequest, player.id);
    // The same amount is paid as guild coins below. These points limit the donations of a day,
    // while the score is for the weekly rewards and has no limit of its own.
    book.points += points;
    // A common card adds 1 to the weekly score, and a card of any other quality adds 3.
    book.score += quality == 1 ? 1 : 3;
    if (isResident(openRequest->player)) scheduleResidentChat(context, guildId, "thanks", player.id);
    context.reply<GC_Guild_Donate_Rspd>();
    context.change(Amount::Coin, gold + talentBonus(context, player.id, TalentEffect::DonationGold, gold));
    context.change(Amount::GuildCoin, points);
    AtGoalProgress::run(context, player, Goal::CardGiven, 1);
    // Comes after the change of the book, so that the giver's guild data is sent with the new
    // points.
    pushGuildChanged(context, player.id);
}
static const RegisterHandler<&donateCard> donateCardHandler;

static constexpr int residentDonationInterval = 3 * 60;

// The conditions are checked in turn, and the first one that fails decides the refusal. Only an
// accepted request starts the cooldown and is reported as a goal.
static void requestCards(Context& context, const CG_Guild_DonateRequest_Rqst& request) {
    using Reply = GC_Guild_DonateRequest_Rspd;
    const auto refuse = [&](const char* why) -> Reply& {
        return context.addRefusal<Reply>(EServerError::Refused, why);
    };
    const std::string& player = context.player->id;
    const int hero = request.requestItemId;
    const std::string guildId = guildIdOf(context, player);
    CardGiverBook& book = updateGiverBook(context, player);
    if (guildId.empty()) {
        refuse("You aren't in a guild");
    } else if (const int wait = secondsToNextCardRequest(context, book); wait > 0) {
        // The refusal also carries the remaining seconds, so the client can show the wait.
        refuse("You have asked for cards already").donateRequestCd = wait;
    } else if (itemTypeOf(context, hero) != E_ItemType::HERO || !context.readBook<ItemBook>(player).find(hero)) {
        // The hero must be in the player's own item book. The item type is checked too, because
        // the id comes from the client and could belong to another kind of item.
        refuse("Choose a hero first");
    } else if (cardQuality(context, hero) >= legendaryCard) {
        refuse("Legends can't be given away");
    } else {
        book.askedAt = context.seconds();
        const int id = addCardRequest(context, guildId, player, hero);
        // Starts the chain of resident donations. The text consists of the guild's id, a space and
        // the request's id, which `donateAsResident` takes apart again.
        context.schedule("card help", context.seconds() + residentDonationInterval, guildId + " " + std::to_string(id));
        context.reply<Reply>();
        AtGoalProgress::run(context, *context.player, Goal::CardsAsked, 1);
    }
}
static const RegisterHandler<&requestCards> requestCardsHandler;

// If the reward is a chest, sends its content, which the client then shows.
static void giveDonationReward(Context& context, const OneItem& gift) {
    if (itemTypeOf(context, gift.itemId) != E_ItemType::CHEST) {
        giveReward(context, *context.player, gift.itemId, gift.count);
        return;
    }
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    // `giveReward` gives the chest's content to the player. The items that it returns are only
    // moved into the message for display.
    Reward chest = giveReward(context, *context.player, gift.itemId, gift.count);
    reveal.chestId = chest.chestId;
    reveal.itemList = std::move(chest.items);
}

static void claimDonationReward(Context& context, const CG_Guild_DonationActivityReward_Rqst& request) {
    using Reply = GC_Guild_DonationActivityReward_Rspd;
    CardGiverBook& book = updateGiverBook(context, context.player->id);
    // The id comes from the client, so the row must be known to exist before `rewardTierState`
    // reads its score.
    if (!context.tables.hasRow(rewardTierTable, request.donationId) ||
        rewardTierState(context, book, request.donationId) != TierReady) {
        context.addRefusal<Reply>(EServerError::Refused, "There is nothing to collect").donationData =
            weeklyDonationData(context, book);
        return;
    }
    // The tier is marked before the reply is built, so that the reply shows it as claimed, and
    // before the gifts are given, so that a second request finds nothing to collect.
    book.taken.push_back(request.donationId);
    context.reply<Reply>().donationData = weeklyDonationData(context, book);
    for (const OneItem& gift : itemsInRow(context, rewardTierTable, request.donationId))
        giveDonationReward(context, gift);
}
static const RegisterHandler<&claimDonationReward> claimDonationRewardHandler;

// ---- Residents

// Lets a resident donate a card for a real player's request, and schedules the next donation in three minutes. `owner`
// contains the ids of the guild and the request, such as "112 35".
static void donateAsResident(Context& context, const std::string& owner) {
    // For "112 35" the separator is at 3. The guild is "112", and the number is read from position
    // 4 on, which gives 35.
    const size_t separator = owner.find(' ');
    const std::string guildId = owner.substr(0, separator);
    std::vector<CardRequest>& requests = activeCardRequests(context, guildId);
    const auto openRequest = std::ranges::find(requests, std::atoi(owner.c_str() + separator + 1), &CardRequest::id);
    std::vector<std::string> helpers;
    for (const Membership& one : readGuildBook(context, guildId).members)
        if (isResident(one.player)) helpers.push_back(one.player);
    // Ends the chain without a new job when the request is full, expired or deleted, or when the
    // guild has no residents. It also keeps the dice below from choosing among zero helpers.
    if (openRequest == requests.end() || helpers.empty()) return;
    fight::Dice dice = residentDice(guildId, "card help", context.seconds());
    deliverCard(context, guildId, *openRequest,
                helpers[static_cast<size_t>(dice.roll(static_cast<int>(helpers.size())))]);
    // The next job gets the same text. If no member helps, the five cards arrive 3, 6, 9, 12 and
    // 15 minutes after the request.
    if (openRequest->given < openRequest->asked)
        context.schedule("card help", context.seconds() + residentDonationInterval, owner);
}
// The name must be the same as in the calls of `context.schedule`, or the scheduled donations
// don't reach this function.
static const Job<&donateAsResident> donateAsResidentJob{"card help"};

// Chooses a hero for a resident's request: usually one whose cards a real player in the guild can donate.
static int chooseHeroToRequest(Context& context, const std::string& guildId, const Player& resident,
                               fight::Dice& dice) {
    // A hero is listed once for each real player who has the card, so heroes that several members
    // own are chosen more often.
    std::vector<int> heroes;
    for (const Membership& one : readGuildBook(context, guildId).members) {
        if (isResident(one.player)) continue;
        for (const OneItem& item : context.readBook<ItemBook>(one.player).items)
            if (item.count > 0 && itemTypeOf(context, item.itemId) == E_ItemType::HERO &&
                cardQuality(context, item.itemId) < legendaryCard)
                heroes.push_back(item.itemId);
    }
    constexpr int randomEvery = 4;  // one request in four is for a random hero
    // An empty list must end here, because the choice below needs at least one hero.
    if (heroes.empty() || dice.roll(randomEvery) == 0) return pickRandomHero(context, resident, 1);
    return heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
}

// Lets a resident donate cards to other residents, and request some. The last card of each request is left for real
// players. Residents keep two to four requests open in a guild.
static void exchangeResidentCards(Context& context, Player& resident, int hours) {
    // `hours` sets the chances below: a roll from 0 to 7 is below 1 in one case out of eight, and
    // with 8 hours or more a card is certain.
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty()) return;
    constexpr int fewRequests = 2, manyRequests = 4, hoursPerCard = 8, hoursPerRequest = 10;  // on average
    fight::Dice dice = residentDice(resident.id, "cards", context.seconds() / hour);
    std::vector<CardRequest>& requests = activeCardRequests(context, guildId);
    const auto isOfResidents = [](const CardRequest& one) { return isResident(one.player); };
    // A request gets at most one card from this resident per call. `given + 1 < asked` stops at 4
    // of 5 cards. Requests of real players are skipped, as they are served by the "card help" job.
    for (CardRequest& one : requests)
        if (isOfResidents(one) && one.player != resident.id && one.given + 1 < one.asked &&
            dice.roll(hoursPerCard) < hours)
            deliverCard(context, guildId, one, resident.id);
    const auto open = std::ranges::count_if(requests, isOfResidents);
    const bool hasOwn = std::ranges::count(requests, resident.id, &CardRequest::player) > 0;
    // With fewer than two open requests a new one is made without a roll. With two or three,
    // `hours` = 1 gives a chance of one in ten. With four, or if this resident has one open
    // already, none is made.
    if (hasOwn || open >= manyRequests || (open >= fewRequests && dice.roll(hoursPerRequest) >= hours)) return;
    // The hero 0 means that none was found, and then no request is made.
    if (const int hero = chooseHeroToRequest(context, guildId, resident, dice))
        addCardRequest(context, guildId, resident.id, hero);
}
static const AtResidentHour exchangeResidentCardsHook{&exchangeResidentCards};

// ---- Debug commands

// "score 25" sets the player's score of this week. "wish 20002" lets another member request cards of this hero.
static void runCardDebugCommand(Context& context, const std::string& name, int value, bool& isHandled) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (name == "score") updateGiverBook(context, context.player->id).score = value;
    // Takes the first other member without an open request and stops there, so repeating the
    // command goes on to the next member. No "card help" job is scheduled for these requests.
    if (name == "wish")
        for (const Membership& one : readGuildBook(context, guildId).members)
            if (one.player != context.player->id &&
                !std::ranges::count(activeCardRequests(context, guildId), one.player, &CardRequest::player)) {
                addCardRequest(context, guildId, one.player, value);
                break;
            }
    // Keeps the value if another command hook has already set it to true.
    isHandled = isHandled || name == "score" || name == "wish";
}
static const DebugCommand runCardDebugCommandHook{&runCardDebugCommand};

}  // namespace server
