/*
 * Fills a window with another player's details and lets the viewer promote, demote, remove or
 * impeach them. It doesn't load the player itself but reads CurMemberInfo from GuildProxy, so the
 * proxy has to handle a reply before this window's handlers do. OnShown blanks the window,
 * SetCurMemberID then names the player, and SetInfo draws them once the ids match. Clicks send
 * requests, and the window changes when a later reply redraws it.
 */
#include "client/guild/guild_member_info_view.h"

#include "client/account/account_prox.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_window_helpers.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"

using Guild::UI_Guild_MemberInfoUI;

REGISTER_WINDOW(GuildMemberInfoView, Layer::Result);

static const TextId removeTitle = 60013, demoteTitle = 60014, promoteTitle = 60017, handOverTitle = 60018,
                    newLeaderQuestion = 60020, newLeaderTitle = 60045, withoutGuild = 50007;

void GuildMemberInfoView::OnInit() {
    UI_Guild_MemberInfoUI& view = *mContentPane();
    CloseBy({view.m_retipbg, view.m_close});
    view.m_impeachmentBtn->onClick.set({this, &GuildMemberInfoView::Impeach});
}

void GuildMemberInfoView::AddListeners() {
    m_listening.to(this, &GuildMemberInfoView::GuildMemberInfoRspd);
    m_listening.to(this, &GuildMemberInfoView::GuildDataRspd);
}

// Blanks the window, so that the previous player isn't shown while the new one is loading. This
// would also wipe a player drawn earlier, so SetCurMemberID has to come afterwards.
void GuildMemberInfoView::OnShown() {
    mContentPane()->m_externalOpenCtrl.show(GuildSys::inst().isExternalOpenMemeberInfoView);
    ShowPlayer({});
}

// Draws at once if the proxy already holds this player. Otherwise GuildMemberInfoRspd does it
// later.
void GuildMemberInfoView::SetCurMemberID(const std::string& userid) {
    PATCHABLE(GuildMemberInfoView::SetCurMemberID, userid);
    m_useID = userid;
    SetInfo();
}

void GuildMemberInfoView::GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply) {
    PATCHABLE(GuildMemberInfoView::GuildMemberInfoRspd, reply);
    if (reply.errorCode == 0) SetInfo();
}

// The buttons depend on the player's own job in the guild, which may have changed.
void GuildMemberInfoView::GuildDataRspd(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildMemberInfoView::GuildDataRspd, reply);
    if (reply.errorCode == 0) SetInfo();
}

// Ignores data of another player, which may arrive for an earlier request. The buttons would act on the wrong player.
void GuildMemberInfoView::SetInfo() {
    PATCHABLE(GuildMemberInfoView::SetInfo);
    const ::GuildMemberInfo& player = GuildProxy::inst().CurMemberInfo;
    if (player.userId == m_useID) ShowPlayer(player);
}

void GuildMemberInfoView::ShowPlayer(const GuildMemberInfo& player) {
    PATCHABLE(GuildMemberInfoView::ShowPlayer, player);
    static const TextId lastSeen = 60016;
    UI_Guild_MemberInfoUI& view = *mContentPane();
    const bool hasGuild = !player.guildId.empty();
    view.m_playerName->setText(player.nickName);
    UIHepler::SetAvatarAndFrame(view.m_headIcon, player.head, player.avatarFrame);
    view.m_rankIcon->setUrl(UIHepler::GetRnakIcon(player.rank));
    view.m_player_rank->setVar("count", std::to_string(player.level))->applyVars();
    view.m_player_jb->setText(Helper::GetMoneyStr(player.cup));
    view.m_n84->setText(lastSeen);
    ShowLastSeen(player.onlineTime);
    // The blank player from OnShown has no id, so its empty guildName is shown instead of the text
    // for players without a guild.
    view.m_guildName->setText(hasGuild || player.userId.empty() ? player.guildName : std::string(withoutGuild));
    view.m_guildjob->setText(hasGuild ? GuildSys::inst().GetMemberJob(player.memberJob) : "");
    view.m_guild_jb->setVar("count", Helper::GetMoneyStr(player.guildCup))->applyVars();
    GuildWindowHelpers::ShowBadge(view.m_guildIconhead, player.guildBadge);
    for (ui::Widget* guildWidget : std::initializer_list<ui::Widget*>{view.m_n59, view.m_guild_jb, view.m_sdf})
        guildWidget->setVisible(hasGuild);
    // HeroRender takes the heroes from CurMemberInfo, not from player. So player must be
    // CurMemberInfo itself or have no heroes, or at() could throw.
    view.m_herolist->show(player.heroList.size(), this, &GuildMemberInfoView::HeroRender);
    view.m_combat_num->setVar("combat", Helper::GetMoneyStr(GuildWindowHelpers::CombatOf(player.heroList)))
        ->applyVars();
    ButtonControl(player);
}

