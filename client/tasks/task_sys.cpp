/*
 * Turns server replies and local progress events about tasks into updates of the task data, the
 * lobby's red dot and the tasks page. Progress takes two steps: TaskItemStatusChange() keeps one
 * piece of news in m_news, and TellProgress(), run by the one-second event, shows it once the
 * lobby is quiet. Handlers reach the tasks page through shownTaskView(), so they redraw it only
 * while it is showing. Some failed replies make the client request the data again.
 */
#include "client/tasks/task_sys.h"

#include "client/activities/activity_proxy.h"
#include "client/config/rank_config.h"
#include "client/config/task_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/guild/guild_gold_view.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_status_change_view.h"
#include "client/tasks/task_view.h"
#include "client/ui/ui_window_manager.h"

void TaskSys::OnEnter() {
    PATCHABLE(TaskSys::OnEnter);
    m_listening.to(this, &TaskSys::TaskRwardRspd);
    m_listening.to(this, &TaskSys::RspdTaskChanged);
    m_listening.to(this, &TaskSys::AdEndRspd);
    // Refused() and DayChanged() are templates, so each reply type needs an instantiation of its
    // own here. GC_Task_Reward_Rspd isn't registered for Refused(), because TaskRwardRspd() passes
    // its reply on itself.
    m_listening.to(this, &TaskSys::Refused<GC_Task_Refresh_Rspd>);
    m_listening.to(this, &TaskSys::Refused<GC_Task_Reset_Rspd>);
    m_listening.to(this, &TaskSys::DayChanged<GC_DailyTask_Data_Rspd>);
    m_listening.to(this, &TaskSys::DayChanged<GC_DailyTask_Reward_Rspd>);
    m_listening.to(this, &TaskSys::DayChanged<GC_DailyTask_Change_Rspd>);
    m_listening.to(GameEventType::EVENT_TASKSTATUSCHANGE, this, &TaskSys::TaskItemStatusChange);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &TaskSys::TellProgress);
}

void TaskSys::Forget() {
    PATCHABLE(TaskSys::Forget);
    m_news.reset();
}

static TaskView* shownTaskView() {
    return uiWindowManager::inst().Showing<TaskView>();
}

void TaskSys::ShowTaskByView(E_TaskViewType type) {
    PATCHABLE(TaskSys::ShowTaskByView, type);
    MainView::Open(E_MainViewRelevanceView::TASK);
    // The lobby has to open the page first. While the page isn't showing, there is nothing to
    // switch and `type` has no effect.
    if (TaskView* tasks = shownTaskView()) tasks->ShowViewType(type);
}

// ---- Progress

void TaskSys::TaskItemStatusChange(int taskID, int newValue, int oldValue) {
    PATCHABLE(TaskSys::TaskItemStatusChange, taskID, newValue, oldValue);
    const auto isDone = [](const Progress& one) {
        // Without a config row the goal is unknown, so the task counts as unfinished.
        const taskConfig* row = TaskconfigManager::Instance().GetConfig(one.task);
        return row && one.to >= row->Sum;
    };
    // There is only one slot, so the news that loses the comparison below is dropped. Between two
    // finished tasks, the later one wins.
    Progress news{taskID, oldValue, newValue};
    // Merges successive changes of one task, so that the notice counts up from the oldest value
    // not shown yet. If 2 to 3 is waiting and 3 to 5 arrives, the notice shows 2 to 5.
    if (m_news && m_news->task == taskID) news.from = m_news->from;
    // A finished task takes precedence over progress of others.
    if (!m_news || isDone(news) || !isDone(*m_news)) m_news = news;
}

void TaskSys::TellProgress() {
    PATCHABLE(TaskSys::TellProgress);
    if (!m_news || shownTaskView()) return m_news.reset();  // the tasks page already shows the progress
    uiWindowManager& windows = uiWindowManager::inst();
    const bool isQuiet = windows.IsAlreadyShowed<BattleMainView>() && BattleMainSys::inst().MayCelebrate();
    // Returning here leaves m_news filled, so the news waits for a later tick, also while an
    // earlier notice is still visible.
    if (!isQuiet || !TaskStatusChangeView::HasRoom() || windows.IsAlreadyShowed<TaskStatusChangeView>()) return;
    // Empties the slot before the window opens, so the same news isn't told twice, even if
    // ShowWindow() returns null.
    const Progress news = *std::exchange(m_news, {});
    if (auto* line = windows.ShowWindow<TaskStatusChangeView>()) line->SetBaseValueData(news.task, news.to, news.from);
}

