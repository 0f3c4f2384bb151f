/*
 * Holds the player's current tasks and the two waiting times that came with them. Instead of
 * counting down, it stores the arrival time and works out the rest on demand. After a reward or a
 * reset it asks for the whole list again, and taskRspd then stores the list and redraws the page.
 * Each tick, AskWhenDue checks whether a waiting time has run out.
 */
#include "client/tasks/task_data_prox.h"

#include <algorithm>

#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/tasks/task_view.h"
#include "client/ui/ui_window_manager.h"

void TaskDataProx::OnEnter() {
    m_listening.to(this, &TaskDataProx::taskRspd);
    m_listening.to(this, &TaskDataProx::RefreshtaskRspd);
    m_listening.to(this, &TaskDataProx::RewardtaskRspd);
    m_listening.to(this, &TaskDataProx::TaskResetRspd);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &TaskDataProx::CatchUp);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &TaskDataProx::AskWhenDue);
}

void TaskDataProx::Forget() {
    *this = TaskDataProx();
}

// With 600 seconds told at server time 1000, 350 are left at 1250, and 0 from 1600 on. A waiting
// time of 0 stays 0.
int TaskDataProx::left(int told) const {
    return static_cast<int>(std::max<int64_t>(told - (TimeUtils::ServerTime() - m_toldAt), 0));
}

bool TaskDataProx::IsChestReady() const {
    // The m_isTold check matters because all_of is true for an empty list, so the chest would look
    // ready before any data came.
    return m_isTold && m_data.acceptTime < 1 && std::ranges::all_of(m_data.taskList, [](const Task& one) {
               return one.taskStatus == ETaskStatus::Rewarded;
           });
}

int TaskDataProx::RedPoint() const {
    // Tests the stored acceptTime, not the time left, so the badge stays off until the new list
    // has really arrived.
    if (m_data.acceptTime > 0) return 0;
    const auto done = std::ranges::count(m_data.taskList, ETaskStatus::Achieved, &Task::taskStatus);
    return IsChestReady() ? 1 : static_cast<int>(done);
}

// Replaces the entry with the same id. An unknown id changes nothing, and the caller has to
// redraw.
void TaskDataProx::ChangeTaskData(const Task& task) {
    for (Task& known : m_data.taskList)
        if (known.taskId == task.taskId) known = task;
}

// ---- Requests

void TaskDataProx::TaskRqstEvent() {
    CG_Task_Data_Rqst().Send(0);
}

void TaskDataProx::CatchUp() {
    if (m_isTold) TaskRqstEvent();
}

// Loads new tasks as soon as they are due, even if no window shows them, because the lobby can report progress only for
// tasks that are loaded.
void TaskDataProx::AskWhenDue() {
    // The stored time must be above 0, since 0 means that there was nothing to wait for. Once due,
    // the condition holds until taskRspd stores new times, so a reply with an error is followed by
    // another request on the next tick.
    const bool areNew = m_data.acceptTime > 0 && TimeToAccept() == 0;
    const bool isChangeFree = m_data.refreshTime > 0 && TimeToRefresh() == 0;
    if (areNew || isChangeFree) TaskRqstEvent();
}

// If a new list of tasks is on its way, asks the player to wait, and returns true.
static bool mustWaitForTasks() {
    return NetManager::inst().MustWaitFor(CG_Task_Data_Rqst::wCmd);
}

void TaskDataProx::RefreshEvent(int taskId, int useGem) {
    if (!mustWaitForTasks()) CG_Task_Refresh_Rqst{.taskId = taskId, .useGem = useGem}.Send(0);
}

void TaskDataProx::RewardEvent(int taskId) {
    // While a new list is on its way, the id on the screen may belong to a task that is about to
    // disappear.
    if (!mustWaitForTasks()) CG_Task_Reward_Rqst{.taskId = taskId}.Send(0);
}

void TaskDataProx::RefreshAllTask() {
    if (!mustWaitForTasks()) CG_Task_Reset_Rqst().Send(0);
}

// ---- Replies

static void refreshPage() {
    if (TaskView* page = uiWindowManager::inst().Showing<TaskView>()) page->RefreshTask();
}

void TaskDataProx::taskRspd(const GC_Task_Data_Rspd& reply) {
    if (reply.errorCode != 0) return;
    m_data = {reply.acceptTime, reply.refreshTime, reply.taskList};
    // Must be set together with the waiting times, because left() measures them from this moment.
    m_toldAt = TimeUtils::ServerTime();
    m_isTold = true;
    refreshPage();
}

void TaskDataProx::RefreshtaskRspd(const GC_Task_Refresh_Rspd& reply) {
    if (reply.errorCode != 0) return;
    playVfxTaskId = reply.taskId;
    MusicManager::inst().PlaySound("MissionChange1");
    refreshPage();
}

void TaskDataProx::RewardtaskRspd(const GC_Task_Reward_Rspd& reply) {
    if (reply.errorCode != 0) return;
    // Set before the request, so that the redraw in taskRspd finds it along with the new list.
    playVfxTaskId = reply.taskId;
    TaskRqstEvent();
}

void TaskDataProx::TaskResetRspd(const GC_Task_Reset_Rspd& reply) {
    if (reply.errorCode == 0) TaskRqstEvent();
}