void GuildMemberInfoView::ShowLastSeen(int onlineTime) {
    PATCHABLE(GuildMemberInfoView::ShowLastSeen, onlineTime);
    static const TextId online = 60024, daysAgo = 12001;
    constexpr int aDay = 86400, maxDays = 7;
    // Compares whole days: 691199 seconds give 7 and are formatted as usual, while 691200 give 8
    // and show "7+". An onlineTime of 0 would count as long ago too, so the next statement tests
    // it first.
    const bool isLongAgo = (TimeUtils::ServerTime() - onlineTime) / aDay > maxDays;
    mContentPane()->m_n85->setText(onlineTime == 0 ? std::string(online)
                                   : isLongAgo     ? daysAgo(std::to_string(maxDays) + "+")
                                                   : Helper::FormatTimeAgo(onlineTime));
}

void GuildMemberInfoView::HeroRender(int index, Guild::UI_heroitem& card) {
    PATCHABLE(GuildMemberInfoView::HeroRender, index, card);
    const std::vector<OneHero>& heroes = GuildProxy::inst().CurMemberInfo.heroList;
    GuildWindowHelpers::ShowHero(card, heroes.at(static_cast<size_t>(index)), index);
    card.m_number1->setVisible(false);
}

// ---- Buttons for officers

void GuildMemberInfoView::HideButtons() {
    PATCHABLE(GuildMemberInfoView::HideButtons);
    UI_Guild_MemberInfoUI& view = *mContentPane();
    view.m_impeachmentCon.show(false);
    view.m_kickoutBtn->setVisible(false);
    view.m_ascensionBtn->setVisible(false);
}

void GuildMemberInfoView::ButtonControl(const GuildMemberInfo& player) {
    PATCHABLE(GuildMemberInfoView::ButtonControl, player);
    UI_Guild_MemberInfoUI& view = *mContentPane();
    // The early returns below rely on the buttons being hidden already.
    HideButtons();
    // Two players without a guild have equal, empty ids, so the empty id is ruled out separately.
    if (player.guildId.empty() || player.guildId != GuildProxy::inst().mData.guildId) return;
    // Comes before the comparison of jobs, because this button must also work on a member whose
    // job is above the viewer's.
    view.m_impeachmentCon.show(player.canImpeach == 1);
    const EGuildJob own = GuildProxy::inst().OwnJob(), memberJob = player.memberJob;
    if (own <= memberJob) return;
    // Copies the id and the job, because CurMemberInfo may hold another player by the time of the
    // click.
    const auto setJob = [id = player.userId, memberJob](int by) {
        GuildProxy::inst().ChangeJobRqst(id, static_cast<EGuildJob>(static_cast<int>(memberJob) + by));
    };
    const bool isHandover = memberJob == EGuildJob::VicePresident;
    // A promoted member must stay below the viewer. Two steps apart, they end up one step below;
    // one step apart, they would become equal, so the button is hidden. A vice president is the
    // exception, as their step up is a handover.
    const bool canPromote = isHandover || static_cast<int>(own) - static_cast<int>(memberJob) >= 2;
    view.m_ascensionBtn->setVisible(canPromote);
    view.m_ascensionBtn->setTitle(isHandover ? handOverTitle : promoteTitle);
    view.m_ascensionBtn->onClick.set([=] { setJob(1); });
    const bool isMember = memberJob == EGuildJob::Common;
    // Whoever gets here has a higher job than the member, which is enough to remove a common
    // member. Demoting the others takes at least a vice president.
    view.m_kickoutBtn->setVisible(isMember || own >= EGuildJob::VicePresident);
    view.m_kickoutBtn->setTitle(isMember ? removeTitle : demoteTitle);
    view.m_kickoutBtn->onClick.set([=, id = player.userId] {
        if (!isMember) return setJob(-1);
        GuildProxy::inst().KickRqst(id);
    });
}

// Sends the request from the OK button's callback, so cancelling changes nothing.
void GuildMemberInfoView::Impeach() {
    PATCHABLE(GuildMemberInfoView::Impeach);
    MsgBoxController::inst().ShowMsgBox({.title = newLeaderTitle,
                                         .content = newLeaderQuestion,
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = [] { GuildProxy::inst().ImpeachRqst(); },
                                         .cancelBtnText = MsgBoxContent::cancel});
}
