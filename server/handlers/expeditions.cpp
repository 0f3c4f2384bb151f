#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "common/messages/expedition.h"
#include "server/goals.h"
#include "server/handlers/adverts.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/talents.h"
#include "server/match/room.h"
#include "server/residents.h"

// Errands outside the town. Heroes who don't fight go there, are away for hours, and bring something home.
namespace server {

static constexpr Parameter rankOfExpeditions{90}, hoursOfErrands{50304}, exchangesADay{50305}, priceOfExchange{50306},
    moreExchanges{11006}, helpersADay{50307};

static constexpr const char* errandTable = "expeditionreward_mobile";
static constexpr const char* coachHouse = "expeditionlevelup_mobile";

namespace {
struct Errand {
    int id = 0;               // its row in the table
    int backAt = 0;           // Unix second at which the team is back; 0: nobody has gone yet
    int count = 0;            // of what it brings, as promised when they left
    std::vector<int> heroes;  // on the road
    std::string helper;       // who has lent a hero; empty: nobody
    FIELDS(Errand, id, backAt, count, heroes, helper)

    bool waits() const { return backAt == 0; }
    bool isBack(int now) const { return !waits() && backAt <= now; }
};
// Both sides know an errand by its place in the list. So places change only in answers that bring the whole list.
struct ErrandBook {
    int level = 1, exp = 0;
    int renewedAt = 0, changedAt = 0;         // Unix seconds: others came; an errand took another place
    int day = 0, exchanges = 0, helpers = 0;  // for nothing, and borrowed, on this day
    std::vector<Errand> errands;
    FIELDS(ErrandBook, level, exp, renewedAt, changedAt, day, exchanges, helpers, errands)
};
}  // namespace

static bool isRoadOpen(Context& context, const Player& whose) {
    return whose.rankMax >= context.tables.parameter(rankOfExpeditions);
}

// Who is back is free, and his player hears of it.
static ErrandBook& errandsOf(Context& context, const Player& whose) {
    ErrandBook& book = context.book<ErrandBook>(whose.id);
    if (context.isNewDay(book.day)) book.exchanges = book.helpers = 0;
    book.changedAt = std::min(book.changedAt, context.seconds());  // the clock may have been set back
    for (Errand& errand : book.errands) {
        if (!errand.isBack(context.seconds())) continue;
        for (const int hero : std::exchange(errand.heroes, {}))
            if (OneItem* item = context.book<ItemBook>(whose.id).find(hero)) {
                item->expeditionState = item->expeditionRemainTime = 0;
                tellItem(context, whose, *item);
            }
    }
    return book;
}

// ---- What is offered

// First its stars by chance, then one of those; none that is there already.
static int anyErrand(Context& context, const ErrandBook& book) {
    struct Kind {
        std::vector<int> ids, chances;
    };
    std::map<int, Kind> byStars;
    for (const auto& [id, cells] : context.tables.find(errandTable)->rows) {
        if (std::ranges::find(book.errands, id, &Errand::id) != book.errands.end()) continue;
        Kind& kind = byStars[context.tables.number(errandTable, id, "star")];
        kind.ids.push_back(id);
        kind.chances.push_back(context.tables.number(errandTable, id, "refreshWeight"));
    }
    const auto draw = [&](const std::vector<int>& chances) {
        return std::discrete_distribution<size_t>(chances.begin(), chances.end())(context.world.chance);
    };
    std::vector<const Kind*> kinds;
    std::vector<int> chances;
    for (const auto& [stars, kind] : byStars) {
        kinds.push_back(&kind);
        chances.push_back(context.tables.number(coachHouse, book.level, "weight" + std::to_string(stars)));
    }
    const Kind& kind = *kinds.at(draw(chances));
    return kind.ids.at(draw(kind.chances));
}

// Those that nobody has taken become others.
static void exchangeErrands(Context& context, ErrandBook& book) {
    for (Errand& errand : book.errands)
        if (errand.waits()) errand.id = anyErrand(context, book);
    book.changedAt = context.seconds();
}

static int secondsToNewErrands(Context& context, const ErrandBook& book) {
    return book.renewedAt + context.tables.parameter(hoursOfErrands) * 3600 - context.seconds();
}

static void renewErrands(Context& context, ErrandBook& book) {
    if (secondsToNewErrands(context, book) > 0) return;
    exchangeErrands(context, book);
    const size_t offered = static_cast<size_t>(context.tables.number(coachHouse, book.level, "taskNumber"));
    while (book.errands.size() < offered) book.errands.push_back({anyErrand(context, book)});
    book.renewedAt = context.seconds();
}

// Talents make them shorter, easier and richer.
static int withTalents(Context& context, const Player& whose, int value, TalentEffect effect) {
    const int percent = talentValue(context, whose.id, effect);
    return value * (effect == TalentEffect::RicherExpeditions ? 100 + percent : 100 - percent) / 100;
}
static int countOf(Context& context, const Player& whose, const Errand& errand) {
    if (!errand.waits()) return errand.count;
    return withTalents(context, whose, context.tables.number(errandTable, errand.id, "number"),
                       TalentEffect::RicherExpeditions);
}

static ExpeditionTask shownErrand(Context& context, const Player& whose, const Errand& errand) {
    ExpeditionTask task;
    task.taskId = errand.id;
    task.taskStar = context.tables.number(errandTable, errand.id, "star");
    task.taskRewardItemId = context.tables.number(errandTable, errand.id, "type");
    task.taskRewardType = static_cast<EExpeditionRewardType>(task.taskRewardItemId);
    task.taskRewardItemCount = countOf(context, whose, errand);
    task.taskState = errand.waits()                     ? EExpeditionState::NotFight
                     : errand.isBack(context.seconds()) ? EExpeditionState::CanReward
                                                        : EExpeditionState::Fighting;
    if (task.taskState == EExpeditionState::Fighting) task.taskStateRemainTime = errand.backAt - context.seconds();
    return task;
}

// Gems; subscribers pay later.
static int priceOfOthers(Context& context, const Player& whose, const ErrandBook& book) {
    bool privileged = false;
    AskPrivilege::run(context, whose, privileged);
    const int free =
        context.tables.parameter(exchangesADay) + (privileged ? context.tables.parameter(moreExchanges) : 0);
    return book.exchanges < free ? 0 : context.tables.parameter(priceOfExchange);
}

// What all answers bring.
template <class Reply>
static void showErrands(Context& context, const Player& whose, const ErrandBook& book, Reply& reply) {
    // The client asks when it has counted down, and who is at 0 would ask for ever.
    reply.autoRefreshRemainTime = std::max(secondsToNewErrands(context, book), 1);
    reply.manualRefreshCostGem = priceOfOthers(context, whose, book);
    reply.level = book.level;
    reply.exp = book.exp;
    for (const Errand& errand : book.errands) reply.taskList.push_back(shownErrand(context, whose, errand));
    if constexpr (requires { reply.isOpening; }) reply.isOpening = 1;
    if constexpr (requires { reply.guildHelpCount; }) {
        reply.guildHelpCount = book.helpers;
        reply.guildHelpCountLimit = context.tables.parameter(helpersADay);
    }
}

static void tellErrands(Context& context, const Player& whose) {
    ErrandBook& book = errandsOf(context, whose);
    renewErrands(context, book);
    showErrands(context, whose, book, context.pushTo<GC_Expedition_Data_Rspd>(whose.id));
}

static void askForErrands(Context& context, const CG_Expedition_Data_Rqst&) {
    if (isRoadOpen(context, *context.player)) return tellErrands(context, *context.player);
    context.refuse<GC_Expedition_Data_Rspd>(EServerError::Refused, "The road out of town is still closed");
}
static const Handles<&askForErrands> errandData;

// The lobby counts them before anybody looks at them.
static void greetWithErrands(Context& context) {
    if (isRoadOpen(context, *context.player)) tellErrands(context, *context.player);
}
static const AtLogin errandGreeting{&greetWithErrands, 1};

static void openTheRoad(Context& context, Player& whose) {
    if (whose.rankMax == context.tables.parameter(rankOfExpeditions) && !isResident(whose.id))
        tellErrands(context, whose);
}
static const AtNewRank firstErrands{&openTheRoad};

// ---- Others

static bool hasWaiting(const ErrandBook& book) {
    return std::ranges::any_of(book.errands, &Errand::waits);
}

static void askForOthers(Context& context, const CG_Expedition_Refresh_Rqst&) {
    using Reply = GC_Expedition_Refresh_Rspd;
    ErrandBook& book = errandsOf(context, *context.player);
    if (!hasWaiting(book)) {
        context.refuse<Reply>(EServerError::Refused, "There is no errand to exchange");
        return;
    }
    const int price = priceOfOthers(context, *context.player, book);
    if (price > 0 && !context.change(Amount::Gem, -price)) {
        context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    if (price == 0) ++book.exchanges;
    exchangeErrands(context, book);
    showErrands(context, *context.player, book, context.reply<Reply>());
}
static const Handles<&askForOthers> otherErrands;

static void exchangeForAdvert(Context& context, EAdType type) {
    if (type != EAdType::ExpeditionRefresh || !isRoadOpen(context, *context.player)) return;
    ErrandBook& book = errandsOf(context, *context.player);
    exchangeErrands(context, book);
    showErrands(context, *context.player, book, context.reply<GC_Expedition_Refresh_Rspd>());
}
static const AtAdvert errandAdvert{&exchangeForAdvert};

static void tellErrandAdverts(Context& context, GC_User_Data_Rspd& data) {
    data.adExpeditionRefreshCount = advertsLeft(context, context.player->id, EAdType::ExpeditionRefresh);
}
static const PlayerDataPart errandAdverts{&tellErrandAdverts};

// ---- Off they go

static int powerOf(Context& context, const std::string& playerId, int heroId) {
    const OneItem* hero = context.readBook<ItemBook>(playerId).find(heroId);
    return hero && kindOf(context, heroId) == E_ItemType::HERO ? rulebook(context)->power(heroId, hero->level) : 0;
}

// A borrowed hero lends a hand as the others leave, and stays where he is. Who is away himself can't.
static bool canLend(Context& context, const std::string& friendId, int heroId) {
    const std::string guild = guildOf(context, context.player->id).id;
    return !guild.empty() && friendId != context.player->id && guildOf(context, friendId).id == guild &&
           powerOf(context, friendId, heroId) > 0 && !isAway(context, friendId, heroId);
}

// Why this team can't go, in English; empty when it can. `taken` are the heroes who go elsewhere.
static std::string_view whyNotSent(Context& context, const Errand& errand, const ExpeditionDispatch& team,
                                   std::set<int>& taken) {
    const std::string& id = context.player->id;
    const std::vector<int>& fighters = context.readBook<HeroBook>(id).team;
    std::set<int> colours;
    int power = 0;
    for (const int hero : team.heroList) {
        const int own = powerOf(context, id, hero);
        if (own == 0) return "You don't have this hero yet";
        if (isAway(context, id, hero) || !taken.insert(hero).second) return "This hero is on an expedition";
        if (std::ranges::count(fighters, hero) > 0 || isFighting(context, id, hero)) return "Who fights stays in town";
        colours.insert(context.tables.number("hero_mobile", hero, "colour"));
        power += own;
    }
    if (team.heroList.size() != 4 || colours.size() != 4) return "Your team needs a hero of each colour";
    if (team.helperHeroId != 0) {
        if (!canLend(context, team.helperUserId, team.helperHeroId)) return "This friend can't help now";
        power += powerOf(context, team.helperUserId, team.helperHeroId);
    }
    const int needed = withTalents(context, *context.player, context.tables.number(errandTable, errand.id, "power"),
                                   TalentEffect::EasierExpeditions);
    return power >= needed ? "" : "This team isn't strong enough";
}

// All of them, or none.
static std::string_view whyNoneIsSent(Context& context, const ErrandBook& book,
                                      const CG_Expedition_Dispatch_Rqst& request) {
    std::set<int> heroes, errands;
    int helpers = 0;
    // What he saw when he sent them may have changed since.
    bool isKnown = !request.dispatchList.empty() && (request.lastTs == 0 || request.lastTs >= book.changedAt);
    for (const ExpeditionDispatch& team : request.dispatchList) {
        const auto place = static_cast<size_t>(team.taskIndex);
        isKnown = isKnown && team.taskIndex >= 0 && place < book.errands.size() && book.errands[place].waits() &&
                  errands.insert(team.taskIndex).second;
        if (!isKnown) return "There are other errands by now";
        if (const std::string_view reason = whyNotSent(context, book.errands[place], team, heroes); !reason.empty())
            return reason;
        helpers += team.helperHeroId != 0;
    }
    if (!isKnown) return "There are other errands by now";
    const bool isHelpLeft = helpers == 0 || book.helpers + helpers <= context.tables.parameter(helpersADay);
    return isHelpLeft ? "" : "Your guild has helped enough for today";
}

static void sendTeams(Context& context, const CG_Expedition_Dispatch_Rqst& request) {
    using Reply = GC_Expedition_Dispatch_Rspd;
    ErrandBook& book = errandsOf(context, *context.player);
    if (const std::string_view reason = whyNoneIsSent(context, book, request); !reason.empty()) {
        context.refuse<Reply>(EServerError::Refused, reason);
        return;
    }
    for (const ExpeditionDispatch& team : request.dispatchList) {
        Errand& errand = book.errands[static_cast<size_t>(team.taskIndex)];
        errand.count = countOf(context, *context.player, errand);
        errand.backAt = context.seconds() + withTalents(context, *context.player,
                                                        3600 * context.tables.number(errandTable, errand.id, "time"),
                                                        TalentEffect::ShorterExpeditions);
        errand.heroes = team.heroList;
        errand.helper = team.helperHeroId != 0 ? team.helperUserId : "";
        for (const int hero : team.heroList) {
            OneItem& item = *context.book<ItemBook>().find(hero);
            item.expeditionState = 1;
            item.expeditionRemainTime = errand.backAt;
            tellItem(context, *context.player, item);
        }
        book.helpers += team.helperHeroId != 0;
    }
    showErrands(context, *context.player, book, context.reply<Reply>());
    AtGoal::run(context, *context.player, Goal::ExpeditionSent, static_cast<int>(request.dispatchList.size()));
}
static const Handles<&sendTeams> sending;

// ---- Back home

// Errands with enough stars count for the coach house, which then offers more.
static void countErrand(Context& context, ErrandBook& book, const Errand& errand) {
    const auto level = [&](const char* column) { return context.tables.number(coachHouse, book.level, column); };
    if (context.tables.number(errandTable, errand.id, "star") >= level("levelupType")) ++book.exp;
    if (level("levelupNumber") == 0 || book.exp < level("levelupNumber")) return;
    ++book.level;
    book.exp = 0;
}

static void collectErrands(Context& context, const CG_Expedition_Reward_Rqst& request) {
    using Reply = GC_Expedition_Reward_Rspd;
    constexpr int all = -1;
    ErrandBook& book = errandsOf(context, *context.player);
    const int level = book.level;
    std::vector<OneItem> goods;
    std::vector<Errand> left;
    for (size_t i = 0; i < book.errands.size(); ++i) {
        const Errand& errand = book.errands[i];
        const bool isMeant = request.taskIndex == all || request.taskIndex == static_cast<int>(i);
        if (!isMeant || !errand.isBack(context.seconds())) {
            left.push_back(errand);
            continue;
        }
        goods.push_back({context.tables.number(errandTable, errand.id, "type"), errand.count});
        countErrand(context, book, errand);
        if (!errand.helper.empty())
            AtGuildHelp::run(context, errand.helper, context.tables.number(errandTable, errand.id, "star"));
    }
    if (goods.empty()) {
        context.refuse<Reply>(EServerError::Refused, "Nobody is back yet");
        return;
    }
    book.errands = left;
    book.changedAt = context.seconds();
    Reply& reply = context.reply<Reply>();
    showErrands(context, *context.player, book, reply);
    if (book.level > level) context.reply<GC_Expedition_LevelUp_Rspd>().newLv = book.level;
    reply.itemList = reward(context, *context.player, goods).items;
    AtGoal::run(context, *context.player, Goal::Expedition, static_cast<int>(goods.size()));
}
static const Handles<&collectErrands> collecting;

// ---- Helpers

// His strongest hero of each colour, of those who are in town.
static std::vector<OneHero> heroesToLend(Context& context, const std::string& friendId) {
    std::map<int, OneHero> best;
    for (const OneItem& item : context.readBook<ItemBook>(friendId).items) {
        const int power = powerOf(context, friendId, item.itemId);
        if (power == 0 || isAway(context, friendId, item.itemId)) continue;
        OneHero& known = best[context.tables.number("hero_mobile", item.itemId, "colour")];
        if (power > known.combat) known = {item.itemId, item.level, power};
    }
    std::vector<OneHero> heroes;
    for (const auto& [colour, hero] : best) heroes.push_back(hero);
    return heroes;
}

static void listHelpers(Context& context, const CG_Guild_HelperList_Rqst&) {
    const GuildCard guild = guildOf(context, context.player->id);
    if (guild.id.empty()) {
        context.refuse<GC_Guild_HelperList_Rspd>(EServerError::Refused, "You are in no guild");
        return;
    }
    GC_Guild_HelperList_Rspd& reply = context.reply<GC_Guild_HelperList_Rspd>();
    reply.nextRefreshTime = context.secondsToNextDay();
    for (const std::string& id : membersOf(context, guild.id)) {
        const Player& member = context.readBook<Player>(id);
        if (id == context.player->id || member.id.empty()) continue;
        HelperListItem& helper = reply.helperList.emplace_back();
        helper.userId = id;
        helper.nickName = member.nickName;
        helper.head = member.head;
        helper.headFrame = member.headFrame;
        helper.rank = member.rank;
        helper.cup = member.cup;
        helper.guildName = guild.name;
        helper.guildBadge = guild.badge;
        helper.heroList = heroesToLend(context, id);
    }
}
static const Handles<&listHelpers> helpersInTheGuild;

// ---- For trying it out

// "expeditions 5": the coach house has this level, and offers what belongs to it. "home 1": everybody is back.
static void tryErrands(Context& context, const std::string& name, int level, bool& known) {
    if (name != "expeditions" && name != "home") return;
    ErrandBook& book = errandsOf(context, *context.player);
    known = name == "home" || context.tables.hasRow(coachHouse, level);
    if (known && name == "expeditions") {
        book.level = level;
        book.exp = book.renewedAt = 0;
    }
    for (Errand& errand : book.errands) {
        if (name != "home" || errand.waits()) continue;
        errand.backAt = std::min(errand.backAt, context.seconds());
        for (const int hero : errand.heroes) context.book<ItemBook>().find(hero)->expeditionRemainTime = errand.backAt;
    }
    if (isRoadOpen(context, *context.player)) tellErrands(context, *context.player);
}
static const DebugCommand tryingErrands{&tryErrands};

}  // namespace server
