#pragma once

#include <optional>

#include "client/core/system_registry.h"
#include "common/messages/account.h"
#include "common/messages/tasks.h"

// The tabs of the tasks page.
enum class E_TaskViewType { Task, Expedition, Activity };

// Controls the tasks page, and leads from a task to the place where it is done.
class TaskSys : public TSingletonHotfix<TaskSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;
    void ShowTaskByView(E_TaskViewType type);
    // Shows a task's progress in a small line, as soon as the player is in the lobby and nothing else is open.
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
    std::optional<Progress> m_news;  // the latest one, unless an earlier one finished its task
};
