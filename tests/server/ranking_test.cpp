// Who stands where, what a week of fights brings, the gifts along the road of cups, and past fights.
#include "common/messages/ranking.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/answer.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "tests/server/caller.h"

namespace {

constexpr int seasonGems = 3;

server::Options withResidents() {
    server::Options options = TestServer::options();
    options.residents = 300;
    return options;
}

GC_RankList_Data_Rspd cupsSeenBy(Caller& player) {
    return player.ask<GC_RankList_Data_Rspd>(CG_RankList_Data_Rqst());
}
GC_WeekRank_Data_Rspd seasonOf(Caller& player) {
    return player.ask<GC_WeekRank_Data_Rspd>(CG_WeekRank_Data_Rqst());
}
GC_WeekRank_Reward_Rspd collectFrom(Caller& player) {
    return player.ask<GC_WeekRank_Reward_Rspd>(CG_WeekRank_Reward_Rqst());
}
int gemsOf(Caller& player) {
    return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem;
}
// In which the season's gems are.
std::vector<OneMail> lettersOf(Caller& player) {
    std::vector<OneMail> letters = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
    std::erase_if(letters,
                  [](const OneMail& mail) { return mail.itemList.empty() || mail.itemList[0].itemId != seasonGems; });
    return letters;
}

// To this second of the week, which begins on Monday.
void passTo(TestServer& server, Caller& asks, int second) {
    const int now = asks.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).timestamp;
    const int week = now - server::periodStart(server::week, now);
    server.pass(week <= second ? second - week : server::week + second - week);
}

// "fought 25": a ranked fight has just been paid that brought so many cups.
void payFight(server::Context& context, const std::string& name, int cups, bool& known) {
    if (name != "fought") return;
    server::FightOutcome outcome;
    outcome.result.isWin = cups > 0;
    outcome.result.cup = cups;
    outcome.endedAt = context.seconds() - 5;
    outcome.heroes = {{20002, 4}, {20003, 3}, {20010, 2}, {20016, 1}};
    outcome.rival = {.userId = "300000001", .nickName = "Old Fox", .cup = 690, .heroes = outcome.heroes};
    context.change(server::Amount::Cup, cups);
    server::AtFightEnd::run(context, {outcome, *context.player});
    known = true;
}
const server::DebugCommand paying{&payFight};

}  // namespace

TEST(Ranking, TellsWhereThePlayerStandsAndWhomToOvertake) {
    TestServer server;
    std::vector<std::unique_ptr<Caller>> players;
    for (int i = 0; i < 4; ++i) {
        players.push_back(std::make_unique<Caller>(server, "player " + std::to_string(i)));
        players.back()->debug("cup " + std::to_string(i == 3 ? 200 : 100 * (i + 1)));
    }
    const GC_RankList_Data_Rspd second = cupsSeenBy(*players[1]);
    ASSERT_EQ(second.rankList.size(), 4u);
    EXPECT_EQ(second.rankList[0].userId, players[2]->id);
    EXPECT_EQ(second.rankList[0].cup, 300);
    EXPECT_EQ(second.selfRank, 2);
    EXPECT_EQ(second.ahead.userId, players[2]->id);
    const GC_RankList_Data_Rspd third = cupsSeenBy(*players[3]);
    EXPECT_EQ(third.selfRank, 3) << "as many cups, but later";
    EXPECT_EQ(third.ahead.userId, players[1]->id);
    EXPECT_TRUE(cupsSeenBy(*players[2]).ahead.userId.empty()) << "nobody is before the first";
    EXPECT_EQ(players[0]->ask<GC_Guild_RankList_Rspd>(CG_Guild_RankList_Rqst()).errorCode, 0) << "without guilds";
}

// Whatever else the machine does.
static double processorMilliseconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e3 * static_cast<double>(now.tv_sec) + 1e-6 * static_cast<double>(now.tv_nsec);
}

