#include "client/tasks/task_sys.h"

#include "client/lobby/main_view.h"
#include "client/tasks/task_view.h"
#include "client/ui/ui_window_manager.h"

void TaskSys::ShowTaskByView(E_TaskViewType type) {
    PATCHABLE(TaskSys::ShowTaskByView, type);
    MainView::Open(E_MainViewRelevanceView::TASK);
    if (TaskView* page = uiWindowManager::inst().Showing<TaskView>()) page->ShowViewType(type);
}
