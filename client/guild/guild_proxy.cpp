/*
 * Keeps the client's copy of the player's guild, its events and applications, and the guilds and
 * players looked up last. Request methods send a message and return at once; the handlers
 * registered in OnEnter store the replies, and windows read the public fields. Some handlers also
 * need the request that was answered, to learn what it was about or whether the player still wants
 * it. A change to another guild goes through SetGuild, which drops what belonged to the old one.
 */
#include "client/guild/guild_proxy.h"

#include <algorithm>
#include <tuple>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/time_utils.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "common/enums.h"
#include "common/messages/player.h"

void GuildProxy::OnEnter() {
    PATCHABLE(GuildProxy::OnEnter);
    m_listening.to(this, &GuildProxy::UserDataChangeRspd);
    m_listening.to(this, &GuildProxy::GuildDataRspd);
    m_listening.to(this, &GuildProxy::SearchDataRspd);
    m_listening.to(this, &GuildProxy::EnterDataRspd);
    m_listening.to(this, &GuildProxy::LeaveDataRspd);
    m_listening.to(this, &GuildProxy::DisbandDataRspd);
    m_listening.to(this, &GuildProxy::SettingDataRspd);
    m_listening.to(this, &GuildProxy::ChangeJobDataRspd);
    m_listening.to(this, &GuildProxy::EventListDataRspd);
    m_listening.to(this, &GuildProxy::ChatDataRspd);
    m_listening.to(this, &GuildProxy::GuildInfoRspd);
    m_listening.to(this, &GuildProxy::AuditRspd);
    m_listening.to(this, &GuildProxy::ApplyListRspd);
    m_listening.to(this, &GuildProxy::GuildMemberInfoRspd);
    m_listening.to(NetManager::inst().GuildEventHandler, this, &GuildProxy::RecGuildEventsRqst);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildProxy::UpdateRecruitTime);
    ListenForEconomy();
    ListenForTeamBattle();
}

// Puts a fresh object in place of this one, so the fields for the economy and the team battle are
// reset too, and new fields need no line here. Whatever should survive has to be saved by the
// caller, as SetGuild does.
void GuildProxy::Forget() {
    PATCHABLE(GuildProxy::Forget);
    *this = GuildProxy();
    SDKManager::inst().LoacalNotifier(EPush_Type::GUILD_GOLD, 0);
}

// Sets the player's guild. If it is another one than before, deletes all data of the old one, but not what the player
// has looked up.
void GuildProxy::SetGuild(const GuildData& guild) {
    // The argument must not refer to data in this object that Forget wipes, because it is read
    // again afterwards.
    PATCHABLE(GuildProxy::SetGuild, guild);
    // Has to be worked out before mData changes. If the player is in guild 7 and has looked up 9,
    // this is false and GuildInfo stays at 9. If they have looked up 7 or nothing, GuildInfo
    // follows their own guild.
    const bool showsOwnGuild = GuildInfo.guildId.empty() || GuildInfo.guildId == mData.guildId;
    if (guild.guildId != mData.guildId) {
        EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, false, 0);
        // The tuple holds copies, since Forget overwrites the fields. The two wanted ids are among
        // them, or the reply to a lookup still under way would be ignored.
        std::tuple kept(GuildInfo, mSearchData, mRecruitData, CurMemberInfo, m_wantedGuild, m_wantedMember);
        Forget();
        std::tie(GuildInfo, mSearchData, mRecruitData, CurMemberInfo, m_wantedGuild, m_wantedMember) = std::move(kept);
    }
    mData = guild;
    // While a lookup is under way, GuildInfo is left for its reply to fill.
    if (showsOwnGuild && m_wantedGuild == 0) GuildInfo = guild;
    // SearchRqst reads this copy of the id to see whether the player has a guild, so it must
    // change together with mData.
    gameDataPorx::inst()._data.guildId = guild.guildId;
}

EGuildJob GuildProxy::OwnJob() const {
    PATCHABLE(GuildProxy::OwnJob);
    const auto own = std::ranges::find(mData.memberList, AccountProx::inst().getUId(), &GuildMember::userId);
    // The player can also be absent from the list of a guild they have just joined, because
    // EnterDataRspd may store data from before they were in it.
    return own == mData.memberList.end() ? EGuildJob::Common : own->memberJob;
}

// ---- Requests

void GuildProxy::GetGuildRqst() {
    PATCHABLE(GuildProxy::GetGuildRqst);
    CG_Guild_Data_Rqst().Send(0);
}

void GuildProxy::SearchRqst(const std::string& str, int nocheck) {
    PATCHABLE(GuildProxy::SearchRqst, str, nocheck);
    NetManager::inst().Withdraw(CG_Guild_List_Rqst::wCmd);  // the player no longer wants what they sought before
    // The caller's nocheck counts for players without a guild. For the others, 0 is sent as 1.
    CG_Guild_List_Rqst{.guildId = str, .noCheck = gameDataPorx::inst()._data.guildId.empty() ? nocheck : 1}.Send(0);
}

