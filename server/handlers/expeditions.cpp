/*
 * Offers each player a list of expeditions, sends teams of heroes on them and pays out when they
 * return. The list lives in the player's ErrandBook, and nothing happens in the background:
 * updateExpeditions releases returned heroes and starts a new day's counters, so handlers call it
 * before they use the book. An offer is drawn at random, gets its reward and return time fixed
 * when a team leaves, and disappears when the reward is collected. Freed places are filled at the
 * next renewal. Requests name expeditions by index, which is why changedAt is compared with them
 * before teams are sent.
 */
#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "common/messages/expedition.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/adverts.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/subscriptions.h"
#include "server/handlers/talents.h"
#include "server/match/room.h"
#include "server/residents.h"

// Players send heroes outside of their team on expeditions. The heroes return after some hours, and bring a reward.
namespace server {

static constexpr Parameter expeditionsUnlockRank{90}, expeditionRenewalHours{50304}, freeReplacementsPerDay{50305},
    gemsForReplacement{50306}, extraReplacementsForSubscribers{11006}, maxHelpersPerDay{50307};

static constexpr const char* expeditionTable = "expeditionreward_mobile";
static constexpr const char* expeditionLevelTable = "expeditionlevelup_mobile";

namespace {
// The state follows from backAt alone: 0 is an offer, a later second than now means the team is
// away, and anything else means it is back and its reward waits.
struct Expedition {
    int id = 0;               // row of the expedition table
    int backAt = 0;           // Unix second at which the team returns; 0 before a team was sent
    int count = 0;            // size of the reward, fixed when the team leaves
    std::vector<int> heroes;  // heroes who are away; empty after their return
    std::string helper;       // id of the guild member who lent a hero, or empty
    FIELDS(Expedition, id, backAt, count, heroes, helper)

