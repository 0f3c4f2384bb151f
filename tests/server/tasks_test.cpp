// Tasks, daily tasks and achievements: each one is rewarded once, and new ones come on time.
#include "common/messages/tasks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "common/messages/shop.h"
#include "common/messages/social.h"
#include "server/goals.h"
#include "server/handlers/orders.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/tables.h"
#include "tests/server/test_client.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The connection and helpers that the tests of all three kinds of goals share.
struct GoalTest : testing::Test {
    TestServer server;
    TestClient player{server, "one"};

    // Reports progress straight to the goals, without a fight. A win adds 1 to the wins, while
    // winsInARow is the length that the series has reached, not an addition: a lower number than
    // before means that a loss came in between.
    void reportWin(int winsInARow) {
        player.runOnServer([=](server::Context& context) {
            server::AtGoalProgress::run(context, *context.player, server::Goal::Win, 1);
            server::AtGoalProgress::run(context, *context.player, server::Goal::WinsInARow, winsInARow);
        });
    }
    // Returns all values in a column of the game's own table.
    static std::set<int> columnValues(const std::string& table, const char* column) {
        // Reads the tables from the content folder with an object of its own, so a test compares
        // the server's replies with the files themselves.
        server::Tables tables({TestServer::options().content + "/tables"});
        std::set<int> cells;
        for (const auto& [id, row] : tables.find(table)->rows) cells.insert(tables.number(table, id, column));
        return cells;
    }
    // The refresh time in the reply is the number of seconds left today. A positive argument goes
    // that far into the new day. The request is sent before the time changes, so the server hasn't
    // yet handled a request of the new day when this returns.
    void advanceToMidnight(int seconds = 0) {
        server.advanceTime(player.ask<GC_DailyTask_Data_Rspd>(CG_DailyTask_Data_Rqst()).nextRefreshTime + seconds);
    }
};

// ---- Tasks

struct Tasks : GoalTest {
    GC_Task_Data_Rspd taskData() { return player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()); }
    // A task id of 0 claims the chest for all tasks instead of the reward of one.
    GC_Task_Reward_Rspd claimReward(int taskId) {
        CG_Task_Reward_Rqst request;
        request.taskId = taskId;
        return player.ask<GC_Task_Reward_Rspd>(request);
    }
    // useGem is the player's consent to pay: 1 agrees to the price and 0 doesn't. Returns the
    // error code, which is 0 on success.
    int replaceTask(int taskId, int useGem) {
        CG_Task_Refresh_Rqst request;
        request.taskId = taskId;
        request.useGem = useGem;
        return player.ask<GC_Task_Refresh_Rspd>(request).errorCode;
    }
    // Covers the three tasks that each player has. The fourth one of a subscriber would stay
    // unfinished.
    void finishAll() {
        for (const char* task : {"task 1", "task 2", "task 3"}) player.runDebugCommand(task);
    }
};

TEST_F(Tasks, EachTaskIsRewardedOnceAndAllOfThemOpenAChest) {
    const std::vector<Task> tasks = taskData().taskList;
    ASSERT_EQ(tasks.size(), 3u);
    // The hundreds of a task id are its kind: a task 207 would be of kind 2, because 207 / 100 is
    // 2 in whole numbers.
    EXPECT_THAT((std::vector{tasks[0].taskId / 100, tasks[1].taskId / 100, tasks[2].taskId / 100}),
                ElementsAre(1, 2, 3))
        << "there must be one task of each kind";
    EXPECT_NE(claimReward(tasks[0].taskId).errorCode, 0) << "this task isn't finished";
    finishAll();
    EXPECT_NE(claimReward(0).errorCode, 0) << "the chest needs the rewards of all tasks to be claimed";
    for (const Task& task : tasks) {
        const GC_Task_Reward_Rspd reply = claimReward(task.taskId);
        EXPECT_EQ(reply.taskId, task.taskId);
        EXPECT_THAT(reply.itemList, Not(IsEmpty()));
        EXPECT_NE(claimReward(task.taskId).errorCode, 0);
    }
    // The chest is claimed after the single rewards, so the gold must be read only now for the
    // difference to be the chest's alone.
    const int before = player.data().coin;
    const std::vector<OneItem> chest = claimReward(0).itemList;
    ASSERT_GT(chest.size(), 1u);
    // The first item of the chest is gold, and the number shown to the player must be the number
    // added.
    EXPECT_EQ(player.data().coin, before + chest[0].count);
    EXPECT_NE(claimReward(0).errorCode, 0);

    // acceptTime is the number of seconds until new tasks come. The wait starts once everything
    // has been claimed, and it is checked at both sides of its end: the old tasks remain until the
    // last second.
    EXPECT_EQ(taskData().acceptTime, 8 * server::hour);
    server.advanceTime(8 * server::hour - 1);
    EXPECT_EQ(taskData().taskList[0].taskStatus, ETaskStatus::Rewarded);
    server.advanceTime(1);
    const GC_Task_Data_Rspd next = taskData();
    EXPECT_EQ(next.acceptTime, 0);
    ASSERT_EQ(next.taskList.size(), 3u);
    EXPECT_EQ(next.taskList[0].taskStatus, ETaskStatus::Doing);
}

