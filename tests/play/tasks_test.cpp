// Tasks, daily tasks and achievements: progress, rewards, and the buttons that lead to them.
#include <cstdlib>
#include <fstream>

#include "client/account/account_prox.h"
#include "client/config/item_config.h"
#include "client/config/task_config.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "common/messages/tasks.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/widget.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "ui_packages/TaskUI/UI_activityTaskItem.h"

namespace {

// Skips the explanations that the tasks page shows at first.
void markExplanationsAsSeen(TestGame& game) {
    // The order matters: both explanations are marked and get a second to reach the server before
    // the guide forgets its state. The user data requested afterwards then brings the marks back.
    for (const int explanation : {2, 3}) GuideSys::inst().SetNetGuideIndex(9, explanation);
    game.run(1);
    GuideSys::inst().Forget();
    CG_User_Data_Rqst().Send(0);
    game.run(0.5);
}

// Taps a button, and again if it still shows, as impatient players do.
void tapTwice(TestGame& game, const std::string& button) {
    // If the first tap hides the button, the loop ends without a second one, so this never fails
    // on a button that reacts at once.
    for (int times = 0; times < 2 && game.shows(button); ++times) game.tap(button);
    game.run(0.5);
}

// Does one step towards collecting all rewards. Returns false if none is left.
bool collectNext(TestGame& game) {
    // Popups go first because they would cover the buttons below. Closing one counts as a step of
    // its own, so a reward that opens a box takes several calls.
    if (game.closePopup()) return true;
    if (AchieveDataPorx::inst().AchieveRewardCount > 0) {
        BattleMainSys::inst().ShowAchievementView();
        game.run(0.5);
        tapTwice(game, "AchieveView/achievelist/0/lq_btn");
        return true;
    }
    const bool hasTasks = TaskDataProx::inst().RedPoint() > 0;
    // Both counts come from the data the game holds, not from the server. After a lost reply they
    // can be out of date, so a false here means only that the game knows of nothing more.
    if (!hasTasks && ActivityTaskProxy::inst().RedPoint() == 0) return false;
    TaskSys::inst().ShowTaskByView(hasTasks ? E_TaskViewType::Task : E_TaskViewType::Activity);
    game.run(0.5);
    for (const char* part : {"tasklist/0/getbtn", "tasklist/1/getbtn", "tasklist/2/getbtn", "getall_btn"})
        if (game.shows(std::string("TaskView/") + part)) {
            tapTwice(game, std::string("TaskView/") + part);
            return true;
        }
    // The child "get" only tells that the gift is ready, and the tap goes to the gift itself. The
    // second tap follows without a look at the first one's effect.
    for (const char* gift : {"TaskView/gift0", "TaskView/gift1", "TaskView/gift2", "TaskView/gift3", "TaskView/reward"})
        if (game.shows(std::string(gift) + "/get")) {
            game.tap(gift);
            game.tap(gift);
            return true;
        }
    // A count still promises a reward, but no button shows it yet. Returning true lets the caller
    // try again, which is why the test of the days limits its steps.
    return true;
}

using Tab = E_MainViewRelevanceView;

class Tasks : public PlayTest {
  protected:
    // Explanations would lie over the page and catch the taps, so they are skipped unless a test
    // is about them.
    void startGame(bool hasSeenExplanations = true) {
        start({.width = 270, .height = 480});
        ASSERT_TRUE(game().enterGame());
        game().run(1);
        if (hasSeenExplanations) markExplanationsAsSeen(game());
    }

