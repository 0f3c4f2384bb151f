// What a player does in a day brings points, and points bring gifts. At midnight all of it begins anew; what he had
// earned and left behind comes by letter.
#include <algorithm>

#include "common/messages/tasks.h"
#include "server/goals.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/residents.h"

namespace server {

namespace {
// Tracks a player's daily tasks and the gifts that their points unlock. Neither the points nor the
// state of a gift is stored: points and giftsOf compute them from the finished tasks and the taken
// gifts in the book. There is no job at midnight here; instead, showing the day, counting progress
// and collecting a gift each call `begins` first, which closes the previous day when a new one has
// come. Progress arrives through the goal hook and is sent as single changes, or as the whole day
// if it has just begun.
struct ActivityBook {
    int day = 0;
    int wins = 0;                  // for those in a row, which may have begun yesterday
    std::vector<DailyTask> begun;  // of the day's tasks
    std::vector<int> taken;        // gifts
    FIELDS(ActivityBook, day, wins, begun, taken)
};
// Plain enums, as their numbers are stored in the book and sent to the client. Keep their order.
enum DailyStatus { Doing, Done };
enum GiftStatus { TooEarly, Ready, Taken };
}  // namespace

static constexpr const char *dailyTable = "activitytask_mobile", *pointsTable = "activitygift_mobile";

static constexpr struct {
    int id;
    Goal goal;
} dailyGoals[] = {{1, Goal::Fight},        {2, Goal::Win},         {3, Goal::LevelUp},
                  {4, Goal::RuneBox},      {5, Goal::CopperWheel}, {6, Goal::ExpeditionSent},
                  {7, Goal::Mine},         {8, Goal::CardGiven},   {9, Goal::CardsAsked},
                  {10, Goal::GoldenWheel}, {11, Goal::WinsInARow}};

// An unfinished task brings nothing: with tasks of 10 and 20 points done and a third at 4 of 5,
// the sum is 30.
static int points(Context& context, const ActivityBook& book) {
    int sum = 0;
    for (const DailyTask& task : book.begun)
        if (task.taskStatus == Done) sum += context.tables.number(dailyTable, task.taskId, "point");
    return sum;
}

static std::vector<DailyTaskGift> giftsOf(Context& context, const ActivityBook& book) {
    std::vector<DailyTaskGift> gifts;
    const int earned = points(context, book);
    if (const Tables::Table* table = context.tables.find(pointsTable))
        for (const auto& [id, cells] : table->rows) {
            const bool isReached = earned >= context.tables.number(pointsTable, id, "value");
            // Look for taken gifts first, since their points are still reached and they would
            // otherwise be Ready again.
            gifts.push_back({id, std::ranges::count(book.taken, id) ? Taken : isReached ? Ready : TooEarly});
        }
    return gifts;
}

static OneItem giftIn(Context& context, int gift) {
    return {context.tables.number(pointsTable, gift, "item_id"), context.tables.number(pointsTable, gift, "item_sum")};
}

static void sendLeftGifts(Context& context, const Player& player, const ActivityBook& book) {
    constexpr int letter = 20;
    std::vector<OneItem> left;
    for (const DailyTaskGift& gift : giftsOf(context, book))
        if (gift.giftStatus == Ready) left.push_back(giftIn(context, gift.giftId));
    if (!left.empty()) post(context, player.id, {.row = letter, .gifts = left});
}

// Whether a new day has begun since he was seen.
static bool begins(Context& context, const Player& player, ActivityBook& book) {
    if (!context.isNewDay(book.day)) return false;
    // Must come before the book is cleared, because the unclaimed gifts are computed from the old
    // tasks and the list of taken ones.
    sendLeftGifts(context, player, book);
    book.wins = 0;
    book.begun.clear();
    book.taken.clear();
    return true;
}

// Compares the highest rank, so a task once unlocked stays available after a loss of rank.
static bool isGiven(Context& context, const Player& player, int id, Goal goal) {
    return context.tables.hasRow(dailyTable, id) && canBeReached(goal) &&
           player.rankMax >= context.tables.number(dailyTable, id, "limit");
}

static void tellDay(Context& context, Player& player) {
    ActivityBook& book = context.book<ActivityBook>(player.id);
    begins(context, player, book);
    GC_DailyTask_Data_Rspd& reply = context.pushTo<GC_DailyTask_Data_Rspd>(player.id);
    reply.nextRefreshTime = context.secondsToNextDay();
    for (const auto& [id, goal] : dailyGoals) {
        if (!isGiven(context, player, id, goal)) continue;
        const auto known = std::ranges::find(book.begun, id, &DailyTask::taskId);
        // Tasks without progress are shown as new ones but not stored; countTask adds them to the
        // book when they first count.
        reply.taskList.push_back(known == book.begun.end() ? DailyTask{id} : *known);
    }
    reply.value = points(context, book);
    reply.giftList = giftsOf(context, book);
}
// A new rank brings more to do.
static void showMore(Context& context, Player& player) {
    if (!isResident(player.id)) tellDay(context, player);
}
static const AtNewRank moreToDo{&showMore};

static void tellHisDay(Context& context) {
    tellDay(context, *context.player);
}
static const AtLogin dayAtLogin{&tellHisDay, 1};

static void sendDay(Context& context, const CG_DailyTask_Data_Rqst& request) {
    tellHisDay(context);
}
static const Handles<&sendDay> dayData;

// Whether it has come further.
static bool countTask(Context& context, ActivityBook& book, int id, int by, Goal goal) {
    const auto known = std::ranges::find(book.begun, id, &DailyTask::taskId);
    DailyTask& task = known == book.begun.end() ? book.begun.emplace_back(DailyTask{id}) : *known;
    if (task.taskStatus == Done) return false;
    const int sum = context.tables.number(dailyTable, id, "sum"), before = task.taskSum;
    // Progress that adds up is capped: 3 plus 4 with a sum of 5 gives 5. Otherwise `by` is the
    // value reached, limited to the wins counted today, so a streak of 6 with 2 wins today counts
    // as 2.
    const int reached = std::min(addsUp(goal) ? before + by : std::min(by, book.wins), sum);
    // A new, shorter streak doesn't lower what was reached before.
    task.taskSum = std::max(before, reached);
    if (task.taskSum == sum) task.taskStatus = Done;
    return task.taskSum > before;
}

static void countForToday(Context& context, Player& player, Goal goal, int by) {
    const auto counts = [&](const auto& row) { return row.goal == goal && isGiven(context, player, row.id, goal); };
    // Leaves before the book is opened, so goals without a task for this player don't start the
    // new day.
    if (isResident(player.id) || std::ranges::none_of(dailyGoals, counts)) return;
    ActivityBook& book = context.book<ActivityBook>(player.id);
    const bool isNews = begins(context, player, book);
    // Raise this before the loop, as countTask limits streaks by it.
    if (goal == Goal::Win) book.wins += by;
    for (const auto& row : dailyGoals) {
        // `isNews` stands last so that countTask still runs on a new day. Just the single push is
        // skipped then, since tellDay sends everything below.
        if (!counts(row) || !countTask(context, book, row.id, by, goal) || isNews) continue;
        GC_DailyTask_Change_Rspd& push = context.pushTo<GC_DailyTask_Change_Rspd>(player.id);
        // Search again, because countTask may have added the task to the vector.
        push.task = *std::ranges::find(book.begun, row.id, &DailyTask::taskId);
        push.value = points(context, book);
    }
    if (isNews) tellDay(context, player);
}
static const AtGoal dayProgress{&countForToday};

static void collectPoints(Context& context, const CG_DailyTask_Reward_Rqst& request) {
    ActivityBook& book = context.book<ActivityBook>();
    // Gifts left from yesterday go out by letter here, so the check below sees the new day's
    // points and can't pay them a second time.
    begins(context, *context.player, book);
    const std::vector<DailyTaskGift> gifts = giftsOf(context, book);
    const auto gift = std::ranges::find(gifts, request.giftId, &DailyTaskGift::giftId);
    if (gift == gifts.end() || gift->giftStatus != Ready) {
        context.refuse<GC_DailyTask_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
        return;
    }
    // Record the gift before building the reply, whose list then shows it as Taken.
    book.taken.push_back(request.giftId);
    reward(context, *context.player, {giftIn(context, request.giftId)});
    context.reply<GC_DailyTask_Reward_Rspd>().giftList = giftsOf(context, book);
}
static const Handles<&collectPoints> pointReward;

// "today 2" does that task of the day.
static void finishDaily(Context& context, const std::string& name, int id, bool& known) {
    const auto row = std::ranges::find_if(dailyGoals, [&](const auto& one) { return one.id == id; });
    if (name != "today" || row == std::end(dailyGoals)) return;
    // Without enough wins today, countTask would hold the streak below its goal.
    if (row->goal == Goal::WinsInARow) context.book<ActivityBook>().wins = 100;
    countForToday(context, *context.player, row->goal, 100);
    known = true;
}
static const DebugCommand dailyCommand{&finishDaily};

}  // namespace server