void GuildProxy::GuildInfoRqst(int id) {
    PATCHABLE(GuildProxy::GuildInfoRqst, id);
    // GuildInfoRspd recognises the reply by this id. As 0 means that no lookup is under way, it
    // can't serve as the id of a guild.
    m_wantedGuild = id;
    CG_Guild_DetailData_Rqst{.guildId = id}.Send(0);
}

// A failed lookup counts as answered as well, and GuildInfo then still holds the guild from
// before.
bool GuildProxy::IsGuildKnown() const {
    PATCHABLE(GuildProxy::IsGuildKnown);
    return m_wantedGuild == 0;
}

void GuildProxy::GuildMemberInfo(const std::string& userId) {
    PATCHABLE(GuildProxy::GuildMemberInfo, userId);
    m_wantedMember = userId;
    CG_User_DetailData_Rqst{.userId = userId}.Send(0);
}

// Unlike m_wantedGuild, m_wantedMember keeps its value after the reply. So this stays false after
// a failed lookup of a new player, and is true at once for the player already held, whose data may
// be old until the reply comes.
bool GuildProxy::IsMemberKnown() const {
    PATCHABLE(GuildProxy::IsMemberKnown);
    return CurMemberInfo.userId == m_wantedMember;
}

void GuildProxy::CreateRqst(const std::string& name, const std::string& desc, EGuildEnter joinType, int cups,
                            const std::string& badge) {
    PATCHABLE(GuildProxy::CreateRqst, name, desc, joinType, cups, badge);
    CG_Guild_Create_Rqst{
        .guildName = name, .guildDesc = desc, .guildBadge = badge, .enterSetting = joinType, .enterCup = cups}
        .Send(1);
}

// Leaves mData alone. SettingDataRspd copies the values from this request once the server has
// accepted them.
void GuildProxy::SettingRqst(const std::string& badge, const std::string& desc, EGuildEnter setting, int cups) {
    PATCHABLE(GuildProxy::SettingRqst, badge, desc, setting, cups);
    CG_Guild_Setting_Rqst{.guildBadge = badge, .guildDesc = desc, .enterSetting = setting, .enterCup = cups}.Send(0);
}

void GuildProxy::EnterRqst(const std::string& guildId, bool isShowTips) {
    PATCHABLE(GuildProxy::EnterRqst, guildId, isShowTips);
    CG_Guild_Enter_Rqst{.guildId = guildId}.Send(0);
}

// The player keeps their guild in mData until LeaveDataRspd confirms that they have left.
void GuildProxy::LevelRqst() {
    PATCHABLE(GuildProxy::LevelRqst);
    CG_Guild_Leave_Rqst().Send(0);
}

void GuildProxy::DisbandRqst() {
    PATCHABLE(GuildProxy::DisbandRqst);
    CG_Guild_Disband_Rqst().Send(0);
}

// The member stays in mData.memberList until new guild data arrive.
void GuildProxy::KickRqst(const std::string& userId) {
    PATCHABLE(GuildProxy::KickRqst, userId);
    CG_Guild_Kick_Rqst{.userId = userId}.Send(0);
}

// Takes the new job itself, not a number of steps. ChangeJobDataRspd reads it back from this
// request.
void GuildProxy::ChangeJobRqst(const std::string& userId, EGuildJob job) {
    PATCHABLE(GuildProxy::ChangeJobRqst, userId, job);
    CG_Guild_ChangeJob_Rqst{.userId = userId, .memberJob = job}.Send(0);
}

void GuildProxy::ImpeachRqst() {
    PATCHABLE(GuildProxy::ImpeachRqst);
    CG_Guild_Impeach_Rqst().Send(0);
}

void GuildProxy::ApplyListRqst() {
    PATCHABLE(GuildProxy::ApplyListRqst);
    CG_Guild_ApplyList_Rqst().Send(0);
}

void GuildProxy::AuditListRqst(int applyID, const std::string& userID, int agree) {
    PATCHABLE(GuildProxy::AuditListRqst, applyID, userID, agree);
    CG_Guild_Audit_Rqst{.applyId = applyID, .userId = userID, .isAgree = agree}.Send(0);
}

void GuildProxy::SetRecruitRqst(const std::string& text) {
    PATCHABLE(GuildProxy::SetRecruitRqst, text);
    CG_Guild_SetRecruit_Rqst{.recruitContent = text}.Send(0);
}

// Doesn't add the text to GuildEvents. ChatDataRspd asks for the new events instead, so the
// player's own messages arrive with an eventId like those of others.
void GuildProxy::ChatRqst(const std::string& text) {
    PATCHABLE(GuildProxy::ChatRqst, text);
    CG_Guild_Chat_Rqst{.chatContent = text}.Send(2);
}

