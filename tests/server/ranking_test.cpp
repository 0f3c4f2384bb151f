// Rankings, weekly seasons, the rewards for cups, and the history of fights.
#include "common/messages/ranking.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "common/messages/activities.h"
#include "common/messages/social.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/requests.h"
#include "tests/server/test_client.h"

namespace {

constexpr int gemItem = 3;

GC_RankList_Data_Rspd rankingSeenBy(TestClient& player) {
    return player.ask<GC_RankList_Data_Rspd>(CG_RankList_Data_Rqst());
}
GC_WeekRank_Data_Rspd seasonOf(TestClient& player) {
    return player.ask<GC_WeekRank_Data_Rspd>(CG_WeekRank_Data_Rqst());
}
GC_WeekRank_Reward_Rspd claimSeasonReward(TestClient& player) {
    return player.ask<GC_WeekRank_Reward_Rspd>(CG_WeekRank_Reward_Rqst());
}
int gemsOf(TestClient& player) {
    return player.data().gem;
}
// Returns the mails that contain gems, as those of a season do.
std::vector<OneMail> seasonMailsOf(TestClient& player) {
    // Checking for an empty list first keeps itemList[0] from being read when a mail has no gifts.
    // Only the first gift decides, so a mail with gems in a later place is dropped.
    std::vector<OneMail> letters = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
    std::erase_if(letters,
                  [](const OneMail& mail) { return mail.itemList.empty() || mail.itemList[0].itemId != gemItem; });
    return letters;
}

// Advances the time to this second of the week, which begins on Monday.
void advanceTimeTo(TestServer& server, TestClient& client, int second) {
    // The local week is the number of seconds since the current week began, while server::week is
    // the length of a whole week. The time comes from the client's data because the server's time
    // may already have been advanced.
    const int now = client.data().timestamp;
    const int week = now - server::periodStart(server::week, now);
    // Time only moves forward: if the wanted second has passed, the target is the same second of
    // next week. For example, 374400 seconds into a week with second = 3600, it adds 604800 + 3600
    // - 374400 = 234000 seconds. If the wanted second is the present one, it adds 0.
    server.advanceTime(week <= second ? second - week : server::week + second - week);
}

// Pays the player for a ranked fight that brought these cups.
void rewardFight(TestClient& client, int cups) {
    client.runOnServer([=](server::Context& context) {
        server::FightOutcome outcome;
        // A change of 0 cups counts as a loss, since only a positive number makes a win.
        outcome.result.isWin = cups > 0;
        outcome.result.cup = cups;
        // The fight ended a little before it is rewarded, so callers near the end of a season must
        // allow for these 5 seconds.
        outcome.endedAt = context.seconds() - 5;
        outcome.heroes = {{20002, 4}, {20003, 3}, {20010, 2}, {20016, 1}};
        // The rival gets a copy of the player's team, so outcome.heroes has to be filled before
        // this line.
        outcome.rival = {.userId = "300000001", .nickName = "Old Fox", .cup = 690, .heroes = outcome.heroes};
        // The cups change before the functions registered for a rewarded fight run, so those
        // already see the player's new number of cups.
        context.change(server::Amount::Cup, cups);
        server::AtFightRewarded::run(context, {outcome, *context.player});
    });
}

}  // namespace

TEST(Ranking, ShowsThePlayersRankAndTheNextPlayerAhead) {
    TestServer server;
    std::vector<std::unique_ptr<TestClient>> players;
    for (int i = 0; i < 4; ++i) {
        players.push_back(std::make_unique<TestClient>(server, "player " + std::to_string(i)));
        // The cups become 100, 200, 300 and 200. The resulting order is players 2, 1, 3, 0:
        // players 1 and 3 are equal, but player 1 got there first.
        players.back()->runDebugCommand("cup " + std::to_string(i == 3 ? 200 : 100 * (i + 1)));
    }
    const GC_RankList_Data_Rspd second = rankingSeenBy(*players[1]);
    ASSERT_EQ(second.rankList.size(), 4u);
    EXPECT_EQ(second.rankList[0].userId, players[2]->id);
    EXPECT_EQ(second.rankList[0].cup, 300);
    EXPECT_EQ(second.selfRank, 2);
    EXPECT_EQ(second.ahead.userId, players[2]->id);
    const GC_RankList_Data_Rspd third = rankingSeenBy(*players[3]);
    EXPECT_EQ(third.selfRank, 3) << "of players with equal cups, the first to reach them is ahead";
    EXPECT_EQ(third.ahead.userId, players[1]->id);
    EXPECT_TRUE(rankingSeenBy(*players[2]).ahead.userId.empty()) << "nobody is ahead of the first player";
    EXPECT_EQ(players[0]->ask<GC_Guild_RankList_Rspd>(CG_Guild_RankList_Rqst()).errorCode, 0)
        << "the ranking of guilds must work without any guild";
}