TEST_F(Tasks, SubscribersHaveOneMoreTask) {
    EXPECT_EQ(taskData().taskList.size(), 3u);
    player.runDebugCommand("favours 30010");
    EXPECT_EQ(taskData().taskList.size(), 4u);
}

TEST_F(Tasks, OneTaskADayCanBeReplacedForFreeAndMoreForGems) {
    // Starts at the beginning of a day, so that the next free replacement is exactly one day away
    // below and no midnight can come between the steps.
    advanceToMidnight();
    player.runDebugCommand("gem 100");
    const int gems = player.data().gem;
    const int first = taskData().taskList[0].taskId;
    EXPECT_EQ(replaceTask(first, 0), 0);
    const int second = taskData().taskList[0].taskId;
    EXPECT_NE(second, first);
    EXPECT_EQ(second / 100, first / 100) << "the new task must be of the same kind";
    EXPECT_EQ(taskData().refreshTime, server::day);
    // The free replacement is used up, and a refusal must leave both the gems and the task as they
    // are: the next request still names the same task.
    EXPECT_NE(replaceTask(second, 0), 0) << "the request doesn't agree to the price";
    EXPECT_EQ(player.data().gem, gems);
    EXPECT_EQ(replaceTask(second, 1), 0);
    EXPECT_EQ(player.data().gem, gems - 5);
    player.runDebugCommand("task 1");
    EXPECT_NE(replaceTask(taskData().taskList[0].taskId, 1), 0) << "a finished task can't be replaced";
    server.advanceTime(server::day);
    // Takes the second task because the first one is finished and can't be replaced.
    EXPECT_EQ(replaceTask(taskData().taskList[1].taskId, 1), 0);
    EXPECT_EQ(player.data().gem, gems - 5)
        << "the first replacement of a day must be free, even if the request agrees to the price";
}

TEST_F(Tasks, EachEntryOfTheTableCanAppear) {
    player.runDebugCommand("cup 5000");
    // Pays for the replacements below. At 5 gems each, 300 of them need 1500.
    player.runDebugCommand("gem 5000");
    // The gold for new ranks may have finished one of the first tasks. Finished tasks can't be replaced, so claim all
    // of them.
    finishAll();
    for (const Task& task : taskData().taskList) claimReward(task.taskId);
    claimReward(0);
    // Waits exactly until the next set, which nothing has finished yet, so each of its tasks can
    // be replaced.
    server.advanceTime(taskData().acceptTime);
    std::set<int> seen;
    // Goes round the three places, so each kind is drawn about 100 times, which makes it very
    // unlikely that an entry is missed. The id is noted before its replacement is requested.
    for (size_t i = 0; i < 300; ++i) {
        const int task = taskData().taskList[i % 3].taskId;
        seen.insert(task);
        replaceTask(task, 1);
    }
    // Compares whole sets: each entry must have appeared, and no task may come from outside the
    // table.
    EXPECT_EQ(seen, columnValues("task_mobile", "id"));
}

