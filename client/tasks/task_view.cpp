/*
 * Runs the frame of the tasks page: it registers the page with the lobby, switches between the
 * tabs and passes on ticks, swipes and the tutorial's lookups. The open tab is recorded only in
 * the selected index of m_showTypeCtrl. When that changes, OnTypeChange() refreshes the tab that
 * comes to the front. OnInit() sets up the handlers, and OnShown() brings the content up to date.
 */
#include "client/tasks/task_view.h"

#include "client/account/sdk_manager.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(TaskView, Layer::Page);
// The constant exists for the sake of the call, which registers the page during static
// initialization.
static const bool tasksAreOnTab = LobbyPage::Register(E_MainViewRelevanceView::TASK, [] { return "TaskView"; });

static E_TaskViewType tabOf(const TaskUI::UI_TaskUI& view) {
    // The controller's pages must be in the order of E_TaskViewType, here and in ShowViewType().
    return static_cast<E_TaskViewType>(view.m_showTypeCtrl->selectedIndex());
}

void TaskView::OnInit() {
    isBase = true;
    mContentPane()->onSwipe.set({this, &TaskView::OnSwipeGesture});
    InitTask();
    InitExpedition();
    mContentPane()->m_showTypeCtrl->onChanged.set({this, &TaskView::OnTypeChange});
}

void TaskView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &TaskView::UpdateRemainTime);
    m_listening.to(this, &TaskView::GiftCollected);
}

void TaskView::OnShown() {
    LoadExpeditionVfx();
    // Called directly, because the controller reports only changes, and the page may be shown
    // again with the same tab.
    OnTypeChange();
    OnTaskShow();
    CheckExpeditionLock();
    SetExpeditionRedPoint();
    SetActivityTaskRedPoint();
}

void TaskView::OnHide() {
    OnTaskHide();
}

void TaskView::ShowViewType(E_TaskViewType type) {
    PATCHABLE(TaskView::ShowViewType, type);
    mContentPane()->m_showTypeCtrl->setSelectedIndex(static_cast<int>(type));
}

void TaskView::OnTypeChange() {
    PATCHABLE(TaskView::OnTypeChange);
    mContentPane()->m_expeditionResetGroup->setVisible(true);
    switch (tabOf(*mContentPane())) {
        case E_TaskViewType::Task:
            RefreshTask();
            return ScrollToNextTask();
        case E_TaskViewType::Expedition:
            mContentPane()->m_expeditionItemList->scrollToView(0);
            return RefreshExpedition();
        case E_TaskViewType::Activity:
            RefreshActivityTask();
            return PlayActivityTaskItemListAnim();
    }
}

void TaskView::UpdateRemainTime() {
    PATCHABLE(TaskView::UpdateRemainTime);
    // The tab of the daily tasks isn't handled here, because ReduceTime() updates its times.
    const E_TaskViewType tab = tabOf(*mContentPane());
    if (tab == E_TaskViewType::Expedition) UpdateExpeditionRemainTime();
    if (tab == E_TaskViewType::Activity) UpdateActivityTaskRemainTime();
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
    // Only a single digit counts as an index: "2" gives the claim button of the third task, "10"
    // gives null.
    const bool isPlace = name.size() == 1 && name[0] >= '0' && name[0] <= '9';
    auto* task = isPlace ? mContentPane()->m_tasklist->row<TaskUI::UI_taskItem>(name[0] - '0') : nullptr;
    return task ? task->m_getbtn : nullptr;
}