// Returns the processor time of this thread, which other processes don't affect.
static double processorMilliseconds() {
    // The clock gives seconds and nanoseconds separately. 2 s and 500000 ns become 2000 + 0.5 =
    // 2000.5 ms, and only differences between two such values are useful.
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e3 * static_cast<double>(now.tv_sec) + 1e-6 * static_cast<double>(now.tv_nsec);
}

// HALFBOARD_RANKED=100000 creates so many players and prints the longest response time.
TEST(Ranking, ShowsTheNextPlayerAheadAmongThousands) {
    const char* countSetting = std::getenv("HALFBOARD_RANKED");
    // The number must be at least 100, because each reply below is expected to hold 100 entries.
    const int count = countSetting ? std::atoi(countSetting) : 2000;
    server::ServerState serverState(TestServer::options());
    serverState.fixedTime = 1'800'000'000'000;
    server::openServerState(serverState);
    std::vector<std::string> ids;
    // The outer loop has no step of its own: the inner loop advances i by up to 1000 players, and
    // then one save stores the whole batch. 2000 players take two contexts.
    for (int i = 0; i < count;) {
        server::Context context(serverState);
        for (const int end = std::min(i + 1000, count); i < end; ++i) {
            const std::string id = ids.emplace_back(context.players.createId("stored " + std::to_string(i)));
            server::Player& player = context.editBook<server::Player>(id);
            player.id = id;
            player.nickName = "Player" + std::to_string(i);
            // 7919 and 5000 have no common divisor, so the first 5000 players all get different
            // cups, such as 0, 2919 and 838. The multiplication is done in 64 bits because it
            // would overflow an int from about 271000 players on.
            player.cup = static_cast<int>(i * 7919LL % 5000);
            // The ranking is read from the list "cups". Setting player.cup directly bypasses
            // context.change, so the list and the names in it are filled by hand here.
            context.lists.set("cups", id, player.cup);
            context.lists.setName("cups", id, player.nickName);
        }
        context.save();
    }
    const server::HandlerEntry* handler = server::HandlerEntry::find(CG_RankList_Data_Rqst::wCmd);
    ASSERT_TRUE(handler);
    double longest = 0;
    for (int i = 0; i < 50; ++i) {
        server::Context context(serverState);
        // The 50 callers are spread evenly over all players: with 2000 of them, every 40th is
        // taken, from index 0 to 1960. They therefore have very different places in the ranking.
        context.setPlayer(ids[static_cast<size_t>(i) * ids.size() / 50]);
        const double begin = processorMilliseconds();
        // The handler is called directly, so the measured time contains neither the network nor
        // the creation of the context.
        handler->run(context, CG_RankList_Data_Rqst());
        longest = std::max(longest, processorMilliseconds() - begin);
        const auto& reply = static_cast<const GC_RankList_Data_Rspd&>(*context.replies.back());
        ASSERT_EQ(reply.rankList.size(), 100u);
        // The last argument is the number of entries to skip. For rank 5 it skips 3 and returns
        // the fourth entry, the one just ahead. For rank 1 the difference would be -1, so it is
        // raised to 0, and the result is then not compared.
        const server::ListEntry ahead = context.lists.bestEntries("cups", 1, std::max(reply.selfRank - 2, 0)).at(0);
        if (reply.selfRank > 1) {
            EXPECT_EQ(reply.ahead.userId, ahead.id) << reply.selfRank;
        }
    }
    if (countSetting) std::printf("the slowest of 50 replies with %d players took %.2f ms\n", count, longest);
}