// HALFBOARD_RANKED=100000 asks among so many and tells the times.
TEST(Ranking, AnswersAtOnceAmongMany) {
    const char* wanted = std::getenv("HALFBOARD_RANKED");
    const int count = wanted ? std::atoi(wanted) : 2000;
    server::World world(TestServer::options());
    world.setTime = 1'800'000'000'000;
    server::openWorld(world);
    std::vector<std::string> ids;
    for (int i = 0; i < count;) {
        server::Context context(world);
        for (const int end = std::min(i + 1000, count); i < end; ++i) {
            const std::string id = ids.emplace_back(context.players.create("stored " + std::to_string(i)));
            server::Player& player = context.book<server::Player>(id);
            player.id = id;
            player.nickName = "Player" + std::to_string(i);
            player.cup = static_cast<int>(i * 7919LL % 5000);
            context.lists.set("cups", id, player.cup);
            context.lists.name("cups", id, player.nickName);
        }
        context.save();
    }
    const server::HandlerEntry* handler = server::HandlerEntry::find(CG_RankList_Data_Rqst::wCmd);
    ASSERT_TRUE(handler);
    double longest = 0;
    for (int i = 0; i < 50; ++i) {
        server::Context context(world);
        context.enter(ids[static_cast<size_t>(i) * ids.size() / 50]);
        const double begin = processorMilliseconds();
        handler->run(context, CG_RankList_Data_Rqst());
        longest = std::max(longest, processorMilliseconds() - begin);
        const auto& reply = static_cast<const GC_RankList_Data_Rspd&>(*context.replies.back());
        ASSERT_EQ(reply.rankList.size(), 100u);
        const server::Listed ahead = context.lists.best("cups", 1, std::max(reply.selfRank - 2, 0)).at(0);
        if (reply.selfRank > 1) {
            EXPECT_EQ(reply.ahead.userId, ahead.id) << reply.selfRank;
        }
    }
    if (wanted) std::printf("the slowest of 50 answers among %d players took %.2f ms\n", count, longest);
}

TEST(WeekRanking, PlacesThePlayerAmongFiftyAndPaysHimOnce) {
    TestServer server(withResidents());
    Caller player(server, "one"), late(server, "two");
    passTo(server, player, server::hour);
    player.logIn("one");
    const auto* greeting = player.last<GC_WeekRank_UserData_Rspd>();
    ASSERT_TRUE(greeting);
    EXPECT_EQ(greeting->currentStatus, EWeekRankUserStatus::NotJoin) << "it opens at a higher rank";
    for (Caller* one : {&player, &late}) one->debug("cup 700");

    GC_WeekRank_Data_Rspd now = seasonOf(player);
    EXPECT_EQ(now.weekRankStatus, EWeekRankStatus::Starting);
    EXPECT_EQ(now.currentStatus, EWeekRankUserStatus::Joined);
    EXPECT_GT(now.rankList.size(), 30u) << "residents fill his group";
    EXPECT_LE(now.rankList.size(), 50u);
    server.pass(3 * server::day);
    player.debug("points 120");
    now = seasonOf(player);
    EXPECT_EQ(now.currentPoint, 120);
    EXPECT_TRUE(now.currentRank > 5 && now.currentRank < 40) << now.currentRank;
    EXPECT_EQ(now.rankList.at(static_cast<size_t>(now.currentRank) - 1).userId, player.id);
    EXPECT_TRUE(std::ranges::is_sorted(now.rankList, std::greater(), &RankListItem::cup));
    EXPECT_NE(collectFrom(player).errorCode, 0) << "it still runs";
    server.pass(60);
    late.debug("points 120");
    EXPECT_GT(seasonOf(late).currentRank, now.currentRank) << "the first who got there stays ahead";

    passTo(server, player, 6 * server::day + 60);
    EXPECT_EQ(seasonOf(player).weekRankStatus, EWeekRankStatus::Calculating);
    passTo(server, player, 6 * server::day + server::hour);
    now = seasonOf(player);
    EXPECT_EQ(now.currentStatus, EWeekRankUserStatus::Rewarding);
    EXPECT_LE(now.reward.minRank, now.currentRank);
    EXPECT_GE(now.reward.maxRank, now.currentRank);
    const int before = gemsOf(player);
    const GC_WeekRank_Reward_Rspd reward = collectFrom(player);
    ASSERT_EQ(reward.rewardList.size(), 1u);
    EXPECT_EQ(gemsOf(player), before + now.reward.reward.count);
    EXPECT_NE(collectFrom(player).errorCode, 0);
    EXPECT_EQ(player.last<GC_WeekRank_Data_Rspd>()->currentStatus, EWeekRankUserStatus::Rewarded);

    for (int week = 0; week < 2; ++week) passTo(server, player, server::hour);
    EXPECT_EQ(lettersOf(player).size(), 0u);
    EXPECT_EQ(lettersOf(late).size(), 1u) << "who didn't look gets a letter, once";
    EXPECT_NE(collectFrom(late).errorCode, 0);
}

