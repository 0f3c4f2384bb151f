// Players have three tasks at a time. After the last one, they can open the task chest, and later get new tasks.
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

static constexpr Parameter taskCount{50301}, extraTasksForSubscribers{11009}, hoursUntilNewTasks{50302},
    freeTaskChangesPerDay{50303}, taskChangePrice{10011}, gemsPerHourOfWaiting{30002}, expeditionRank{90};

namespace {
// A player's tasks and the wait for the next ones. While `newAt` isn't 0, the chest has been
// opened and the old, claimed tasks stay in the list.
struct TaskBook {
    std::vector<Task> tasks;
    int newAt = 0;             // Unix second at which new tasks come; 0 before the task chest is opened
    int day = 0, changed = 0;  // free changes used on `day`
    FIELDS(TaskBook, tasks, newAt, day, changed)
};
}  // namespace

static constexpr const char* taskTable = "task_mobile";

// The goal for each value of the column "target".
static constexpr struct {
    int target;
    Goal goal;
} taskGoals[] = {{1, Goal::Win},        {2, Goal::Fight},       {4, Goal::LevelUp},    {5, Goal::Chest},
                 {6, Goal::LongLine},   {7, Goal::Skill},       {8, Goal::RivalHero},  {9, Goal::BaseDamage},
                 {11, Goal::GreenHero}, {12, Goal::RedHero},    {13, Goal::BlueHero},  {14, Goal::YellowHero},
                 {15, Goal::Gold},      {16, Goal::Expedition}, {17, Goal::FreeChest}, {18, Goal::FriendlyFight}};

// A target without an entry in taskGoals could never make progress, so tasks with it aren't given
// out. Expeditions also need a highest rank of at least `expeditionRank`.
static bool canGetTask(Context& context, const Player& player, int target) {
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.target == target; });
    if (row == std::end(taskGoals) || !canReachGoal(row->goal)) return false;
    return row->goal != Goal::Expedition || player.rankMax >= context.tables.parameter(expeditionRank);
}

// Draws a task of this type with another goal than the other tasks. Returns 0 if there is none.
static int drawTask(Context& context, const Player& player, int type, const std::vector<Task>& others) {
    const auto number = [&](int task, const char* column) { return context.tables.number(taskTable, task, column); };
    std::vector<int> tasks;
    for (const auto& [id, cells] : context.tables.rows(taskTable)) {
        // Tasks are compared by target and not by id, because two rows with the same target would
        // progress together.
        const int target = number(id, "target");
        const bool isRepeated =
            std::ranges::any_of(others, [&](const Task& one) { return number(one.taskId, "target") == target; });
        if (number(id, "type") == type && !isRepeated && canGetTask(context, player, target)) tasks.push_back(id);
    }
    // The check for an empty list also prevents a division by zero.
    return tasks.empty() ? 0 : tasks[context.serverState.random() % tasks.size()];
}

static void addMissingTasks(Context& context, const Player& player, std::vector<Task>& tasks) {
    const int count = context.tables.parameter(taskCount) +
                      (isSubscriber(context, player.id) ? context.tables.parameter(extraTasksForSubscribers) : 0);
    constexpr int typeCount = 3;
    // The types rotate with the position: positions 0, 1 and 2 get types 1, 2 and 3, and position
    // 3 gets type 1 again. Existing tasks are kept, since the loop starts after them. If no task
    // of a type is left, the position is skipped and the list stays shorter.
    for (int i = static_cast<int>(tasks.size()); i < count; ++i)
        if (const int task = drawTask(context, player, i % typeCount + 1, tasks)) tasks.push_back({task});
}

// Brings the book up to date when it is used, so no job has to run when the wait ends. Handlers
// must get the book through this function, or they could work with yesterday's count of changes or
// with tasks that are already due for replacement.
static TaskBook& updateTaskBook(Context& context, const Player& player) {
    TaskBook& book = context.editBook<TaskBook>(player.id);
    if (context.advanceToToday(book.day)) book.changed = 0;
    const bool areNewTasksDue = book.newAt != 0 && context.seconds() >= book.newAt;
    // An empty list belongs to a player who has had no tasks yet, and is filled at once.
    if (!book.tasks.empty() && !areNewTasksDue) return book;
    // Back to 0, so that the chest of the new tasks can be opened.
    book.newAt = 0;
    book.tasks.clear();
    addMissingTasks(context, player, book.tasks);
    return book;
}

static bool isTaskChangeFree(Context& context, const TaskBook& book) {
    return book.changed < context.tables.parameter(freeTaskChangesPerDay);
}

// The book must come from updateTaskBook, which clears a `newAt` that has passed; otherwise the
// remaining time could be negative. `refreshTime` is 0 while a free change is left, and then
// counts down to the next day.
static void fillTaskData(Context& context, const TaskBook& book, GC_Task_Data_Rspd& reply) {
    reply.acceptTime = book.newAt == 0 ? 0 : book.newAt - context.seconds();
    reply.refreshTime = isTaskChangeFree(context, book) ? 0 : context.secondsToNextDay();
    reply.taskList = book.tasks;
}

