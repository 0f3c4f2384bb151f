// Expeditions: heroes who are away can't be used elsewhere, and each reward is given once.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <set>

#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/heroes.h"
#include "common/messages/player.h"
#include "engine/base/csv.h"
#include "engine/files/files.h"
#include "server/guild/guild.h"
#include "server/job.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

constexpr int pip = 20002;  // in the fighting team of a new player
const std::vector<int> spareTeam = {20005, 20007, 20011,
                                    20020};  // one hero of each colour, none of them in the fighting team

// The common ground of the expedition tests: a fresh server and a player whose spare team can be
// sent away. The server is declared first because the client is built from it. An expedition is
// addressed by its position in the current list, not by its task id, so a position can mean
// another expedition once the list has changed.
struct Expeditions : testing::Test {
    RestartableServer server;
    TestClient player{*server, "one"};

    void SetUp() override { preparePlayer(player); }
    // Raises a player to the rank at which expeditions open, and gives them a second team.
    static void preparePlayer(TestClient& client) {
        client.runDebugCommand("cup 100");
        // The spare team has one hero of each colour and stays out of the fighting team, as the
        // server demands of a team it sends away.
        for (const int hero : spareTeam) levelUpHero(client, hero, 5);
    }
    // Runs the command as many times as the level says, so calls add up: 5 here and 10 in a later
    // test make 15 runs for a hero.
    static void levelUpHero(TestClient& client, int hero, int level) {
        for (int i = 0; i < level; ++i) client.runDebugCommand("hero " + std::to_string(hero));
    }
    // This is a request of its own. Messages pushed with the previous response must be read before
    // calling it.
    GC_Expedition_Data_Rspd expeditionData() { return player.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst()); }
    // The list time is the timestamp of the list the player chose from. The server refuses an
    // outdated one, while 0 is accepted as no statement about the list.
    GC_Expedition_Dispatch_Rspd send(const std::vector<ExpeditionDispatch>& teams, int listTime = 0) {
        CG_Expedition_Dispatch_Rqst request;
        request.dispatchList = teams;
        request.lastTs = listTime;
        return player.ask<GC_Expedition_Dispatch_Rspd>(request);
    }
    // Sends the whole spare team to one position. Tests that need other heroes, several teams or a
    // helper pass a list to the function above.
    GC_Expedition_Dispatch_Rspd send(int index = 0) { return send({{index, spareTeam}}); }
    // The index -1 names no single expedition. The server answers it with an error while no
    // finished expedition is waiting.
    GC_Expedition_Reward_Rspd collectReward(int index) {
        CG_Expedition_Reward_Rqst request;
        request.taskIndex = index;
        return player.ask<GC_Expedition_Reward_Rspd>(request);
    }
    // Keeps the order of the list, so two lists can be compared although their remaining times
    // differ.
    static std::vector<int> taskIds(const std::vector<ExpeditionTask>& tasks) {
        std::vector<int> taskIds;
        for (const ExpeditionTask& task : tasks) taskIds.push_back(task.taskId);
        return taskIds;
    }
    // Moves the clock exactly to the end, which already counts as finished. The task must come
    // from a reply at the current time, because its remaining time counts from then.
    void waitForEnd(const ExpeditionTask& task) { server->advanceTime(task.taskStateRemainTime); }
};

TEST_F(Expeditions, OpenAtTheirRankAndAreSentWithoutARequest) {
    TestClient novice(*server, "two");
    // The player hasn't been prepared, so the login brings no list and asking for it is an error.
    EXPECT_FALSE(novice.received<GC_Expedition_Data_Rspd>());
    EXPECT_NE(novice.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst()).errorCode, 0);
    novice.runDebugCommand("cup 100");
    // Reaching the rank must push the list with the response to the command that raised it.
    ASSERT_TRUE(novice.received<GC_Expedition_Data_Rspd>());
    novice.logIn("two");
    const auto* all = novice.received<GC_Expedition_Data_Rspd>();
    ASSERT_TRUE(all);
    EXPECT_EQ(all->isOpening, 1);
    EXPECT_EQ(all->level, 1);
    EXPECT_EQ(all->taskList.size(), 3u);
    EXPECT_EQ(all->autoRefreshRemainTime, 8 * server::hour);
}

