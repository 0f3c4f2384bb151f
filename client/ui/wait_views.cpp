#include "client/ui/wait_views.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(WaitLoadingView);
REGISTER_WINDOW(NetLongTimeView);

void WaitLoadingView::AddListeners() {
    PATCHABLE(WaitLoadingView::AddListeners);
    UIWindowBase::AddListeners();
    EventCtrl::inst().AddEventListener(GameEventType::HIDE_WAITLOADING_EVENT, this, &WaitLoadingView::Hide);
}

void WaitLoadingView::RemoveListeners() {
    PATCHABLE(WaitLoadingView::RemoveListeners);
    UIWindowBase::RemoveListeners();
    EventCtrl::inst().RemoveEventListener(GameEventType::HIDE_WAITLOADING_EVENT, this, &WaitLoadingView::Hide);
}

void WaitLoadingView::OnShown() {
    PATCHABLE(WaitLoadingView::OnShown);
    UIWindowBase::OnShown();
    clickCount = 0;
    if (mContentPane()) mContentPane()->m_clickcover->onClick.set({this, &WaitLoadingView::OnClick});
}

void WaitLoadingView::OnClick() {
    PATCHABLE(WaitLoadingView::OnClick);
    if (++clickCount > 2) Hide();
}
