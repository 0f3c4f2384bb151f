/*
 * Brings the tasks and achievements into a wanted state with debug commands, opens their pages and
 * taps through the rewards. Most functions go through openTasksPage, which settles the tutorial
 * and asks for the user data again before it shows the page. Rewards are collected by takeReward,
 * which follows the chest window to its end. Some functions rely on progress that earlier ones
 * have left behind, so the order of the table at the end matters.
 */
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/shop/shop_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "common/messages/player.h"
#include "engine/toolkit/ui.h"
#include "tools/windows/windows.h"

static void openTasksPage(TestGame& game, E_TaskViewType type) {
    // The player has already read the tutorial for tasks.
    for (const int explanation : {2, 3}) GuideSys::inst().SetNetGuideIndex(9, explanation);
    // Lets the new guide indexes arrive before the user data is requested below. A request made
    // too early could still bring back the old ones.
    game.run(0.5);
    GuideSys::inst().Forget();
    CG_User_Data_Rqst().Send(0);
    game.run(0.5);
    TaskSys::inst().ShowTaskByView(type);
    // Comes last, so that popups which turn up while the page opens are out of the way when the
    // caller taps on it.
    game.closePopups();
}

static std::function<void(TestGame&)> pageAfterCommands(const std::vector<std::string>& commands, E_TaskViewType type) {
    return [=](TestGame& game) {
        // Sends the commands one by one, in the order given. With an empty list just the wait and
        // the page remain.
        for (const std::string& command : commands) game.runDebugCommands({command});
        game.run(1);
        openTasksPage(game, type);
    };
}

// Completes all tasks and waits for the next day, which brings new ones.
static void completeAllTasks(TestGame& game) {
    TaskDataProx& board = TaskDataProx::inst();
    // A copy, because the board's own list may change while the loop completes and rewards its
    // tasks.
    const std::vector<Task> tasks = board.GetTaskData().taskList;
    for (size_t i = 0; i < tasks.size(); ++i) {
        // The command counts tasks from 1 and the list from 0, so the first task is "task 1".
        game.runDebugCommands({"task " + std::to_string(i + 1)});
        board.RewardEvent(tasks[i].taskId);
        game.run(0.5);
    }
    // Runs once with 0 in place of a task's id, after each task in the list has had its own call.
    board.RewardEvent(0);
    game.run(0.5);
    game.runDebugCommands({"time 86400"});
    game.closePopups();
}

static void takeReward(TestGame& game, const std::string& button) {
    game.tap(button);
    game.run(2);
    // The skip button is not there for every chest, so it is tapped only if it shows. The OK
    // button is needed in both cases and is waited for.
    if (game.shows("OpenBoxView/skipBtn")) game.tap("OpenBoxView/skipBtn");
    game.waitFor("OpenBoxView/okBtn", 10);
    game.run(1);
    // Returns right after the tap. A caller that goes on to tap something else has to wait for the
    // window to close, as takeAllTaskRewards does.
    game.tap("OpenBoxView/okBtn");
}

static void takeTaskReward(TestGame& game) {
    openTasksPage(game, E_TaskViewType::Task);
    // Row 1 is the second task. No command here completes it: "task 2" of the "tasks-done" entry
    // does, which stands just before this one in the table.
    takeReward(game, "TaskView/tasklist/1/getbtn");
}

static void takeAllTaskRewards(TestGame& game) {
    pageAfterCommands({"task 1", "task 4"}, E_TaskViewType::Task)(game);  // only subscribers have the fourth
    // Leaves out row 1, which takeTaskReward has collected. Rows 0 and 3 are completed by the
    // commands above, row 2 by "task 3" of "tasks-done".
    for (const int row : {0, 2, 3}) {
        const std::string button = "TaskView/tasklist/" + std::to_string(row) + "/getbtn";
        // A row without a button has nothing to collect or does not exist, like the fourth row of
        // a player who is no subscriber.
        if (!game.shows(button)) continue;
        // Scrolls the row into view so that the tap can reach it. The list must exist at this
        // point, since a button inside it has just been found.
        static_cast<ui::List*>(game.find("TaskView/tasklist"))->scrollToView(row);
        takeReward(game, button);
        game.run(2);
    }
}

// Takes the chest for completing all tasks. The previous screenshot has completed them.
static void takeTaskChest(TestGame& game) {
    openTasksPage(game, E_TaskViewType::Task);
    takeReward(game, "TaskView/getall_btn");
}

// Shows the progress of a task, as after a fight.
static void showTaskProgress(TestGame& game) {
    game.closePopups();
    game.runDebugCommands({"task 1"});
    game.waitFor("TaskStatusChangeView", 10);
}

// Shows the fourth task of subscribers.
static void showFourthTask(TestGame& game) {
    openTasksPage(game, E_TaskViewType::Task);
    // Adds the task to the client's list only, with default values for all but its first field.
    TaskDataProx::inst().GetTaskData().taskList.push_back({309});
    // Leaving the page for the other tab and coming back makes it show the list with the added
    // task.
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Activity);
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Task);
}

// Replaces a task twice: the first time is free, the second costs gems.
static void replaceTaskTwice(TestGame& game) {
    // Moves on to a new day first, so that there are fresh tasks to replace.
    completeAllTasks(game);
    openTasksPage(game, E_TaskViewType::Task);
    game.tap("TaskView/tasklist/1/refreshbtn");
    game.run(2);
    // The second replacement has a button of its own, which the wait above gives time to appear.
    game.tap("TaskView/tasklist/1/adRefreshbtn");
}

// Shows the achievements, including those that the shop sells.
static void showAchievements(TestGame& game) {
    ShopProxy::inst().GetShopData();
    game.run(1);
    BattleMainSys::inst().ShowAchievementView();
}

static void takeAchievementReward(TestGame& game) {
    // The commands run before the view opens, so that it already finds rewards to collect when row
    // 1 is tapped.
    game.runDebugCommands({"deed 1", "deed 5", "deed 7", "levelgifts 1"});
    BattleMainSys::inst().ShowAchievementView();
    game.run(1);
    game.tap("AchieveView/achievelist/1/lq_btn");
}

static const FeatureWindows tasks({"coin 125206", "gem 500", "cup 300"},
                                  {
                                      {"tasks", pageAfterCommands({}, E_TaskViewType::Task)},
                                      {"tasks-progress", showTaskProgress, 1.8},
                                      {"tasks-four", showFourthTask},
                                      {"tasks-change", replaceTaskTwice},
                                      {"tasks-done", pageAfterCommands({"task 2", "task 3"}, E_TaskViewType::Task)},
                                      {"tasks-reward-flies", takeTaskReward, 0.4},
                                      {"tasks-all-done", takeAllTaskRewards},
                                      {"tasks-wait", takeTaskChest},
                                      {"tasks-today",
                                       pageAfterCommands({"today 1", "today 2", "today 3"}, E_TaskViewType::Activity)},
                                      {"achievements", showAchievements},
                                      {"achievement-collected", takeAchievementReward, 0.6},
                                  });
