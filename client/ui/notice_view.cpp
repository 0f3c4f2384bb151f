/*
 * Shows the current notice of the gate server until the player or a timer closes it. Closing sends
 * the next request to the gate, so each way out must pass through OnHide().
 */
#include "client/ui/notice_view.h"

#include "client/core/game_timer.h"
#include "client/net/gate_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(NoticeView, Layer::Top);

static constexpr int closeTimer = 5001;

void NoticeView::OnShown() {
    GateProxy::inst().firstShownNotice = true;
    SetData();
}

void NoticeView::SetData() {
    PATCHABLE(NoticeView::SetData);
    const NoticeDetailData* notice = GateProxy::inst().GetCurrentNotice();
    // Without a notice the window closes at once, and OnHide() still lets the start go on.
    if (!notice) return Hide();
    const float seconds = static_cast<float>(GateProxy::inst().data.noticeData->closeNoticeTime);
    GameTimerManager::inst().AddTimer(TimerItem(closeTimer, seconds, {this, &NoticeView::Hide}, 1));
    mContentPane()->m_titleTxt->setText(notice->title);
    mContentPane()->m_noticeContentTxt->setText(notice->content);
    mContentPane()->m_noticeContentTxt->onLink.set({this, &NoticeView::OnClickLink});
}

void NoticeView::OnClickLink(const std::string& target) {
    PATCHABLE(NoticeView::OnClickLink, target);
    UIHepler::OpenPage(target);
}

void NoticeView::OnHide() {
    // Otherwise the timer would still fire after the player has closed the notice.
    GameTimerManager::inst().RemoveTimer(closeTimer);
    GateProxy::inst().PingRqst();
}
