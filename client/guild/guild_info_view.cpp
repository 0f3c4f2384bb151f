/*
 * Shows the guild in GuildProxy's GuildInfo, which may be the player's own or another, with ways
 * to join, leave or close it. SetGuildInfo() copies the members into m_MemberList, sorted by cups;
 * rows, taps and the choice between leaving and closing all work on that copy, so it has to be
 * filled before them. ShowWays() then compares the shown guild with the player's own to pick the
 * button. Replies lead back to one of these two methods, or close the window when its guild is
 * gone or the server refuses the details.
 */
#include "client/guild/guild_info_view.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/guild/guild_member_info_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_view.h"
#include "client/guild/guild_window_helpers.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"

using Guild::UI_GuildInfoUI;

REGISTER_WINDOW(GuildInfoView, Layer::Result);

static constexpr Parameter memberLimit{40002};
static const TextId handOverFirst = 60019, closeTitle = 60021, leaveQuestion = 60023, closeQuestion = 60025,
                    requestPending = 60036, leaveTitle = 60044;
// Passed to setSelectedIndex() as they are, so their order must stay that of the layout's pages, 0
// to 2.
enum ButtonPage { NoButton, JoinButton, ExitButton };  // pages of JoinOrExit

void GuildInfoView::OnInit() {
    UI_GuildInfoUI& view = *mContentPane();
    CloseBy({view.m_retipbg, view.m_close, view.m_searchBtn});
    view.m_settingBtn->onClick.set([] { GuildSys::inst().OpenSettingView(); });
    view.m_joinBtn->onClick.set({this, &GuildInfoView::Join});
    view.m_ExitBtn->onClick.set({this, &GuildInfoView::LevelGuild});
    // ShowWays() overwrites both titles, so the originals are saved before the first draw and put
    // back when no special title applies.
    m_exitText = view.m_ExitBtn->title();
    m_joinText = view.m_joinBtn->title();
}

void GuildInfoView::AddListeners() {
    m_listening.to(this, &GuildInfoView::GuildDataRspd);
    m_listening.to(this, &GuildInfoView::GuildInfoRspd);
    m_listening.to(this, &GuildInfoView::EnterDataRspd);
}

void GuildInfoView::OnShown() {
    mContentPane()->m_showSearch.show(uiWindowManager::inst().IsAlreadyShowed<GuildView>());
    SetGuildInfo();
}

// Also closes the details of a member, which lie above this window. If another guild was shown, loads the player's own
// one again.
void GuildInfoView::OnHide() {
    if (!GuildSys::inst().isExternalOpenMemeberInfoView) uiWindowManager::inst().HideWindow<GuildMemberInfoView>();
    const std::string& own = gameDataPorx::inst()._data.guildId;
    // GuildInfo is shared, so another guild should not remain in it. The empty test also protects
    // std::stoi, which throws on an empty string.
    if (!own.empty() && GuildProxy::inst().GuildInfo.guildId != own) GuildProxy::inst().GuildInfoRqst(std::stoi(own));
}

void GuildInfoView::SetGuildInfo() {
    PATCHABLE(GuildInfoView::SetGuildInfo);
    UI_GuildInfoUI& view = *mContentPane();
    const GuildData& guild = GuildProxy::inst().GuildInfo;
    // A copy, so sorting leaves the proxy's order alone. The indexes in memberRender() and
    // OpenMember() refer to this sorted copy.
    m_MemberList = guild.memberList;
    std::ranges::stable_sort(m_MemberList, std::greater(), &GuildMember::cup);
    int cups = 0;
    for (const GuildMember& member : m_MemberList) cups += member.cup;
    view.m_guildname->setText(guild.guildName);
    GuildWindowHelpers::ShowBadge(view.m_badge_icon, guild.guildBadge);
    view.m_total_jb->setText(Helper::GetMoneyStr(cups));
    view.m_desc->setText(guild.guildDesc);
    view.m_guildid->setText(guild.guildId);
    view.m_jointype->setText(GuildSys::inst().JoinTypeToString(guild.enterSetting));
    view.m_donation->setText(Helper::GetMoneyStr(guild.donateCount));
    view.m_jb_numj->setText(Helper::GetMoneyStr(guild.enterCup));
    view.m_membernum->setVar("count", engine::format("{0}/{1}", m_MemberList.size(), valueOf(memberLimit)))
        ->applyVars();
    view.m_memberlist->show(m_MemberList.size(), this, &GuildInfoView::memberRender,
                            [this](int index) { OpenMember(index); });
    ShowWays();
}