TEST_F(Expeditions, HeroesAreAwayUntilTheEndAndTheRewardIsGivenOnce) {
    ASSERT_EQ(send().errorCode, 0);
    // Copied at once, because the next request replaces the received messages. There is one
    // changed item for each of the four heroes.
    const std::vector<GC_Item_Change_Rspd> awayHeroes = player.allReceived<GC_Item_Change_Rspd>();
    EXPECT_EQ(awayHeroes.size(), 4u);
    const ExpeditionTask task = expeditionData().taskList[0];
    EXPECT_EQ(task.taskState, EExpeditionState::Fighting);
    // The hero and the expedition must show the same remaining time.
    EXPECT_EQ(player.item(spareTeam[0]).expeditionRemainTime, task.taskStateRemainTime);
    // While the expedition is running, its reward can be collected neither by its position nor
    // with -1.
    EXPECT_NE(collectReward(0).errorCode, 0);
    EXPECT_NE(collectReward(-1).errorCode, 0);

    player.runDebugCommand("home 1");
    EXPECT_EQ(player.allReceived<GC_Item_Change_Rspd>().size(), 4u)
        << "the client must learn that all four heroes are back";
    // The finished expedition and the returned heroes must have been stored, not just announced.
    server.restart();
    EXPECT_EQ(expeditionData().taskList[0].taskState, EExpeditionState::CanReward);
    EXPECT_EQ(player.item(spareTeam[0]).expeditionState, 0);
    // The reward may be coins or runes. Counting a rune of whatever colour as 1000 coins puts both
    // into one number.
    const auto amount = [&] {
        const GC_User_Data_Rspd now = player.data();
        const RuneData& runes = now.runeData;
        return now.coin + 1000 * (runes.spriteRed + runes.spriteBlue + runes.spriteGreen + runes.spriteYellow);
    };
    const int before = amount();
    CG_Expedition_Reward_Rqst request;
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    // The restart comes between the request and its repetition, so the server must recognize it
    // from stored data.
    server.restart();
    player.post(request.GetCMD(), content);  // repeats the request, as if its reply was lost
    ASSERT_TRUE(player.received<GC_Expedition_Reward_Rspd>());
    // The collected expedition has left the list of three, and no new one has taken its place.
    EXPECT_EQ(player.received<GC_Expedition_Reward_Rspd>()->taskList.size(), 2u);
    // Item 2 is coins and counts once. Otherwise the reward is taken as runes: 3 of them raise the
    // amount by 3000.
    const int worth = task.taskRewardItemId == 2 ? 1 : 1000;
    EXPECT_EQ(amount(), before + worth * task.taskRewardItemCount);
    EXPECT_NE(collectReward(-1).errorCode, 0);
}

