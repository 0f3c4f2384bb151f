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
struct ActivityBook {
    int day = 0;
    int wins = 0;                  // for those in a row, which may have begun yesterday
    std::vector<DailyTask> begun;  // of the day's tasks
    std::vector<int> taken;        // gifts
    FIELDS(ActivityBook, day, wins, begun, taken)
};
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

static int points(Visit& visit, const ActivityBook& book) {
    int sum = 0;
    for (const DailyTask& task : book.begun)
        if (task.taskStatus == Done) sum += visit.tables.number(dailyTable, task.taskId, "point");
    return sum;
}

static std::vector<DailyTaskGift> giftsOf(Visit& visit, const ActivityBook& book) {
    std::vector<DailyTaskGift> gifts;
    const int earned = points(visit, book);
    if (const Tables::Table* table = visit.tables.find(pointsTable))
        for (const auto& [id, cells] : table->rows) {
            const bool isReached = earned >= visit.tables.number(pointsTable, id, "value");
            gifts.push_back({id, std::ranges::count(book.taken, id) ? Taken : isReached ? Ready : TooEarly});
        }
    return gifts;
}

static OneItem giftIn(Visit& visit, int gift) {
    return {visit.tables.number(pointsTable, gift, "item_id"), visit.tables.number(pointsTable, gift, "item_sum")};
}

static void sendLeftGifts(Visit& visit, const Player& player, const ActivityBook& book) {
    constexpr int letter = 20;
    std::vector<OneItem> left;
    for (const DailyTaskGift& gift : giftsOf(visit, book))
        if (gift.giftStatus == Ready) left.push_back(giftIn(visit, gift.giftId));
    if (!left.empty()) post(visit, player.id, {.row = letter, .gifts = left});
}

// Whether a new day has begun since he was seen.
static bool begins(Visit& visit, const Player& player, ActivityBook& book) {
    if (!visit.isNewDay(book.day)) return false;
    sendLeftGifts(visit, player, book);
    book.wins = 0;
    book.begun.clear();
    book.taken.clear();
    return true;
}

static bool isGiven(Visit& visit, const Player& player, int id, Goal goal) {
    return visit.tables.hasRow(dailyTable, id) && canBeReached(goal) &&
           player.rankMax >= visit.tables.number(dailyTable, id, "limit");
}

static void tellDay(Visit& visit, Player& player) {
    ActivityBook& book = visit.book<ActivityBook>(player.id);
    begins(visit, player, book);
    GC_DailyTask_Data_Rspd& reply = visit.tell<GC_DailyTask_Data_Rspd>(player.id);
    reply.nextRefreshTime = visit.secondsToNextDay();
    for (const auto& [id, goal] : dailyGoals) {
        if (!isGiven(visit, player, id, goal)) continue;
        const auto known = std::ranges::find(book.begun, id, &DailyTask::taskId);
        reply.taskList.push_back(known == book.begun.end() ? DailyTask{id} : *known);
    }
    reply.value = points(visit, book);
    reply.giftList = giftsOf(visit, book);
}
// A new rank brings more to do.
static void showMore(Visit& visit, Player& player) {
    if (!isResident(player.id)) tellDay(visit, player);
}
static const AtNewRank moreToDo{&showMore};

static void tellHisDay(Visit& visit) {
    tellDay(visit, *visit.player);
}
static const AtLogin dayAtLogin{&tellHisDay, 1};

static void sendDay(Visit& visit, const CG_DailyTask_Data_Rqst& request) {
    tellHisDay(visit);
}
static const Handles<&sendDay> dayData;

// Whether it has come further.
static bool countTask(Visit& visit, ActivityBook& book, int id, int by, Goal goal) {
    const auto known = std::ranges::find(book.begun, id, &DailyTask::taskId);
    DailyTask& task = known == book.begun.end() ? book.begun.emplace_back(DailyTask{id}) : *known;
    if (task.taskStatus == Done) return false;
    const int sum = visit.tables.number(dailyTable, id, "sum"), before = task.taskSum;
    const int reached = std::min(addsUp(goal) ? before + by : std::min(by, book.wins), sum);
    task.taskSum = std::max(before, reached);
    if (task.taskSum == sum) task.taskStatus = Done;
    return task.taskSum > before;
}

static void countForToday(Visit& visit, Player& player, Goal goal, int by) {
    const auto counts = [&](const auto& row) { return row.goal == goal && isGiven(visit, player, row.id, goal); };
    if (isResident(player.id) || std::ranges::none_of(dailyGoals, counts)) return;
    ActivityBook& book = visit.book<ActivityBook>(player.id);
    const bool isNews = begins(visit, player, book);
    if (goal == Goal::Win) book.wins += by;
    for (const auto& row : dailyGoals) {
        if (!counts(row) || !countTask(visit, book, row.id, by, goal) || isNews) continue;
        GC_DailyTask_Change_Rspd& push = visit.tell<GC_DailyTask_Change_Rspd>(player.id);
        push.task = *std::ranges::find(book.begun, row.id, &DailyTask::taskId);
        push.value = points(visit, book);
    }
    if (isNews) tellDay(visit, player);
}
static const AtGoal dayProgress{&countForToday};

static void collectPoints(Visit& visit, const CG_DailyTask_Reward_Rqst& request) {
    ActivityBook& book = visit.book<ActivityBook>();
    begins(visit, *visit.player, book);
    const std::vector<DailyTaskGift> gifts = giftsOf(visit, book);
    const auto gift = std::ranges::find(gifts, request.giftId, &DailyTaskGift::giftId);
    if (gift == gifts.end() || gift->giftStatus != Ready) {
        visit.refuse<GC_DailyTask_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
        return;
    }
    book.taken.push_back(request.giftId);
    reward(visit, *visit.player, {giftIn(visit, request.giftId)});
    visit.answer<GC_DailyTask_Reward_Rspd>().giftList = giftsOf(visit, book);
}
static const Handles<&collectPoints> pointReward;

// "today 2" does that task of the day.
static void finishDaily(Visit& visit, const std::string& name, int id, bool& known) {
    const auto row = std::ranges::find_if(dailyGoals, [&](const auto& one) { return one.id == id; });
    if (name != "today" || row == std::end(dailyGoals)) return;
    if (row->goal == Goal::WinsInARow) visit.book<ActivityBook>().wins = 100;
    countForToday(visit, *visit.player, row->goal, 100);
    known = true;
}
static const DebugCommand dailyCommand{&finishDaily};

}  // namespace server