void GuildProxy::EventListRqst() {
    PATCHABLE(GuildProxy::EventListRqst);
    // Tells the server the newest event known here, or 0 if there is none. This relies on
    // GuildEvents being sorted with the newest last.
    CG_Guild_EventList_Rqst{.eventId = GuildEvents.empty() ? 0 : GuildEvents.back().eventId}.Send(0);
}

void GuildProxy::RecGuildEventsRqst() {
    PATCHABLE(GuildProxy::RecGuildEventsRqst);
    EventListRqst();
}

// ---- Replies

// The player has joined or left a guild, or something in it has changed.
void GuildProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(GuildProxy::UserDataChangeRspd, reply);
    if (reply.errorCode == 0 && reply.dataType == EUserDataChangeType::Guild) GetGuildRqst();
}

void GuildProxy::GuildDataRspd(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildDataRspd, reply);
    if (reply.errorCode != 0) return;
    RungAt.clear();  // players without a guild receive this when an officer has answered them
    // Must come before the assignments below, because SetGuild resets those fields when the guild
    // is another one.
    SetGuild(reply.guildData);
    m_guildTeamBattleOpening = reply.guildTeamBattleOpening;
    m_guildTeamBattleUnlock = reply.guildTeamBattleUnlock;
    // Stores a point in time instead of counting down, so late or missed ticks cause no drift.
    // With 90 seconds left at 1000, this is 1090; at 1060 the remaining time is 30, and from 1090
    // on it is 0.
    m_recruitAt = TimeUtils::ServerTime() + reply.guildRecruitRemainTime;
    UpdateRecruitTime();
}

void GuildProxy::UpdateRecruitTime() {
    PATCHABLE(GuildProxy::UpdateRecruitTime);
    m_guildRecruitRemainTime = static_cast<int>(std::max<int64_t>(m_recruitAt - TimeUtils::ServerTime(), 0));
}

// A failed search keeps the previous results, while a successful one without matches empties them.
void GuildProxy::SearchDataRspd(const GC_Guild_List_Rspd& reply) {
    PATCHABLE(GuildProxy::SearchDataRspd, reply);
    if (reply.errorCode != 0) return;
    mSearchData = reply.guildList;
    mRecruitData = reply.recruitList;
}

// Without a guildId in the reply, an officer must accept the player first. Their current guild stays as it is.
void GuildProxy::EnterDataRspd(const GC_Guild_Enter_Rspd& reply) {
    PATCHABLE(GuildProxy::EnterDataRspd, reply);
    if (reply.errorCode != 0) return;
    const auto asked = NetManager::inst().AnsweredRequest<CG_Guild_Enter_Rqst>();
    if (reply.guildId.empty() && asked) RungAt.insert(asked->guildId);
    // If the player is already in this guild, its full data must not be replaced by the sparser
    // data below.
    if (reply.guildId.empty() || reply.guildId == mData.guildId) return;
    GuildData joined;
    // If the player joined from the guild's details, these are shown at once as their own guild.
    // Otherwise just the id is known until the guild's data arrive.
    if (GuildInfo.guildId == reply.guildId) joined = GuildInfo;
    joined.guildId = reply.guildId;
    SetGuild(joined);
}

void GuildProxy::LeaveDataRspd(const GC_Guild_Leave_Rspd& reply) {
    PATCHABLE(GuildProxy::LeaveDataRspd, reply);
    // An empty GuildData means no guild. Its id differs from the old one, so SetGuild clears
    // everything of the guild that was left.
    if (reply.errorCode == 0) SetGuild({});
}

void GuildProxy::DisbandDataRspd(const GC_Guild_Disband_Rspd& reply) {
    PATCHABLE(GuildProxy::DisbandDataRspd, reply);
    if (reply.errorCode == 0) SetGuild({});
}

// Stores the new rules at once. Otherwise the player could open them again and save the old ones.
void GuildProxy::SettingDataRspd(const GC_Guild_Setting_Rspd& reply) {
    PATCHABLE(GuildProxy::SettingDataRspd, reply);
    const auto saved = NetManager::inst().AnsweredRequest<CG_Guild_Setting_Rqst>();
    if (reply.errorCode != 0 || !saved) return;
    mData.guildBadge = saved->guildBadge;
    mData.guildDesc = saved->guildDesc;
    mData.enterSetting = saved->enterSetting;
    mData.enterCup = saved->enterCup;
}