    // A failed assertion leaves only this method. Tests that must not go on without the page wrap
    // the call in ASSERT_NO_FATAL_FAILURE.
    void openPage(E_TaskViewType type = E_TaskViewType::Task) {
        TaskSys::inst().ShowTaskByView(type);
        game().run(1);
        ASSERT_TRUE(game().shows("TaskView"));
        // The page slides in from the side. Its left edge is at 0 only when it has arrived, and
        // before that taps could miss.
        ASSERT_FLOAT_EQ(game().find("TaskView")->localToRoot(engine::Vec2{}).x, 0);
    }
    // The number on the badge of the tab, or an empty text without a badge.
    std::string badgeText() {
        const std::string point = "MainView/botomlist/4/redPoint";
        return game().shows(point) ? game().text(point + "/count") : "";
    }
    // Builds the path of a part in one row, counted from 0: task(0, "getbtn") gives
    // "TaskView/tasklist/0/getbtn".
    static std::string task(int place, const char* part) {
        return "TaskView/tasklist/" + std::to_string(place) + "/" + part;
    }
};

TEST_F(Tasks, ThreeFinishedOnesOpenTheChest) {
    startGame();
    EXPECT_EQ(badgeText(), "");
    game().runDebugCommands({"task 1", "task 2", "task 3"});
    EXPECT_TRUE(happensSoon([&] { return badgeText() == "3"; })) << "the badge must change while the page is closed";
    ASSERT_NO_FATAL_FAILURE(openPage());
    for (int place = 0; place < 3; ++place) {
        // Checked before each of the three claims, so the chest must stay shut even when two
        // rewards are taken.
        EXPECT_FALSE(game().shows("TaskView/getall_btn"));
        ASSERT_TRUE(game().tap(task(place, "getbtn"))) << place;
        ASSERT_NO_FATAL_FAILURE(closeRewards());
        EXPECT_TRUE(game().shows(task(place, "doneTxt")));
        // Of three unclaimed tasks, two are left after place 0 and one after place 1. After place
        // 2 none is left, but the chest is now ready and counts as one.
        EXPECT_EQ(badgeText(), place == 0 ? "2" : "1") << "the badge counts the unclaimed tasks, and at last the chest";
        EXPECT_TRUE(game().shows(
            std::array{"TaskView/circle", "TaskView/square", "TaskView/star"}.at(static_cast<size_t>(place))));
    }
    ASSERT_TRUE(game().tap("TaskView/getall_btn"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_EQ(badgeText(), "");
    ASSERT_TRUE(game().shows("TaskView/skip_btn"));
    // Makes sure that the price can be paid. The gems are read after this, or the gift would hide
    // the payment in the comparison below.
    game().runDebugCommands({"gem 100"});
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(game().tap("TaskView/skip_btn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(showsSoon(task(0, "refreshbtn")));
    // 40 gems for eight hours are 5 for each hour, and an hour that has only started costs as much
    // as a full one.
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 40) << "the price must be for eight started hours";
}

// The second reward is collected while the light on the first task's row still shines.
TEST_F(Tasks, EachOfTwoCollectedInARowEarnsItsSeal) {
    startGame();
    game().runDebugCommands({"task 1", "task 2"});
    ASSERT_NO_FATAL_FAILURE(openPage());
    for (int place = 0; place < 2; ++place) {
        ASSERT_TRUE(game().tap(task(place, "getbtn")));
        ASSERT_TRUE(showsSoon("OpenBoxView"));
        // The box is closed directly, without the taps and waits of a player, to reach the second
        // row before the light on the first has gone out.
        ShopSys::inst().HideOpenBoxView();
        game().run(0.3);
        // The next tap waits until no request for the task list is queued, so that it meets rows
        // which already know of the last reward.
        ASSERT_TRUE(happensSoon([] { return !NetManager::inst().isQueued(CG_Task_Data_Rqst::wCmd); }));
    }
    game().run(3);
    EXPECT_TRUE(game().shows("TaskView/circle"));
    EXPECT_TRUE(game().shows("TaskView/square"));
}

// Subscribers have a fourth task, with the same sign as the first.
TEST_F(Tasks, GlowWhereTheRewardWasTaken) {
    startGame();
    // The first command makes the player a subscriber, and the second finishes the task that only
    // subscribers have. It is in row 3, counted from 0.
    game().runDebugCommands({"favours 30010", "task 4"});
    ASSERT_NO_FATAL_FAILURE(openPage());
    ASSERT_TRUE(game().tap(task(3, "getbtn")))
        << "the page must open at the reward, which is below the edge of the list";
    // True while an effect is attached to the row's graph. The cast is unchecked, so the part must
    // stay a Graph.
    const auto glows = [&](int place) {
        return static_cast<engine::ui::Graph*>(game().find(task(place, "refreshVfx")))->hasSceneObject();
    };
    // The light is short, so each round of the wait closes the reward box and looks at both rows.
    // Row 0 is watched because its task has the same sign: a search by sign would light that one,
    // end the wait and fail the check below.
    ASSERT_TRUE(happensSoon([&] {
        for (const char* button : {"OpenBoxView/skipBtn", "OpenBoxView/okBtn"})
            if (game().shows(button)) game().tap(button);
        return glows(0) || glows(3);
    }));
    EXPECT_TRUE(glows(3));
}

TEST_F(Tasks, ReplacingASecondOneCostsGems) {
    startGame();
    // With no adverts left, the second replacement can only be paid with gems.
    gameDataPorx::inst()._data.adTaskRefreshCount = 0;
    ASSERT_NO_FATAL_FAILURE(openPage());
    ASSERT_TRUE(game().tap(task(0, "refreshbtn")));
    // A running wait shows that the free replacement has been used, so the next one has its price.
    ASSERT_TRUE(happensSoon([] { return TaskDataProx::inst().TimeToRefresh() > 0; }));
    game().run(2);
    const int gems = gameDataPorx::inst()._data.gems;
    // The page begins to slide out when the player taps, and has closed when they confirm the price.
    for (const std::string& button : {std::string("MainView/botomlist/2"), task(0, "refreshbtn")})
        ASSERT_TRUE(engine::ui::Root::inst().tap(game().find(button))) << button;
    // The question about the price must outlive the page that asked it, as it is answered only
    // after the page has gone.
    ASSERT_TRUE(happensSoon([&] { return !game().shows("TaskView"); }));
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.gems == gems - 5; }));

    ASSERT_NO_FATAL_FAILURE(openPage());
    // Takes away exactly what the player owns: with 120 gems the command is "gem -120". Confirming
    // the price must then lead to the shop.
    game().runDebugCommands({"gem -" + std::to_string(gameDataPorx::inst()._data.gems)});
    ASSERT_TRUE(game().tap(task(0, "refreshbtn")));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(showsSoon("ShopView"));
}

TEST_F(Tasks, OfferTheNextAdvertWhileTheLastOneIsConfirmed) {
    startGame();
    openPage();
    ASSERT_TRUE(game().tap(task(0, "refreshbtn")));  // the first new task is free
    ASSERT_TRUE(showsSoon(task(0, "adRefreshbtn")));
    // Holds up one single message, the end of the first advert, for a second. The second advert
    // has to be opened within that time.
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Ad_End_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap(task(0, "adRefreshbtn")) && game().tap("AdBoxView/double_cancelBtn"));
    // Also true before the request has been sent. That is why the test first waits for it to
    // become false, and only later for it to become true.
    const auto isConfirmed = [] { return !NetManager::inst().isQueued(CG_Ad_End_Rqst::wCmd); };
    ASSERT_TRUE(happensSoon([&] { return !isConfirmed(); }));
    game().run(0.1);
    ASSERT_TRUE(game().tap("AdBoxView/closeBtn") && game().tap(task(1, "adRefreshbtn")));
    // Proves that the two adverts really overlapped. If the first were confirmed by now, the last
    // check would say nothing about the late reply.
    ASSERT_FALSE(isConfirmed());
    ASSERT_TRUE(happensSoon(isConfirmed));
    EXPECT_TRUE(game().shows("AdBoxView"));
}

