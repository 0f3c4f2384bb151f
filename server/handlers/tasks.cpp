// The notice board: three small jobs at a time, each with a sign. Three signs open the task chest, and some hours later
// there are new jobs.
#include "common/messages/tasks.h"

#include <algorithm>
#include <cstdlib>

#include "server/goals.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/handlers/subscriptions.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter tasksAtATime{50301}, tasksOfSubscribers{11009}, hoursToNewTasks{50302},
    freeTaskChanges{50303}, priceOfATask{10011}, priceOfAnHour{30002}, rankOfExpeditions{90};

namespace {
struct TaskBook {
    std::vector<Task> tasks;
    int newAt = 0;             // Unix second at which new ones come; 0: there is still something to do
    int day = 0, changed = 0;  // for nothing, on that day
    FIELDS(TaskBook, tasks, newAt, day, changed)
};
}  // namespace

static constexpr const char* taskTable = "task_mobile";

// By the column `target`.
static constexpr struct {
    int target;
    Goal goal;
} taskGoals[] = {{1, Goal::Win},        {2, Goal::Fight},       {4, Goal::LevelUp},    {5, Goal::Chest},
                 {6, Goal::LongLine},   {7, Goal::Skill},       {8, Goal::RivalHero},  {9, Goal::BaseDamage},
                 {11, Goal::GreenHero}, {12, Goal::RedHero},    {13, Goal::BlueHero},  {14, Goal::YellowHero},
                 {15, Goal::Gold},      {16, Goal::Expedition}, {17, Goal::FreeChest}, {18, Goal::FriendlyFight}};

static bool canDo(Context& context, const Player& player, int target) {
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.target == target; });
    if (row == std::end(taskGoals) || !canBeReached(row->goal)) return false;
    return row->goal != Goal::Expedition || player.rankMax >= context.tables.parameter(rankOfExpeditions);
}

// Another kind than those that hang there. 0: there is none.
static int drawTask(Context& context, const Player& player, int sign, const std::vector<Task>& there) {
    const auto number = [&](int task, const char* column) { return context.tables.number(taskTable, task, column); };
    std::vector<int> tasks;
    if (const Tables::Table* table = context.tables.find(taskTable))
        for (const auto& [id, cells] : table->rows) {
            const int target = number(id, "target");
            const bool isThere =
                std::ranges::any_of(there, [&](const Task& one) { return number(one.taskId, "target") == target; });
            if (number(id, "type") == sign && !isThere && canDo(context, player, target)) tasks.push_back(id);
        }
    return tasks.empty() ? 0 : tasks[context.world.chance() % tasks.size()];
}

static void fillBoard(Context& context, const Player& player, std::vector<Task>& tasks) {
    bool isPrivileged = false;
    AskPrivilege::run(context, player, isPrivileged);
    const int count =
        context.tables.parameter(tasksAtATime) + (isPrivileged ? context.tables.parameter(tasksOfSubscribers) : 0);
    constexpr int signs = 3;
    for (int i = static_cast<int>(tasks.size()); i < count; ++i)
        if (const int task = drawTask(context, player, i % signs + 1, tasks)) tasks.push_back({task});
}

static TaskBook& boardOf(Context& context, const Player& player) {
    TaskBook& book = context.book<TaskBook>(player.id);
    if (context.isNewDay(book.day)) book.changed = 0;
    const bool isWaitOver = book.newAt != 0 && context.seconds() >= book.newAt;
    if (!book.tasks.empty() && !isWaitOver) return book;
    book.newAt = 0;
    book.tasks.clear();
    fillBoard(context, player, book.tasks);
    return book;
}

static bool isChangeFree(Context& context, const TaskBook& book) {
    return book.changed < context.tables.parameter(freeTaskChanges);
}

static void showBoard(Context& context, const TaskBook& book, GC_Task_Data_Rspd& reply) {
    reply.acceptTime = book.newAt == 0 ? 0 : book.newAt - context.seconds();
    reply.refreshTime = isChangeFree(context, book) ? 0 : context.secondsToNextDay();
    reply.taskList = book.tasks;
}

static void tellTasks(Context& context) {
    const TaskBook& book = boardOf(context, *context.player);
    showBoard(context, book, context.reply<GC_Task_Data_Rspd>());
}
static const AtLogin tasksAtLogin{&tellTasks, 1};

static void sendTasks(Context& context, const CG_Task_Data_Rqst& request) {
    tellTasks(context);
}
static const Handles<&sendTasks> taskData;

// At once, unless all are done: then the chest doesn't wait for one more.
static void addTaskOfFavours(Context& context, const Player& player) {
    TaskBook& book = boardOf(context, player);
    const auto isTaken = [](const Task& task) { return task.taskStatus == ETaskStatus::Rewarded; };
    if (std::ranges::all_of(book.tasks, isTaken)) return;
    fillBoard(context, player, book.tasks);
    showBoard(context, book, context.pushTo<GC_Task_Data_Rspd>(player.id));
}
static const AtFavours taskOfFavours{&addTaskOfFavours};