TEST_F(Expeditions, InvalidTeamsAreRefused) {
    levelUpHero(player, 20006, 5);  // green
    // Like the spare team, but with another green hero in the first place. It keeps the four
    // colours, so in the cases with two teams the colours can't be the reason for a refusal.
    const std::vector<int> other = {20006, spareTeam[1], spareTeam[2], spareTeam[3]};
    const struct {
        const char* problem;
        std::vector<ExpeditionDispatch> teams;
    } wrong[] = {
        {"no team", {}},
        {"a team without heroes", {{0, {}}}},
        {"three heroes", {{0, {spareTeam[0], spareTeam[1], spareTeam[2]}}}},
        {"two heroes of one colour", {{0, {spareTeam[0], 20006, spareTeam[2], spareTeam[3]}}}},
        {"the same hero four times", {{0, {spareTeam[0], spareTeam[0], spareTeam[0], spareTeam[0]}}}},
        {"a hero of the fighting team", {{0, {pip, spareTeam[1], spareTeam[2], spareTeam[3]}}}},
        {"a hero whom the player doesn't own", {{0, {20001, spareTeam[0], spareTeam[1], spareTeam[3]}}}},
        {"an item that is no hero", {{0, {2, spareTeam[1], spareTeam[2], spareTeam[3]}}}},
        {"an expedition that doesn't exist", {{7, spareTeam}}},
        {"a negative index", {{-1, spareTeam}}},
        {"one hero in two teams", {{0, spareTeam}, {1, other}}},
        {"two teams on one expedition", {{0, spareTeam}, {0, other}}},
        {"a helper without a guild", {{0, spareTeam, "100000001", pip}}},
    };
    for (const auto& [problem, teams] : wrong) {
        EXPECT_NE(send(teams).errorCode, 0) << problem;
        // A request is refused as a whole. If the second of two teams is wrong, the heroes of the
        // first must not leave either.
        EXPECT_TRUE(player.allReceived<GC_Item_Change_Rspd>().empty()) << problem;
    }
    // After the refused requests the hero must still be at home, and the same team must be
    // accepted in the next step.
    EXPECT_EQ(player.item(spareTeam[0]).expeditionState, 0);
    ASSERT_EQ(send(0).errorCode, 0);
    // The expedition is taken and the heroes are away, too. The message shows that the expedition
    // is checked before the heroes.
    EXPECT_EQ(send(0).message, "There are new expeditions now");
    // Position 1 is still free, so now the heroes who are away are the reason.
    EXPECT_EQ(send({{1, other}}).message, "This hero is on an expedition");
}

TEST_F(Expeditions, HardExpeditionsNeedAStrongTeam) {
    player.runDebugCommand("expeditions 10");
    const GC_Expedition_Data_Rspd all = expeditionData();
    for (int index = 0; index < 6; ++index) {
        ASSERT_GE(all.taskList[static_cast<size_t>(index)].taskStar, 3);
        // The team is strong enough for 3 stars but not for more, so a refusal is expected exactly
        // from 4 stars on. The check above rules out easier expeditions at this level.
        EXPECT_EQ(send(index).errorCode != 0, all.taskList[static_cast<size_t>(index)].taskStar > 3);
        // Brings the team back. Otherwise the next expedition would be refused because its heroes
        // are away, whatever its stars.
        player.runDebugCommand("home 1");
    }
}

TEST_F(Expeditions, HeroesOnAnExpeditionCantFight) {
    const auto addToTeam = [&](int hero) {
        CG_Hero_AddTeam_Rqst request;
        request.heroId = hero;
        return player.ask<GC_Hero_AddTeam_Rspd>(request);
    };
    // Returns the refusal, or an empty text if the trial could start. A started trial is ended
    // with a result at once, so that no match stays open for the steps after it.
    const auto startHeroTrial = [&](int hero) {
        CG_Match_Register_Rqst request;
        request.matchType = EMatchType::HeroTrial;
        request.heroId = hero;
        const GC_Match_Register_Rspd reply = player.ask<GC_Match_Register_Rspd>(request);
        if (reply.errorCode != 0) return reply.message;
        CG_Match_Result_Rqst result;
        result.matchKey = reply.matchKey;
        player.ask<GC_Match_Result_Rspd>(result);
        return std::string();
    };
    ASSERT_EQ(send().errorCode, 0);
    EXPECT_EQ(addToTeam(spareTeam[0]).message, "This hero is on an expedition");
    EXPECT_EQ(startHeroTrial(spareTeam[0]), "This hero is on an expedition");
    // Cards, coins and runes pay for the level, so that the expedition is the one thing that could
    // prevent it.
    player.runDebugCommand("cards " + std::to_string(spareTeam[0]));
    player.runDebugCommand("coin 100000");
    player.runDebugCommand("runes 90");
    CG_Hero_LevelUp_Rqst levelUp;
    levelUp.heroId = spareTeam[0];
    const GC_Hero_LevelUp_Rspd levelledUp = player.ask<GC_Hero_LevelUp_Rspd>(levelUp);
    ASSERT_EQ(levelledUp.message, "") << "heroes can level up during an expedition";
    // The reply contains the whole item, which must still say that the hero is away and for how
    // long.
    EXPECT_EQ(levelledUp.item.expeditionRemainTime, expeditionData().taskList[0].taskStateRemainTime);

    waitForEnd(expeditionData().taskList[0]);
    ASSERT_EQ(startHeroTrial(spareTeam[0]), "") << "heroes are back without a request for the expeditions";
    EXPECT_EQ(send(1).message, "Heroes in your team stay in town");
    // One hero who joins the fighting team is enough to keep the whole spare team in town.
    ASSERT_EQ(addToTeam(spareTeam[1]).errorCode, 0);
    EXPECT_EQ(send(1).message, "Heroes in your team stay in town");
}

