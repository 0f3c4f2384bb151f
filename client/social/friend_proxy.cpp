/*
 * Keeps the friend list, the invitation link and the open battle invitation in step with the
 * server. Requests leave from here, the replies change data, and the windows read it from there.
 * The battle invitation follows events: FriendEventL() sends the time of the last known event, and
 * FriendFightEventRspd() opens, accepts or ends the invitation according to the reply. Sending an
 * invitation therefore stores nothing by itself.
 */
#include "client/social/friend_proxy.h"

#include <algorithm>
#include <utility>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "engine/base/hash.h"

static const TextId friendRefused = 16002, friendIsBusy = 16003, friendHasLeft = 16006;

void FriendProxy::OnEnter() {
    // Through this event an invitation from a friend can arrive without any action by the player.
    m_listening.to(NetManager::inst().FriendEventHandler, this, &FriendProxy::FriendEventL);
    m_listening.to(this, &FriendProxy::FriendDataRspd);
    m_listening.to(this, &FriendProxy::FriendFightAcceptRspd);
    m_listening.to(this, &FriendProxy::FriendFightEventRspd);
    m_listening.to(this, &FriendProxy::FriendFightRejectRspd);
    m_listening.to(this, &FriendProxy::FriendFightRequestRspd);
    m_listening.to(this, &FriendProxy::FriendFightCancelRspd);
    m_listening.to(this, &FriendProxy::FriendInviteRspd);
    m_listening.to(this, &FriendProxy::UserLoginRspd);
    m_listening.to(GameEventType::SDKEvent::FriendInvite, this, &FriendProxy::FriendInvitee);
}

// ---- Friends

static FriendData toFriendData(const FriendInfo& info) {
    // platfromFriend and platfromAvatarUri keep their defaults here; GetSelfData() is where
    // platfromFriend is set.
    FriendData one;
    one.uid = info.userId;
    one.name = info.nickName;
    one.guildId = info.guildId;
    one.guildIcon = info.guildBadge;
    one.guildName = info.guildName;
    one.avatarIconId = info.head;
    one.avatarFrameId = info.headFrame;
    one.cup = info.cup;
    one.self = info.userId == AccountProx::inst().getUId();
    one.activeVip = info.activePassport == 1;
    one.online = info.onlineTime == 0;
    return one;
}

// Builds the player's own entry from the local player and guild models. activeVip isn't filled and
// stays false.
FriendData FriendProxy::GetSelfData() const {
    const gameData& player = gameDataPorx::inst()._data;
    const GuildData& guild = GuildProxy::inst().mData;
    FriendData self;
    self.uid = AccountProx::inst().getUId();
    self.name = player.nickName;
    self.guildId = player.guildId;
    self.guildIcon = guild.guildBadge;
    self.guildName = guild.guildName;
    self.avatarIconId = player.avatarIcon;
    self.avatarFrameId = player.avatarFrameIcon;
    self.cup = player.cup;
    self.self = self.online = self.platfromFriend = true;
    return self;
}

void FriendProxy::FriendDataRspd(const GC_Friend_Data_Rspd& reply) {
    // A failed reply leaves the earlier list in place.
    if (reply.errorCode != 0) return;
    data.friendsList.clear();
    std::ranges::transform(reply.friendList, std::back_inserter(data.friendsList), toFriendData);
    // The player takes part in the ranking by cups, so they are added to the friends from the
    // reply. The self flag keeps them out of GetOnlineFriends().
    data.friendsList.push_back(GetSelfData());
}

static void sortByCups(std::vector<FriendData>& friends) {
    // Stable, so friends with equal cups don't change places each time the list is sorted again.
    // Cups of 300, 500, 300 become 500 and then the two 300s in their old order.
    std::ranges::stable_sort(friends, std::greater(), &FriendData::cup);
}

// The result refers to the stored list, which the next FriendDataRspd() clears and fills again.
// Copy it to keep it longer.
std::vector<FriendData>& FriendProxy::GetSortFriends() {
    sortByCups(data.friendsList);
    return data.friendsList;
}

std::vector<FriendData> FriendProxy::GetOnlineFriends() const {
    std::vector<FriendData> result;
    std::ranges::copy_if(data.friendsList, std::back_inserter(result),
                         [](const FriendData& one) { return one.online && !one.self; });
    sortByCups(result);
    return result;
}

void FriendProxy::FriendDataRqst() {
    CG_Friend_Data_Rqst().Send(0);
}

// ---- The link that invites new players

void FriendProxy::UserLoginRspd(const GC_User_Login_Rspd& reply) {
    if (reply.errorCode != 0 || reply.inviteUrl.empty()) return;
    const std::optional<std::string> url = engine::fromBase64(reply.inviteUrl);
    if (!url) return;  // the earlier link still works
    data.friendInviteUrl = *url;
    // The texts are taken only after the link has been decoded, so link and texts come from the
    // same reply.
    data.urlTitle = reply.wxInviteTitle;
    data.urlDesc = reply.wxInviteDesc;
    data.urlIcon = reply.wxInviteImg;
    data.wxInviteOpening = reply.wxInviteOpening == 1;
}

// The code has to be stored first, because FriendInviteRqst() reads it from SDKManager and sends
// nothing while it is empty.
void FriendProxy::FriendInvitee(const std::string& inviteCode) {
    SDKManager::inst().inviteCode = inviteCode;
    FriendInviteRqst();
}

void FriendProxy::FriendInviteRqst() {
    const SDKManager& sdk = SDKManager::inst();
    if (sdk.inviteCode.empty()) return;
    CG_Friend_Invite_Rqst{
        .inviteCode = sdk.inviteCode, .deviceBuild = sdk.systemVersion, .deviceModel = sdk.deviceModel}
        .Send(0);
}