TEST_F(Tasks, KeepTheirTabWhileThePlayerVisitsAnotherPage) {
    startGame();
    openPage();
    ASSERT_TRUE(game().tap("TaskView/activityLabel"));
    // Tab 1 is the other page, and tab 4 leads back to the tasks.
    for (const char* tab : {"MainView/botomlist/1", "MainView/botomlist/4"}) {
        ASSERT_TRUE(game().tap(tab));
        game().run(1);
    }
    EXPECT_TRUE(game().shows("TaskView/activityTaskList"));
}

TEST_F(Tasks, NewOnesAppearOnTheOpenPage) {
    startGame();
    game().runDebugCommands({"task 1", "task 2", "task 3"});
    while (collectNext(game())) continue;
    ASSERT_NO_FATAL_FAILURE(openPage());
    // Moves the clock to four seconds before the new tasks. If 28790 seconds are left, the command
    // is "time 28786". After one second the player must still be waiting, and soon after that the
    // new tasks must be there.
    game().runDebugCommands({"time " + std::to_string(TaskDataProx::inst().TimeToAccept() - 4)});
    game().run(1);
    EXPECT_TRUE(game().shows("TaskView/skip_btn"));
    EXPECT_TRUE(showsSoon(task(0, "refreshbtn")));
}

// The page stays closed, as after a start of the game while the player waits for new tasks.
TEST_F(Tasks, NewOnesAreLoadedWhileThePageIsClosed) {
    startGame();
    game().runDebugCommands({"task 1", "task 2", "task 3"});
    // A second connection to the same account collects the rewards, so the page in the game never
    // has to open.
    TestClient sameAccount = connectAsSamePlayer(game());
    CG_Task_Reward_Rqst collecting;
    for (const Task& task : sameAccount.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList) {
        collecting.taskId = task.taskId;
        sameAccount.ask<GC_Task_Reward_Rspd>(collecting);
    }
    // The id 0 asks for the chest. It must come last, when all the tasks have been rewarded, and
    // it starts the wait for new ones.
    collecting.taskId = 0;
    sameAccount.ask<GC_Task_Reward_Rspd>(collecting);
    // The game took no part in the collecting, so it has to ask for the tasks again before it
    // knows of the wait.
    TaskDataProx::inst().TaskRqstEvent();
    ASSERT_TRUE(happensSoon([] { return TaskDataProx::inst().TimeToAccept() > 0; }));
    game().runDebugCommands({"time " + std::to_string(TaskDataProx::inst().TimeToAccept() - 4)});
    // Twice the four seconds that are left, which gives the new list time to load.
    game().run(8);
    EXPECT_EQ(badgeText(), "");
    // The badge can show this only if the game already holds the new tasks, since the old ones
    // were all rewarded.
    game().runDebugCommands({"task 1"});
    EXPECT_TRUE(happensSoon([&] { return badgeText() == "1"; }));
}