TEST_F(Expeditions, TheListIsReplacedExceptForRunningExpeditions) {
    const GC_Expedition_Data_Rspd before = expeditionData();
    ASSERT_EQ(send(1).errorCode, 0);
    // The list must be unchanged just before the eight hours are over and new when they are
    // reached.
    server->advanceTime(8 * server::hour - 1);
    EXPECT_EQ(taskIds(expeditionData().taskList), taskIds(before.taskList));
    server->advanceTime(1);
    const GC_Expedition_Data_Rspd after = expeditionData();
    ASSERT_EQ(after.taskList.size(), 3u);
    EXPECT_EQ(after.taskList[1].taskId, before.taskList[1].taskId)
        << "the reward of this expedition hasn't been collected";
    // The server must not draw an expedition from the old list again, or this comparison would
    // fail from time to time.
    EXPECT_NE(after.taskList[0].taskId, before.taskList[0].taskId);
    EXPECT_NE(after.taskList[2].taskId, before.taskList[2].taskId);
    // The player chose from the old list while the new one was on its way.
    EXPECT_EQ(send({{0, spareTeam}}, before.timestamp).message, "There are new expeditions now");
    // The same team and position are accepted with the new timestamp, so the refusal above was
    // about the outdated list.
    EXPECT_EQ(send({{0, spareTeam}}, after.timestamp).errorCode, 0);

    ASSERT_EQ(collectReward(1).errorCode, 0);
    EXPECT_EQ(expeditionData().taskList.size(), 2u) << "a finished expedition is replaced only with the next list";
    server->advanceTime(8 * server::hour);
    // The expedition sent from position 0 hasn't been collected and keeps its place. The next list
    // fills up the rest to three.
    EXPECT_EQ(expeditionData().taskList.size(), 3u);
}

TEST_F(Expeditions, TheFirstExchangeOfADayIsFree) {
    const auto exchange = [&] { return player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst()); };
    const auto gems = [&] { return player.data().gem; };
    player.runDebugCommand("gem 15");
    const int before = gems();
    const GC_Expedition_Data_Rspd first = expeditionData();
    EXPECT_EQ(first.manualRefreshCostGem, 0);
    const GC_Expedition_Refresh_Rspd newTasks = exchange();
    // The price in the reply is that of the next exchange, not of the one just made.
    EXPECT_EQ(newTasks.manualRefreshCostGem, 10);
    // An exchange must bring new expeditions in all three places, even though nothing was paid.
    for (size_t i = 0; i < 3; ++i) EXPECT_NE(newTasks.taskList[i].taskId, first.taskList[i].taskId);
    EXPECT_EQ(gems(), before);
    ASSERT_EQ(exchange().errorCode, 0);
    EXPECT_EQ(gems(), before - 10);
    // Leaves 9 gems, one less than the price. With 25 gems the command would be "gem -16".
    player.runDebugCommand("gem -" + std::to_string(gems() - 9));
    EXPECT_NE(exchange().errorCode, 0);
    EXPECT_EQ(gems(), 9);

    CG_Ad_Start_Rqst start;
    start.adType = EAdType::ExpeditionRefresh;
    CG_Ad_End_Rqst end;
    end.adType = start.adType;
    // The id from the start must be returned at the end, where the exchange happens. It works here
    // although the player can't afford one with gems.
    end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
    // Starting the ad doesn't use up one of the two exchanges for today. Its end does.
    EXPECT_EQ(player.data().adExpeditionRefreshCount, 2);
    EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    ASSERT_TRUE(player.received<GC_Expedition_Refresh_Rspd>());
    EXPECT_EQ(player.data().adExpeditionRefreshCount, 1);
    server->advanceTime(server::day);
    EXPECT_EQ(expeditionData().manualRefreshCostGem, 0);
}

