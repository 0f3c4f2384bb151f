/*
 * Lets officers publish a text to find members and answer requests to join on another tab. The
 * window keeps no copy of the guild's data: badge, countdown and rows are read from GuildProxy
 * whenever they are drawn, so a reply only has to trigger a redraw. Replies and a tick each second
 * arrive through m_listening. Texts and answers leave as requests through GuildProxy.
 */
#include "client/guild/guild_review_view.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_window_helpers.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(GuildReviewView, Layer::Result);

void GuildReviewView::OnInit() {
    Guild::UI_Guild_ReviewUI& view = *mContentPane();
    CloseBy({view.m_close, view.m_retipbg});
    view.m_recruitBtn->onClick.set([this] { SwitchViewType(0); });
    view.m_selfRakingBtn->onClick.set([this] { SwitchViewType(1); });
    view.m_okBtn->onClick.set({this, &GuildReviewView::Publish});
    view.m_recruitInput->onChanged.set({this, &GuildReviewView::RecruitInputOnChanged});
}

void GuildReviewView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildReviewView::UpdateTime);
    m_listening.to(this, &GuildReviewView::AuditRspd);
    m_listening.to(this, &GuildReviewView::ApplyListRspd);
}

void GuildReviewView::OnShown() {
    GuildWindowHelpers::ShowBadge(mContentPane()->m_badge, GuildProxy::inst().mData.guildBadge);
    // Fill in the countdown at once, or it would stay stale until the next tick.
    UpdateTime();
    RefreshUI();
}

void GuildReviewView::SwitchViewType(int type) {
    PATCHABLE(GuildReviewView::SwitchViewType, type);
    mContentPane()->m_typeCon.show(type == 1);
}

void GuildReviewView::RefreshUI() {
    PATCHABLE(GuildReviewView::RefreshUI);
    // The size given here limits the index in AuditListRender(), which reads the same ApplyList.
    // Call this again whenever ApplyList changes, so that rows and requests match.
    mContentPane()->m_up_List->show(GuildProxy::inst().ApplyList.size(), this, &GuildReviewView::AuditListRender);
}

// ---- Finding members

void GuildReviewView::RecruitInputOnChanged() {
    PATCHABLE(GuildReviewView::RecruitInputOnChanged);
    GuildWindowHelpers::MaskWords(mContentPane()->m_recruitInput);
}

void GuildReviewView::Publish() {
    PATCHABLE(GuildReviewView::Publish);
    const std::string text = mContentPane()->m_recruitInput->text();
    // An empty text or a running countdown makes the tap do nothing. With 30 seconds left no
    // request goes out, at 0 it does.
    if (!text.empty() && GuildProxy::inst().m_guildRecruitRemainTime <= 0) GuildProxy::inst().SetRecruitRqst(text);
}

void GuildReviewView::UpdateTime() {
    PATCHABLE(GuildReviewView::UpdateTime);
    const int rest = GuildProxy::inst().m_guildRecruitRemainTime;
    mContentPane()->m_canrefresh.show(rest > 0);
    mContentPane()->m_n47->setVar("time", TimeUtils::SecondsToTimeString(rest))->applyVars();
}

// ---- Requests to join

void GuildReviewView::AuditListRender(int index, Guild::UI_joinRqstItem& row) {
    PATCHABLE(GuildReviewView::AuditListRender, index, row);
    const GuildApply& applicant = GuildProxy::inst().ApplyList.at(static_cast<size_t>(index));
    row.m_playerName->setText(applicant.nickName);
    UIHepler::SetGTextFlash(row.m_playerName, applicant.activePassport == 1);
    row.m_jb_num->setText(Helper::GetMoneyStr(applicant.cup));
    row.m_item_time->setText(ChangeTimeTo(static_cast<int>(TimeUtils::ServerTime() - applicant.applyTime)));
    UIHepler::SetAvatarAndFrame(row.m_memberIcon, applicant.head, applicant.headFrame);
    row.m_rankIcon->setUrl(UIHepler::GetRnakIcon(applicant.rank));
    row.m_typeCon.show(applicant.isHandled == 1);
    row.m_agreed.show(applicant.isAgree == 1);
    row.m_allowTxt->setVar("person", applicant.nickName)->applyVars();
    // Copy both ids. The buttons are tapped long after this method has returned, when ApplyList
    // may have changed and the same index could mean another applicant.
    const auto answer = [id = applicant.applyId, userId = applicant.userId](int agree) {
        GuildProxy::inst().AuditListRqst(id, userId, agree);
    };
    row.m_noBtn->onClick.set([=] { answer(0); });
    row.m_yesBtn->onClick.set([=] { answer(1); });
}

std::string GuildReviewView::ChangeTimeTo(int time) {
    PATCHABLE(GuildReviewView::ChangeTimeTo, time);
    static const TextId hours = 10007, minutes = 10008, minutesAgo = 12003, secondsAgo = 12004;
    // A request can be stamped later than the server time known here. Its negative age counts as
    // 0, which gives an empty text.
    time = std::max(time, 0);
    const int h = time / 3600, m = time / 60 % 60, s = time % 60;
    if (h > 0) return hours(h) + (m > 0 ? minutesAgo(m) : "");
    // For example, 125 seconds give m = 2 and s = 5, so both parts are joined, while 120 seconds
    // leave s = 0 and give only minutesAgo(2).
    if (m > 0) return s > 0 ? minutes(m) + secondsAgo(s) : minutesAgo(m);
    return s > 0 ? secondsAgo(s) : "";
}

void GuildReviewView::AuditRspd(const GC_Guild_Audit_Rspd& reply) {
    PATCHABLE(GuildReviewView::AuditRspd, reply);
    RefreshUI();
}

void GuildReviewView::ApplyListRspd(const GC_Guild_ApplyList_Rspd& reply) {
    PATCHABLE(GuildReviewView::ApplyListRspd, reply);
    if (reply.errorCode != 0) return;
    RefreshUI();
    // Open the tab with requests to join if any are unanswered.
    const bool isWaiting = std::ranges::count(reply.applyList, 0, &GuildApply::isHandled) > 0;
    // The exchange clears m_isNew at the first successful list, even if nobody is waiting, so
    // later lists don't pull the player off the tab they chose. It must stand before isWaiting,
    // because && would skip it otherwise.
    if (std::exchange(m_isNew, false) && isWaiting) SwitchViewType(1);
}
