// What there is to do over the wire: whatever is done pays once, and new things come in time.
#include "common/messages/tasks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"
#include "server/goals.h"
#include "server/handlers/orders.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/tables.h"
#include "tests/server/caller.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// "row 4": four wins in a row, as the end of a fight tells them. "won 2": a fight of this kind. "level-package": as if
// the store had taken the money.
void reach(server::Context& context, const std::string& name, int by, bool& known) {
    if (name == "won") {
        server::FightOutcome fight{.type = static_cast<EMatchType>(by)};
        fight.result.isWin = 1;
        server::settle(context, context.player->id, fight);
        known = true;
    }
    if (name == "row") {
        server::AtGoal::run(context, *context.player, server::Goal::Win, 1);
        server::AtGoal::run(context, *context.player, server::Goal::WinsInARow, by);
        known = true;
    }
    if (name == "level-package") {
        const server::Product* product = server::ProductEntry::find(E_ShopType::BASE_LEVEL);
        known = product->refusal(context, *context.player, by).empty();
        if (known) product->deliver(context, *context.player, by);
    }
}
const server::DebugCommand reaching{&reach};

bool subscribes = false;
const server::AskPrivilege withFavours{
    [](server::Context&, const server::Player&, bool& privileged) { privileged |= subscribes; }};

struct ToDo : testing::Test {
    TestServer server;
    Caller player{server, "one"};

    GC_User_Data_Rspd amounts() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    // What stands in a column of the game's own table.
    static std::set<int> all(const std::string& table, const char* column) {
        server::Tables tables({TestServer::options().content + "/tables"});
        std::set<int> cells;
        for (const auto& [id, row] : tables.find(table)->rows) cells.insert(tables.number(table, id, column));
        return cells;
    }
    void toMidnight(int seconds = 0) {
        server.pass(player.ask<GC_DailyTask_Data_Rspd>(CG_DailyTask_Data_Rqst()).nextRefreshTime + seconds);
    }
};

// ---- the notice board

struct Tasks : ToDo {
    GC_Task_Data_Rspd board() { return player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()); }
    GC_Task_Reward_Rspd collect(int taskId) {
        CG_Task_Reward_Rqst request;
        request.taskId = taskId;
        return player.ask<GC_Task_Reward_Rspd>(request);
    }
    int change(int taskId, int useGem) {
        CG_Task_Refresh_Rqst request;
        request.taskId = taskId;
        request.useGem = useGem;
        return player.ask<GC_Task_Refresh_Rspd>(request).errorCode;
    }
    void finishAll() {
        for (const char* task : {"task 1", "task 2", "task 3"}) player.debug(task);
    }
};

TEST_F(Tasks, PayOnceAndOpenTheChestTogether) {
    const std::vector<Task> tasks = board().taskList;
    ASSERT_EQ(tasks.size(), 3u);
    EXPECT_THAT((std::vector{tasks[0].taskId / 100, tasks[1].taskId / 100, tasks[2].taskId / 100}),
                ElementsAre(1, 2, 3))
        << "one of each sign";
    EXPECT_NE(collect(tasks[0].taskId).errorCode, 0) << "nothing is done";
    finishAll();
    EXPECT_NE(collect(0).errorCode, 0) << "the chest waits for all of them";
    for (const Task& task : tasks) {
        const GC_Task_Reward_Rspd reply = collect(task.taskId);
        EXPECT_EQ(reply.taskId, task.taskId);
        EXPECT_THAT(reply.itemList, Not(IsEmpty()));
        EXPECT_NE(collect(task.taskId).errorCode, 0);
    }
    const int before = amounts().coin;
    const std::vector<OneItem> chest = collect(0).itemList;
    ASSERT_GT(chest.size(), 1u);
    EXPECT_EQ(amounts().coin, before + chest[0].count);
    EXPECT_NE(collect(0).errorCode, 0);

    EXPECT_EQ(board().acceptTime, 8 * server::hour);
    server.pass(8 * server::hour - 1);
    EXPECT_EQ(board().taskList[0].taskStatus, ETaskStatus::Rewarded);
    server.pass(1);
    const GC_Task_Data_Rspd next = board();
    EXPECT_EQ(next.acceptTime, 0);
    ASSERT_EQ(next.taskList.size(), 3u);
    EXPECT_EQ(next.taskList[0].taskStatus, ETaskStatus::Doing);
}

TEST_F(Tasks, AreMoreForSubscribers) {
    EXPECT_EQ(board().taskList.size(), 3u);
    subscribes = true;
    player.logIn("another");
    EXPECT_EQ(board().taskList.size(), 4u);
    subscribes = false;
}