TEST_F(Expeditions, AreSentWhenASubscriptionChangesTheirReplacementPrice) {
    // Uses up the free exchange of the day, so the next one costs 10 gems until the month card is
    // bought.
    ASSERT_EQ(player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst()).manualRefreshCostGem, 10);
    player.runDebugCommand("favours 30010");  // the month card
    // Points into the messages of the latest response, so it is set anew after the later requests.
    const GC_Expedition_Data_Rspd* sent = player.received<GC_Expedition_Data_Rspd>();
    ASSERT_TRUE(sent) << "the client must show the two free exchanges at once";
    EXPECT_EQ(sent->manualRefreshCostGem, 0);

    // Goes to the last moment of the card's 30 days, which is also a new day with new free
    // exchanges.
    server->advanceTime(30 * server::day - 1);
    player.logIn("one");
    for (int free = 0; free < 2; ++free) player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst());
    // The day's own free exchange and the two of the card make three. Two are used, so the third
    // is still free.
    EXPECT_EQ(expeditionData().manualRefreshCostGem, 0);
    // Now the card has ended. The two exchanges already made are more than the one that is free
    // without it, so the price is 10 again.
    server->advanceTime(2);
    // A heartbeat asks for nothing about expeditions, which shows that the server notices the end
    // of the card by itself.
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
    sent = player.received<GC_Expedition_Data_Rspd>();
    ASSERT_TRUE(sent) << "the player must not pay for an exchange that looks free";
    EXPECT_EQ(sent->manualRefreshCostGem, 10);
}

TEST_F(Expeditions, CollectedRewardsRaiseTheExpeditionLevel) {
    for (int collected = 0; collected < 5; ++collected) {
        // A collected expedition isn't replaced before the next list, so the three of the first
        // list are used up before the fourth round.
        if (expeditionData().taskList.empty()) server->advanceTime(8 * server::hour);
        ASSERT_EQ(expeditionData().level, 1);
        // At level 1 an expedition counts whatever its stars, so the experience equals the number
        // of collected rewards.
        ASSERT_EQ(expeditionData().exp, collected);
        ASSERT_EQ(send().errorCode, 0);
        player.runDebugCommand("home 1");
        ASSERT_EQ(collectReward(0).errorCode, 0);
    }
    // The message comes with the fifth reward and must be read before the next request.
    ASSERT_TRUE(player.received<GC_Expedition_LevelUp_Rspd>());
    EXPECT_EQ(player.received<GC_Expedition_LevelUp_Rspd>()->newLv, 2);
    EXPECT_EQ(expeditionData().exp, 0);

    player.runDebugCommand("expeditions 4");  // the next level needs expeditions with "3 stars or more"
    // The harder expeditions at this level need a stronger team. Otherwise sending it could fail
    // before anything is counted.
    for (const int hero : spareTeam) levelUpHero(player, hero, 10);
    std::set<int> stars;
    for (int collected = 0; collected < 12; ++collected) {
        if (expeditionData().taskList.empty()) server->advanceTime(8 * server::hour);
        const GC_Expedition_Data_Rspd before = expeditionData();
        stars.insert(before.taskList.at(0).taskStar);
        ASSERT_EQ(send().errorCode, 0);
        player.runDebugCommand("home 1");
        ASSERT_EQ(collectReward(0).errorCode, 0);
        // The comparison adds 1 for 3 stars or more and 0 for fewer, so an expedition with 2 stars
        // leaves the experience as it was.
        EXPECT_EQ(expeditionData().exp, before.exp + (before.taskList[0].taskStar >= 3)) << before.taskList[0].taskStar;
    }
    // Both kinds must have come up in the twelve rounds, or one side of the rule above would not
    // have been tested.
    EXPECT_TRUE(stars.contains(2) && stars.contains(3));
}