TEST_F(Tasks, ShowTheirProgressInTheLobbyAfterAFight) {
    startGame();
    const auto isProgressShown = [&] { return game().shows("TaskStatusChangeView"); };
    FightBot fighter(game());
    ASSERT_TRUE(fighter.findRival());
    ASSERT_TRUE(fighter.playToEnd());
    ASSERT_TRUE(game().waitFor("GameOverView/sureBtn", 60));
    game().run(4);
    EXPECT_FALSE(isProgressShown()) << "the progress must not cover the result of the fight";
    EXPECT_EQ(ActivityTaskProxy::inst().data.taskList.at(0).value, 1) << "the fight must count for the task";
    returnToLobby(game());
    game().closePopups();
    // Changes a task while the lobby is open, so the line must appear without another fight.
    game().runDebugCommands({"task 2"});
    ASSERT_TRUE(happensSoon(isProgressShown));
    game().run(0.5);
    const std::string picture = game().saveScreenshot("tasks-line");
    // Being visible isn't enough here: canTap also finds out whether the line with the progress
    // lies over the buttons.
    for (const char* part : {"BattleMainView/avatarBtn", "BattleMainView/otherBtn", "BattleMainView/battleBtn"})
        EXPECT_TRUE(engine::ui::Root::inst().canTap(game().find(part))) << part;
    ASSERT_TRUE(game().tap("BattleMainView/otherBtn"));
    EXPECT_FALSE(isProgressShown()) << "the progress must hide when the menu opens";
}

