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
#include "server/answer.h"
#include "server/handlers/chests.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/match/outcome.h"
#include "server/match/room.h"

using namespace server;

// Asks as his client does. False: the server says no.
template <class Request>
static bool ask(Context& context, int Request::*field = nullptr, int value = 0) {
    Request request;
    if (field) request.*field = value;
    context.replies.clear();
    HandlerEntry::find(Request::wCmd)->run(context, request);
    return std::ranges::all_of(context.replies, [](const auto& answer) { return answer->errorCode == 0; });
}

// Asks for whatever a table offers: the server refuses what isn't his yet.
template <class Request>
static void askForAll(Context& context, const char* table, int Request::*field) {
    if (const Tables::Table* rows = context.tables.find(table))
        for (const auto& [id, cells] : rows->rows) ask(context, field, id);
}

static void openChests(Context& context) {
    const int places = static_cast<int>(context.book<ChestBook>().slots.size());
    for (int place = 0; place < places; ++place) {
        ask(context, &CG_Chest_Open_Rqst::chestIdx, place);
        ask(context, &CG_Chest_KeyOpen_Rqst::chestIdx, place);
        ask(context, &CG_Chest_Unlock_Rqst::chestIdx, place);
    }
}

static void takeGifts(Context& context) {
    openChests(context);
    ask<CG_Mail_Claimed_Rqst>(context);
    ask<CG_Activity_DailyGiftReward_Rqst>(context);
    ask<CG_Shop_FreeChest_Rqst>(context);
    askForAll(context, "gloryroad_mobile", &CG_Activity_GloryRoadReward_Rqst::id);
    askForAll(context, "task_mobile", &CG_Task_Reward_Rqst::taskId);
    ask<CG_Task_Reward_Rqst>(context);
    askForAll(context, "activitygift_mobile", &CG_DailyTask_Reward_Rqst::giftId);
    askForAll(context, "achievement_mobile", &CG_Achievement_Reward_Rqst::achievementId);
}

// His best hero of each colour fights, and comes before the others.
static std::vector<int> lineUp(Context& context) {
    const std::shared_ptr<const fight::Rulebook> rules = rulebook(context);
    std::vector<std::pair<int, int>> known;  // the strongest first
    for (const OneItem& item : context.book<ItemBook>().items)
        if (rules->heroes.contains(item.itemId)) known.push_back({-rules->power(item.itemId, item.level), item.itemId});
    std::ranges::sort(known);
    std::vector<int> team, others;
    std::set<E_HeroColor> colours;
    for (const auto& [power, hero] : known)
        (colours.insert(rules->heroes.at(hero).colour).second ? team : others).push_back(hero);
    for (const int hero : team) ask(context, &CG_Hero_AddTeam_Rqst::heroId, hero);
    team.insert(team.end(), others.begin(), others.end());
    return team;
}

// Up to half of the cards for his next level, and whatever else it costs.
static void buyLevel(Context& context, int hero) {
    const OneItem owned = *context.book<ItemBook>().find(hero);
    int cards = 0, gold = 0, runes = 0;
    const std::string level = "level" + std::to_string(owned.level);
    std::sscanf(context.tables.text("levelupcost_mobile", hero, level).c_str(), "%d:%d:%d", &cards, &gold, &runes);
    if (owned.count * 2 < cards) return;
    give(context, *context.player, hero, std::max(cards - owned.count, 0));
    context.change(Amount::Coin, gold);
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        context.change(colour, runes);
}

static void raiseHeroes(Context& context, Newcomer::Raises raises) {
    std::vector<int> heroes = lineUp(context);
    if (raises == Newcomer::Raises::Nothing) return;
    if (raises == Newcomer::Raises::HisTeam) heroes.resize(context.book<HeroBook>().team.size());
    for (const int hero : heroes) {
        const auto rises = [&] {
            if (raises == Newcomer::Raises::WithBoughtCards) buyLevel(context, hero);
            return ask(context, &CG_Hero_LevelUp_Rqst::heroId, hero);
        };
        while (rises())
            if (raises == Newcomer::Raises::OneHeroARank) return;
    }
}

static int levelsOf(const std::vector<OneHero>& heroes) {
    int levels = 0;
    for (const OneHero& hero : heroes) levels += hero.level;
    return levels;
}

static NewcomersFight fightOnce(Context& context, const fight::BotStrength& draws) {
    Search search{.playerId = context.player->id, .type = EMatchType::Fight};
    Room& room = openRoom(context, search, nullptr);
    fight::Fight& fight = *room.fight;
    const int rank = context.player->rank;
    while (!fight.isOver())
        fight.play(fight.mover(),
                   fight.mover() == 0 ? fight::botMove(fight, draws) : fight::botMove(fight, room.seats[1].botRank));
    noteEnd(context, room);
    settle(context, search.playerId, *outcomeOf(context, search.playerId, room.key));
    const NewcomersFight result{.rank = rank,
                                .rounds = fight.roundId(),
                                .isWon = fight.winner() == 0,
                                .level = fight.setup().fighters[0].level,
                                .heroLevels = levelsOf(fight.heroes(0)),
                                .rivalsHeroLevels = levelsOf(fight.heroes(1))};
    closeRoom(context, room);
    return result;
}

std::vector<NewcomersFight> play(World& world, const Newcomer& newcomer, int lastRank, int mostFights) {
    constexpr int fightsAnEvening = 12, betweenFights = 240, untilTomorrow = 20 * 3600;
    std::string id;
    const auto visiting = [&](auto act) {
        Context context(world);
        if (id.empty()) id = context.players.create("");
        context.enter(id);
        context.player->id = id;
        context.request = std::to_string(context.now);
        act(context);
        context.save();
    };
    int raisedAt = 0;
    const auto raise = [&](Context& context) {
        const bool isNewRank = std::exchange(raisedAt, context.player->rankMax) != context.player->rankMax;
        if (isNewRank || newcomer.raises != Newcomer::Raises::OneHeroARank) raiseHeroes(context, newcomer.raises);
    };
    // The guide leads him from the opening fight to his first chest, a level, and a rival.
    visiting([](Context& context) { AtLogin::run(context); });
    visiting([&](Context& context) {
        constexpr int behindTheOpening = 29;
        ask(context, &CG_User_SetGuide_Rqst::guideId, behindTheOpening);
        openChests(context);
        raise(context);
    });
    std::vector<NewcomersFight> fights;
    while (static_cast<int>(fights.size()) < mostFights && (fights.empty() || fights.back().rank <= lastRank)) {
        visiting([&](Context& context) {
            fights.push_back(fightOnce(context, newcomer.draws));
            takeGifts(context);
            raise(context);
        });
        const bool isEvening = fights.size() % fightsAnEvening == 0;
        world.setTime = world.setTime + 1000LL * (isEvening ? untilTomorrow : betweenFights);
        while (isEvening && runDue(world)) continue;
    }
    return fights;
}
