/*
 * Mirrors the server's daily tasks, points and gifts in data, from which the task window draws its
 * tab. A data reply replaces everything, a reward reply replaces the gifts, and a change reply
 * updates the points and one task and then unlocks gifts locally. Both list setters join the
 * server's entries with their config rows, so later code can use cfg without a null check. Replies
 * with an error leave data as it was.
 */
#include "client/tasks/activity_task_proxy.h"

#include <algorithm>

#include "client/config/task_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/net/net_manager.h"

void ActivityTaskProxy::OnEnter() {
    PATCHABLE(ActivityTaskProxy::OnEnter);
    m_listening.to(this, &ActivityTaskProxy::DailyTaskDataRspd);
    m_listening.to(this, &ActivityTaskProxy::DailyTaskRewardRspd);
    m_listening.to(this, &ActivityTaskProxy::DailyTaskChangeRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ActivityTaskProxy::UpdateRemainTime);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &ActivityTaskProxy::CatchUp);
}

// Also empties rewardList, which keeps CatchUp silent until data has been loaded again.
void ActivityTaskProxy::Forget() {
    PATCHABLE(ActivityTaskProxy::Forget);
    *this = ActivityTaskProxy();
}

void ActivityTaskProxy::DailyTaskDataRqst(int cd) {
    PATCHABLE(ActivityTaskProxy::DailyTaskDataRqst, cd);
    CG_DailyTask_Data_Rqst().Send(cd);
}

void ActivityTaskProxy::DailyTaskRewardRqst(int giftId) {
    PATCHABLE(ActivityTaskProxy::DailyTaskRewardRqst, giftId);
    CG_DailyTask_Reward_Rqst{.giftId = giftId}.Send(0);
}

void ActivityTaskProxy::CatchUp() {
    PATCHABLE(ActivityTaskProxy::CatchUp);
    // Asks again only if data had been loaded before; otherwise the first request is left to the
    // tab.
    if (!data.rewardList.empty()) DailyTaskDataRqst(0);
}

void ActivityTaskProxy::UpdateRemainTime() {
    PATCHABLE(ActivityTaskProxy::UpdateRemainTime);
    // Sends one request, at the step from 1 to 0. A counter that is already 0 stays there until a
    // data reply sets it, so neither unloaded data nor a pending reply causes a request on each
    // tick.
    if (data.refreshRemainTime > 0 && --data.refreshRemainTime == 0) DailyTaskDataRqst(0);
}

void ActivityTaskProxy::SetActivityTaskList(const std::vector<DailyTask>& tasks) {
    PATCHABLE(ActivityTaskProxy::SetActivityTaskList, tasks);
    data.taskList.clear();
    for (const DailyTask& task : tasks)
        if (const ActivityTaskConfig* row = ActivityTaskConfigManager::Instance().GetConfig(task.taskId))
            data.taskList.push_back({task.taskId, task.taskSum, task.taskStatus, row});
    // Status 0 sorts before 1, so finished tasks sink to the end. The stable sort keeps the given
    // order within each group.
    std::ranges::stable_sort(data.taskList, {}, &ActivityTaskItemData::status);
}

void ActivityTaskProxy::SetActivityTaskRewardList(const std::vector<DailyTaskGift>& gifts) {
    PATCHABLE(ActivityTaskProxy::SetActivityTaskRewardList, gifts);
    data.rewardList.clear();
    for (const DailyTaskGift& gift : gifts)
        if (const ActivityGiftConfig* row = ActivityGiftConfigManager::Instance().GetConfig(gift.giftId))
            data.rewardList.push_back({gift.giftId, gift.giftStatus, row});
    // Must be recounted whenever a gift's status changes, because RedPoint returns this stored
    // number.
    data.redPoint = static_cast<int>(std::ranges::count(data.rewardList, 1, &ActivityTaskRewardData::status));
}

// Unlocks the gifts for which the player now has enough points.
void ActivityTaskProxy::UpdateActivityTaskRewardList() {
    PATCHABLE(ActivityTaskProxy::UpdateActivityTaskRewardList);
    for (ActivityTaskRewardData& gift : data.rewardList)
        if (gift.status == 0 && data.value >= gift.cfg->value) gift.status = 1;
    data.redPoint = static_cast<int>(std::ranges::count(data.rewardList, 1, &ActivityTaskRewardData::status));
}

void ActivityTaskProxy::DailyTaskDataRspd(const GC_DailyTask_Data_Rspd& reply) {
    PATCHABLE(ActivityTaskProxy::DailyTaskDataRspd, reply);
    if (reply.errorCode != 0) return;
    data.refreshRemainTime = reply.nextRefreshTime;
    data.value = reply.value;
    SetActivityTaskList(reply.taskList);
    SetActivityTaskRewardList(reply.giftList);
}

void ActivityTaskProxy::DailyTaskRewardRspd(const GC_DailyTask_Reward_Rspd& reply) {
    PATCHABLE(ActivityTaskProxy::DailyTaskRewardRspd, reply);
    // The reply carries the gift list itself, so no further data request is needed.
    if (reply.errorCode == 0) SetActivityTaskRewardList(reply.giftList);
}

void ActivityTaskProxy::DailyTaskChangeRspd(const GC_DailyTask_Change_Rspd& reply) {
    PATCHABLE(ActivityTaskProxy::DailyTaskChangeRspd, reply);
    if (reply.errorCode != 0) return;
    data.value = reply.value;
    // Works on a separate list, because SetActivityTaskList clears data.taskList before it fills
    // it again. Going through that method also repeats the config lookup and the sorting, so a
    // task that was just finished moves down.
    std::vector<DailyTask> tasks;
    for (const ActivityTaskItemData& known : data.taskList) tasks.push_back({known.taskId, known.status, known.value});
    const auto known = std::ranges::find(tasks, reply.task.taskId, &DailyTask::taskId);
    // A task that wasn't listed yet is added.
    if (known == tasks.end())
        tasks.push_back(reply.task);
    else
        *known = reply.task;
    SetActivityTaskList(tasks);
    // Needs the new data.value, which is set above.
    UpdateActivityTaskRewardList();
}