    bool isUnsent() const { return backAt == 0; }
    bool hasReturned(int now) const { return !isUnsent() && backAt <= now; }
};
// A player's expeditions ("errands"). A request names an expedition by its index, so send the whole list whenever the
// order has changed.
struct ErrandBook {
    // The level is a row of the level table. exp counts only within the current level and starts
    // at 0 again after each rise.
    int level = 1, exp = 0;
    int renewedAt = 0, changedAt = 0;         // Unix seconds of the last renewal and the last change of the list
    int day = 0, exchanges = 0, helpers = 0;  // free replacements and borrowed heroes on `day`
    std::vector<Expedition> errands;
    FIELDS(ErrandBook, level, exp, renewedAt, changedAt, day, exchanges, helpers, errands)
};
}  // namespace

static bool hasUnlockedExpeditions(Context& context, const Player& player) {
    return player.rankMax >= context.tables.parameter(expeditionsUnlockRank);
}

// Makes returned heroes available again. Returns the player's expeditions.
static ErrandBook& updateExpeditions(Context& context, const Player& player) {
    ErrandBook& book = context.editBook<ErrandBook>(player.id);
    // Both counters belong to the same day and are reset together.
    if (context.advanceToToday(book.day)) book.exchanges = book.helpers = 0;
    // The value is compared with requests to see whether their list is outdated, so it mustn't lie
    // in the future.
    book.changedAt = std::min(book.changedAt, context.seconds());  // the clock may have been set back
    for (Expedition& expedition : book.errands) {
        if (!expedition.hasReturned(context.seconds())) continue;
        // The exchange empties the expedition's list, so its heroes are released once. The
        // expedition itself stays until the player collects the reward. A hero who is no longer
        // among the items is passed over.
        for (const int hero : std::exchange(expedition.heroes, {}))
            if (OneItem* item = context.editBook<ItemBook>(player.id).find(hero)) {
                item->expeditionState = item->expeditionRemainTime = 0;
                pushItem(context, player, *item);
            }
    }
    return book;
}

// ---- Offered expeditions

// Returns a random expedition that isn't in the list yet. Higher expedition levels bring more stars.
static int drawExpedition(Context& context, const ErrandBook& book) {
    // The rows with the same number of stars. The stars are drawn first and a row among them
    // second, so having many rows with one star doesn't make one star more likely.
    struct Kind {
        std::vector<int> ids, chances;
    };
    std::map<int, Kind> byStars;
    for (const auto& [id, cells] : context.tables.find(expeditionTable)->rows) {
        // While an offer is being replaced, its old id is still in the list. It is skipped too, so
        // a replacement always differs from what it replaces.
        if (std::ranges::find(book.errands, id, &Expedition::id) != book.errands.end()) continue;
        Kind& kind = byStars[context.tables.number(expeditionTable, id, "star")];
        kind.ids.push_back(id);
        kind.chances.push_back(context.tables.number(expeditionTable, id, "refreshWeight"));
    }
    // Returns an index, with a probability in proportion to its weight: weights of 70, 20 and 10
    // give index 1 in a fifth of the draws.
    const auto draw = [&](const std::vector<int>& chances) {
        return std::discrete_distribution<size_t>(chances.begin(), chances.end())(context.serverState.random);
    };
    std::vector<const Kind*> kinds;
    std::vector<int> chances;
    // Both vectors are filled in the same order, so an index drawn from the chances fits the
    // kinds. If every row with some number of stars is already in the list, that number is missing
    // here and the others share its chance.
    for (const auto& [stars, kind] : byStars) {
        kinds.push_back(&kind);
        // The column for three stars is "weight3".
        chances.push_back(context.tables.number(expeditionLevelTable, book.level, "weight" + std::to_string(stars)));
    }
    // The table needs more rows than a list can hold. If none were left, the draw would give index
    // 0 and at() would throw.
    const Kind& kind = *kinds.at(draw(chances));
    return kind.ids.at(draw(kind.chances));
}

static void replaceUnsentExpeditions(Context& context, ErrandBook& book) {
    // Each draw sees the ids drawn before it, so the offers stay distinct. Expeditions with a team
    // keep their id and place.
    for (Expedition& expedition : book.errands)
        if (expedition.isUnsent()) expedition.id = drawExpedition(context, book);
    book.changedAt = context.seconds();
}

static int secondsToExpeditionRenewal(Context& context, const ErrandBook& book) {
    // Zero or less means that a renewal is due. A new book has renewedAt 0, which lies so far back
    // that its first renewal is due at once. With a renewal at second 10,000 and a period of 8
    // hours, the next is due at 38,800.
    return book.renewedAt + context.tables.parameter(expeditionRenewalHours) * 3600 - context.seconds();
}

static void renewExpeditionsIfDue(Context& context, ErrandBook& book) {
    if (secondsToExpeditionRenewal(context, book) > 0) return;
    replaceUnsentExpeditions(context, book);
    // Expeditions that are away or not yet collected count towards this number, so they take the
    // place of new offers. A list that is already long enough isn't shortened.
    const size_t offered = static_cast<size_t>(context.tables.number(expeditionLevelTable, book.level, "taskNumber"));
    while (book.errands.size() < offered) book.errands.push_back({drawExpedition(context, book)});
    // The next period counts from now. Periods missed while the player was away aren't made up
    // for.
    book.renewedAt = context.seconds();
}

// Returns `value`, reduced by the player's talents with this effect.
static int reducedByTalents(Context& context, const Player& player, int value, TalentEffect effect) {
    // Multiplies before it divides, and rounds down: 7200 seconds with an effect of 15 percent
    // become 7200 * 85 / 100 = 6120.
    return value * (100 - totalTalentEffect(context, player.id, effect)) / 100;
}
// Talents raise rewards of gold, gems and runes, but not the few keys and tickets.
static int expeditionRewardCount(Context& context, const Player& player, const Expedition& expedition) {
    // After the team has left, the stored size counts, so talents gained or lost on the way change
    // nothing.
    if (!expedition.isUnsent()) return expedition.count;
    const int count = context.tables.number(expeditionTable, expedition.id, "number");
    const auto item = static_cast<EItemId>(context.tables.number(expeditionTable, expedition.id, "type"));
    const bool isRaised = item == EItemId::Coin || item == EItemId::Gem || item == EItemId::RuneBundle;
    return isRaised ? count + talentBonus(context, player.id, TalentEffect::RicherExpeditions, count) : count;
}

static ExpeditionTask expeditionForClient(Context& context, const Player& player, const Expedition& expedition) {
    ExpeditionTask task;
    task.taskId = expedition.id;
    task.taskStar = context.tables.number(expeditionTable, expedition.id, "star");
    task.taskRewardItemId = context.tables.number(expeditionTable, expedition.id, "type");
    // The type column serves as both item id and reward type, so the two enums have to agree on
    // the numbers in this table.
    task.taskRewardType = static_cast<EExpeditionRewardType>(task.taskRewardItemId);
    task.taskRewardItemCount = expeditionRewardCount(context, player, expedition);
    // The order matters: hasReturned is false for offers as well, so they have to be recognized
    // first.
    task.taskState = expedition.isUnsent()                       ? EExpeditionState::NotFight
                     : expedition.hasReturned(context.seconds()) ? EExpeditionState::CanReward
                                                                 : EExpeditionState::Fighting;
    if (task.taskState == EExpeditionState::Fighting) task.taskStateRemainTime = expedition.backAt - context.seconds();
    return task;
}

// Returns the price in gems for replacing the offered expeditions. Some replacements a day are free.
static int replacementPrice(Context& context, const Player& player, const ErrandBook& book) {
    const int freeReplacements =
        context.tables.parameter(freeReplacementsPerDay) +
        (isSubscriber(context, player.id) ? context.tables.parameter(extraReplacementsForSubscribers) : 0);
    // With 2 free replacements and 1 more for subscribers, a subscriber pays once exchanges has
    // reached 3. Paid replacements aren't counted.
    return book.exchanges < freeReplacements ? 0 : context.tables.parameter(gemsForReplacement);
}

// Serves several replies that share the list but not all of the other fields. Fields that a reply
// lacks are left out at compile time.
template <class Reply>
static void fillExpeditions(Context& context, const Player& player, const ErrandBook& book, Reply& reply) {
    // Never send 0: the client would request the list again and again.
    reply.autoRefreshRemainTime = std::max(secondsToExpeditionRenewal(context, book), 1);
    reply.manualRefreshCostGem = replacementPrice(context, player, book);
    reply.level = book.level;
    reply.exp = book.exp;
    // Keeps the order of the book, because the client sends back positions in this list.
    for (const Expedition& expedition : book.errands)
        reply.taskList.push_back(expeditionForClient(context, player, expedition));
    if constexpr (requires { reply.isOpening; }) reply.isOpening = 1;
    if constexpr (requires { reply.guildHelpCount; }) {
        reply.guildHelpCount = book.helpers;
        reply.guildHelpCountLimit = context.tables.parameter(maxHelpersPerDay);
    }
}

// The order counts: heroes are released and the day's counters reset first, then a due renewal
// changes the list, and only then is it sent.
static void pushExpeditions(Context& context, const Player& player) {
    ErrandBook& book = updateExpeditions(context, player);
    renewExpeditionsIfDue(context, book);
    fillExpeditions(context, player, book, context.pushTo<GC_Expedition_Data_Rspd>(player.id));
}

static void sendExpeditions(Context& context, const CG_Expedition_Data_Rqst&) {
    // Before the unlocking rank, no book is created and no offers are drawn.
    if (hasUnlockedExpeditions(context, *context.player)) return pushExpeditions(context, *context.player);
    context.refuse<GC_Expedition_Data_Rspd>(EServerError::Refused, "The road out of town is still closed");
}
static const RegisterHandler<&sendExpeditions> sendExpeditionsHandler;

static void pushExpeditionsIfUnlocked(Context& context, const Player& player) {
    if (hasUnlockedExpeditions(context, player)) pushExpeditions(context, player);
}

// The lobby shows a badge with the number of expeditions.
static void pushExpeditionsAtLogin(Context& context) {
    pushExpeditionsIfUnlocked(context, *context.player);
}
static const AtLogin pushExpeditionsAtLoginHook{&pushExpeditionsAtLogin, 1};

// The benefits of subscribers change the price for replacing the offered expeditions.
static const AtBenefitsBegin pushExpeditionsAtBenefitsBegin{&pushExpeditionsIfUnlocked};
static const AtBenefitsEnd pushExpeditionsAtBenefitsEnd{&pushExpeditionsIfUnlocked};
// Some talents raise the rewards.
static const AtTalentsChanged pushExpeditionsAtTalentsChanged{&pushExpeditionsIfUnlocked};

static void pushFirstExpeditions(Context& context, Player& player) {
    // Equality picks the one rank that opens expeditions, so later ranks don't push the list
    // again. The push also draws the first offers, since a new book is due for renewal.
    if (player.rankMax == context.tables.parameter(expeditionsUnlockRank) && !isResident(player.id))
        pushExpeditions(context, player);
}
static const AtNewRank pushFirstExpeditionsHook{&pushFirstExpeditions};

// ---- Replacing offered expeditions

static bool hasUnsentExpedition(const ErrandBook& book) {
    return std::ranges::any_of(book.errands, &Expedition::isUnsent);
}

// Handles the free outcomes before any payment: a list the player hasn't seen is just sent, and a
// list without offers is refused. The price is settled only after that.
static void replaceExpeditions(Context& context, const CG_Expedition_Refresh_Rqst& request) {
    using Reply = GC_Expedition_Refresh_Rspd;
    ErrandBook& book = updateExpeditions(context, *context.player);
    // Compared below to find out whether the next call has renewed the list.
    const int renewedBefore = book.renewedAt;
    renewExpeditionsIfDue(context, book);
    // New expeditions have just come, but the player hasn't seen them yet. They cost nothing.
    if (renewedBefore != book.renewedAt || isOutdated(context, request, book.renewedAt)) {
        fillExpeditions(context, *context.player, book, context.reply<Reply>());
        return;
    }
    if (!hasUnsentExpedition(book))
        return context.refuse<Reply>(EServerError::Refused, "There are no expeditions to swap");
    const int price = replacementPrice(context, *context.player, book);
    // The end of the benefits may have raised the price.
    if (price > 0 && refuseIfOutdated<Reply>(context, request, benefitsEndedAt(context, context.player->id))) return;
    // The payment comes before the replacement, so a player without enough gems keeps the old
    // offers.
    if (price > 0 && !context.change(Amount::Gem, -price))
        return context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
    // Only free replacements use up the daily number. A change of the day's allowance therefore
    // works at once in replacementPrice.
    if (price == 0) ++book.exchanges;
    replaceUnsentExpeditions(context, book);
    fillExpeditions(context, *context.player, book, context.reply<Reply>());
}
static const RegisterHandler<&replaceExpeditions> replaceExpeditionsHandler;

static void replaceExpeditionsAfterAdvert(Context& context, EAdType type) {
    // The hook runs for adverts of every type, so the others are sorted out here.
    if (type != EAdType::ExpeditionRefresh || !hasUnlockedExpeditions(context, *context.player)) return;
    ErrandBook& book = updateExpeditions(context, *context.player);
    // The advert is the price: neither gems nor the day's free replacements are touched.
    replaceUnsentExpeditions(context, book);
    fillExpeditions(context, *context.player, book, context.reply<GC_Expedition_Refresh_Rspd>());
}
static const AtAdvertWatched replaceExpeditionsAfterAdvertHook{&replaceExpeditionsAfterAdvert};

static void fillExpeditionAdvertCount(Context& context, GC_User_Data_Rspd& data) {
    data.adExpeditionRefreshCount = advertsLeft(context, context.player->id, EAdType::ExpeditionRefresh);
}
static const PlayerDataPart fillExpeditionAdvertCountPart{&fillExpeditionAdvertCount};

// ---- Sending teams

static int heroPower(Context& context, const std::string& playerId, int heroId) {
    // The result 0 stands for "not usable": either the player doesn't have this item or it isn't a
    // hero. Callers test for 0 instead of asking separately.
    const OneItem* hero = context.readBook<ItemBook>(playerId).find(heroId);
    return hero && itemTypeOf(context, heroId) == E_ItemType::HERO
               ? currentRulebook(context)->power(heroId, hero->level)
               : 0;
}

// Returns whether this guild member can lend the hero. The member can still use a lent hero.
static bool canLendHero(Context& context, const std::string& memberId, int heroId) {
    // The check for an empty id matters, because two players without a guild would otherwise seem
    // to share one.
    const std::string guild = guildIdOf(context, context.player->id);
    return !guild.empty() && memberId != context.player->id && guildIdOf(context, memberId) == guild &&
           heroPower(context, memberId, heroId) > 0 && !isOnExpedition(context, memberId, heroId);
}

// Returns why this team can't be sent, or an empty text if it can. `sentHeroes` contains the heroes of the request's
// earlier teams. This function adds the heroes of this team.
static std::string_view teamRefusalReason(Context& context, const Expedition& expedition,
                                          const ExpeditionDispatch& team, std::set<int>& sentHeroes) {
    const std::string& id = context.player->id;
    const std::vector<int>& fighters = context.readBook<HeroBook>(id).team;
    std::set<int> colours;
    int power = 0;
    for (const int hero : team.heroList) {
        // Besides giving the power, this makes sure that the player owns the hero.
        // startExpeditions relies on it when it looks up the item.
        const int own = heroPower(context, id, hero);
        if (own == 0) return "You don't have this hero yet";
        // The insertion fails if the hero is already in this team or in an earlier one of the
        // request. Such a hero isn't marked as away yet, so isOnExpedition alone wouldn't notice.
        if (isOnExpedition(context, id, hero) || !sentHeroes.insert(hero).second)
            return "This hero is on an expedition";
        if (std::ranges::count(fighters, hero) > 0 || isHeroFighting(context, id, hero))
            return "Heroes in your team stay in town";
        colours.insert(context.tables.number("hero_mobile", hero, "colour"));
        power += own;
    }
    // Four heroes with four different colours can only be one of each. Two red heroes, a blue and
    // a green one make three colours and are refused.
    if (team.heroList.size() != 4 || colours.size() != 4) return "Your team needs a hero of each colour";
    // The borrowed hero is a fifth one, who adds power but doesn't count for the colours.
    if (team.helperHeroId != 0) {
        if (!canLendHero(context, team.helperUserId, team.helperHeroId)) return "This friend can't help right now";
        power += heroPower(context, team.helperUserId, team.helperHeroId);
    }
    // Talents lower the demand instead of raising the team's power: with 10 percent, an expedition
    // that asks for 1000 can be done with 900.
    const int needed =
        reducedByTalents(context, *context.player, context.tables.number(expeditionTable, expedition.id, "power"),
                         TalentEffect::EasierExpeditions);
    return power >= needed ? "" : "This team isn't strong enough";
}

// Returns why the request is refused, or an empty text. If one team can't be sent, none is.
static std::string_view expeditionStartRefusalReason(Context& context, const ErrandBook& book,
                                                     const CG_Expedition_Dispatch_Rqst& request) {
    // Shared by all teams of the request, so that neither a hero nor an expedition can be used
    // twice in it.
    std::set<int> heroes, indices;
    int helpers = 0;
    // The list may have changed since the client received it.
    bool isUpToDate = !request.dispatchList.empty() && !isOutdated(context, request, book.changedAt);
    for (const ExpeditionDispatch& team : request.dispatchList) {
        const auto index = static_cast<size_t>(team.taskIndex);
        // The conditions are evaluated from left to right, so the list is only accessed after the
        // index has proved to be inside it. The insertion fails if two teams name the same
        // expedition.
        isUpToDate = isUpToDate && team.taskIndex >= 0 && index < book.errands.size() &&
                     book.errands[index].isUnsent() && indices.insert(team.taskIndex).second;
        if (!isUpToDate) return "There are new expeditions now";
        if (const std::string_view reason = teamRefusalReason(context, book.errands[index], team, heroes);
            !reason.empty())
            return reason;
        helpers += team.helperHeroId != 0;
    }
    // Reached with false only for a request without teams, since the loop returns in the other
    // cases.
    if (!isUpToDate) return "There are new expeditions now";
    // Counts the whole request: with 2 helpers used today, 2 more requested and a limit of 3,
    // nothing is sent. A request without helpers passes at any count.
    const bool isHelpLeft = helpers == 0 || book.helpers + helpers <= context.tables.parameter(maxHelpersPerDay);
    return isHelpLeft ? "" : "Your guild has helped enough for today";
}

static void startExpeditions(Context& context, const CG_Expedition_Dispatch_Rqst& request) {
    using Reply = GC_Expedition_Dispatch_Rspd;
    // Everything is checked before the first change, so a refused request leaves no team half
    // sent. Sending doesn't move any expedition in the list, so changedAt stays as it is.
    ErrandBook& book = updateExpeditions(context, *context.player);
    if (const std::string_view reason = expeditionStartRefusalReason(context, book, request); !reason.empty())
        return context.refuse<Reply>(EServerError::Refused, reason);
    for (const ExpeditionDispatch& team : request.dispatchList) {
        Expedition& expedition = book.errands[static_cast<size_t>(team.taskIndex)];
        // Has to come before backAt is set. From then on the expedition counts as sent, and
        // expeditionRewardCount would return the stored count, which is still 0.
        expedition.count = expeditionRewardCount(context, *context.player, expedition);
        // The table gives hours. They are turned into seconds before the talents reduce them, so
        // that rounding costs less than a second.
        expedition.backAt =
            context.seconds() + reducedByTalents(context, *context.player,
                                                 3600 * context.tables.number(expeditionTable, expedition.id, "time"),
                                                 TalentEffect::ShorterExpeditions);
        expedition.heroes = team.heroList;
        // Kept until the reward is collected, because the helper is thanked only then.
        expedition.helper = team.helperHeroId != 0 ? team.helperUserId : "";
        for (const int hero : team.heroList) {
            OneItem& item = *context.editBook<ItemBook>().find(hero);
            item.expeditionState = 1;
            // Stores the second of the return, not a number of seconds left.
            item.expeditionRemainTime = expedition.backAt;
            pushItem(context, *context.player, item);
        }
        book.helpers += team.helperHeroId != 0;
    }
    fillExpeditions(context, *context.player, book, context.reply<Reply>());
    // Each team counts as one expedition sent.
    AtGoalProgress::run(context, *context.player, Goal::ExpeditionSent, static_cast<int>(request.dispatchList.size()));
}
static const RegisterHandler<&startExpeditions> startExpeditionsHandler;

// ---- Rewards

// Expeditions with enough stars raise the player's expedition level. A higher level brings more and better expeditions.
static void addExpeditionExperience(Context& context, ErrandBook& book, const Expedition& expedition) {
    // Reads the row of the current level on each call, so all of the comparisons have to come
    // before the level is raised.
    const auto level = [&](const char* column) {
        return context.tables.number(expeditionLevelTable, book.level, column);
    };
    if (context.tables.number(expeditionTable, expedition.id, "star") >= level("levelupType")) ++book.exp;
    // A 0 in the table marks a level that can't be raised any further. exp may still grow there
    // without effect.
    if (level("levelupNumber") == 0 || book.exp < level("levelupNumber")) return;
    ++book.level;
    // exp grows by one at a time and is checked each time, so nothing is left over that would have
    // to be carried on.
    book.exp = 0;
}

static void collectExpeditionRewards(Context& context, const CG_Expedition_Reward_Rqst& request) {
    using Reply = GC_Expedition_Reward_Rspd;
    constexpr int all = -1;
    ErrandBook& book = updateExpeditions(context, *context.player);
    // Remembered to tell the client about a rise. Several rewards collected together can raise the
    // level more than once, but only one message is sent.
    const int level = book.level;
    std::vector<OneItem> goods;
    // The remaining expeditions are gathered separately. Removing them during the loop would shift
    // the positions that the request refers to.
    std::vector<Expedition> left;
    for (size_t i = 0; i < book.errands.size(); ++i) {
        const Expedition& expedition = book.errands[i];
        const bool isRequested = request.taskIndex == all || request.taskIndex == static_cast<int>(i);
        if (!isRequested || !expedition.hasReturned(context.seconds())) {
            left.push_back(expedition);
            continue;
        }
        // Takes the size that was fixed when the team left.
        goods.push_back({context.tables.number(expeditionTable, expedition.id, "type"), expedition.count});
        addExpeditionExperience(context, book, expedition);
        // The guild member who lent a hero is rewarded at this point, according to the stars.
        if (!expedition.helper.empty())
            AtGuildHelp::run(context, expedition.helper, context.tables.number(expeditionTable, expedition.id, "star"));
    }
    // Without a collected reward, neither the list nor the experience has changed, so refusing
    // needs no cleaning up.
    if (goods.empty()) return context.refuse<Reply>(EServerError::Refused, "Nobody is back yet");
    // `expedition` in the loop refers to the old list, so it can only be replaced afterwards.
    book.errands = left;
    // The positions have moved. A request to send teams that was based on the old list must now
    // count as outdated.
    book.changedAt = context.seconds();
    Reply& reply = context.reply<Reply>();
    fillExpeditions(context, *context.player, book, reply);
    if (book.level > level) context.reply<GC_Expedition_LevelUp_Rspd>().newLv = book.level;
    reply.itemList = giveReward(context, *context.player, goods).items;
    // Counts the collected expeditions, while startExpeditions reports those sent under a goal of
    // their own.
    AtGoalProgress::run(context, *context.player, Goal::Expedition, static_cast<int>(goods.size()));
}
static const RegisterHandler<&collectExpeditionRewards> collectExpeditionRewardsHandler;

// ---- Heroes to borrow

// Returns the member's strongest available hero of each colour.
static std::vector<OneHero> lendableHeroes(Context& context, const std::string& memberId) {
    std::map<int, OneHero> best;
    for (const OneItem& item : context.readBook<ItemBook>(memberId).items) {
        const int power = heroPower(context, memberId, item.itemId);
        // Leaves out items that aren't heroes, for which heroPower gives 0, and heroes who are
        // away.
        if (power == 0 || isOnExpedition(context, memberId, item.itemId)) continue;
        OneHero& strongest = best[context.tables.number("hero_mobile", item.itemId, "colour")];
        // Of two equally strong heroes, the one that comes first among the items stays.
        if (power > strongest.combat) strongest = {item.itemId, item.level, power};
    }
    std::vector<OneHero> heroes;
    for (const auto& [colour, hero] : best) heroes.push_back(hero);
    return heroes;
}

static void sendGuildHelperList(Context& context, const CG_Guild_HelperList_Rqst&) {
    const GuildSummary guild = guildOf(context, context.player->id);
    if (guild.id.empty())
        return context.refuse<GC_Guild_HelperList_Rspd>(EServerError::Refused, "You aren't in a guild");
    GC_Guild_HelperList_Rspd& reply = context.reply<GC_Guild_HelperList_Rspd>();
    reply.nextRefreshTime = context.secondsToNextDay();
    for (const Membership& one : readGuildBook(context, guild.id).members) {
        const std::string& id = one.player;
        const Player& member = context.readBook<Player>(id);
        // Skips the player, who can't borrow from themselves, and members for whom there is no
        // player record.
        if (id == context.player->id || member.id.empty()) continue;
        HelperListItem& helper = reply.helperList.emplace_back();
        copyPublicData(member, helper);
        helper.guildName = guild.name;
        helper.guildBadge = guild.badge;
        helper.heroList = lendableHeroes(context, id);
    }
}
static const RegisterHandler<&sendGuildHelperList> sendGuildHelperListHandler;

// ---- Debug commands

// The debug command "expeditions 5" sets the expedition level, "home 1" ends all expeditions.
static void runExpeditionCommand(Context& context, const std::string& name, int level, bool& isHandled) {
    // The hook runs for every debug command. Others leave here before the book is touched and
    // without a change to isHandled.
    if (name != "expeditions" && name != "home") return;
    ErrandBook& book = updateExpeditions(context, *context.player);
    // A level without a row in the level table would leave nothing to look up for chances and
    // places, so it is refused.
    isHandled = name == "home" || context.tables.hasRow(expeditionLevelTable, level);
    if (isHandled && name == "expeditions") {
        book.level = level;
        // renewedAt 0 makes a renewal due, so the push at the end already shows offers drawn with
        // the new level.
        book.exp = book.renewedAt = 0;
    }
    for (Expedition& expedition : book.errands) {
        if (name != "home" || expedition.isUnsent()) continue;
        // Teams that are back keep their earlier time. For the others the return is now, so the
        // push below releases their heroes through updateExpeditions.
        expedition.backAt = std::min(expedition.backAt, context.seconds());
        for (const int hero : expedition.heroes)
            context.editBook<ItemBook>().find(hero)->expeditionRemainTime = expedition.backAt;
    }
    if (hasUnlockedExpeditions(context, *context.player)) pushExpeditions(context, *context.player);
}
static const DebugCommand runExpeditionCommandHook{&runExpeditionCommand};

}  // namespace server
