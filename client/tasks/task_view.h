#pragma once

#include <string>

#include "client/lobby/main_view.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/TaskUI/UI_TaskUI.h"

// The lobby's page of what there is to do, with three tabs: daily tasks, expeditions and the day's points. Each tab has
// a source file of its own.
class TaskView : public UIWindowBase<TaskUI::UI_TaskUI>, public LobbyPage, public GuideTargets {
  public:
    void ShowViewType(E_TaskViewType type);
    void CrossMovie(MovieType type) override;
    // A part by its name, or the claim button of a task by its place.
    ui::Widget* GetGObject(const std::string& name) override;
    // For the game's scripts.
    void CloseTask();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnTypeChange();
    void UpdateRemainTime();
    void OnSwipeGesture(engine::Vec2 way);

    // ---- expedition/expedition_tab.cpp
  public:
    void RefreshExpedition();
    void PlayItemListAnim();
    void ShowLvUpVfx();

  private:
    void InitExpedition();
    void LoadExpeditionVfx();
    void CheckExpeditionLock();
    void SetExpeditionRedPoint();
    void UpdateExpeditionRemainTime();
};