// The member's window shows this job when the player opens it again, for example for the next promotion.
void GuildProxy::ChangeJobDataRspd(const GC_Guild_ChangeJob_Rspd& reply) {
    PATCHABLE(GuildProxy::ChangeJobDataRspd, reply);
    const auto change = NetManager::inst().AnsweredRequest<CG_Guild_ChangeJob_Rqst>();
    // The player may have opened another member since the request, who must not be given this job.
    if (reply.errorCode == 0 && change && change->userId == CurMemberInfo.userId)
        CurMemberInfo.memberJob = change->memberJob;
}

void GuildProxy::EventListDataRspd(const GC_Guild_EventList_Rspd& reply) {
    PATCHABLE(GuildProxy::EventListDataRspd, reply);
    constexpr size_t maxEvents = 20;
    // A reply may arrive after the player has left, and would put the old guild's events into the
    // emptied list.
    if (reply.errorCode != 0 || mData.guildId.empty()) return;
    const int newestId = GuildEvents.empty() ? 0 : GuildEvents.back().eventId;
    bool hasChanged = false;
    for (const GuildEvent& event : reply.eventList) {
        // Two requests can overlap and bring the same events twice. If the newest known is 60 and
        // the reply has 59, 60 and 61, just 61 is added. The reply has to be in ascending order,
        // as the last element is taken for the newest.
        if (event.eventId <= newestId) continue;
        GuildEvents.push_back(event);
        hasChanged |= event.eventType != EGuildEventType::Chat;
    }
    // The first load brings past events, which are no reason to fetch the guild again. Chat
    // messages aren't either, since they don't change its members.
    if (newestId != 0 && hasChanged) GetGuildRqst();  // members may have joined, left or changed their jobs
    // With 23 events, the oldest 3 go. The check on the size also keeps end() - maxEvents from
    // pointing before the beginning.
    if (GuildEvents.size() > maxEvents) GuildEvents.erase(GuildEvents.begin(), GuildEvents.end() - maxEvents);
}

void GuildProxy::ChatDataRspd(const GC_Guild_Chat_Rspd& reply) {
    PATCHABLE(GuildProxy::ChatDataRspd, reply);
    if (reply.errorCode == 0) EventListRqst();
}

void GuildProxy::GuildInfoRspd(const GC_Guild_DetailData_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildInfoRspd, reply);
    const auto asked = NetManager::inst().AnsweredRequest<CG_Guild_DetailData_Rqst>();
    const bool isWanted =
        asked && asked->guildId == m_wantedGuild;  // otherwise, the player has tapped another one since
    // Comes before the check for errors, so that a failed lookup ends the wait too. If the player
    // tapped 5 and then 8, the reply about 5 leaves m_wantedGuild at 8.
    if (isWanted) m_wantedGuild = 0;
    if (reply.errorCode != 0) return;
    // Even a reply that is no longer wanted brings fresh data if it is about the player's own
    // guild. The id is the same, so there is nothing for SetGuild to clear.
    if (reply.guildData.guildId == mData.guildId) mData = reply.guildData;
    if (isWanted) GuildInfo = reply.guildData;
}

void GuildProxy::AuditRspd(const GC_Guild_Audit_Rspd& reply) {
    PATCHABLE(GuildProxy::AuditRspd, reply);
    // An error can come with a current list, which is still used. Without one, the list on screen
    // stays.
    if (reply.errorCode != 0 && reply.applyList.empty()) return;
    // Keep the order of the list, so that the next tap doesn't answer another player's request.
    const std::vector<GuildApply> shown = std::exchange(ApplyList, reply.applyList);
    // Sorts by the position in the old list. If 3, 5 and 8 were shown and the reply has 8, 5 and
    // 9, the result is 5, 8, 9. New applications get the position past the end, and the stable
    // sort keeps them in the order of the reply.
    std::ranges::stable_sort(ApplyList, {}, [&](const GuildApply& one) {
        return std::ranges::find(shown, one.applyId, &GuildApply::applyId) - shown.begin();
    });
}

void GuildProxy::ApplyListRspd(const GC_Guild_ApplyList_Rspd& reply) {
    PATCHABLE(GuildProxy::ApplyListRspd, reply);
    if (reply.errorCode == 0) ApplyList = reply.applyList;
}

void GuildProxy::GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildMemberInfoRspd, reply);
    // The reply doesn't contain the player's id, so take it from the request. Ignore the reply if the player has tapped
    // another member since.
    const auto asked = NetManager::inst().AnsweredRequest<CG_User_DetailData_Rqst>();
    if (reply.errorCode != 0 || !asked || asked->userId != m_wantedMember) return;
    // The values are matched to the fields of the struct by position. Many neighbours are of type
    // int, so a changed order could compile and still mix them up.
    CurMemberInfo = {asked->userId,    reply.nickName, reply.head,      reply.headFrame,  reply.cup,
                     reply.rank,       reply.level,    reply.heroList,  reply.guildId,    reply.guildName,
                     reply.guildBadge, reply.guildCup, reply.memberJob, reply.onlineTime, reply.canImpeach};
}
