#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/shop/shop_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "common/messages/player.h"
#include "engine/toolkit/ui.h"
#include "tools/windows/windows.h"

static void page(Practice& game, E_TaskViewType type) {
    // He knows it already.
    for (const int explanation : {2, 3}) GuideSys::inst().SetNetGuideIndex(9, explanation);
    game.run(0.5);
    GuideSys::inst().Forget();
    CG_User_Data_Rqst().Send(0);
    game.run(0.5);
    TaskSys::inst().ShowTaskByView(type);
    game.settle();
}

static std::function<void(Practice&)> after(const std::vector<std::string>& commands, E_TaskViewType type) {
    return [=](Practice& game) {
        for (const std::string& command : commands) game.debug({command});
        game.run(1);
        page(game, type);
    };
}

// Whatever hangs there is done, and the next day brings other ones.
static void takeNewTasks(Practice& game) {
    TaskDataProx& board = TaskDataProx::inst();
    const std::vector<Task> tasks = board.GetTaskData().taskList;
    for (size_t i = 0; i < tasks.size(); ++i) {
        game.debug({"task " + std::to_string(i + 1)});
        board.RewardEvent(tasks[i].taskId);
        game.run(0.5);
    }
    board.RewardEvent(0);
    game.run(0.5);
    game.debug({"time 86400"});
    game.settle();
}

static void takeReward(Practice& game, const std::string& button) {
    game.tap(button);
    game.run(2);
    if (game.shows("OpenBoxView/skipBtn")) game.tap("OpenBoxView/skipBtn");
    game.waitFor([&] { return game.shows("OpenBoxView/okBtn"); }, 10);
    game.run(1);
    game.tap("OpenBoxView/okBtn");
}

static void takeOne(Practice& game) {
    page(game, E_TaskViewType::Task);
    takeReward(game, "TaskView/tasklist/1/getbtn");
}

static void takeAll(Practice& game) {
    after({"task 1", "task 4"}, E_TaskViewType::Task)(game);  // subscribers have the fourth
    for (const int row : {0, 2, 3}) {
        const std::string button = "TaskView/tasklist/" + std::to_string(row) + "/getbtn";
        if (!game.shows(button)) continue;
        static_cast<ui::List*>(game.find("TaskView/tasklist"))->scrollToView(row);
        takeReward(game, button);
        game.run(2);
    }
}

// Of those that the last picture shows.
static void openChest(Practice& game) {
    page(game, E_TaskViewType::Task);
    takeReward(game, "TaskView/getall_btn");
}

// As after a fight.
static void tellProgress(Practice& game) {
    game.settle();
    game.debug({"task 1"});
    game.waitFor([&] { return game.shows("TaskStatusChangeView"); }, 10);
}

// Subscribers have one more.
static void showFour(Practice& game) {
    page(game, E_TaskViewType::Task);
    TaskDataProx::inst().GetTaskData().taskList.push_back({309});
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Activity);
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Task);
}

// For nothing, and then for gems.
static void changeTwice(Practice& game) {
    takeNewTasks(game);
    page(game, E_TaskViewType::Task);
    game.tap("TaskView/tasklist/1/refreshbtn");
    game.run(2);
    game.tap("TaskView/tasklist/1/adRefreshbtn");
}

// With what is for sale among them.
static void showTrophies(Practice& game) {
    ShopProxy::inst().GetShopData();
    game.run(1);
    BattleMainSys::inst().ShowAchievementView();
}

static void collectDeed(Practice& game) {
    game.debug({"deed 1", "deed 5", "deed 7", "levelgifts 1"});
    BattleMainSys::inst().ShowAchievementView();
    game.run(1);
    game.tap("AchieveView/achievelist/1/lq_btn");
}

static const Windows tasks({"coin 125206", "gem 500", "cup 300"},
                           {
                               {"tasks", after({}, E_TaskViewType::Task)},
                               {"tasks-progress", tellProgress, 1.8},
                               {"tasks-four", showFour},
                               {"tasks-change", changeTwice},
                               {"tasks-done", after({"task 2", "task 3"}, E_TaskViewType::Task)},
                               {"tasks-sign-flies", takeOne, 0.4},
                               {"tasks-all-done", takeAll},
                               {"tasks-wait", openChest},
                               {"tasks-today", after({"today 1", "today 2", "today 3"}, E_TaskViewType::Activity)},
                               {"tasks-trophies", showTrophies},
                               {"tasks-trophy-collected", collectDeed, 0.6},
                           });
