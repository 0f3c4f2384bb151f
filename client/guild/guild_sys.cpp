/*
 * Steers the guild's part of the lobby: it chooses the window behind the guild tab, opens the
 * windows with details, and reacts to the server's replies about membership. OnEnter() subscribes
 * the handlers. A typical one stops on an error, closes the window that its request came from, and
 * then asks GuildProxy for the guild again or calls GuildChanged() to redraw. GuildDataRspd() also
 * closes the windows that the player's membership or job no longer allows. The guildId in the
 * player's data and m_looksOn together decide what the tab shows, so both must be up to date
 * before a redraw.
 */
#include "client/guild/guild_sys.h"

#include <algorithm>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight_ui/game_over_view.h"
#include "client/guild/guild_create_view.h"
#include "client/guild/guild_donation_view.h"
#include "client/guild/guild_gold_view.h"
#include "client/guild/guild_hall_view.h"
#include "client/guild/guild_info_view.h"
#include "client/guild/guild_member_info_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_review_view.h"
#include "client/guild/guild_setting_view.h"
#include "client/guild/guild_shop_view.h"
#include "client/guild/guild_team_battle_view.h"
#include "client/guild/guild_team_lists.h"
#include "client/guild/guild_team_work_view.h"
#include "client/guild/guild_view.h"
#include "client/guild/invite_join_guild_view.h"
#include "client/guild/user_sample_info_view.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/player.h"
#include "engine/base/clock.h"
#include "engine/toolkit/root.h"

static constexpr Parameter rankForGuilds{40004}, inviteFromCups{12001};
static const TextId doneTip = 60015, welcomeTip = 60022, requestSent = 91001, removedFromGuild = 91008;

// The variable exists only so that the page is registered while static objects are initialized.
// The lambda puts off GuildSys::inst() until the page is asked for, so this line doesn't depend on
// the order in which they are set up.
static const bool guildIsOnTab =
    LobbyPage::Register(E_MainViewRelevanceView::UNION, [] { return GuildSys::inst().TabWindow(); });

void GuildSys::OnEnter() {
    PATCHABLE(GuildSys::OnEnter);
    m_listening.to(this, &GuildSys::UserDataRspd);
    m_listening.to(this, &GuildSys::GuildDataRspd);
    m_listening.to(this, &GuildSys::CreateDataRspd);
    m_listening.to(this, &GuildSys::EnterDataRspd);
    m_listening.to(this, &GuildSys::LeaveDataRspd);
    m_listening.to(this, &GuildSys::DisbandDataRspd);
    m_listening.to(this, &GuildSys::KickDataRspd);
    m_listening.to(this, &GuildSys::ChangeJobDataRspd);
    m_listening.to(this, &GuildSys::ImpeachDataRspd);
    m_listening.to(this, &GuildSys::SettingDataRspd);
    m_listening.to(this, &GuildSys::RecruitDataRspd);
    m_listening.to(this, &GuildSys::AuditRspd);
    m_listening.to(this, &GuildSys::GuildMemberInfoRspd);
    AutoPopViewSys::inst().Add(AutoPopViewSys::InviteJoinGuild,
                               {"InviteJoinGuildView", [] { return GuildSys::inst().CheckAutoPopInviteGuildView(); },
                                [] { return GuildSys::inst().OpenInviteGuildView(); }});
    ListenForEconomy();
}

void GuildSys::Forget() {
    PATCHABLE(GuildSys::Forget);
    // Stop the waiting routine, or it could still send its request after the reset.
    StopRefreshEventList();
    // The same badge as the initial value in the class. Change both together.
    SelectBadge = "1001";
    requestedHero = 0;
    isExternalOpenGuildInfoView = isExternalOpenMemeberInfoView = m_looksOn = false;
    // Without this, a late reply about a player could still open the small card.
    m_sample.cancel();
}

// ---- The tab

std::string GuildSys::TabWindow() const {
    PATCHABLE(GuildSys::TabWindow);
    const gameData& player = gameDataPorx::inst()._data;
    // Membership is tested before rank, so a member is never locked out. Without a guild m_looksOn
    // doesn't count, and the rank decides: if rank 5 were required, a player at 4 would get the
    // locked page and one at 5 the list of guilds.
    if (!player.guildId.empty()) return m_looksOn ? "GuildView" : "GuildHallView";
    return player.rank < valueOf(rankForGuilds) ? "GuildLockView" : "GuildView";
}