TEST_F(Tasks, ChangeForNothingOnceADayAndThenForGems) {
    toMidnight();
    player.debug("gem 100");
    const int gems = amounts().gem;
    const int first = board().taskList[0].taskId;
    EXPECT_EQ(change(first, 0), 0);
    const int second = board().taskList[0].taskId;
    EXPECT_NE(second, first);
    EXPECT_EQ(second / 100, first / 100) << "the same sign";
    EXPECT_EQ(board().refreshTime, server::day);
    EXPECT_NE(change(second, 0), 0) << "he didn't say that he pays";
    EXPECT_EQ(amounts().gem, gems);
    EXPECT_EQ(change(second, 1), 0);
    EXPECT_EQ(amounts().gem, gems - 5);
    player.debug("task 1");
    EXPECT_NE(change(board().taskList[0].taskId, 1), 0) << "it is done";
    server.pass(server::day);
    EXPECT_EQ(change(board().taskList[1].taskId, 1), 0);
    EXPECT_EQ(amounts().gem, gems - 5) << "a new day, so it is free again, whatever he thought";
}

TEST_F(Tasks, AreAllThatTheirTableHas) {
    player.debug("cup 5000");
    player.debug("gem 5000");
    // The ranks' gold may have done one of the first tasks, and what is done can't be changed.
    finishAll();
    for (const Task& task : board().taskList) collect(task.taskId);
    collect(0);
    server.pass(board().acceptTime);
    std::set<int> seen;
    for (size_t i = 0; i < 300; ++i) {
        const int task = board().taskList[i % 3].taskId;
        seen.insert(task);
        change(task, 1);
    }
    EXPECT_EQ(seen, all("task_mobile", "id"));
}