TEST(WeekRanking, PlayersCompeteInGroupsOfFiftyAndAreRewardedOnce) {
    TestServer server(TestServer::optionsWithResidents(300));
    TestClient player(server, "one"), late(server, "two");
    // An hour after the week began, the season is running. The player logs in again below so that
    // the pushed message describes this season and not the moment when the client was created.
    advanceTimeTo(server, player, server::hour);
    player.logIn("one");
    const auto* pushedAtLogin = player.received<GC_WeekRank_UserData_Rspd>();
    ASSERT_TRUE(pushedAtLogin);
    EXPECT_EQ(pushedAtLogin->currentStatus, EWeekRankUserStatus::NotJoin) << "the season opens at a higher rank";
    for (TestClient* one : {&player, &late}) one->runDebugCommand("cup 700");

    GC_WeekRank_Data_Rspd now = seasonOf(player);
    EXPECT_EQ(now.weekRankStatus, EWeekRankStatus::Starting);
    EXPECT_EQ(now.currentStatus, EWeekRankUserStatus::Joined);
    EXPECT_GT(now.rankList.size(), 30u) << "residents must fill the player's group";
    EXPECT_LE(now.rankList.size(), 50u);
    server.advanceTime(3 * server::day);
    // After three days the residents have points too, so 120 points should lead to a place in the
    // middle of the group, from 6 to 39.
    player.runDebugCommand("points 120");
    now = seasonOf(player);
    EXPECT_EQ(now.currentPoint, 120);
    EXPECT_TRUE(now.currentRank > 5 && now.currentRank < 40) << now.currentRank;
    // Ranks start at 1 and indexes at 0, hence the subtraction.
    EXPECT_EQ(now.rankList.at(static_cast<size_t>(now.currentRank) - 1).userId, player.id);
    EXPECT_TRUE(std::ranges::is_sorted(now.rankList, std::greater(), &RankListItem::cup));
    EXPECT_NE(claimSeasonReward(player).errorCode, 0) << "the season isn't over yet";
    server.advanceTime(60);
    late.runDebugCommand("points 120");
    EXPECT_GT(seasonOf(late).currentRank, now.currentRank)
        << "of players with equal points, the first to reach them is ahead";

    // A minute after the sixth day has ended, the results are still being calculated. An hour
    // after that day's end, the reward can be claimed.
    advanceTimeTo(server, player, 6 * server::day + 60);
    EXPECT_EQ(seasonOf(player).weekRankStatus, EWeekRankStatus::Calculating);
    advanceTimeTo(server, player, 6 * server::day + server::hour);
    now = seasonOf(player);
    EXPECT_EQ(now.currentStatus, EWeekRankUserStatus::Rewarding);
    // The reward that is shown covers a range of ranks, and the player's own rank must lie within
    // it, both ends included.
    EXPECT_LE(now.reward.minRank, now.currentRank);
    EXPECT_GE(now.reward.maxRank, now.currentRank);
    const int before = gemsOf(player);
    const GC_WeekRank_Reward_Rspd reward = claimSeasonReward(player);
    ASSERT_EQ(reward.rewardList.size(), 1u);
    EXPECT_EQ(gemsOf(player), before + now.reward.reward.count);
    EXPECT_NE(claimSeasonReward(player).errorCode, 0);
    EXPECT_EQ(player.received<GC_WeekRank_Data_Rspd>()->currentStatus, EWeekRankUserStatus::Rewarded);

    for (int week = 0; week < 2; ++week) advanceTimeTo(server, player, server::hour);
    EXPECT_EQ(seasonMailsOf(player).size(), 0u);
    EXPECT_EQ(seasonMailsOf(late).size(), 1u) << "an unclaimed reward must be mailed once";
    EXPECT_NE(claimSeasonReward(late).errorCode, 0);
}

// Sixty real players take part, and the server is down when the season ends.
TEST(WeekRanking, EveryPlayerHasAGroupAndGetsTheReward) {
    RestartableServer server;
    std::vector<std::unique_ptr<TestClient>> players;
    players.push_back(std::make_unique<TestClient>(*server, "player 0"));
    // The first client exists before the others because advanceTimeTo needs one to read the time.
    // The others join when the season is already running.
    advanceTimeTo(*server, *players[0], server::hour);
    for (int i = 1; i < 60; ++i)
        players.push_back(std::make_unique<TestClient>(*server, "player " + std::to_string(i)));
    for (const auto& one : players) {
        one->runDebugCommand("cup 700");
        seasonOf(*one);
    }
    // Groups are filled in the order of joining: 60 players make one full group of 50 and a second
    // one of 10, which holds the last player.
    EXPECT_EQ(seasonOf(*players[0]).rankList.size(), 50u);
    EXPECT_EQ(seasonOf(*players[59]).rankList.size(), 10u);
    server.restart();
    // From Monday 01:00, 11 days lead to Friday of the following week. The end of the season and
    // the time for claiming both pass without a single request.
    server->advanceTime(11 * server::day);
    // The numbers of gems don't matter here. The requests give the restarted server the
    // opportunity to run the jobs that became due.
    for (int tries = 0; tries < 3; ++tries) gemsOf(*players[0]);
    for (const auto& one : players) EXPECT_EQ(seasonMailsOf(*one).size(), 1u) << one->id;
}

