// Daily tasks bring points, and a certain number of points brings a gift. Tasks and points are reset at midnight. Gifts
// that the player hasn't collected are then sent by mail.
#include <algorithm>

#include "common/messages/tasks.h"
#include "server/goals.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/residents.h"

namespace server {

namespace {
// The player's daily tasks.
struct ActivityBook {
    // The day to which the other fields belong. They are only valid after resetDailyTasksOnNewDay
    // has compared it with today.
    int day = 0;
    int wins = 0;                  // today's wins; a streak that began yesterday counts only up to this number
    std::vector<DailyTask> begun;  // progress of today's tasks; a task is missing until its goal is first reported
    std::vector<int> taken;        // ids of the collected gifts
    FIELDS(ActivityBook, day, wins, begun, taken)
};
enum DailyTaskStatus { Doing, Done };
// These are worked out anew for each list. Only the ids of collected gifts are stored.
enum DailyTaskGiftStatus { TooEarly, Ready, Taken };
}  // namespace

static constexpr const char *dailyTaskTable = "activitytask_mobile", *dailyTaskGiftTable = "activitygift_mobile";

// Links the rows of the task table to the goals that other features report. An entry without a row
// in the table is passed over by isDailyTaskAvailable.
static constexpr struct {
    int id;
    Goal goal;
} dailyTaskGoals[] = {{1, Goal::Fight},        {2, Goal::Win},         {3, Goal::LevelUp},
                      {4, Goal::RuneBox},      {5, Goal::CopperWheel}, {6, Goal::ExpeditionSent},
                      {7, Goal::Mine},         {8, Goal::CardGiven},   {9, Goal::CardsAsked},
                      {10, Goal::GoldenWheel}, {11, Goal::WinsInARow}};

// The points aren't stored but summed up from the finished tasks, so clearing the tasks also
// clears the points.
static int earnedDailyPoints(Context& context, const ActivityBook& book) {
    int sum = 0;
    for (const DailyTask& task : book.begun)
        if (task.taskStatus == Done) sum += context.tables.number(dailyTaskTable, task.taskId, "point");
    return sum;
}

static std::vector<DailyTaskGift> dailyTaskGifts(Context& context, const ActivityBook& book) {
    std::vector<DailyTaskGift> gifts;
    const int earned = earnedDailyPoints(context, book);
    for (const auto& [id, cells] : context.tables.rows(dailyTaskGiftTable)) {
        const bool isReached = earned >= context.tables.number(dailyTaskGiftTable, id, "value");
        // Taken is checked first, since a collected gift is still within reach of the points. With
        // 30 points, an uncollected gift at 20 is Ready and one at 40 is TooEarly.
        gifts.push_back({id, std::ranges::count(book.taken, id) ? Taken : isReached ? Ready : TooEarly});
    }
    return gifts;
}

static OneItem dailyTaskGiftItem(Context& context, int gift) {
    return {context.tables.number(dailyTaskGiftTable, gift, "item_id"),
            context.tables.number(dailyTaskGiftTable, gift, "item_sum")};
}

// Must run while the book still holds the old day's tasks and collected gifts, because both decide
// which gifts are Ready.
static void mailUnclaimedDailyTaskGifts(Context& context, const Player& player, const ActivityBook& book) {
    constexpr int mailRow = 20;
    std::vector<OneItem> unclaimed;
    for (const DailyTaskGift& gift : dailyTaskGifts(context, book))
        if (gift.giftStatus == Ready) unclaimed.push_back(dailyTaskGiftItem(context, gift.giftId));
    if (!unclaimed.empty()) sendMail(context, player.id, {.row = mailRow, .gifts = unclaimed});
}

// On a new day, mails yesterday's gifts and resets the tasks. Returns whether it did.
static bool resetDailyTasksOnNewDay(Context& context, const Player& player, ActivityBook& book) {
    // This also moves book.day on, so a second call on the same day does nothing and no gift is
    // mailed twice.
    if (!context.advanceToToday(book.day)) return false;
    mailUnclaimedDailyTaskGifts(context, player, book);
    book.wins = 0;
    book.begun.clear();
    book.taken.clear();
    return true;
}

static bool isDailyTaskAvailable(Context& context, const Player& player, int id, Goal goal) {
    return context.tables.hasRow(dailyTaskTable, id) && canReachGoal(goal) &&
           player.rankMax >= context.tables.number(dailyTaskTable, id, "limit");
}

static void pushDailyTasks(Context& context, Player& player) {
    ActivityBook& book = context.editBook<ActivityBook>(player.id);
    // Reset first, or the client would get yesterday's progress with today's countdown.
    resetDailyTasksOnNewDay(context, player, book);
    GC_DailyTask_Data_Rspd& reply = context.pushTo<GC_DailyTask_Data_Rspd>(player.id);
    reply.nextRefreshTime = context.secondsToNextDay();
    for (const auto& [id, goal] : dailyTaskGoals) {
        if (!isDailyTaskAvailable(context, player, id, goal)) continue;
        const auto existing = std::ranges::find(book.begun, id, &DailyTask::taskId);
        // A task without progress is sent as a fresh one, but isn't added to the book.
        reply.taskList.push_back(existing == book.begun.end() ? DailyTask{id} : *existing);
    }
    reply.value = earnedDailyPoints(context, book);
    reply.giftList = dailyTaskGifts(context, book);
}
// Some daily tasks need a certain rank, so a new rank can add tasks.
static void pushDailyTasksAtNewRank(Context& context, Player& player) {
    // Residents have no daily tasks. addDailyTaskProgress leaves them out as well.
    if (!isResident(player.id)) pushDailyTasks(context, player);
}
static const AtNewRank pushDailyTasksAtNewRankHook{&pushDailyTasksAtNewRank};

static void pushOwnDailyTasks(Context& context) {
    pushDailyTasks(context, *context.player);
}
static const AtLogin pushOwnDailyTasksHook{&pushOwnDailyTasks, 1};

static void sendDailyTasks(Context& context, const CG_DailyTask_Data_Rqst& request) {
    pushOwnDailyTasks(context);
}
static const RegisterHandler<&sendDailyTasks> sendDailyTasksHandler;

// Returns whether the task's progress changed. A defeat ends a series of wins, but a finished task stays finished.
static bool advanceDailyTask(Context& context, ActivityBook& book, int id, int amount, Goal goal) {
    // The first report of a goal adds the task to the book, even if its progress stays at 0.
    const auto existing = std::ranges::find(book.begun, id, &DailyTask::taskId);
    DailyTask& task = existing == book.begun.end() ? book.begun.emplace_back(DailyTask{id}) : *existing;
    // Without this, a later defeat would take a finished series of wins back to a lower number,
    // and its points with it.
    if (task.taskStatus == Done) return false;
    const int sum = context.tables.number(dailyTaskTable, id, "sum"), before = task.taskSum;
    // For cumulative goals the amount is added: 3 + 4 with a goal of 5 gives 5. For others the
    // amount is the new state: a streak of 6 with only 2 wins today counts as 2, and a streak of 0
    // resets the progress.
    task.taskSum = std::min(isCumulative(goal) ? before + amount : std::min(amount, book.wins), sum);
    if (task.taskSum == sum) task.taskStatus = Done;
    return task.taskSum != before;
}

static void addDailyTaskProgress(Context& context, Player& player, Goal goal, int amount) {
    const auto isAffected = [&](const auto& row) {
        return row.goal == goal && isDailyTaskAvailable(context, player, row.id, goal);
    };
    // Leaves before the book is opened if no available task has this goal, which spares the work
    // for most reports.
    if (isResident(player.id) || std::ranges::none_of(dailyTaskGoals, isAffected)) return;
    ActivityBook& book = context.editBook<ActivityBook>(player.id);
    const bool isReset = resetDailyTasksOnNewDay(context, player, book);
    // advanceDailyTask limits a streak to this number, so a win has to be reported as Goal::Win
    // before the streak that includes it.
    if (goal == Goal::Win) book.wins += amount;
    for (const auto& row : dailyTaskGoals) {
        // isReset stands last so that the progress is recorded even after a reset. Only the single
        // push is skipped then, because the whole list follows below.
        if (!isAffected(row) || !advanceDailyTask(context, book, row.id, amount, goal) || isReset) continue;
        GC_DailyTask_Change_Rspd& push = context.pushTo<GC_DailyTask_Change_Rspd>(player.id);
        // The search can't fail: advanceDailyTask has found or added this task just before.
        push.task = *std::ranges::find(book.begun, row.id, &DailyTask::taskId);
        push.value = earnedDailyPoints(context, book);
    }
    // The client still shows yesterday's tasks, so a change to one of them wouldn't be enough.
    if (isReset) pushDailyTasks(context, player);
}
static const AtGoalProgress addDailyTaskProgressHook{&addDailyTaskProgress};

static void collectDailyTaskGift(Context& context, const CG_DailyTask_Reward_Rqst& request) {
    ActivityBook& book = context.editBook<ActivityBook>();
    // After midnight, yesterday's gifts have gone out by mail. The reset keeps them from being
    // collected here a second time.
    resetDailyTasksOnNewDay(context, *context.player, book);
    const std::vector<DailyTaskGift> gifts = dailyTaskGifts(context, book);
    const auto gift = std::ranges::find(gifts, request.giftId, &DailyTaskGift::giftId);
    // Covers unknown ids, gifts that need more points and gifts already collected.
    if (gift == gifts.end() || gift->giftStatus != Ready)
        return context.refuse<GC_DailyTask_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
    // Has to come before the reply, whose list is worked out from book.taken.
    book.taken.push_back(request.giftId);
    giveReward(context, *context.player, {dailyTaskGiftItem(context, request.giftId)});
    context.reply<GC_DailyTask_Reward_Rspd>().giftList = dailyTaskGifts(context, book);
}
static const RegisterHandler<&collectDailyTaskGift> collectDailyTaskGiftHandler;

// The debug command "today 2" completes the daily task with id 2.
static void runDailyTaskCommand(Context& context, const std::string& name, int id, bool& isHandled) {
    const auto row = std::ranges::find_if(dailyTaskGoals, [&](const auto& one) { return one.id == id; });
    if (name != "today" || row == std::end(dailyTaskGoals)) return;
    // Otherwise the day's real wins would limit the streak that is reported next.
    if (row->goal == Goal::WinsInARow) context.editBook<ActivityBook>().wins = 100;
    addDailyTaskProgress(context, *context.player, row->goal, 100);
    isHandled = true;
}
static const DebugCommand runDailyTaskCommandHook{&runDailyTaskCommand};

}  // namespace server