static void sendTasks(Context& context) {
    const TaskBook& book = updateTaskBook(context, *context.player);
    fillTaskData(context, book, context.reply<GC_Task_Data_Rspd>());
}
static const AtLogin sendTasksHook{&sendTasks, 1};

static void answerTaskRequest(Context& context, const CG_Task_Data_Rqst& request) {
    sendTasks(context);
}
static const RegisterHandler<&answerTaskRequest> answerTaskRequestHandler;

// New subscribers get one more task immediately, unless all tasks are done: a new task would keep them from opening the
// task chest.
static void addSubscriberTask(Context& context, const Player& player) {
    // deliverBenefits stores the new period before it runs this hook, so the player already counts
    // as a subscriber. If this call draws a whole new list, the extra task is in it, and
    // addMissingTasks finds nothing to add.
    TaskBook& book = updateTaskBook(context, player);
    const auto isClaimed = [](const Task& task) { return task.taskStatus == ETaskStatus::Rewarded; };
    if (std::ranges::all_of(book.tasks, isClaimed)) return;
    addMissingTasks(context, player, book.tasks);
    fillTaskData(context, book, context.pushTo<GC_Task_Data_Rspd>(player.id));
}
static const AtBenefitsBegin addSubscriberTaskHook{&addSubscriberTask};

static void addTaskProgress(Context& context, Player& player, Goal goal, int amount) {
    // Goals that no task uses end here, before the book is loaded.
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.goal == goal; });
    if (row == std::end(taskGoals) || isResident(player.id)) return;
    for (Task& task : updateTaskBook(context, player).tasks) {
        // Finished and claimed tasks are skipped, so they can't go back to an earlier status or be
        // announced again.
        if (task.taskStatus != ETaskStatus::Doing) continue;
        if (context.tables.number(taskTable, task.taskId, "target") != row->target) continue;
        const int sum = context.tables.number(taskTable, task.taskId, "sum");
        // With 8 of 10 done, an amount of 5 gives 10 and not 13. The comparison below relies on
        // this limit.
        task.taskSum = std::min(task.taskSum + amount, sum);
        if (task.taskSum == sum) task.taskStatus = ETaskStatus::Achieved;
        context.pushTo<GC_Task_Change_Rspd>(player.id).task = task;
    }
}
static const AtGoalProgress addTaskProgressHook{&addTaskProgress};

// ---- Changing a task

static Task* findUnfinishedTask(TaskBook& book, int taskId) {
    // The pointer leads into `book.tasks` and is valid only until that vector grows or is
    // refilled. Unknown, finished and claimed tasks all give nullptr.
    const auto task = std::ranges::find(book.tasks, taskId, &Task::taskId);
    return task != book.tasks.end() && task->taskStatus == ETaskStatus::Doing ? &*task : nullptr;
}