TEST_F(Tasks, AnAdvertReplacesOnlyUnfinishedTasks) {
    const std::vector<Task> before = taskData().taskList;
    player.runDebugCommand("task 2");
    // The first task is unfinished and the second one is finished. Both adverts are accepted, but
    // only the first may change its task.
    for (const Task& task : {before[0], before[1]}) {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::TaskRefresh;
        CG_Ad_End_Rqst end;
        end.adType = start.adType;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        // An advert for a replacement names its task in the field for the fight.
        end.fightId = std::to_string(task.taskId);
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
    EXPECT_NE(taskData().taskList[0].taskId, before[0].taskId);
    EXPECT_EQ(taskData().taskList[1].taskId, before[1].taskId);
    EXPECT_EQ(taskData().refreshTime, 0) << "the free replacement must still be available";
}

TEST_F(Tasks, GemsEndTheWaitForNewTasks) {
    player.runDebugCommand("gem 100");
    finishAll();
    for (const Task& task : taskData().taskList) claimReward(task.taskId);
    claimReward(0);
    int gems = player.data().gem;
    // Leaves one of the eight hours.
    server.advanceTime(7 * server::hour);
    EXPECT_EQ(player.ask<GC_Task_Reset_Rspd>(CG_Task_Reset_Rqst()).errorCode, 0);
    // The subtraction stays in effect, so the check after the second reset compares with the gems
    // left after this payment.
    EXPECT_EQ(player.data().gem, gems -= 10) << "a wait of exactly one hour must cost as much as two hours";
    EXPECT_EQ(taskData().acceptTime, 0);
    EXPECT_EQ(player.ask<GC_Task_Reset_Rspd>(CG_Task_Reset_Rqst()).errorCode, 0);
    EXPECT_EQ(player.data().gem, gems) << "without a wait nothing may be charged";
}

// ---- Daily tasks

struct DailyTasks : GoalTest {
    GC_DailyTask_Data_Rspd dailyTasks() { return player.ask<GC_DailyTask_Data_Rspd>(CG_DailyTask_Data_Rqst()); }
    // Gifts are numbered from 1, while giftStates starts at index 0: gift 1 is the first state.
    int claimReward(int gift) {
        CG_DailyTask_Reward_Rqst request;
        request.giftId = gift;
        return player.ask<GC_DailyTask_Reward_Rspd>(request).errorCode;
    }
    // The state of a gift is 0 while the points don't suffice, 1 when it can be claimed and 2
    // after that.
    std::vector<int> giftStates() {
        std::vector<int> all;
        for (const DailyTaskGift& gift : dailyTasks().giftList) all.push_back(gift.giftStatus);
        return all;
    }
};

TEST_F(DailyTasks, GiftsAreGivenOnceAndUnclaimedOnesAreMailed) {
    player.runDebugCommand("today 1");
    ASSERT_TRUE(player.received<GC_DailyTask_Change_Rspd>());
    // The first task brings 25 points. Together with the second one, they suffice for two of the
    // five gifts.
    EXPECT_EQ(player.received<GC_DailyTask_Change_Rspd>()->value, 25);
    player.runDebugCommand("today 2");
    EXPECT_THAT(giftStates(), ElementsAre(1, 1, 0, 0, 0));
    const int gold = player.data().coin;
    EXPECT_EQ(claimReward(1), 0);
    EXPECT_NE(claimReward(1), 0);
    EXPECT_NE(claimReward(3), 0);
    // Only one of the three claims succeeded, so the gold of the first gift must have been added
    // exactly once.
    EXPECT_EQ(player.data().coin, gold + 200);
    EXPECT_THAT(giftStates(), ElementsAre(2, 1, 0, 0, 0));

    // Gift 1 was claimed and gift 2 wasn't, so only gift 2 may arrive by mail. The points and
    // states of the new day start at 0.
    advanceToMidnight();
    EXPECT_NE(claimReward(2), 0) << "the gift has already been mailed";
    EXPECT_THAT(giftStates(), ElementsAre(0, 0, 0, 0, 0));
    EXPECT_EQ(dailyTasks().value, 0);
    const std::vector<OneMail> mails = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
    ASSERT_EQ(mails.size(), 2u) << "there must be the greeting and the unclaimed gift";
    ASSERT_EQ(mails[1].itemList.size(), 1u);
    EXPECT_EQ(mails[1].itemList[0].count, 20) << "the second gift has 20 runes";
}

TEST_F(DailyTasks, TheTasksOfANewPlayerAreEnoughForTheLastGift) {
    player.runDebugCommand("cup 30");  // the rank after the first win; higher ranks only add tasks
    // Finishes each task in the list once. The sum of their points must reach the last gift
    // without the tasks of higher ranks.
    for (const DailyTask& task : dailyTasks().taskList) player.runDebugCommand("today " + std::to_string(task.taskId));
    EXPECT_THAT(giftStates(), ElementsAre(1, 1, 1, 1, 1)) << dailyTasks().value;
}

TEST_F(DailyTasks, AfterMidnightTheWholeListIsSentAgain) {
    player.runDebugCommand("today 1");
    // One second into the new day, the next command is the first thing that makes the server
    // notice the change. It must answer with the whole list, not only with the changed task.
    advanceToMidnight(1);
    player.runDebugCommand("today 3");
    const GC_DailyTask_Data_Rspd* news = player.received<GC_DailyTask_Data_Rspd>();
    ASSERT_TRUE(news) << "the client still shows yesterday's tasks";
    // These are the points of task 3 alone. With yesterday's 25 points, it would be 35.
    EXPECT_EQ(news->value, 10);
    EXPECT_EQ(news->taskList[0].taskStatus, 0);
}

TEST_F(DailyTasks, HigherRanksHaveMoreTasks) {
    const size_t first = dailyTasks().taskList.size();
    player.runDebugCommand("cup 300");
    // The longer list must be pushed when the rank rises, without a request from the client.
    ASSERT_TRUE(player.received<GC_DailyTask_Data_Rspd>());
    EXPECT_GT(player.received<GC_DailyTask_Data_Rspd>()->taskList.size(), first);
}

TEST_F(DailyTasks, TheHighestRankHasEachTaskInTheTable) {
    player.runDebugCommand("cup 5000");
    std::set<int> asked;
    for (const DailyTask& task : dailyTasks().taskList) asked.insert(task.taskId);
    // Each rank adds tasks, so an entry that is missing here would be out of reach for all
    // players.
    EXPECT_EQ(asked, columnValues("activitytask_mobile", "id"));
}

TEST_F(DailyTasks, WinsInARowAreThoseOfTheSameDaySinceTheLastLoss) {
    player.runDebugCommand("cup 300");
    // Returns the progress of task 11, the one for wins in a row. The list is kept in a variable
    // because the iterator points into it, and the task must be in the list at this rank, since
    // the result of the search isn't checked.
    const auto inARow = [&] {
        const std::vector<DailyTask> tasks = dailyTasks().taskList;
        return std::ranges::find(tasks, 11, &DailyTask::taskId)->taskSum;
    };
    // Reports a series of two, but this is the first win of the day, so the other one must belong
    // to an earlier day.
    reportWin(2);
    EXPECT_EQ(inARow(), 1) << "only one of the two wins was today";
    reportWin(3);
    reportWin(1);
    EXPECT_EQ(inARow(), 1) << "a loss must end the series of wins";
    // These wins go through the payment of a fight's rewards instead of reportWin, so they cover
    // the way from the outcome of an unranked fight to the goal.
    for (int wins = 0; wins < 3; ++wins)
        player.runOnServer([](server::Context& context) {
            server::FightOutcome fight{.type = EMatchType::FreeBattle};
            fight.result.isWin = 1;
            server::payUnpaidRewards(context, context.player->id, fight);
        });
    EXPECT_EQ(inARow(), 3) << "wins in unranked fights must count, too";
    // A series of 1 would start the count again, as it did above, but the task has reached 3 and
    // is finished.
    reportWin(1);
    EXPECT_EQ(inARow(), 3) << "a finished task must stay finished";
}

// ---- Achievements

struct Achievements : GoalTest {
    // Returns the stage that the list shows for a target. If there is none, the result is an empty
    // item, whose id is 0. It is returned by value because the list ends with this method.
    AchievementItem stage(int target) {
        const std::vector<AchievementItem> all =
            player.ask<GC_Achievement_Data_Rspd>(CG_Achievement_Data_Rqst()).achievementList;
        const auto found = std::ranges::find(all, target, &AchievementItem::target);
        return found == all.end() ? AchievementItem{} : *found;
    }
    int claimReward(int id) {
        CG_Achievement_Reward_Rqst request;
        request.achievementId = id;
        return player.ask<GC_Achievement_Reward_Rspd>(request).errorCode;
    }
};

// Looks for the targets instead of the ids, because the list shows only the current stage of each
// target.
TEST_F(Achievements, EachEntryOfTheTableCanAppear) {
    for (const int target : columnValues("achievement_mobile", "target"))
        EXPECT_NE(stage(target).achievementId, 0) << target;
}

TEST_F(Achievements, AClaimedStageIsFollowedByTheNext) {
    // An id is the target times 100 plus the stage: 101 is the first stage of target 1, and 9901
    // is the first of target 99.
    EXPECT_EQ(stage(1).achievementId, 101);
    reportWin(1);
    const GC_Achievement_Change_Rspd* news = player.received<GC_Achievement_Change_Rspd>();
    ASSERT_TRUE(news);
    EXPECT_EQ(news->achievement.achievementId, 101);
    reportWin(2);
    EXPECT_FALSE(player.received<GC_Achievement_Change_Rspd>()) << "a finished achievement must be reported once";
    const int gems = player.data().gem;
    // The second stage can't be claimed before the first one, even though wins are already being
    // counted.
    EXPECT_NE(claimReward(102), 0);
    EXPECT_EQ(claimReward(101), 0);
    // The claim itself makes the server push the list with the next stage.
    const std::vector<AchievementItem> next = player.received<GC_Achievement_Data_Rspd>()->achievementList;
    EXPECT_EQ(next[0].achievementId, 102);
    // The second win wasn't reported to the client, but it still counts for the next stage.
    EXPECT_EQ(next[0].currentCount, 2);
    EXPECT_NE(claimReward(101), 0);
    EXPECT_EQ(player.data().gem, gems + 10);
    // Claims stages 102 to 108, one in each round. After the last one, there is no stage 109 to
    // follow.
    for (int i = 0; i < 7; ++i) {
        player.runDebugCommand("deed 1");
        EXPECT_EQ(claimReward(stage(1).achievementId), 0);
    }
    EXPECT_EQ(stage(1).achievementId, 108);
    EXPECT_EQ(stage(1).state, EAchievementState::Rewarded) << "the last stage must stay in the list";
}

// Levels that were reached before the purchase must be rewarded, too, but only once the package is
// bought.
TEST_F(Achievements, TheLevelPackageRewardsPastLevels) {
    player.runDebugCommand("exp 200");
    const int level = player.data().level;
    ASSERT_GT(level, 1);
    EXPECT_EQ(stage(99).state, EAchievementState::Doing);
    EXPECT_NE(claimReward(9901), 0);
    const int gems = player.data().gem;
    constexpr int levelPackage = 30013;
    const server::Product* package = server::ProductEntry::find(E_ShopType::BASE_LEVEL);
    // Asks for a reason to refuse and then delivers, without an order or a payment. The same
    // question after the delivery must be answered with a reason, so the package can be bought
    // only once.
    player.runOnServer([&](server::Context& context) {
        EXPECT_EQ(package->refusalReason(context, *context.player, levelPackage), "");
        package->deliver(context, *context.player, levelPackage);
    });
    // These are the gems of the package itself, read before its stages are claimed.
    EXPECT_EQ(player.data().gem, gems + 600);
    EXPECT_GE(player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()).levelPackage.isBuy, 1);
    player.runOnServer([&](server::Context& context) {
        EXPECT_NE(package->refusalReason(context, *context.player, levelPackage), "");
    });
    // At level 3, the stages 9901, 9902 and 9903 could be claimed, and 9904 couldn't. They are
    // claimed in order because each stage appears only after the one before it.
    for (int past = 1; past <= level; ++past) EXPECT_EQ(claimReward(9900 + past), 0) << past;
    EXPECT_NE(claimReward(9900 + level + 1), 0);
}

}  // namespace
