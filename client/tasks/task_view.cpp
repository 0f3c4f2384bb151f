#include "client/tasks/task_view.h"

#include "client/account/sdk_manager.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/TaskUI/UI_taskItem.h"

REGISTER_WINDOW(TaskView, Layer::Page);
static const bool tasksAreOnTab = LobbyPage::Register(E_MainViewRelevanceView::TASK, [] { return "TaskView"; });

void TaskView::OnInit() {
    PATCHABLE(TaskView::OnInit);
    isBase = true;
    mContentPane()->onSwipe.set({this, &TaskView::OnSwipeGesture});
    InitExpedition();
    mContentPane()->m_showTypeCtrl->onChanged.set({this, &TaskView::OnTypeChange});
}

void TaskView::AddListeners() {
    PATCHABLE(TaskView::AddListeners);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &TaskView::UpdateRemainTime);
}

void TaskView::OnShown() {
    PATCHABLE(TaskView::OnShown);
    LoadExpeditionVfx();
    OnTypeChange();
    CheckExpeditionLock();
    SetExpeditionRedPoint();
}

void TaskView::ShowViewType(E_TaskViewType type) {
    PATCHABLE(TaskView::ShowViewType, type);
    mContentPane()->m_showTypeCtrl->setSelectedIndex(static_cast<int>(type));
}

void TaskView::OnTypeChange() {
    PATCHABLE(TaskView::OnTypeChange);
    if (static_cast<E_TaskViewType>(mContentPane()->m_showTypeCtrl->selectedIndex()) == E_TaskViewType::Expedition)
        RefreshExpedition();
}

void TaskView::UpdateRemainTime() {
    PATCHABLE(TaskView::UpdateRemainTime);
    if (static_cast<E_TaskViewType>(mContentPane()->m_showTypeCtrl->selectedIndex()) == E_TaskViewType::Expedition)
        UpdateExpeditionRemainTime();
}

void TaskView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(TaskView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

void TaskView::CrossMovie(MovieType type) {
    PATCHABLE(TaskView::CrossMovie, type);
    Slide(*this, type, [type] {
        GuideSys::inst().OfferStep();
        if (type == MovieType::RIGHTIN) SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::af_pass_task, "");
    });
}

void TaskView::CloseTask() {
    PATCHABLE(TaskView::CloseTask);
    Hide();
}

ui::Widget* TaskView::GetGObject(const std::string& name) {
    PATCHABLE(TaskView::GetGObject, name);
    if (ui::Widget* part = mContentPane()->child(name)) return part;
    const bool isPlace = name.size() == 1 && name[0] >= '0' && name[0] <= '9';
    auto* task = isPlace ? mContentPane()->m_tasklist->row<TaskUI::UI_taskItem>(name[0] - '0') : nullptr;
    return task ? task->m_getbtn : nullptr;
}
