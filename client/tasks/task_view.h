#pragma once

#include <string>
#include <vector>

#include "client/lobby/main_view.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/TaskUI/UI_activityTaskItem.h"
#include "ui_packages/TaskUI/UI_taskItem.h"
#include "ui_packages/TaskUI/UI_TaskUI.h"

struct ActivityTaskRewardData;

// The lobby's tasks page, with three tabs: daily tasks, expeditions and the day's points. Each tab has a source file of
// its own.
class TaskView : public UIWindowBase<TaskUI::UI_TaskUI>, public LobbyPage, public GuideTargets {
  public:
    void ShowViewType(E_TaskViewType type);
    void CrossMovie(MovieType type) override;
    // Returns a widget for the tutorial to point at: by its name, or a task's claim button by the task's index.
    ui::Widget* GetGObject(const std::string& name) override;
    // Only scripts call this.
    void CloseTask();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void OnTypeChange();
    void UpdateRemainTime();
    void OnSwipeGesture(engine::Vec2 way);

    // ---- task_tab.cpp
  public:
    void RefreshTask();

  private:
    void InitTask();
    void OnTaskShow();
    void OnTaskHide();
    void ShowTimes();
    void TaskListRender(int index, TaskUI::UI_taskItem& item);
    void ShowSeals();
    void ScrollToNextTask();
    void TaskRedPoint();
    void OnTaskItemRereshClick(int taskId);
    void OnTaskItemRefreshOKClick(int taskId);
    static void ReplaceTask(int taskId);
    void OnTaskAdRefreshBtnClick(int taskId);
    void finishTask(int taskId);
    void SkipWait();
    void OpenBox();
    engine::Routine Celebrate();
    void SendSeal(int sign, const TaskUI::UI_taskItem& item);
    engine::Routine ReduceTime();
    engine::RoutineHandle delayTimeContinue, m_celebration;

    // ---- activity_tab.cpp
  public:
    void RefreshActivityTask();

  private:
    void SetActivityTaskRedPoint();
    void SetActivityTaskReward();
    void SetActivityTaskRewardItemInfo(TaskUI::UI_activityRewardItem& item, const ActivityTaskRewardData& gift);
    void ClaimReward(const ActivityTaskRewardData& gift);
    void GiftCollected(const GC_DailyTask_Reward_Rspd& reply);
    void ActivityTaskItemRenderer(int index, TaskUI::UI_activityTaskItem& row);
    void PlayActivityTaskItemListAnim();
    void UpdateActivityTaskRemainTime();
    std::vector<TaskUI::UI_activityRewardItem*> usedItem;  // the widgets of all gifts except the last

    // ---- expedition/expedition_tab.cpp
  public:
    void RefreshExpedition();
    void PlayItemListAnim();
    void ShowLvUpVfx();
    void SetExpeditionRedPoint();

  private:
    void InitExpedition();
    void LoadExpeditionVfx();
    void CheckExpeditionLock();
    void UpdateExpeditionRemainTime();
};