TEST_F(Tasks, LeadToThePagesWhereTheyAreDone) {
    startGame();
    game().runDebugCommands({"cup 300"});
    game().closePopups();
    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    const size_t taskCount = ActivityTaskProxy::inst().data.taskList.size();
    // With an empty list the loop below would check nothing and the test would pass.
    ASSERT_GT(taskCount, 4u);
    for (size_t index = 0; index < taskCount; ++index) {
        // Looked up anew in each round, because the button leaves the page and the page is opened
        // again.
        auto* list = dynamic_cast<engine::ui::List*>(game().find("TaskView/activityTaskList"));
        ASSERT_TRUE(list);
        list->scrollToView(static_cast<int>(index));
        game().run(0.5);
        const auto* row = list->row<TaskUI::UI_activityTaskItem>(static_cast<int>(index));
        ASSERT_TRUE(row && engine::ui::Root::inst().tap(row->m_gotoBtn)) << index;
        game().run(1.5);
        // Still on the tab means that the tasks page shows and no window lies on top of the main
        // view. Then the button has led nowhere, unless it switched to the expeditions, which are
        // part of the same page.
        const bool isOnTab = game().shows("TaskView") && uiWindowManager::inst().IsOnTop("MainView");
        const bool showsExpeditions = isOnTab && game().shows("TaskView/expeditionLabel");
        EXPECT_TRUE(!isOnTab || showsExpeditions) << row->m_activityTaskTitle->text();
        game().closePopups();
        ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    }
}

TEST_F(Tasks, AreExplainedOnce) {
    startGame(false);
    game().runDebugCommands({"cup 300"});
    // The next explanation comes when the page is opened again, so each round goes through the
    // lobby first.
    const auto returnToPage = [&] {
        MainView::Open(Tab::BATTLE_MAIN);
        game().closePopups();
        openPage();
        game().run(1);
    };
    const auto currentExplanation = [&] { return game().shows("GuideView") ? game().text("GuideView/desc") : ""; };
    returnToPage();
    EXPECT_EQ(currentExplanation(), "Here are some small jobs. Finish them all and open the task chest!");
    ASSERT_TRUE(game().tap("GuideView/window"));
    returnToPage();
    EXPECT_EQ(currentExplanation(), "Heroes who don't fight can go on an expedition and bring something back.");
    ASSERT_TRUE(game().tap("GuideView/window"));
    game().run(1);
    EXPECT_TRUE(game().shows("TaskView/tipsBtn")) << "the tutorial must lead to the expeditions";
    ASSERT_TRUE(game().tap("GuideView/window"));
    game().closePopups();
    returnToPage();
    EXPECT_EQ(currentExplanation(), "");
}

TEST_F(Tasks, AreReplacedAtMidnightOnTheOpenPage) {
    startGame();
    game().runDebugCommands({"today 1", "today 2"});
    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    // A reference, so the checks below read what later replies have written and not the state of
    // this moment.
    const ActivityTaskModel& dailyTasks = ActivityTaskProxy::inst().data;
    EXPECT_EQ(badgeText(), "2");
    ASSERT_TRUE(game().tap("TaskView/gift0"));
    ASSERT_TRUE(happensSoon([&] { return dailyTasks.redPoint == 1; }));
    game().runDebugCommands({"time " + std::to_string(dailyTasks.refreshRemainTime - 4)});
    // Asks for the data again after the clock has moved, so that the game learns how little time
    // is left. Without this it would go on counting from the old value.
    ActivityTaskProxy::inst().DailyTaskDataRqst(0);
    game().run(2);
    // Four seconds were left and two have passed, so the points of the old day must still show.
    // Only then does the 0 below prove a change at midnight.
    EXPECT_EQ(game().text("TaskView/currActivityVakueTxt"), "50");
    ASSERT_TRUE(happensSoon([&] { return game().text("TaskView/currActivityVakueTxt") == "0"; }));
    EXPECT_EQ(badgeText(), TaskDataProx::inst().RedPoint() == 0 ? "" : "1")
        << "only a task that was finished by the gold may have a badge";
    EXPECT_TRUE(game().shows("TaskView/activityTaskList/0/gotoBtn"));
    // A day has 86400 seconds, so the countdown must have started again with nearly a full day.
    EXPECT_GT(dailyTasks.refreshRemainTime, 86000);
}