static void countForTasks(Context& context, Player& player, Goal goal, int by) {
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.goal == goal; });
    if (row == std::end(taskGoals) || isResident(player.id)) return;
    for (Task& task : boardOf(context, player).tasks) {
        if (task.taskStatus != ETaskStatus::Doing) continue;
        if (context.tables.number(taskTable, task.taskId, "target") != row->target) continue;
        const int sum = context.tables.number(taskTable, task.taskId, "sum");
        task.taskSum = std::min(task.taskSum + by, sum);
        if (task.taskSum == sum) task.taskStatus = ETaskStatus::Achieved;
        context.pushTo<GC_Task_Change_Rspd>(player.id).task = task;
    }
}
static const AtGoal taskProgress{&countForTasks};

// ---- another one in its place

static Task* taskToChange(TaskBook& book, int taskId) {
    const auto task = std::ranges::find(book.tasks, taskId, &Task::taskId);
    return task != book.tasks.end() && task->taskStatus == ETaskStatus::Doing ? &*task : nullptr;
}

static void changeTask(Context& context, const CG_Task_Refresh_Rqst& request) {
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<GC_Task_Refresh_Rspd>(code, why); };
    TaskBook& book = boardOf(context, *context.player);
    Task* task = taskToChange(book, request.taskId);
    const int sign = context.tables.number(taskTable, request.taskId, "type");
    const int next = task ? drawTask(context, *context.player, sign, book.tasks) : 0;
    if (next == 0) return refuse(EServerError::Refused, "This task can't be changed");
    const bool isFree = isChangeFree(context, book);
    // Nobody pays who wasn't asked.
    if (!isFree && request.useGem != 1) return refuse(EServerError::Refused, "No free change left today");
    if (!isFree && !context.change(Amount::Gem, -context.tables.parameter(priceOfATask)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    if (isFree) ++book.changed;
    *task = {next};
    tellTasks(context);
    context.reply<GC_Task_Refresh_Rspd>().taskId = request.taskId;
}
static const Handles<&changeTask> taskChange;

static void changeForAdvert(Context& context, const CG_Ad_End_Rqst& request) {
    if (request.adType != EAdType::TaskRefresh) return;
    const int taskId = std::atoi(request.fightId.c_str());
    TaskBook& book = boardOf(context, *context.player);
    Task* task = taskToChange(book, taskId);
    const int sign = context.tables.number(taskTable, taskId, "type");
    if (const int next = task ? drawTask(context, *context.player, sign, book.tasks) : 0) *task = {next};
    tellTasks(context);
}
static const AtAdvertFor taskAdvert{&changeForAdvert};

static void tellTaskAdverts(Context& context, GC_User_Data_Rspd& data) {
    data.adTaskRefreshCount = advertsLeft(context, context.player->id, EAdType::TaskRefresh);
}
static const PlayerDataPart taskAdverts{&tellTaskAdverts};

// ---- what they bring

static void openTaskChest(Context& context) {
    TaskBook& book = boardOf(context, *context.player);
    const auto isTaken = [](const Task& task) { return task.taskStatus == ETaskStatus::Rewarded; };
    if (book.newAt != 0 || !std::ranges::all_of(book.tasks, isTaken)) {
        context.refuse<GC_Task_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
        return;
    }
    book.newAt = context.seconds() + context.tables.parameter(hoursToNewTasks) * 3600;
    GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
    const int chest = context.tables.number("rank_mobile", context.player->rank, "task_chest");
    reply.itemList = reward(context, *context.player, chest).items;
}

static void collectTask(Context& context, const CG_Task_Reward_Rqst& request) {
    if (request.taskId == 0) return openTaskChest(context);
    std::vector<Task>& tasks = boardOf(context, *context.player).tasks;
    const auto task = std::ranges::find(tasks, request.taskId, &Task::taskId);
    if (task == tasks.end() || task->taskStatus != ETaskStatus::Achieved) {
        context.refuse<GC_Task_Reward_Rspd>(EServerError::Refused, "There is nothing to collect").taskId =
            request.taskId;
        return;
    }
    task->taskStatus = ETaskStatus::Rewarded;
    GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
    reply.taskId = request.taskId;
    const int league = context.tables.number("rank_mobile", context.player->rank, "group");
    const int gifts = league * 10 + context.tables.number(taskTable, request.taskId, "type");
    reply.itemList = reward(context, *context.player, goodsIn(context, "task_gifts", gifts)).items;
}
static const Handles<&collectTask> taskReward;

static void endWait(Context& context, const CG_Task_Reset_Rqst& request) {
    TaskBook& book = boardOf(context, *context.player);
    const int left = book.newAt - context.seconds();
    if (left > 0 && !context.change(Amount::Gem, -context.tables.parameter(priceOfAnHour) * (left / 3600 + 1))) {
        context.refuse<GC_Task_Reset_Rspd>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    // Who asks a moment too late has them already, and pays nothing.
    if (left > 0) book.newAt = context.seconds();
    context.reply<GC_Task_Reset_Rspd>();
}
static const Handles<&endWait> taskReset;

// "task 2" does the second one.
static void finishTask(Context& context, const std::string& name, int place, bool& known) {
    if (name != "task") return;
    std::vector<Task>& tasks = boardOf(context, *context.player).tasks;
    if (place < 1 || place > static_cast<int>(tasks.size())) return;
    const int target = context.tables.number(taskTable, tasks[static_cast<size_t>(place) - 1].taskId, "target");
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.target == target; });
    countForTasks(context, *context.player, row->goal, 1000);
    known = true;
}
static const DebugCommand taskCommand{&finishTask};

}  // namespace server
