#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/TaskUI/UI_TaskStatusChangeUI.h"

// A small line that tells how far something has come: it counts up and leaves again. It lies where the lobby's page has
// nothing, lets taps through, and gives way to whatever opens.
class TaskStatusChangeView : public UIWindowBase<TaskUI::UI_TaskStatusChangeUI> {
  public:
    // Nothing else wants its place.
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