void GuildSys::ShowPage(bool showsAllGuilds) {
    PATCHABLE(GuildSys::ShowPage, showsAllGuilds);
    // Set this before the page is opened or refreshed, because TabWindow() reads it to choose
    // between the hall and the list.
    m_looksOn = showsAllGuilds;
    MainView::Open(E_MainViewRelevanceView::UNION);
    // The tab may already be open with the other of its windows, so have the page chosen again.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->RefreshPage();
}

void GuildSys::ShowGuildMainView() {
    PATCHABLE(GuildSys::ShowGuildMainView);
    ShowPage(false);
}

void GuildSys::ShowGuildList() {
    PATCHABLE(GuildSys::ShowGuildList);
    ShowPage(true);
}

// Refreshes everything in the lobby that shows the player's guild.
void GuildSys::GuildChanged() {
    PATCHABLE(GuildSys::GuildChanged);
    // The list of guilds has no button to create a guild while the player is a member. Close the list when they leave,
    // so that the tab opens a new one with this button.
    if (m_looksOn && gameDataPorx::inst()._data.guildId.empty()) uiWindowManager::inst().HideWindow<GuildView>();
    // Windows outside this class listen to this event too. The guild shop, for example, redraws on
    // it.
    gameDataPorx::inst().changed.raise();
    if (BattleMainView* lobby = uiWindowManager::inst().Showing<BattleMainView>()) lobby->RefreshUserInfo();
    RefreshHallView();
}

void GuildSys::RefreshHallView() {
    PATCHABLE(GuildSys::RefreshHallView);
    if (GuildHallView* hall = uiWindowManager::inst().Showing<GuildHallView>()) hall->RefreshUI();
}

void GuildSys::StartDelayTime() {
    PATCHABLE(GuildSys::StartDelayTime);
    // Drop the wait in progress, so that at most one routine runs. Two calls 3 seconds apart lead
    // to one request, 5 seconds after the second call. While the hall is closed, a call only stops
    // the wait.
    StopRefreshEventList();
    if (uiWindowManager::inst().IsAlreadyShowed<GuildHallView>())
        m_RefreshDis = engine::startRoutine(RefreshFightData());
}

// Sends a single request and ends. For another round, StartDelayTime() has to be called again.
engine::Routine GuildSys::RefreshFightData() {
    PATCHABLE_ROUTINE(GuildSys::RefreshFightData);
    constexpr double pause = 5;
    co_await engine::Seconds(pause);
    GuildProxy::inst().EventListRqst();
}

void GuildSys::StopRefreshEventList() {
    PATCHABLE(GuildSys::StopRefreshEventList);
    m_RefreshDis.stop();
}

// ---- Windows

void GuildSys::OpenGuildInfo() {
    PATCHABLE(GuildSys::OpenGuildInfo);
    // The flag outlives the window, so clear what ShowGuildInfoViewByGuildId() may have left in
    // it.
    isExternalOpenGuildInfoView = false;
    uiWindowManager::inst().ShowWindow<GuildInfoView>(Layer::Detail);
}

void GuildSys::ShowGuildInfoViewByGuildId(int guildId, bool externalOpen) {
    PATCHABLE(GuildSys::ShowGuildInfoViewByGuildId, guildId, externalOpen);
    isExternalOpenGuildInfoView = externalOpen;
    GuildProxy& model = GuildProxy::inst();
    // Empty the details of another guild, or the window would show them until the reply arrives.
    // Details of the same guild are kept, so they can be shown meanwhile. The stored id is text,
    // hence the conversion.
    if (model.GuildInfo.guildId != std::to_string(guildId)) model.GuildInfo = {};
    model.GuildInfoRqst(guildId);
    uiWindowManager::inst().ShowWindow<GuildInfoView>(Layer::Result);
}