void TaskSys::RspdTaskChanged(const GC_Task_Change_Rspd& reply) {
    PATCHABLE(TaskSys::RspdTaskChanged, reply);
    if (reply.errorCode != 0) return;
    // Takes the old progress from the stored list, so this must run before ChangeTaskData()
    // receives the new task. A task that isn't in the list produces no notice.
    for (const Task& known : TaskDataProx::inst().GetTaskData().taskList)
        if (known.taskId == reply.task.taskId) TaskItemStatusChange(known.taskId, reply.task.taskSum, known.taskSum);
    TaskDataProx::inst().ChangeTaskData(reply.task);
    BattleMainSys::inst().CheckTaskRed();
    if (TaskView* tasks = shownTaskView()) tasks->RefreshTask();
}

// ---- Rewards

void TaskSys::TaskRwardRspd(const GC_Task_Reward_Rspd& reply) {
    PATCHABLE(TaskSys::TaskRwardRspd, reply);
    Refused(reply);
    if (reply.errorCode != 0) return;
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(gameDataPorx::inst()._data.rank);
    ShopSys::inst().ShowOpenChest(reply.itemList, rank ? rank->task_chest : 0);
}

// Reloads the tasks if the server has refused a request, because the player may have seen outdated ones.
template <class Reply>
void TaskSys::Refused(const Reply& reply) {
    PATCHABLE(TaskSys::Refused<Reply>, reply);
    if (reply.errorCode != 0) TaskDataProx::inst().TaskRqstEvent();
}

void TaskSys::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(TaskSys::AdEndRspd, reply);
    TaskView* tasks = shownTaskView();
    // A closed page needs no refresh, because OnTypeChange() refreshes the selected tab when the
    // page is shown again.
    if (reply.errorCode != 0 || !tasks) return;
    if (reply.adType == EAdType::ExpeditionRefresh) tasks->RefreshExpedition();
    if (reply.adType == EAdType::TaskRefresh) tasks->RefreshTask();
}

// ---- The day's points

template <class Reply>
void TaskSys::DayChanged(const Reply& reply) {
    PATCHABLE(TaskSys::DayChanged<Reply>, reply);
    // After an error nothing is redrawn here; the day's data are only requested again.
    if (reply.errorCode != 0) return ActivityTaskProxy::inst().DailyTaskDataRqst(5);
    if (TaskView* tasks = shownTaskView()) tasks->RefreshActivityTask();
    BattleMainSys::inst().CheckTaskRed();
}

void TaskSys::GotoTargetActivityTaskView(int target) {
    PATCHABLE(TaskSys::GotoTargetActivityTaskView, target);
    using Tab = E_MainViewRelevanceView;
    const bool isInGuild = !gameDataPorx::inst()._data.guildId.empty();
    switch (target) {
        case 1:
        case 2:
            return MainView::Open(Tab::BATTLE_MAIN);
        case 3:
            return BattleMainSys::inst().ShowRuneBoxView();
        case 4:
            // Players without a guild are led to the guild tab instead of the gold window.
            if (!isInGuild) return MainView::Open(Tab::UNION);
            uiWindowManager::inst().ShowWindow<GuildGoldView>();
            return;
        case 5:
            return ActivityProxy::inst().GetLotteryData(ELotteryType::CommonLevel);
        case 6:
            return ActivityProxy::inst().GetLotteryData(ELotteryType::HighLevel);
        case 7:
        case 8:
            MainView::Open(Tab::UNION);
            // The tab opens for everybody, but the list of donations is requested only for members
            // of a guild.
            if (isInGuild) GuildProxy::inst().DonateListRqst();
            return;
        case 9:
            return ShowTaskByView(E_TaskViewType::Expedition);
        case 10:
            return MainView::Open(Tab::HERO);
        default:
            return;
    }
}