TEST_F(Expeditions, TalentsShortenExpeditionsAndRaiseTheirRewards) {
    player.runDebugCommand("exp 100000");
    player.runDebugCommand("expeditions 10");
    // Keeps the rewards by task id, to find the same expedition again after the talents have
    // changed.
    const std::map<int, ExpeditionTask> before = [&] {
        std::map<int, ExpeditionTask> tasks;
        for (const ExpeditionTask& task : expeditionData().taskList) tasks[task.taskId] = task;
        return tasks;
    }();
    constexpr int boots = 62032, lunch = 62022, souvenirs = 62012;
    for (const int talent : {boots, lunch, souvenirs})
        for (int level = 0; level < 5; ++level) {
            CG_Talent_LevelUp_Rqst request;
            request.talentId = talent;
            ASSERT_EQ(player.ask<GC_Talent_LevelUp_Rspd>(request).errorCode, 0) << talent;
        }
    // The push belongs to the last talent level, so the list in it contains the effect of all
    // fifteen.
    ASSERT_TRUE(player.received<GC_Expedition_Data_Rspd>()) << "the client must show the higher rewards at once";
    const std::vector<ExpeditionTask> now = player.received<GC_Expedition_Data_Rspd>()->taskList;
    for (const ExpeditionTask& task : now) {
        constexpr int gold = 2, gems = 3, runes = 16;
        const int usual = before.at(task.taskId).taskRewardItemCount;
        const bool isRaised = std::ranges::count(std::array{gold, gems, runes}, task.taskRewardItemId) > 0;
        // Raised rewards grow by 20 percent and are rounded up: 3 become (360 + 99) / 100 = 4, and
        // 5 become exactly 6. Other items keep their count.
        EXPECT_EQ(task.taskRewardItemCount, isRaised ? (usual * 120 + 99) / 100 : usual) << task.taskId;
    }
    // Three stars, because the spare team isn't strong enough for more.
    const auto threeStars = std::ranges::find(now, 3, &ExpeditionTask::taskStar);
    ASSERT_NE(threeStars, now.end());
    const int index = static_cast<int>(threeStars - now.begin());
    const GC_Expedition_Dispatch_Rspd sent = send(index);
    ASSERT_EQ(sent.errorCode, 0);
    // An expedition with 3 stars takes 3 hours. The talents take off 10 percent, which leaves 2.7
    // hours.
    EXPECT_EQ(sent.taskList[static_cast<size_t>(index)].taskStateRemainTime, 3 * server::hour * 90 / 100);
}

// Adds a second player who can lend heroes. The player joins the guild in SetUp but the helper
// doesn't, so that a test can check what happens before the helper is a member.
struct ExpeditionHelp : Expeditions {
    TestClient helper{*server, "friend"};
    void SetUp() override {
        Expeditions::SetUp();
        preparePlayer(helper);
        // Makes this hero the helper's strongest. It is in the helper's fighting team, which
        // doesn't prevent lending it.
        levelUpHero(helper, pip, 12);
        player.runDebugCommand("band 0");
    }
    GC_Guild_HelperList_Rspd helpers() { return player.ask<GC_Guild_HelperList_Rspd>(CG_Guild_HelperList_Rqst()); }
};

