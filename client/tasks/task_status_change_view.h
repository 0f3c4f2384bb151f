#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/TaskUI/UI_TaskStatusChangeUI.h"

// A brief notice in the lobby that shows the new progress of a task or of the piggy bank. Taps go through it. It closes
// early when another window opens.
class TaskStatusChangeView : public UIWindowBase<TaskUI::UI_TaskStatusChangeUI> {
  public:
    TaskStatusChangeView() { isAutoPop = true; }
    // Returns whether the lobby is in front and its menu is closed. Otherwise, the notice would cover something.
    static bool HasRoom();
    void SetBaseValueData(int taskID, int newValue, int oldValue);
    void SetPiggyBankValueData(int level, int newValue, int oldValue, int max);

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void CountUp(const std::string& title, const char* icon, int from, int to, int max);
    engine::Routine GiveWay();
    engine::Routine DelayHideSelf();

    engine::RoutineHandle m_HideCoro;
    int m_TargetValue = 0;
};
