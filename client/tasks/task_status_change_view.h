#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/TaskUI/UI_TaskStatusChangeUI.h"

// A small line in the lobby that counts up the progress of a task or the piggy bank, and disappears again. It lets taps
// through, and closes early when another window opens.
class TaskStatusChangeView : public UIWindowBase<TaskUI::UI_TaskStatusChangeUI> {
  public:
    // Whether the lobby is in front and its menu is closed, so that the line covers nothing.
    static bool HasRoom();
    void SetBaseValueData(int taskID, int newValue, int oldValue);
    void SetPiggyBankValueData(int level, int newValue, int oldValue, int max);

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void CountUp(const std::string& title, const char* icon, int from, int to, int max);
    engine::Routine GiveWay();
    engine::Routine DelayHideSelf();

    engine::RoutineHandle m_HideCoro, m_way;
    int m_TargetValue = 0;
};