void GuildSys::OpenMemeberInfo(const std::string& userId, bool externalOpen) {
    PATCHABLE(GuildSys::OpenMemeberInfo, userId, externalOpen);
    // Don't open the window before the reply to a change of job. It would show the old job, and when the reply came,
    // "Promote" would become "Make leader", and "Demote" would become "Remove", just as the player taps it again.
    if (NetManager::inst().MustWaitFor(CG_Guild_ChangeJob_Rqst::wCmd)) return;
    isExternalOpenMemeberInfoView = externalOpen;
    if (auto* view = uiWindowManager::inst().ShowWindow<GuildMemberInfoView>()) view->SetCurMemberID(userId);
}

void GuildSys::OpenSettingView() {
    PATCHABLE(GuildSys::OpenSettingView);
    if (NetManager::inst().MustWaitFor(CG_Guild_Setting_Rqst::wCmd)) return;  // the window would show the old rules
    uiWindowManager::inst().ShowWindow<GuildSettingView>();
}

void GuildSys::OpenCreateGuildView() {
    PATCHABLE(GuildSys::OpenCreateGuildView);
    uiWindowManager::inst().ShowWindow<GuildCreateView>();
}

void GuildSys::SetShowSample(float posy, bool isShow) {
    PATCHABLE(GuildSys::SetShowSample, posy, isShow);
    // Only the height is stored now. The card opens later, when GuildMemberInfoRspd() has the
    // player's details, and takes its place from here.
    m_tempPosY = posy;
    if (isShow) m_sample.await();
}

void GuildSys::PopUserSampleInfoView() {
    PATCHABLE(GuildSys::PopUserSampleInfoView);
    constexpr float fromRight = 100;
    UserSampleInfoView* card = uiWindowManager::inst().PopupWindow<UserSampleInfoView>();
    // Without a window or its content there is nothing to place or fill, so the card is given up.
    if (!card || !card->contentPane()) return;
    card->setSortingOrder(static_cast<int>(Layer::Detail));
    const ui::Root& screen = ui::Root::inst();
    // Keeps the bottom of the card on the screen. With a screen 1000 high and a card of 300,
    // lowest is 700: a requested 850 becomes 700, while 400 stays as it is.
    const float lowest = screen.height() - card->height();
    card->setPosition(screen.width() - card->width() - fromRight, std::min(m_tempPosY, lowest));
    card->RefreshUI();
}

std::string GuildSys::GetMemberJob(EGuildJob job) {
    PATCHABLE(GuildSys::GetMemberJob, job);
    static const TextId member = 60007, elder = 60006, deputy = 60005, leader = 60004;
    switch (job) {
        case EGuildJob::Common:
            return member;
        case EGuildJob::Senior:
            return elder;
        case EGuildJob::VicePresident:
            return deputy;
        case EGuildJob::President:
            return leader;
    }
    // Reached by a value that matches none of the cases. The switch has no default, so a compiler
    // that checks enums can point out a job added later.
    return {};
}

std::string GuildSys::JoinTypeToString(EGuildEnter type) {
    PATCHABLE(GuildSys::JoinTypeToString, type);
    static const TextId openToAll = 60002, byRequest = 60001, closed = 60003;
    switch (type) {
        case EGuildEnter::None:
            // None stands for no condition on joining, not for a guild that nobody can join. That
            // is Closed.
            return openToAll;
        case EGuildEnter::Audit:
            return byRequest;
        case EGuildEnter::Closed:
            return closed;
    }
    return {};
}

// ---- The invitation

bool GuildSys::CheckAutoPopInviteGuildView() {
    PATCHABLE(GuildSys::CheckAutoPopInviteGuildView);
    const gameData& player = gameDataPorx::inst()._data;
    // The required rank is the one that TabWindow() uses, so no one is invited while the guild tab
    // would still be locked for them.
    return player.cup >= valueOf(inviteFromCups) && !m_IsShowInvite && player.rank >= valueOf(rankForGuilds) &&
           !InviteJoinGuildView::isUnwanted.get() && player.guildId.empty();
}