// Sixty people, and a server that was away when the season ended.
TEST(WeekRanking, SeatsEverybodyAndForgetsNobody) {
    KeptServer server;
    std::vector<std::unique_ptr<Caller>> players;
    players.push_back(std::make_unique<Caller>(*server, "player 0"));
    passTo(*server, *players[0], server::hour);
    for (int i = 1; i < 60; ++i) players.push_back(std::make_unique<Caller>(*server, "player " + std::to_string(i)));
    for (const auto& one : players) {
        one->debug("cup 700");
        seasonOf(*one);
    }
    EXPECT_EQ(seasonOf(*players[0]).rankList.size(), 50u);
    EXPECT_EQ(seasonOf(*players[59]).rankList.size(), 10u);
    server.restart();
    server->pass(11 * server::day);
    for (int tries = 0; tries < 3; ++tries) gemsOf(*players[0]);
    for (const auto& one : players) EXPECT_EQ(lettersOf(*one).size(), 1u) << one->id;
}

TEST(WeekRanking, CountsRankedFightsAndKeepsTheirTickets) {
    TestServer server;
    Caller player(server, "one");
    passTo(server, player, server::hour);
    player.debug("cup 700");
    player.debug("fought 25");
    const auto* news = player.last<GC_WeekRank_UserData_Rspd>();
    ASSERT_TRUE(news) << "the lobby hears of it";
    EXPECT_EQ(news->currentPoint, news->currentWinPoint);
    for (int i = 0; i < 20; ++i) player.debug("fought -18");
    EXPECT_EQ(seasonOf(player).currentPoint, 0) << "nobody falls below";
    player.debug("fought 30");

    const std::vector<FightHistoryItem> fights = player.ask<GC_Fight_History_Rspd>(CG_Fight_History_Rqst()).historyList;
    ASSERT_EQ(fights.size(), 20u);
    const FightHistoryItem &newest = fights[0], &before = fights[1];
    EXPECT_TRUE(newest.isWin == 1 && before.isWin == 0);
    EXPECT_EQ(newest.cup, 30);
    EXPECT_EQ(newest.oldCup, before.oldCup + before.cup);
    EXPECT_EQ(newest.targetNickName, "Old Fox");
    ASSERT_TRUE(newest.heroList.size() == 4 && newest.targetHeroList.size() == 4);
    EXPECT_EQ(newest.heroList[0].itemId, 20002);
    EXPECT_EQ(newest.heroList[0].level, 4);

    passTo(server, player, 6 * server::day + 30);
    const int points = seasonOf(player).currentPoint;
    player.debug("fought 30");
    EXPECT_EQ(seasonOf(player).currentPoint, points) << "it ended too late";
}

TEST(RoadOfCups, GivesEachGiftOnceToWhoeverHasComeSoFar) {
    TestServer server;
    Caller player(server, "one");
    const auto claim = [&](int id) {
        CG_Activity_GloryRoadReward_Rqst request;
        request.id = id;
        return player.ask<GC_Activity_GloryRoadReward_Rspd>(request);
    };
    constexpr int gold = 1, basket = 2;
    for (const int id : {gold, 0, -1, 100000}) EXPECT_NE(claim(id).errorCode, 0) << id;
    player.debug("cup 15");
    const int before = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin;
    EXPECT_EQ(claim(gold).errorCode, 0);
    EXPECT_NE(claim(gold).errorCode, 0) << "it is taken";
    EXPECT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, before + 100);
    const GC_Activity_GloryRoadReward_Rspd chest = claim(basket);
    EXPECT_TRUE(chest.chestId != 0 && !chest.itemList.empty()) << "it is opened";
    const GloryRoad road = player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).gloryRoad;
    EXPECT_EQ(road.opening, 1);
    EXPECT_EQ(road.rewardList, (std::vector{gold, basket}));
}