TEST(WeekRanking, ALossWithoutPointsCostsNoPlace) {
    TestServer server;
    TestClient first(server, "one"), second(server, "two");
    advanceTimeTo(server, first, server::hour);
    for (TestClient* one : {&first, &second}) {
        one->runDebugCommand("cup 700");
        EXPECT_EQ(seasonOf(*one).currentPoint, 0);
        // The second between the two players makes the first one the earlier holder of 0 points,
        // which puts them ahead.
        server.advanceTime(1);
    }
    // The loss leaves the points at 0. If the server treated that as a newly reached value, the
    // first player would fall behind the second.
    rewardFight(first, -18);
    EXPECT_EQ(seasonOf(first).currentRank, 1) << "the first player had as many points before the second one";
}

TEST(WeekRanking, RankedFightsGivePointsAndAppearInTheHistory) {
    TestServer server;
    TestClient player(server, "one");
    advanceTimeTo(server, player, server::hour);
    player.runDebugCommand("cup 700");
    rewardFight(player, 25);
    const auto* pushed = player.received<GC_WeekRank_UserData_Rspd>();
    ASSERT_TRUE(pushed) << "the new points must be pushed";
    EXPECT_EQ(pushed->currentPoint, pushed->currentWinPoint);
    // The 20 losses serve two checks: they would push the points far below 0, and together with
    // the two wins they make 22 fights, of which the history keeps the newest 20.
    for (int i = 0; i < 20; ++i) rewardFight(player, -18);
    EXPECT_EQ(seasonOf(player).currentPoint, 0) << "points can't fall below 0";
    rewardFight(player, 30);

    const std::vector<FightHistoryItem> fights = player.ask<GC_Fight_History_Rspd>(CG_Fight_History_Rqst()).historyList;
    ASSERT_EQ(fights.size(), 20u);
    const FightHistoryItem &newest = fights[0], &before = fights[1];
    EXPECT_TRUE(newest.isWin == 1 && before.isWin == 0);
    EXPECT_EQ(newest.cup, 30);
    // Each entry must continue where the previous one ended. From 700 cups, 25 won and 20 times 18
    // lost leave 365, so the last loss shows 383 - 18 and the new win begins at 365.
    EXPECT_EQ(newest.oldCup, before.oldCup + before.cup);
    EXPECT_EQ(newest.targetNickName, "Old Fox");
    ASSERT_TRUE(newest.heroList.size() == 4 && newest.targetHeroList.size() == 4);
    EXPECT_EQ(newest.heroList[0].itemId, 20002);
    EXPECT_EQ(newest.heroList[0].level, 4);

    advanceTimeTo(server, player, 6 * server::day + 30);
    const int points = seasonOf(player).currentPoint;
    // rewardFight sets the end of the fight to 5 seconds ago, which is 25 seconds after the sixth
    // day. That is still too late for the season.
    rewardFight(player, 30);
    EXPECT_EQ(seasonOf(player).currentPoint, points) << "the fight ended after the season";
}

TEST(RoadOfCups, GivesEachRewardOnceWhenItsCupsAreReached) {
    TestServer server;
    TestClient player(server, "one");
    const auto claim = [&](int id) {
        CG_Activity_GloryRoadReward_Rqst request;
        request.id = id;
        return player.ask<GC_Activity_GloryRoadReward_Rspd>(request);
    };
    constexpr int goldReward = 1, chestReward = 2;
    // The first id exists, but its cups haven't been reached yet. The others are ids for which
    // there is no reward at all.
    for (const int id : {goldReward, 0, -1, 100000}) EXPECT_NE(claim(id).errorCode, 0) << id;
    // 15 cups are enough for both the first and the second reward.
    player.runDebugCommand("cup 15");
    const int before = player.data().coin;
    EXPECT_EQ(claim(goldReward).errorCode, 0);
    EXPECT_NE(claim(goldReward).errorCode, 0) << "the reward has already been claimed";
    EXPECT_EQ(player.data().coin, before + 100);
    const GC_Activity_GloryRoadReward_Rspd chest = claim(chestReward);
    EXPECT_TRUE(chest.chestId != 0 && !chest.itemList.empty()) << "the chest must be opened at once";
    const GloryRoad road = player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).gloryRoad;
    EXPECT_EQ(road.opening, 1);
    EXPECT_EQ(road.rewardList, (std::vector{goldReward, chestReward}));
}
