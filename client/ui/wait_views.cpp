/*
 * Registers two waiting windows on their layers and lets the first be closed by an event or by
 * taps on its cover.
 */
#include "client/ui/wait_views.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(WaitLoadingView, Layer::Cover);
REGISTER_WINDOW(NetLongTimeView, Layer::Waiting);

void WaitLoadingView::AddListeners() {
    CloseOnEscape();  // so that the back key doesn't close the window below
    m_listening.to(GameEventType::HIDE_WAITLOADING_EVENT, this, &WaitLoadingView::Hide);
}

void WaitLoadingView::OnShown() {
    mContentPane()->m_clickcover->onClick.set({this, &WaitLoadingView::OnClick});
}

void WaitLoadingView::OnClick() {
    PATCHABLE(WaitLoadingView::OnClick);
    // The count belongs to the window, so a newly created one starts at 0 again.
    if (++clickCount > 2) Hide();
}