void FriendProxy::FriendInviteRspd(const GC_Friend_Invite_Rspd& reply) {
    // A new friend may have to appear in the open list. A closed one needs no request now, since
    // FriendSys::ShowFriendView() asks for the list anyway.
    if (reply.errorCode == 0 && uiWindowManager::inst().IsAlreadyShowed<FriendView>()) FriendDataRqst();
}

// ---- The invitation to a battle

void FriendProxy::FriendFightRequestRqst(const std::string& friendUid, EMatchType type) {
    CG_Friend_FightRequest_Rqst{.userId = friendUid, .matchType = type}.Send(0);
}
void FriendProxy::FriendFightAcceptRqst(const std::string& uid) {
    // An empty uid means that no invitation is known, for example when it ended just before the
    // tap. Nothing is sent then, here and in the two requests below.
    if (!uid.empty()) CG_Friend_FightAccept_Rqst{.userId = uid}.Send(0);
}
void FriendProxy::FriendFightRejectRqst(const std::string& uid) {
    if (!uid.empty()) CG_Friend_FightReject_Rqst{.userId = uid}.Send(0);
}
void FriendProxy::FriendFightCancelRqst(const std::string& uid) {
    if (!uid.empty()) CG_Friend_FightCancel_Rqst{.userId = uid}.Send(0);
}

// Keeps the other fields on purpose. Without eventTime an old FightAccept would look new and start
// the battle again. matchType is still needed if the player's own acceptance is confirmed before
// the FightAccept event, which is what enters the battle. owner and popInvitee count only while
// opening is true.
void FriendProxy::ClearFriendlyBattleData() {
    data.friendlyBattleData.opening = false;
    data.friendlyBattleData.friendData.reset();
}

void FriendProxy::FriendFightRequestRspd(const GC_Friend_FightRequest_Rspd& reply) {
    // The reply itself opens nothing; the invitation is stored when the event reply reports
    // FightInvite.
    if (reply.errorCode == 0) return FriendEventL();  // don't wait for the next heartbeat
    if (reply.error<EFriendError>() != EFriendError::Busy) return;
    FloatTipsController::inst().ShowTips(friendIsBusy);
    FriendEventL();  // the friend may be busy because they have just invited this player
}

// The invitation is over, even if the reply is an error.
void FriendProxy::FriendFightAcceptRspd(const GC_Friend_FightAccept_Rspd& reply) {
    ClearFriendlyBattleData();
}
void FriendProxy::FriendFightRejectRspd(const GC_Friend_FightReject_Rspd& reply) {
    ClearFriendlyBattleData();
}
void FriendProxy::FriendFightCancelRspd(const GC_Friend_FightCancel_Rspd& reply) {
    ClearFriendlyBattleData();
    if (reply.errorCode != 0) FriendEventL();  // the friend has already answered, and may have accepted
}

void FriendProxy::FriendEventL() {
    CG_Friend_FightEvent_Rqst{.eventTime = data.friendlyBattleData.eventTime}.Send(0);
}

void FriendProxy::FriendFightEventRspd(const GC_Friend_FightEvent_Rspd& reply) {
    if (reply.errorCode != 0) return;
    FriendlyBattleData& battle = data.friendlyBattleData;
    // exchange() stores the new time and returns the old one, so this is true once for each
    // change: going from 40 to 55 is news, a second 55 is not.
    const bool isNews = std::exchange(battle.eventTime, reply.eventTime) != reply.eventTime;
    switch (reply.eventType) {
        case EFriendEvent::FightInvite:
        case EFriendEvent::FightBeInvite:
            // Has to be set before popInvitee, which stays false for an invitation that the player
            // has sent.
            battle.owner = reply.eventType == EFriendEvent::FightInvite;
            // Each invitation is announced once.
            battle.popInvitee =
                !battle.owner && (!battle.friendData || battle.friendData->uid != reply.inviteFriend.userId);
            battle.opening = true;
            battle.matchType = reply.matchType;
            // Replaced only after popInvitee has been worked out, because that compares the new
            // sender with the stored one. The other way round, both would be equal and no
            // invitation would be announced.
            battle.friendData = toFriendData(reply.inviteFriend);
            break;
        case EFriendEvent::FightAccept:
            // The same FightAccept can be reported again, and must not start a second match.
            if (isNews) EnterFriendlyBattle(reply.matchKey);
            break;
        case EFriendEvent::FightReject:
        case EFriendEvent::None:
            // Tell the player who has sent the invitation, and the invited player only if they see it.
            if (battle.owner && battle.opening)
                FloatTipsController::inst().ShowTips(friendRefused);
            else if (battle.opening && battle.friendData && uiWindowManager::inst().IsAlreadyShowed<FriendView>())
                FloatTipsController::inst().ShowTips(friendHasLeft(battle.friendData->name));
            // Cleared after the tips, which need opening, owner and the friend's name. It also
            // keeps them from being repeated: at the next None, opening is false and neither
            // branch is taken.
            ClearFriendlyBattleData();
            break;
        default:;  // nothing new
    }
}

void FriendProxy::EnterFriendlyBattle(const std::string& matchKey) {
    const EMatchType type = data.friendlyBattleData.matchType;
    // FriendlyBattleMatch() receives only the key, so the mode is put into both models before the
    // call.
    ActivityProxy::inst().challengeActivityData.curMathchType = PvpDataProxy::inst().m_matchType = type;
    PvpDataProxy::inst().FriendlyBattleMatch(matchKey);
    BattleMainSys::inst().ShowMatchingView(true);
    ClearFriendlyBattleData();
}
