#pragma once

#include <optional>

#include "client/core/system_registry.h"
#include "common/messages/account.h"
#include "common/messages/tasks.h"

// The tabs of the page of tasks.
enum class E_TaskViewType { Task, Expedition, Activity };

// Drives the page of tasks, and leads from a task to where it is done.
class TaskSys : public TSingletonHotfix<TaskSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;
    void ShowTaskByView(E_TaskViewType type);
    // Tells in a small line how far a task has come, once the player is back in the lobby and nothing else is new.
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
    std::optional<Progress> m_news;  // of several the one that came last
};