TEST_F(Tasks, ChangeForAnAdvertUnlessTheyAreDone) {
    const std::vector<Task> before = board().taskList;
    player.debug("task 2");
    for (const Task& task : {before[0], before[1]}) {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::TaskRefresh;
        CG_Ad_End_Rqst end;
        end.adType = start.adType;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.fightId = std::to_string(task.taskId);
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
    EXPECT_NE(board().taskList[0].taskId, before[0].taskId);
    EXPECT_EQ(board().taskList[1].taskId, before[1].taskId);
    EXPECT_EQ(board().refreshTime, 0) << "the free change is left";
}

TEST_F(Tasks, ComeSoonerForGemsByTheStartedHour) {
    player.debug("gem 100");
    finishAll();
    for (const Task& task : board().taskList) collect(task.taskId);
    collect(0);
    int gems = amounts().gem;
    server.pass(7 * server::hour);
    EXPECT_EQ(player.ask<GC_Task_Reset_Rspd>(CG_Task_Reset_Rqst()).errorCode, 0);
    EXPECT_EQ(amounts().gem, gems -= 10) << "an hour to the second has begun a second one";
    EXPECT_EQ(board().acceptTime, 0);
    EXPECT_EQ(player.ask<GC_Task_Reset_Rspd>(CG_Task_Reset_Rqst()).errorCode, 0);
    EXPECT_EQ(amounts().gem, gems) << "there is no wait to end";
}

// ---- the day's points

struct Today : ToDo {
    GC_DailyTask_Data_Rspd day() { return player.ask<GC_DailyTask_Data_Rspd>(CG_DailyTask_Data_Rqst()); }
    int collect(int gift) {
        CG_DailyTask_Reward_Rqst request;
        request.giftId = gift;
        return player.ask<GC_DailyTask_Reward_Rspd>(request).errorCode;
    }
    std::vector<int> gifts() {
        std::vector<int> all;
        for (const DailyTaskGift& gift : day().giftList) all.push_back(gift.giftStatus);
        return all;
    }
};

TEST_F(Today, BringsGiftsOnceAndTheRestByLetter) {
    player.debug("today 1");
    ASSERT_TRUE(player.last<GC_DailyTask_Change_Rspd>());
    EXPECT_EQ(player.last<GC_DailyTask_Change_Rspd>()->value, 25);
    player.debug("today 2");
    EXPECT_THAT(gifts(), ElementsAre(1, 1, 0, 0, 0));
    const int gold = amounts().coin;
    EXPECT_EQ(collect(1), 0);
    EXPECT_NE(collect(1), 0);
    EXPECT_NE(collect(3), 0);
    EXPECT_EQ(amounts().coin, gold + 200);
    EXPECT_THAT(gifts(), ElementsAre(2, 1, 0, 0, 0));

    toMidnight();
    EXPECT_NE(collect(2), 0) << "it is on its way by letter";
    EXPECT_THAT(gifts(), ElementsAre(0, 0, 0, 0, 0));
    EXPECT_EQ(day().value, 0);
    const std::vector<OneMail> mails = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
    ASSERT_EQ(mails.size(), 2u) << "beside the welcome";
    ASSERT_EQ(mails[1].itemList.size(), 1u);
    EXPECT_EQ(mails[1].itemList[0].count, 20) << "runes of the second gift";
}

TEST_F(Today, ReachesItsLastGiftWithTheFewestTasks) {
    player.debug("cup 30");  // his first win takes him there, and further ranks only add some
    for (const DailyTask& task : day().taskList) player.debug("today " + std::to_string(task.taskId));
    EXPECT_THAT(gifts(), ElementsAre(1, 1, 1, 1, 1)) << day().value;
}

TEST_F(Today, TellsAllAnewToWhoPlaysThroughMidnight) {
    player.debug("today 1");
    toMidnight(1);
    player.debug("today 3");
    const GC_DailyTask_Data_Rspd* news = player.last<GC_DailyTask_Data_Rspd>();
    ASSERT_TRUE(news) << "what his client shows is of yesterday";
    EXPECT_EQ(news->value, 10);
    EXPECT_EQ(news->taskList[0].taskStatus, 0);
}

TEST_F(Today, AsksForMoreOfWhoIsFurther) {
    const size_t first = day().taskList.size();
    player.debug("cup 300");
    ASSERT_TRUE(player.last<GC_DailyTask_Data_Rspd>());
    EXPECT_GT(player.last<GC_DailyTask_Data_Rspd>()->taskList.size(), first);
}

TEST_F(Today, AsksForAllThatItsTableHas) {
    player.debug("cup 5000");
    std::set<int> asked;
    for (const DailyTask& task : day().taskList) asked.insert(task.taskId);
    EXPECT_EQ(asked, all("activitytask_mobile", "id"));
}

TEST_F(Today, CountsWinsInARowOfThisDay) {
    player.debug("cup 300");
    const auto inARow = [&] {
        const std::vector<DailyTask> tasks = day().taskList;
        return std::ranges::find(tasks, 11, &DailyTask::taskId)->taskSum;
    };
    player.debug("row 2");
    EXPECT_EQ(inARow(), 1) << "the first was yesterday";
    player.debug("row 3");
    player.debug("row 1");
    EXPECT_EQ(inARow(), 2) << "a loss takes nothing away";
    for (int wins = 0; wins < 3; ++wins)
        player.debug("won " + std::to_string(static_cast<int>(EMatchType::FreeBattle)));
    EXPECT_EQ(inARow(), 3) << "just for fun";
}

// ---- achievements

struct Achievements : ToDo {
    AchievementItem stage(int target) {
        const std::vector<AchievementItem> all =
            player.ask<GC_Achievement_Data_Rspd>(CG_Achievement_Data_Rqst()).achievementList;
        const auto found = std::ranges::find(all, target, &AchievementItem::target);
        return found == all.end() ? AchievementItem{} : *found;
    }
    int collect(int id) {
        CG_Achievement_Reward_Rqst request;
        request.achievementId = id;
        return player.ask<GC_Achievement_Reward_Rspd>(request).errorCode;
    }
};

TEST_F(Achievements, AreAllThatTheirTableHas) {
    for (const int target : all("achievement_mobile", "target")) EXPECT_NE(stage(target).achievementId, 0) << target;
}

TEST_F(Achievements, LeadFromStageToStage) {
    EXPECT_EQ(stage(1).achievementId, 101);
    player.debug("row 1");
    const GC_Achievement_Change_Rspd* news = player.last<GC_Achievement_Change_Rspd>();
    ASSERT_TRUE(news);
    EXPECT_EQ(news->achievement.achievementId, 101);
    player.debug("row 2");
    EXPECT_FALSE(player.last<GC_Achievement_Change_Rspd>()) << "he knows";
    const int gems = amounts().gem;
    EXPECT_NE(collect(102), 0);
    EXPECT_EQ(collect(101), 0);
    const std::vector<AchievementItem> next = player.last<GC_Achievement_Data_Rspd>()->achievementList;
    EXPECT_EQ(next[0].achievementId, 102);
    EXPECT_EQ(next[0].currentCount, 2);
    EXPECT_NE(collect(101), 0);
    EXPECT_EQ(amounts().gem, gems + 10);
    for (int i = 0; i < 7; ++i) {
        player.debug("deed 1");
        EXPECT_EQ(collect(stage(1).achievementId), 0);
    }
    EXPECT_EQ(stage(1).achievementId, 108);
    EXPECT_EQ(stage(1).state, EAchievementState::Rewarded) << "the last one stays on the shelf";
}

TEST_F(Achievements, PayForPastLevelsOnceTheirPackageIsBought) {
    player.debug("exp 200");
    const int level = amounts().level;
    ASSERT_GT(level, 1);
    EXPECT_EQ(stage(99).state, EAchievementState::Doing);
    EXPECT_NE(collect(9901), 0);
    const int gems = amounts().gem;
    player.debug("level-package 30013");
    EXPECT_EQ(amounts().gem, gems + 600);
    EXPECT_GE(player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()).levelPackage.isBuy, 1);
    CG_GM_Cmd_Rqst again;
    again.command = "level-package 30013";
    EXPECT_NE(player.ask<GC_GM_Cmd_Rspd>(again).errorCode, 0);
    for (int past = 1; past <= level; ++past) EXPECT_EQ(collect(9900 + past), 0) << past;
    EXPECT_NE(collect(9900 + level + 1), 0);
}

}  // namespace