bool GuildSys::OpenInviteGuildView() {
    PATCHABLE(GuildSys::OpenInviteGuildView);
    // Check again, because the player may have joined a guild or started a battle since the
    // invitation was found to be due.
    if (!CheckAutoPopInviteGuildView() || GamePlayController::isInBattle) return false;
    m_IsShowInvite = uiWindowManager::inst().IsAlreadyShowed<GameOverView>();
    return !m_IsShowInvite && uiWindowManager::inst().AutoPopWindow("InviteJoinGuildView");
}

// ---- Replies

void GuildSys::UserDataRspd(const GC_User_Data_Rspd& reply) {
    PATCHABLE(GuildSys::UserDataRspd, reply);
    if (reply.errorCode == 0) RefreshHallView();
}

void GuildSys::GuildDataRspd(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildSys::GuildDataRspd, reply);
    if (reply.errorCode != 0) return;
    // The same message reports both cases: an empty guildId means that the player is in no guild.
    const bool hasLeft = reply.guildData.guildId.empty();
    if (!hasLeft) GuildProxy::inst().BaseEvent();
    // Don't disturb a fight with this. The player receives a mail about it, too.
    if (hasLeft && reply.guildData.kickFlag != 0 && !GamePlayController::isInBattle)
        FloatTipsController::inst().ShowTips(removedFromGuild);
    // A player can lose their guild through someone else's action while one of these windows is
    // open. Each of them serves only members, so none may remain.
    if (hasLeft)
        uiWindowManager::inst()
            .ForceClose<GuildDonateRqstView, GuildDonateTipView, GuildDonationView, GuildShopView, GuildGoldLevelUpView,
                        GuildGoldView, GuildTeamBattleView, GuildTeamFinalView, GuildTeamRankView, GuildTeamRewardView,
                        GuildTeamTipView, GuildTeamWorkView>();
    // Close the windows that the player's job in the guild doesn't allow. The job may have changed.
    const EGuildJob job = GuildProxy::inst().OwnJob();
    // Both tests rely on EGuildJob being ordered by rights, so a new job must be inserted at its
    // proper rank. Only jobs below the named one lose the window: a Senior keeps GuildReviewView.
    if (job < EGuildJob::VicePresident) uiWindowManager::inst().ForceClose<GuildSettingView>();
    if (job < EGuildJob::Senior) uiWindowManager::inst().ForceClose<GuildReviewView>();
    // Do this last, so that the refresh comes after the windows that no longer apply have been
    // closed.
    GuildChanged();
}

void GuildSys::CreateDataRspd(const GC_Guild_Create_Rspd& reply) {
    PATCHABLE(GuildSys::CreateDataRspd, reply);
    if (reply.errorCode != 0) return;
    uiWindowManager::inst().ForceClose<GuildCreateView>();
    // Creating a guild changes both the guild's data and the player's own, so request the two of
    // them.
    GuildProxy::inst().GetGuildRqst();
    gameDataPorx::inst().SendGetUserDataRsst();
    SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::af_join_club, "");
}