void GuildInfoView::ShowWays() {
    PATCHABLE(GuildInfoView::ShowWays);
    UI_GuildInfoUI& view = *mContentPane();
    const std::string& own = gameDataPorx::inst()._data.guildId;
    const std::string& shown = GuildProxy::inst().GuildInfo.guildId;
    const bool isOutside = GuildSys::inst().isExternalOpenGuildInfoView, isOwn = !own.empty() && shown == own;
    // A player without a guild can join guild 9. A member of 7 gets the exit button for 7, but no
    // button for 9, nor for 7 if the window was opened from outside.
    view.m_JoinOrExit->setSelectedIndex(own.empty() && !shown.empty() ? JoinButton
                                        : isOwn && !isOutside         ? ExitButton
                                                                      : NoButton);
    const bool hasApplied = GuildProxy::inst().RungAt.contains(shown);  // the player can still ask again
    view.m_joinBtn->setGreyed(hasApplied);
    view.m_joinBtn->setTitle(hasApplied ? std::string(requestPending) : m_joinText);
    // With a single member, leaving means closing the guild, so the title says that. LevelGuild()
    // uses the same count to choose the request.
    view.m_ExitBtn->setTitle(m_MemberList.size() == 1 ? std::string(closeTitle) : m_exitText);
    // Jobs are compared by their order in EGuildJob, so this covers VicePresident and what ranks
    // above it there.
    const bool canEdit = isOwn && !isOutside && GuildProxy::inst().OwnJob() >= EGuildJob::VicePresident;
    view.m_settingBtn->setVisible(canEdit);
    view.m_settingtxt->setVisible(canEdit);
}

void GuildInfoView::memberRender(int index, Guild::UI_memberItem& row) {
    PATCHABLE(GuildInfoView::memberRender, index, row);
    const GuildMember& member = m_MemberList.at(static_cast<size_t>(index));
    row.m_name->setText(member.nickName);
    UIHepler::SetGTextFlash(row.m_name, member.activePassport == 1);
    row.m_donation->setVar("count", Helper::GetMoneyStr(member.donateCount))->applyVars();
    row.m_jb_num->setVar("count", Helper::GetMoneyStr(member.cup))->applyVars();
    row.m_level->setText(GuildSys::inst().GetMemberJob(member.memberJob));
    // The page is capped at 2, so a job value of 3 shares page 2, while 0 and 1 have their own.
    row.m_jobcolorCon->setSelectedIndex(std::min(static_cast<int>(member.memberJob), 2));
    row.m_rank_icon->setUrl(UIHepler::GetRnakIcon(member.rank));
    UIHepler::SetAvatarAndFrame(row.m_member_icon, member.head, member.headFrame);
}

void GuildInfoView::OpenMember(int index) {
    PATCHABLE(GuildInfoView::OpenMember, index);
    if (GuildSys::inst().isExternalOpenGuildInfoView) return;
    // Players who tap "Remove" repeatedly hit this list as soon as the member's details close. Don't open another
    // member, whom the next tap would remove.
    constexpr double pause = 1;
    // If the details closed at 10.0, a tap at 10.4 is dropped and one at 11.0 works again.
    if (engine::Clock::sinceStart() - GuildSys::inst().memberInfoClosedAt < pause) return;
    const std::string id = m_MemberList.at(static_cast<size_t>(index)).userId;
    GuildSys::inst().OpenMemeberInfo(id, false);
    GuildProxy::inst().GuildMemberInfo(id);
}

void GuildInfoView::Join() {
    PATCHABLE(GuildInfoView::Join);
    const GuildData& guild = GuildProxy::inst().GuildInfo;
    GuildProxy::inst().EnterRqst(guild.guildId, guild.enterSetting == EGuildEnter::Audit);
    SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::af_join_club, "");
}

void GuildInfoView::LevelGuild() {
    PATCHABLE(GuildInfoView::LevelGuild);
    const bool isLast = m_MemberList.size() == 1;
    // A president must pass on the job while others remain. Alone, the same player goes on to the
    // question about closing the guild.
    if (!isLast && GuildProxy::inst().OwnJob() == EGuildJob::President)
        return FloatTipsController::inst().ShowTips(handOverFirst);
    // isLast is captured by value, so the answer does what the question asked even if the member
    // list changes meanwhile. The window itself isn't captured and may be closed by then.
    const auto leave = [isLast] {
        if (isLast) return GuildProxy::inst().DisbandRqst();
        GuildProxy::inst().LevelRqst();
    };
    MsgBoxController::inst().ShowMsgBox({.title = isLast ? closeTitle : leaveTitle,
                                         .content = isLast ? closeQuestion : leaveQuestion,
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = leave,
                                         .cancelBtnText = MsgBoxContent::cancel});
}

// ---- Replies

void GuildInfoView::GuildDataRspd(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildInfoView::GuildDataRspd, reply);
    if (reply.errorCode != 0) return;
    // m_MemberList still has the members of the last draw. If it has some but the guild id is now
    // empty, the guild was left. If it has none, nothing was shown yet and the window stays.
    // SetGuildInfo() would overwrite the list, so this comes first.
    const bool hasLeft = !m_MemberList.empty() && GuildProxy::inst().GuildInfo.guildId.empty();
    if (hasLeft) return Hide();
    SetGuildInfo();
}

void GuildInfoView::GuildInfoRspd(const GC_Guild_DetailData_Rspd& reply) {
    PATCHABLE(GuildInfoView::GuildInfoRspd, reply);
    if (reply.errorCode == 0) return SetGuildInfo();
    if (!GuildProxy::inst().IsGuildKnown()) return;  // the player has opened another guild since
    FloatTipsController::inst().ShowRefusal(reply.message);
    Hide();
}

void GuildInfoView::EnterDataRspd(const GC_Guild_Enter_Rspd& reply) {
    PATCHABLE(GuildInfoView::EnterDataRspd, reply);
    // Redraws just the buttons, for example with the title for a pending request. The members stay
    // as drawn until a reply with guild data comes.
    if (reply.errorCode == 0) ShowWays();
}
