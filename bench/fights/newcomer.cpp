/*
 * Plays a simulated account through the server's own request handlers and returns one result for
 * each fight. The work is cut into actions, each run in a new Context for the same player and then
 * saved, so an action sees earlier ones only through the saved state and a few local variables.
 * Logging in comes first, then opening chests and choosing a first team, then a loop of fight,
 * rewards and level-ups. Requests are sent freely, and the server's refusals decide what the
 * player really gets. Time moves only when the loop advances the server's fixed clock.
 */
#include "bench/fights/newcomer.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>
#include <utility>

#include "common/messages/activities.h"
#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"
#include "common/messages/tasks.h"
#include "server/handlers/chests.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/match/outcome.h"
#include "server/match/room.h"
#include "server/requests.h"

using namespace server;

// Sends a request as the client does. Returns false if the server refuses it.
template <class Request>
static bool send(Context& context, int Request::*field = nullptr, int value = 0) {
    // Without a field, the request goes out with its default values. The replies are cleared first
    // so that only answers to this request count. No reply at all counts as accepted, because
    // all_of is true for an empty list.
    Request request;
    if (field) request.*field = value;
    context.replies.clear();
    HandlerEntry::find(Request::wCmd)->run(context, request);
    return std::ranges::all_of(context.replies, [](const auto& answer) { return answer->errorCode == 0; });
}

// Requests each row of a table, such as all rewards. The server refuses those that the player can't have yet.
template <class Request>
static void sendForAllRows(Context& context, const char* table, int Request::*field) {
    // An unknown table sends nothing. The row ids themselves are the values tried.
    if (const Tables::Table* rows = context.tables.find(table))
        for (const auto& [id, cells] : rows->rows) send(context, field, id);
}

// Tries all three requests on each place whatever its state, and ignores refusals. The order
// matters: a place is first asked to open, and only then to unlock.
static void openChests(Context& context) {
    const int places = static_cast<int>(context.editBook<ChestBook>().slots.size());
    for (int place = 0; place < places; ++place) {
        send(context, &CG_Chest_Open_Rqst::chestIdx, place);
        send(context, &CG_Chest_KeyOpen_Rqst::chestIdx, place);
        send(context, &CG_Chest_Unlock_Rqst::chestIdx, place);
    }
}

// The results are ignored, since most requests may be refused after any given fight. Chests go
// first, and the task request is sent once more with its default id after those for the table's
// rows.
static void claimRewards(Context& context) {
    openChests(context);
    send<CG_Mail_Claimed_Rqst>(context);
    send<CG_Activity_DailyGiftReward_Rqst>(context);
    send<CG_Shop_FreeChest_Rqst>(context);
    sendForAllRows(context, "gloryroad_mobile", &CG_Activity_GloryRoadReward_Rqst::id);
    sendForAllRows(context, "task_mobile", &CG_Task_Reward_Rqst::taskId);
    send<CG_Task_Reward_Rqst>(context);
    sendForAllRows(context, "activitygift_mobile", &CG_DailyTask_Reward_Rqst::giftId);
    sendForAllRows(context, "achievement_mobile", &CG_Achievement_Reward_Rqst::achievementId);
}

// Puts the best hero of each colour into the team. Returns all heroes, those of the team first.
static std::vector<int> chooseTeam(Context& context) {
    // Power is stored negated so that a plain ascending sort puts the strongest first: powers 300
    // and 500 become -300 and -500, and -500 sorts first. Equal powers are ordered by the lower
    // item id, which keeps the choice repeatable. Items that the rulebook doesn't know as heroes
    // are left out.
    const std::shared_ptr<const fight::Rulebook> rules = currentRulebook(context);
    std::vector<std::pair<int, int>> heroes;  // the strongest first
    for (const OneItem& item : context.editBook<ItemBook>().items)
        if (rules->heroes.contains(item.itemId))
            heroes.push_back({-rules->power(item.itemId, item.level), item.itemId});
    std::ranges::sort(heroes);
    std::vector<int> team, others;
    std::set<E_HeroColor> colours;
    // insert() reports true only for the first hero of a colour, which is the strongest one
    // because of the sort. Later heroes of that colour go to the others, still in order of
    // strength.
    for (const auto& [power, hero] : heroes)
        (colours.insert(rules->heroes.at(hero).colour).second ? team : others).push_back(hero);
    for (const int hero : team) send(context, &CG_Hero_AddTeam_Rqst::heroId, hero);
    team.insert(team.end(), others.begin(), others.end());
    return team;
}

// Gives the player up to half of the cards for the hero's next level, and its whole price in gold and runes.
static void buyLevel(Context& context, int hero) {
    // The hero must be in the item book, as the result of find() is used directly. This is a copy,
    // so the count stays the one from before the purchase.
    const OneItem owned = *context.editBook<ItemBook>().find(hero);
    int cards = 0, gold = 0, runes = 0;
    const std::string level = "level" + std::to_string(owned.level);
    // A cell such as "20:1000:5" means 20 cards, 1000 gold and 5 runes. Text that doesn't match
    // leaves the remaining amounts at 0.
    std::sscanf(context.tables.text("levelupcost_mobile", hero, level).c_str(), "%d:%d:%d", &cards, &gold, &runes);
    // With a price of 20 cards, a player with 9 gets nothing, while one with 10 gets the other 10.
    // Surplus cards are kept, as the number to give is never below 0.
    if (owned.count * 2 < cards) return;
    giveItem(context, *context.player, hero, std::max(cards - owned.count, 0));
    context.change(Amount::Coin, gold);
    // All four colours get the full number of runes, so the hero's own colour needn't be looked
    // up.
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        context.change(colour, runes);
}