TEST_F(ExpeditionHelp, GuildMembersLendTheirStrongestHeroesThreeTimesADay) {
    player.runDebugCommand("expeditions 5");
    EXPECT_TRUE(helpers().helperList.empty())
        << "the helper isn't in the guild yet, and players can't borrow their own heroes";
    helper.runDebugCommand("band 0");
    const std::vector<HelperListItem> all = helpers().helperList;
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0].guildName, "Four Kettles");
    ASSERT_EQ(all[0].heroList.size(), 4u);
    // The list starts with the strongest hero, who has been raised far more than the spare team.
    EXPECT_EQ(all[0].heroList[0].heroId, pip);
    EXPECT_EQ(all[0].heroList[0].combat, 27);

    const ExpeditionDispatch helped{0, spareTeam, helper.id, pip};
    const std::vector<ExpeditionTask> tasks = expeditionData().taskList;
    const auto fourStars = std::ranges::find(tasks, 4, &ExpeditionTask::taskStar);
    // The expeditions are drawn at random, so there may be none with 4 stars. Then this part is
    // skipped.
    if (fourStars != tasks.end()) {
        const int index = static_cast<int>(fourStars - tasks.begin());
        EXPECT_EQ(send({{index, spareTeam}}).message, "This team isn't strong enough");
        // The same team is accepted with the borrowed hero, so the hero's strength counts for the
        // team.
        EXPECT_EQ(send({{index, spareTeam, helper.id, pip}}).errorCode, 0);
        player.runDebugCommand("home 1");
        ASSERT_EQ(collectReward(index).errorCode, 0);
        player.runDebugCommand("expeditions 5");
    }
    // Starts at one help if the part above ran and at none otherwise. In both cases the loop ends
    // when the day's three are used up.
    while (expeditionData().guildHelpCount < 3) {
        ASSERT_EQ(send({helped}).errorCode, 0);
        player.runDebugCommand("home 1");
        ASSERT_EQ(collectReward(0).errorCode, 0);
    }
    player.runDebugCommand("expeditions 5");
    EXPECT_EQ(send({helped}).message, "Your guild has helped enough for today");
    server->advanceTime(server::day);
    // The limit belongs to the day, so the same team with the same helper can go again.
    EXPECT_EQ(expeditionData().guildHelpCount, 0);
    EXPECT_EQ(send({helped}).errorCode, 0);
}

TEST_F(ExpeditionHelp, HeroesWhoAreAwayCantHelp) {
    helper.runDebugCommand("band 0");
    CG_Expedition_Dispatch_Rqst dispatch;
    dispatch.dispatchList = {{0, spareTeam}};
    // The helper's spare team leaves, while pip stays at home.
    ASSERT_EQ(helper.ask<GC_Expedition_Dispatch_Rspd>(dispatch).errorCode, 0);
    EXPECT_EQ(send({{0, spareTeam, helper.id, spareTeam[0]}}).message, "This friend can't help right now");
    // Players can't name themselves as the helper, even with a hero who is at home.
    EXPECT_EQ(send({{0, spareTeam, player.id, pip}}).message, "This friend can't help right now");
    // The same helper is accepted with a hero who is at home, so the first refusal was about the
    // hero and not about the helper.
    EXPECT_EQ(send({{0, spareTeam, helper.id, pip}}).errorCode, 0);
    player.runDebugCommand("home 1");
    ASSERT_EQ(collectReward(0).errorCode, 0);
    // The helper reads the news, because the lent hero concerns the whole guild. One entry also
    // means that the two refused attempts left none.
    const std::vector<GuildEvent> news = helper.ask<GC_Guild_EventList_Rspd>(CG_Guild_EventList_Rqst()).eventList;
    EXPECT_EQ(std::ranges::count(news, EGuildEventType::Expedition, &GuildEvent::eventType), 1)
        << "the guild's news must mention the help";
}

}  // namespace