static void changeTask(Context& context, const CG_Task_Refresh_Rqst& request) {
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<GC_Task_Refresh_Rspd>(code, why); };
    TaskBook& book = updateTaskBook(context, *context.player);
    Task* task = findUnfinishedTask(book, request.taskId);
    const int type = context.tables.number(taskTable, request.taskId, "type");
    // The old task is still in the list that drawTask compares with, so the new one has the same
    // type but another goal. A result of 0 covers both a task that can't be changed and a lack of
    // alternatives.
    const int next = task ? drawTask(context, *context.player, type, book.tasks) : 0;
    if (next == 0) return refuse(EServerError::Refused, "This task can't be changed");
    const bool isFree = isTaskChangeFree(context, book);
    // The player may have expected a free change, so take no gems without their consent.
    if (!isFree && request.useGem != 1) return refuse(EServerError::Refused, "No free changes left today");
    // This is the last step that can fail, so gems are taken only when a replacement is certain.
    if (!isFree && !context.change(Amount::Gem, -context.tables.parameter(taskChangePrice)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    // Paid changes don't count, and a refused request doesn't use up a free one.
    if (isFree) ++book.changed;
    *task = {next};
    // The client gets the new list before the answer, which names the task that was replaced.
    sendTasks(context);
    context.reply<GC_Task_Refresh_Rspd>().taskId = request.taskId;
}
static const RegisterHandler<&changeTask> changeTaskHandler;

static void changeTaskForAdvert(Context& context, const CG_Ad_End_Rqst& request) {
    if (request.adType != EAdType::TaskRefresh) return;
    // For this type of advert, `fightId` carries the task's id as text. A text that isn't a number
    // gives 0.
    const int taskId = std::atoi(request.fightId.c_str());
    TaskBook& book = updateTaskBook(context, *context.player);
    Task* task = findUnfinishedTask(book, taskId);
    const int type = context.tables.number(taskTable, taskId, "type");
    // A change for an advert costs no gems and leaves the count of free changes alone. If there is
    // nothing to change, the client gets the same list again.
    if (const int next = task ? drawTask(context, *context.player, type, book.tasks) : 0) *task = {next};
    sendTasks(context);
}
static const AtAdvertEndRequest changeTaskForAdvertHook{&changeTaskForAdvert};

static void fillTaskAdvertCount(Context& context, GC_User_Data_Rspd& data) {
    data.adTaskRefreshCount = advertsLeft(context, context.player->id, EAdType::TaskRefresh);
}
static const PlayerDataPart fillTaskAdvertCountPart{&fillTaskAdvertCount};

// ---- Rewards

static void openTaskChest(Context& context) {
    TaskBook& book = updateTaskBook(context, *context.player);
    const auto isClaimed = [](const Task& task) { return task.taskStatus == ETaskStatus::Rewarded; };
    // A `newAt` other than 0 means that this chest has been opened already.
    if (book.newAt != 0 || !std::ranges::all_of(book.tasks, isClaimed))
        return context.refuse<GC_Task_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
    // The claimed tasks stay in place until this time. The first use of updateTaskBook after it
    // draws new ones.
    book.newAt = context.seconds() + context.tables.parameter(hoursUntilNewTasks) * 3600;
    GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
    // The chest depends on the current rank, not on the highest one.
    const int chest = context.tables.number("rank_mobile", context.player->rank, "task_chest");
    reply.itemList = giveReward(context, *context.player, chest).items;
}

static void claimTaskReward(Context& context, const CG_Task_Reward_Rqst& request) {
    // Task id 0 stands for the task chest, for which the client uses the same request.
    if (request.taskId == 0) return openTaskChest(context);
    std::vector<Task>& tasks = updateTaskBook(context, *context.player).tasks;
    const auto task = std::ranges::find(tasks, request.taskId, &Task::taskId);
    if (task == tasks.end() || task->taskStatus != ETaskStatus::Achieved) {
        context.addRefusal<GC_Task_Reward_Rspd>(EServerError::Refused, "There is nothing to collect").taskId =
            request.taskId;
        return;
    }
    // The new status keeps a second request for the same task from passing the check above.
    task->taskStatus = ETaskStatus::Rewarded;
    GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
    reply.taskId = request.taskId;
    const int league = context.tables.number("rank_mobile", context.player->rank, "group");
    // A row id combines league and task type: league 3 and type 2 give row 32. This works while
    // types have a single digit.
    const int giftRow = league * 10 + context.tables.number(taskTable, request.taskId, "type");
    reply.itemList = giveReward(context, *context.player, itemsInRow(context, "task_gifts", giftRow)).items;
}
static const RegisterHandler<&claimTaskReward> claimTaskRewardHandler;

// Ends the wait for gems. Setting `newAt` to the current second makes the tasks due, and the next
// use of updateTaskBook draws them, so this reply doesn't contain them.
static void buyNewTasks(Context& context, const CG_Task_Reset_Rqst& request) {
    TaskBook& book = updateTaskBook(context, *context.player);
    // Before the chest is opened, `newAt` is 0 and this is negative. Then nothing is paid or
    // changed.
    const int secondsLeft = book.newAt - context.seconds();
    // Each hour that has begun is charged: 5400 seconds cost two hours, 3599 cost one, and exactly
    // 3600 cost two.
    if (secondsLeft > 0 &&
        !context.change(Amount::Gem, -context.tables.parameter(gemsPerHourOfWaiting) * (secondsLeft / 3600 + 1)))
        return context.refuse<GC_Task_Reset_Rspd>(EServerError::TooPoor, "Not enough gems");
    // The player pays nothing if the new tasks have come in the meantime.
    if (secondsLeft > 0) book.newAt = context.seconds();
    context.reply<GC_Task_Reset_Rspd>();
}
static const RegisterHandler<&buyNewTasks> buyNewTasksHandler;

// The debug command "task 2" finishes the second task.
static void runTaskCommand(Context& context, const std::string& name, int position, bool& isHandled) {
    if (name != "task") return;
    std::vector<Task>& tasks = updateTaskBook(context, *context.player).tasks;
    // Positions count from 1. For one outside the list, the command stays unhandled.
    if (position < 1 || position > static_cast<int>(tasks.size())) return;
    const int target = context.tables.number(taskTable, tasks[static_cast<size_t>(position) - 1].taskId, "target");
    // The search needs no check for a missing row, as drawTask picks only targets that are in
    // taskGoals.
    const auto row = std::ranges::find_if(taskGoals, [&](const auto& one) { return one.target == target; });
    // addTaskProgress cuts the amount down to what the task needs. A task that is already finished
    // stays unchanged.
    addTaskProgress(context, *context.player, row->goal, 1000);
    isHandled = true;
}
static const DebugCommand runTaskCommandHook{&runTaskCommand};

}  // namespace server
