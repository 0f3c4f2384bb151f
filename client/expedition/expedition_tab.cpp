// The tab of the expeditions on the page of tasks.
#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_sys.h"
#include "client/tasks/task_view.h"

void TaskView::InitExpedition() {
    PATCHABLE(TaskView::InitExpedition);
}

void TaskView::LoadExpeditionVfx() {
    PATCHABLE(TaskView::LoadExpeditionVfx);
}

void TaskView::CheckExpeditionLock() {
    PATCHABLE(TaskView::CheckExpeditionLock);
}

void TaskView::SetExpeditionRedPoint() {
    PATCHABLE(TaskView::SetExpeditionRedPoint);
}

void TaskView::UpdateExpeditionRemainTime() {
    PATCHABLE(TaskView::UpdateExpeditionRemainTime);
}

void TaskView::RefreshExpedition() {
    PATCHABLE(TaskView::RefreshExpedition);
}

void TaskView::PlayItemListAnim() {
    PATCHABLE(TaskView::PlayItemListAnim);
}

void TaskView::ShowLvUpVfx() {
    PATCHABLE(TaskView::ShowLvUpVfx);
}