void GuildSys::EnterDataRspd(const GC_Guild_Enter_Rspd& reply) {
    PATCHABLE(GuildSys::EnterDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Success without a guildId means that the guild has to approve the player first. They aren't
    // a member yet, so the windows stay as they are and only a tip confirms the request.
    if (reply.guildId.empty()) return FloatTipsController::inst().ShowTips(requestSent);
    uiWindowManager::inst().HideWindow<GuildInfoView>();
    GuildChanged();
    // If the player joined from a ranking or from a friend's profile, no window shows it. So confirm it by a tip.
    if (!uiWindowManager::inst().IsAlreadyShowed<GuildHallView>()) FloatTipsController::inst().ShowTips(welcomeTip);
}

void GuildSys::LeaveDataRspd(const GC_Guild_Leave_Rspd& reply) {
    PATCHABLE(GuildSys::LeaveDataRspd, reply);
    if (reply.errorCode != 0) return;
    LevelGuildSuc();
}

void GuildSys::DisbandDataRspd(const GC_Guild_Disband_Rspd& reply) {
    PATCHABLE(GuildSys::DisbandDataRspd, reply);
    if (reply.errorCode != 0) return;
    LevelGuildSuc();
}

void GuildSys::LevelGuildSuc() {
    PATCHABLE(GuildSys::LevelGuildSuc);
    uiWindowManager::inst().HideWindow<GuildInfoView>();
    // GuildChanged() closes the list of guilds only if the guildId in the player's data is already
    // empty, so that has to be cleared before this call.
    GuildChanged();
}

void GuildSys::KickDataRspd(const GC_Guild_Kick_Rspd& reply) {
    PATCHABLE(GuildSys::KickDataRspd, reply);
    ChangeJobSuc(reply, true);
}

void GuildSys::ChangeJobDataRspd(const GC_Guild_ChangeJob_Rspd& reply) {
    PATCHABLE(GuildSys::ChangeJobDataRspd, reply);
    ChangeJobSuc(reply, true);
}

void GuildSys::ImpeachDataRspd(const GC_Guild_Impeach_Rspd& reply) {
    PATCHABLE(GuildSys::ImpeachDataRspd, reply);
    // Unlike a removal or a change of job, a successful impeachment shows no tip here.
    ChangeJobSuc(reply, false);
}

// Reloads the guild and closes the details of the member. After a refusal too, because they may be out of date.
void GuildSys::ChangeJobSuc(const HttpMsgRspdBase& reply, bool showsTip) {
    PATCHABLE(GuildSys::ChangeJobSuc, reply, showsTip);
    if (reply.errorCode == 0 && showsTip) FloatTipsController::inst().ShowTips(doneTip);
    uiWindowManager& windows = uiWindowManager::inst();
    // Look before and after hiding: the time is stored only if this call closed the window. If the
    // player had closed it earlier, or if it stays open, memberInfoClosedAt keeps its old value.
    const bool wasOpen = windows.IsAlreadyShowed<GuildMemberInfoView>();
    windows.HideWindow<GuildMemberInfoView>();
    if (wasOpen && !windows.IsAlreadyShowed<GuildMemberInfoView>()) memberInfoClosedAt = engine::Clock::sinceStart();
    GuildProxy::inst().GetGuildRqst();
}

void GuildSys::SettingDataRspd(const GC_Guild_Setting_Rspd& reply) {
    PATCHABLE(GuildSys::SettingDataRspd, reply);
    // After a refusal the form stays open, so the player can correct the settings without entering
    // them again.
    if (reply.errorCode != 0) return;
    uiWindowManager::inst().HideWindow<GuildSettingView>();
    GuildProxy::inst().GetGuildRqst();
}

void GuildSys::RecruitDataRspd(const GC_Guild_SetRecruit_Rspd& reply) {
    PATCHABLE(GuildSys::RecruitDataRspd, reply);
    if (reply.errorCode != 0) return;
    uiWindowManager& windows = uiWindowManager::inst();
    // Lead the player to the list only if they are still at the window where they published the
    // text. Otherwise a slow reply would pull them away from what they are doing now.
    if (!windows.IsAlreadyShowed<GuildReviewView>() || windows.HasPlayerMovedOn()) return;
    windows.HideWindow<GuildReviewView>();
    ShowGuildList();
    // The list can be found only after ShowGuildList() has opened it. If it didn't open, there is
    // no tab to switch.
    if (GuildView* list = windows.Showing<GuildView>()) list->SwitchViewType(1);
}

void GuildSys::AuditRspd(const GC_Guild_Audit_Rspd& reply) {
    PATCHABLE(GuildSys::AuditRspd, reply);
    if (reply.errorCode != 0) return;
    // Accepting an applicant changes the guild's members, so load it again. GuildReviewView
    // listens to the same reply and redraws its own rows.
    GuildProxy::inst().GetGuildRqst();
}

void GuildSys::GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply) {
    PATCHABLE(GuildSys::GuildMemberInfoRspd, reply);
    if (reply.errorCode != 0) {
        // End the wait, or the reply to a later lookup could open a card that the player no longer
        // expects.
        m_sample.cancel();
        return FloatTipsController::inst().ShowRefusal(reply.message);
    }
    // Open the card only if the player hasn't tapped another member or changed the windows since.
    if (GuildProxy::inst().IsMemberKnown() && m_sample.mayOpen()) PopUserSampleInfoView();
}