TEST_F(Tasks, ACollectedAchievementIsFollowedByTheNext) {
    startGame();
    game().runDebugCommands({"deed 1"});
    // More achievements than this one may be waiting, so the test compares with this number and
    // not with a fixed one.
    const int waiting = AchieveDataPorx::inst().AchieveRewardCount;
    EXPECT_GT(waiting, 0);
    ASSERT_TRUE(game().tap("BattleMainView/otherBtn") && game().tap("BattleMainView/achievementBtn"));
    game().run(1);
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_EQ(game().text("AchieveView/achievelist/0/itemdesc"), "Win your first fight");
    ASSERT_TRUE(game().tap("AchieveView/achievelist/0/lq_btn"));
    ASSERT_TRUE(happensSoon([&] { return AchieveDataPorx::inst().AchieveRewardCount == waiting - 1; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems + 10);
    EXPECT_TRUE(std::ranges::any_of(AchieveDataPorx::inst().GetAchieveData(),
                                    [](const AchievementItem& one) { return one.achievementId == 102; }));
    auto* achievements = static_cast<engine::ui::List*>(game().find("AchieveView/achievelist"));
    // Leaves the list at its end before closing. If the page kept that position, the first row
    // would be out of reach when it opens again.
    achievements->scrollToView(achievements->numItems() - 1);
    game().run(0.5);
    game().pressBack();
    game().run(0.5);
    EXPECT_FALSE(game().shows("AchieveView"));
    game().runDebugCommands({"deed 7"});
    BattleMainSys::inst().ShowAchievementView();
    game().run(1);
    EXPECT_TRUE(game().tap("AchieveView/achievelist/0/lq_btn")) << "the list must begin with the unclaimed achievement";
}

class TasksWithReplyFaults : public Tasks, public testing::WithParamInterface<ReplyFault> {
  protected:
    // Taps the button twice while faults are injected, and again later if nothing was collected.
    void collect(int command, const std::string& button, const std::function<bool()>& isCollected) {
        // A copy, as the parameter itself is constant. Set to one command, the faults spare all
        // other messages.
        server::InjectedFaults faults = GetParam().faults;
        faults.command = command;
        game().server().injectFaults(faults);
        ASSERT_TRUE(game().tap(button)) << button;
        if (game().shows(button)) game().tap(button);
        game().run(GetParam().seconds);
        // Ends the faults before the further tries, so a reward that is still missing can be
        // collected over a working connection. The tries give it up to 15 seconds.
        game().server().injectFaults({});
        for (int tries = 0; tries < 3 && !isCollected(); ++tries) {
            if (game().shows(button)) game().tap(button);
            game().run(5);
        }
        EXPECT_TRUE(isCollected()) << button;
    }
};

TEST_P(TasksWithReplyFaults, PayOnce) {
    startGame();
    game().runDebugCommands({"task 1", "today 1", "deed 1"});
    // The amounts before and after are read through a connection of their own. They show what the
    // server has booked, whatever the game believes after lost or repeated replies.
    TestClient sameAccount = connectAsSamePlayer(game());
    const GC_User_Data_Rspd before = sameAccount.data();

    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    ASSERT_NO_FATAL_FAILURE(collect(CG_DailyTask_Reward_Rqst::wCmd, "TaskView/gift0",
                                    [] { return ActivityTaskProxy::inst().RedPoint() == 0; }));
    ASSERT_NO_FATAL_FAILURE(openPage());
    // The reward may finish another task.
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    // Remembers the task by its id, because its status changes when it is collected and its place
    // in the list may change too.
    const int done = std::ranges::find(tasks, ETaskStatus::Achieved, &Task::taskStatus)->taskId;
    ASSERT_NO_FATAL_FAILURE(collect(CG_Task_Reward_Rqst::wCmd, task(0, "getbtn"), [&] {
        return std::ranges::find(tasks, done, &Task::taskId)->taskStatus == ETaskStatus::Rewarded;
    }));
    if (game().shows("OpenBoxView")) closeRewards();
    BattleMainSys::inst().ShowAchievementView();
    game().run(1);
    // Counted only now, since the rewards collected above may have completed further achievements.
    const int waiting = AchieveDataPorx::inst().AchieveRewardCount;
    ASSERT_NO_FATAL_FAILURE(collect(CG_Achievement_Reward_Rqst::wCmd, "AchieveView/achievelist/0/lq_btn",
                                    [&] { return AchieveDataPorx::inst().AchieveRewardCount < waiting; }));

    const GC_User_Data_Rspd after = sameAccount.data();
    // The daily gift and the task bring 240 coins together, so a second payment of either would
    // show.
    EXPECT_EQ(after.coin, before.coin + 200 + 40);
    // Each achievement is worth 10 gems. If the count falls from 2 to 1, exactly 10 are due, and a
    // repeated request that pays again would make it 20.
    EXPECT_EQ(after.gem, before.gem + 10 * (waiting - AchieveDataPorx::inst().AchieveRewardCount));
}
INSTANTIATE_TEST_SUITE_P(Replies, TasksWithReplyFaults, replyFaults(), replyFaultName);

// ---- Days with network faults, in which the game is killed

struct Belongings {
    // Cards are added up over all heroes, so the total doesn't depend on which heroes a chest
    // gives.
    int gems = 0, cards = 0;
};
// Asks the server through a second connection, so the result doesn't rest on what the game has
// stored.
Belongings readBelongings(TestGame& game) {
    TestClient sameAccount = connectAsSamePlayer(game);
    Belongings all{.gems = sameAccount.data().gem};
    for (const OneItem& item : sameAccount.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
        if (ItemconfigManager::Instance().GetConfig(item.itemId)->type == E_ItemType::HERO) all.cards += item.count;
    return all;
}

server::InjectedFaults networkFaults(unsigned seed) {
    // These faults are tied to no command and no number of times, so they can strike any message
    // until others are set. The seed tells one sequence of faults from another.
    return {.delayShare = 0.05,
            .delaySeconds = 0.3,
            .dropShare = 0.08,
            .httpErrorShare = 0.05,
            .repeatShare = 0.08,
            .cutShare = 0.05,
            .garbleShare = 0.05,
            .seed = seed};
}

// HALFBOARD_DAYS=10 plays ten days.
TEST_F(PlayTest, DaysOfFaultsPayEachRewardOnce) {
    const char* wanted = std::getenv("HALFBOARD_DAYS");
    const int days = wanted ? std::atoi(wanted) : 1;
    // The first belongings are kept in a file because the mornings run in another process, whose
    // variables are lost when it ends.
    const std::string file = folder() + "/first";
    for (int day = 0; day < days; ++day) {
        // In the morning the player finishes everything, and the game is killed while they collect.
        ASSERT_TRUE(TestGame::runInOtherProcess([&] {
            TestGame& game = start({.folder = folder(), .width = 270, .height = 480});
            if (!game.enterGame()) return false;
            // Read once, before any reward is earned. The cups come first, so what they may bring
            // is already included.
            if (day == 0) {
                markExplanationsAsSeen(game);
                game.runDebugCommands({"cup 60"});
                const Belongings first = readBelongings(game);
                std::ofstream(file) << first.gems << ' ' << first.cards;
            }
            game.runDebugCommands({"task 1", "task 2", "task 3", "deed 1", "deed 5", "deed 7"});
            for (const int id : {1, 2, 3, 4, 11}) game.runDebugCommands({"today " + std::to_string(id)});
            // Mornings take odd seeds and evenings even ones: 1 and 2 on day 0, 3 and 4 on day 1.
            // No seed is used twice.
            game.server().injectFaults(networkFaults(static_cast<unsigned>(2 * day + 1)));
            // Moves the moment of the kill from day to day: 3 steps on day 0, then 8, 13 and 7. As
            // 5 and 11 have no common factor, eleven days go through all numbers from 3 to 13.
            for (int step = 0; step < 3 + day * 5 % 11; ++step) collectNext(game);
            return true;
        })) << "morning of day "
            << day;
        // In the evening the player collects the rest and keeps the page open until after midnight.
        ASSERT_TRUE(TestGame::runInOtherProcess([&] {
            TestGame& game = start({.folder = folder(), .width = 270, .height = 480});
            if (!game.enterGame()) return false;
            game.server().injectFaults(networkFaults(static_cast<unsigned>(2 * day + 2)));
            int steps = 0;
            while (collectNext(game) && steps < 200) ++steps;
            // During the faults the game may have missed a reward or believe that none is left. It
            // gets a quiet time to catch up before the second round, which shares the limit of 200
            // steps with the first.
            game.server().injectFaults({});
            game.run(5);
            while (collectNext(game) && steps < 200) ++steps;
            EXPECT_LT(steps, 200) << "a reward can't be collected";
            TaskSys::inst().ShowTaskByView(E_TaskViewType::Activity);
            EXPECT_GE(ActivityTaskProxy::inst().data.value, 75);
            // Three seconds before midnight. The points must then fall to 0 while the page is
            // open, which also gives the next morning new daily tasks.
            game.runDebugCommands({"time " + std::to_string(ActivityTaskProxy::inst().data.refreshRemainTime - 3)});
            ActivityTaskProxy::inst().DailyTaskDataRqst(0);
            EXPECT_TRUE(game.waitFor([] { return ActivityTaskProxy::inst().data.value == 0; }, 8));
            // 28800 seconds are eight hours, enough for the wait after the chest, so the next
            // morning finds new tasks.
            game.runDebugCommands({"time 28800"});
            // Failed expectations stay in the other process, so the result has to carry them back
            // to the assertion outside.
            return !HasFailure();
        })) << "evening of day "
            << day;
    }
    TestGame& game = start({.folder = folder()});
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    Belongings expected;
    std::ifstream(file) >> expected.gems >> expected.cards;
    constexpr int gemsOfTheDay = 10, cardsForATask = 3;
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(10121);
    // The daily gems and the chest's gems are due once for each day, however often the requests
    // were repeated.
    expected.gems += days * (gemsOfTheDay + chest->gem);
    expected.cards += days * (cardsForATask + chest->sum);
    const AchieveconfigManager& table = AchieveconfigManager::Instance();
    for (const AchievementItem& one : AchieveDataPorx::inst().GetAchieveData()) {
        // Gives the highest id whose reward has been taken. If the entry is 102 and not yet
        // rewarded, that is 101; once it is rewarded, it is 102 itself.
        const int taken = one.achievementId - (one.state == EAchievementState::Rewarded ? 0 : 1);
        // Adds the awards of all rows up to that id. Only rows of the same type count, as lower
        // ids can belong to other achievements, which have their own entry.
        for (const AchieveConfig* row : table.GetAllConfig())
            if (row->type == table.GetConfig(one.achievementId)->type && row->ID <= taken) expected.gems += row->award;
    }
    const Belongings owned = readBelongings(game);
    // Must match exactly: more gems mean that a reward was paid twice, fewer that one was lost.
    EXPECT_EQ(owned.gems, expected.gems);
    EXPECT_EQ(owned.cards, expected.cards);
    std::printf("%d days: %d gems, %d cards\n", days, owned.gems, owned.cards);
}

}  // namespace
