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
static bool ask(Visit& visit, int Request::*field = nullptr, int value = 0) {
    Request request;
    if (field) request.*field = value;
    visit.answers.clear();
    HandlerEntry::find(Request::wCmd)->run(visit, request);
    return std::ranges::all_of(visit.answers, [](const auto& answer) { return answer->errorCode == 0; });
}

// Asks for whatever a table offers: the server refuses what isn't his yet.
template <class Request>
static void askForAll(Visit& visit, const char* table, int Request::*field) {
    if (const Tables::Table* rows = visit.tables.find(table))
        for (const auto& [id, cells] : rows->rows) ask(visit, field, id);
}

static void openChests(Visit& visit) {
    const int places = static_cast<int>(visit.book<ChestBook>().slots.size());
    for (int place = 0; place < places; ++place) {
        ask(visit, &CG_Chest_Open_Rqst::chestIdx, place);
        ask(visit, &CG_Chest_KeyOpen_Rqst::chestIdx, place);
        ask(visit, &CG_Chest_Unlock_Rqst::chestIdx, place);
    }
}

static void takeGifts(Visit& visit) {
    openChests(visit);
    ask<CG_Mail_Claimed_Rqst>(visit);
    ask<CG_Activity_DailyGiftReward_Rqst>(visit);
    ask<CG_Shop_FreeChest_Rqst>(visit);
    askForAll(visit, "gloryroad_mobile", &CG_Activity_GloryRoadReward_Rqst::id);
    askForAll(visit, "task_mobile", &CG_Task_Reward_Rqst::taskId);
    ask<CG_Task_Reward_Rqst>(visit);
    askForAll(visit, "activitygift_mobile", &CG_DailyTask_Reward_Rqst::giftId);
    askForAll(visit, "achievement_mobile", &CG_Achievement_Reward_Rqst::achievementId);
}

// His best hero of each colour fights, and comes before the others.
static std::vector<int> lineUp(Visit& visit) {
    const std::shared_ptr<const fight::Rulebook> rules = rulebook(visit);
    std::vector<std::pair<int, int>> known;  // the strongest first
    for (const OneItem& item : visit.book<ItemBook>().items)
        if (rules->heroes.contains(item.itemId)) known.push_back({-rules->power(item.itemId, item.level), item.itemId});
    std::ranges::sort(known);
    std::vector<int> team, others;
    std::set<E_HeroColor> colours;
    for (const auto& [power, hero] : known)
        (colours.insert(rules->heroes.at(hero).colour).second ? team : others).push_back(hero);
    for (const int hero : team) ask(visit, &CG_Hero_AddTeam_Rqst::heroId, hero);
    team.insert(team.end(), others.begin(), others.end());
    return team;
}

// Up to half of the cards for his next level, and whatever else it costs.
static void buyLevel(Visit& visit, int hero) {
    const OneItem owned = *visit.book<ItemBook>().find(hero);
    int cards = 0, gold = 0, runes = 0;
    const std::string level = "level" + std::to_string(owned.level);
    std::sscanf(visit.tables.text("levelupcost_mobile", hero, level).c_str(), "%d:%d:%d", &cards, &gold, &runes);
    if (owned.count * 2 < cards) return;
    give(visit, *visit.player, hero, std::max(cards - owned.count, 0));
    visit.change(Amount::Coin, gold);
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        visit.change(colour, runes);
}

static void raiseHeroes(Visit& visit, Newcomer::Raises raises) {
    std::vector<int> heroes = lineUp(visit);
    if (raises == Newcomer::Raises::Nothing) return;
    if (raises == Newcomer::Raises::HisTeam) heroes.resize(visit.book<HeroBook>().team.size());
    for (const int hero : heroes) {
        const auto rises = [&] {
            if (raises == Newcomer::Raises::WithBoughtCards) buyLevel(visit, hero);
            return ask(visit, &CG_Hero_LevelUp_Rqst::heroId, hero);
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

static NewcomersFight fightOnce(Visit& visit, const fight::BotStrength& draws) {
    Search search{.playerId = visit.player->id, .type = EMatchType::Fight};
    Room& room = openRoom(visit, search, nullptr);
    fight::Fight& fight = *room.fight;
    const int rank = visit.player->rank;
    while (!fight.isOver())
        fight.play(fight.mover(),
                   fight.mover() == 0 ? fight::botMove(fight, draws) : fight::botMove(fight, room.seats[1].botRank));
    noteEnd(visit, room);
    settle(visit, search.playerId, *outcomeOf(visit, search.playerId, room.key));
    const NewcomersFight result{.rank = rank,
                                .rounds = fight.roundId(),
                                .isWon = fight.winner() == 0,
                                .level = fight.setup().fighters[0].level,
                                .heroLevels = levelsOf(fight.heroes(0)),
                                .rivalsHeroLevels = levelsOf(fight.heroes(1))};
    closeRoom(visit, room);
    return result;
}

std::vector<NewcomersFight> play(World& world, const Newcomer& newcomer, int lastRank, int mostFights) {
    constexpr int fightsAnEvening = 12, betweenFights = 240, untilTomorrow = 20 * 3600;
    std::string id;
    const auto visiting = [&](auto act) {
        Visit visit(world);
        if (id.empty()) id = visit.players.create("");
        visit.enter(id);
        visit.player->id = id;
        visit.request = std::to_string(visit.now);
        act(visit);
        visit.save();
    };
    int raisedAt = 0;
    const auto raise = [&](Visit& visit) {
        const bool isNewRank = std::exchange(raisedAt, visit.player->rankMax) != visit.player->rankMax;
        if (isNewRank || newcomer.raises != Newcomer::Raises::OneHeroARank) raiseHeroes(visit, newcomer.raises);
    };
    // The guide leads him from the opening fight to his first chest, a level, and a rival.
    visiting([](Visit& visit) { AtLogin::run(visit); });
    visiting([&](Visit& visit) {
        constexpr int behindTheOpening = 29;
        ask(visit, &CG_User_SetGuide_Rqst::guideId, behindTheOpening);
        openChests(visit);
        raise(visit);
    });
    std::vector<NewcomersFight> fights;
    while (static_cast<int>(fights.size()) < mostFights && (fights.empty() || fights.back().rank <= lastRank)) {
        visiting([&](Visit& visit) {
            fights.push_back(fightOnce(visit, newcomer.draws));
            takeGifts(visit);
            raise(visit);
        });
        const bool isEvening = fights.size() % fightsAnEvening == 0;
        world.setTime = world.setTime + 1000LL * (isEvening ? untilTomorrow : betweenFights);
        while (isEvening && runDue(world)) continue;
    }
    return fights;
}
