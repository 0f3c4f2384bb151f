#pragma once

#include <optional>

#include "client/core/system_registry.h"
#include "common/messages/account.h"
#include "common/messages/tasks.h"

enum class E_TaskViewType { Task, Expedition, Activity };

// Controls the tasks page, and opens the page or window in which the player can do a task.
class TaskSys : public TSingletonHotfix<TaskSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;
    void ShowTaskByView(E_TaskViewType type);
    // Briefly shows a task's progress, as soon as the player is in the lobby and no other window is open.
    void TaskItemStatusChange(int taskID, int newValue, int oldValue);
    void GotoTargetActivityTaskView(int target);

  private:
    void TellProgress();
    void TaskRwardRspd(const GC_Task_Reward_Rspd& reply);
    void RspdTaskChanged(const GC_Task_Change_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
    template <class Reply>
    void Refused(const Reply& reply);
    template <class Reply>
    void DayChanged(const Reply& reply);

    struct Progress {
        int task, from, to;
    };
    std::optional<Progress> m_news;  // progress to show next; that of a finished task comes first
};