// Chooses the team even for None, so that newly won heroes can join it. The heroes come in the
// order of chooseTeam(), so the team has the first claim on gold and runes.
static void levelUpHeroes(Context& context, Newcomer::LevelUps levelUps) {
    std::vector<int> heroes = chooseTeam(context);
    if (levelUps == Newcomer::LevelUps::None) return;
    // The chosen team stands at the front of the list, so shortening it drops the other heroes.
    if (levelUps == Newcomer::LevelUps::TeamOnly) heroes.resize(context.editBook<HeroBook>().team.size());
    for (const int hero : heroes) {
        const auto levelUp = [&] {
            if (levelUps == Newcomer::LevelUps::WithBoughtCards) buyLevel(context, hero);
            return send(context, &CG_Hero_LevelUp_Rqst::heroId, hero);
        };
        // Repeats until the server refuses, so a hero can rise several levels in one go.
        // buyLevel() runs before each attempt because the price depends on the current level. With
        // OneHeroPerRank, the first accepted request ends everything, while a refusal passes the
        // chance to the next hero.
        while (levelUp())
            if (levelUps == Newcomer::LevelUps::OneHeroPerRank) return;
    }
}

static int sumOfLevels(const std::vector<OneHero>& heroes) {
    int levels = 0;
    for (const OneHero& hero : heroes) levels += hero.level;
    return levels;
}

// Seat 0 is the player, moved by a bot of the given strength, and seat 1 uses the bot rank that
// the room holds. The rank is read before the outcome is stored, so the result shows the rank at
// which the fight began.
static NewcomerFight playFight(Context& context, const fight::BotStrength& strength) {
    FightSearch search{.playerId = context.player->id, .type = EMatchType::Fight};
    Room& room = createRoom(context, search, nullptr);
    fight::Fight& fight = *room.fight;
    const int rank = context.player->rank;
    while (!fight.isOver())
        fight.play(fight.mover(), fight.mover() == 0 ? fight::chooseBotMove(fight, strength)
                                                     : fight::chooseBotMove(fight, room.seats[1].botRank));
    // The outcome must be stored before it can be found by player and room and then paid.
    storeOutcomes(context, room);
    payUnpaidRewards(context, search.playerId, *findOutcome(context, search.playerId, room.key));
    // Filled in before deleteRoom(), because `fight` refers to an object of the room.
    const NewcomerFight result{.rank = rank,
                               .rounds = fight.roundId(),
                               .isWon = fight.winner() == 0,
                               .level = fight.setup().participants[0].level,
                               .heroLevels = sumOfLevels(fight.heroes(0)),
                               .rivalsHeroLevels = sumOfLevels(fight.heroes(1))};
    deleteRoom(context, room);
    return result;
}

std::vector<NewcomerFight> playNewcomer(ServerState& serverState, const Newcomer& newcomer, int lastRank,
                                        int mostFights) {
    // In seconds. An evening has 11 pauses of 240 s between its 12 fights, which is 44 minutes,
    // and then 20 hours pass.
    constexpr int fightsAnEvening = 12, betweenFights = 240, untilNextEvening = 20 * 3600;
    std::string id;
    // Runs an action as the same player. The id is created on the first call and reused
    // afterwards. Without save(), the next Context wouldn't see what the action changed.
    const auto inContext = [&](auto action) {
        Context context(serverState);
        if (id.empty()) id = context.players.createId("");
        context.setPlayer(id);
        context.player->id = id;
        context.requestHash = std::to_string(context.now);
        action(context);
        context.save();
    };
    // Starts at 0 so that the first call counts as a new rank for any other rankMax.
    int lastLevelUpRank = 0;
    const auto levelUpIfDue = [&](Context& context) {
        // exchange() returns the old value while storing the new one: going from 3 to 4 gives true
        // once, then false while rankMax stays 4. The rank is used up even if no hero could be
        // levelled, so OneHeroPerRank then waits for the next one.
        const bool isNewRank = std::exchange(lastLevelUpRank, context.player->rankMax) != context.player->rankMax;
        if (isNewRank || newcomer.levelUps != Newcomer::LevelUps::OneHeroPerRank)
            levelUpHeroes(context, newcomer.levelUps);
    };
    // Do what the tutorial does between the opening fight and the first real one: open a chest, and level up a hero.
    inContext([](Context& context) { AtLogin::run(context); });
    // Separate from the login, whose changes are saved by now. The level-up step also puts
    // together the team for the first fight.
    inContext([&](Context& context) {
        constexpr int afterOpeningFight = 29;
        send(context, &CG_User_SetGuide_Rqst::guideId, afterOpeningFight);
        openChests(context);
        levelUpIfDue(context);
    });
    std::vector<NewcomerFight> fights;
    // back() needs at least one fight, hence the check for empty. As a result holds the rank
    // before its fight, the loop ends after the first fight that began above lastRank.
    while (static_cast<int>(fights.size()) < mostFights && (fights.empty() || fights.back().rank <= lastRank)) {
        inContext([&](Context& context) {
            fights.push_back(playFight(context, newcomer.strength));
            claimRewards(context);
            levelUpIfDue(context);
        });
        // True after fights 12, 24, 36 and so on. The clock, in milliseconds, is advanced before
        // the jobs run, and they are repeated until runJobs() returns false.
        const bool isEvening = fights.size() % fightsAnEvening == 0;
        serverState.fixedTime = serverState.fixedTime + 1000LL * (isEvening ? untilNextEvening : betweenFights);
        while (isEvening && runJobs(serverState)) continue;
    }
    return fights;
}
