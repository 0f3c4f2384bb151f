// The friend list, and invitations to friendly fights, which cost nothing. A player has one open invitation at most,
// and both sides are always told how it ended.
#include <algorithm>
#include <optional>

#include "common/messages/social.h"
#include "engine/base/hash.h"
#include "server/handlers/challenges.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/match/kind.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter mostFriends{50316};
static const char *const playerList = "people", *const invitationExpiry = "friendly fight",
                         *const residentAnswer = "resident's answer";

namespace {
// An event of an invitation, for one of its two players. Kept until their client confirms its time or a later one.
struct FriendNews {
    int time = 0;
    EFriendEvent kind = EFriendEvent::None;
    EMatchType type = EMatchType::Fight;
    std::string matchKey, partner;
    FIELDS(FriendNews, time, kind, type, matchKey, partner)
};
struct FriendBook {
    std::vector<std::string> friends;  // who used this player's code, or whose code they used
    std::string code;
    std::vector<FriendNews> news;
    int lastTime = 0;
    // The open invitation; `partner` is empty without one.
    std::string partner;
    int isOwner = 0;
    EMatchType type = EMatchType::Fight;
    int invitedDay = 0, onlineSince = 0;  // last day with a resident's invitation; login in Unix seconds
    FIELDS(FriendBook, friends, code, news, lastTime, partner, isOwner, type, invitedDay, onlineSince)
};
struct CodeBook {
    std::string player;
    FIELDS(CodeBook, player)
};
}  // namespace

// ---- The friend list

static FriendInfo friendInfoOf(Context& context, const Player& one) {
    const GuildCard guild = guildOf(context, one.id);
    FriendInfo info;
    info.userId = one.id;
    info.nickName = one.nickName;
    info.head = one.head;
    info.headFrame = one.headFrame;
    info.rank = one.rank;
    info.cup = one.cup;
    info.guildId = guild.id;
    info.guildName = guild.name;
    info.guildBadge = guild.badge;
    info.onlineTime = isResident(one.id) ? 0 : context.secondsAway(one);
    return info;
}

static bool hasLearnedToPlay(Context& context, const std::string& playerId) {
    return !context.lists.find(playerList, playerId).id.empty();
}

// Returns the friend list: first friends by invitation code, then other players of this server and a few residents.
static std::vector<std::string> friendsOf(Context& context, const std::string& playerId) {
    constexpr int mostResidents = 6;
    const size_t most = static_cast<size_t>(std::max(context.tables.parameter(mostFriends), mostResidents));
    std::vector<std::string> all = context.readBook<FriendBook>(playerId).friends;
    const auto add = [&](const std::string& id, size_t limit) {
        if (id != playerId && all.size() < limit && !std::ranges::count(all, id)) all.push_back(id);
    };
    for (const Listed& one : context.lists.best(playerList, static_cast<int>(most))) add(one.id, most - mostResidents);
    const Player* player = context.find(playerId);
    for (const std::string& id : residentsNear(context, player ? player->cup : 0, mostResidents)) add(id, most);
    return all;
}

static void sendFriends(Context& context, const CG_Friend_Data_Rqst& request) {
    const std::vector<std::string> friends = friendsOf(context, context.player->id);
    GC_Friend_Data_Rspd& reply = context.reply<GC_Friend_Data_Rspd>();
    for (const std::string& id : friends)
        if (const Player* one = context.find(id)) reply.friendList.push_back(friendInfoOf(context, *one));
}
static const Handles<&sendFriends> friendList;

// ---- Invitation codes

static std::string invitationCode(Context& context) {
    FriendBook& book = context.book<FriendBook>();
    while (book.code.empty()) {
        constexpr char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // without I, O, 0 and 1, which look alike
        std::string code;
        for (int i = 0; i < 8; ++i) code += letters[context.world.chance() % 32];
        if (!context.readBook<CodeBook>("invitation " + code).player.empty()) continue;
        context.book<CodeBook>("invitation " + code).player = context.player->id;
        book.code = code;
    }
    return book.code;
}

static void addInvitationLink(Context& context, GC_User_Login_Rspd& reply) {
    reply.inviteUrl = engine::toBase64("halfboard://invitation/" + invitationCode(context));
}
static const LoginPart friendsLink{&addInvitationLink};

// Makes room for one more friend by code; returns false if there is none. As anybody may share a link, such friends
// fill half of the list at most. Then the one who has been away longest is removed, if it was for two weeks.
static bool makeRoomForFriend(Context& context, const std::string& playerId) {
    constexpr int longAway = 14 * day;
    std::vector<std::string>& friends = context.book<FriendBook>(playerId).friends;
    if (friends.size() < static_cast<size_t>(context.tables.parameter(mostFriends) / 2)) return true;
    const auto away = [&](const std::string& id) {
        const Player* one = context.find(id);
        return one ? context.secondsAway(*one) : longAway;
    };
    const auto longest = std::ranges::max_element(friends, {}, away);
    if (longest == friends.end() || away(*longest) < longAway) return false;
    std::erase(context.book<FriendBook>(*longest).friends, playerId);
    friends.erase(longest);
    return true;
}

// Adds each player to the other's list, or neither. Returns false if the code is unknown or a list is full.
static bool befriend(Context& context, const std::string& code) {
    const std::string& self = context.player->id;
    const std::string host = code.size() == 8 ? context.readBook<CodeBook>("invitation " + code).player : "";
    if (host.empty() || host == self) return false;
    if (std::ranges::count(context.readBook<FriendBook>(self).friends, host)) return true;
    if (!makeRoomForFriend(context, self) || !makeRoomForFriend(context, host)) return false;
    context.book<FriendBook>(self).friends.push_back(host);
    context.book<FriendBook>(host).friends.push_back(self);
    return true;
}

template <class Request, class Reply>
static void addFriendByCode(Context& context, const Request& request) {
    if (befriend(context, request.inviteCode))
        context.reply<Reply>();
    else
        context.refuse<Reply>(EServerError::Refused, "Nobody has invited with this code");
}
static const Handles<&addFriendByCode<CG_Friend_Invite_Rqst, GC_Friend_Invite_Rspd>> friendsCodes;
static const Handles<&addFriendByCode<CG_Invite_Rqst, GC_Invite_Rspd>> olderFriendsCodes;

// ---- Events of invitations

static void addFriendEvent(Context& context, const std::string& playerId, EFriendEvent kind, const std::string& partner,
                           EMatchType type, const std::string& matchKey = "") {
    if (isResident(playerId)) return;
    FriendBook& book = context.book<FriendBook>(playerId);
    // A new invitation replaces the earlier ones, so their events don't matter any more.
    if (kind == EFriendEvent::FightInvite || kind == EFriendEvent::FightBeInvite) book.news.clear();
    book.lastTime = std::max(book.lastTime + 1, context.seconds());
    book.news.push_back({book.lastTime, kind, type, matchKey, partner});
}

static void sendNextFriendEvent(Context& context, const CG_Friend_FightEvent_Rqst& request) {
    FriendBook& book = context.book<FriendBook>();
    std::erase_if(book.news, [&](const FriendNews& one) {
        // The player may have entered the accepted fight already, or it may be over.
        const bool isKnown =
            one.kind == EFriendEvent::FightAccept && !isExpected(context, context.player->id, one.matchKey);
        return isKnown || one.time <= request.eventTime;
    });
    const FriendNews next = book.news.empty() ? FriendNews{request.eventTime} : book.news.front();
    const Player* partner = next.partner.empty() ? nullptr : context.find(next.partner);
    const FriendInfo info = partner ? friendInfoOf(context, *partner) : FriendInfo();
    GC_Friend_FightEvent_Rspd& reply = context.reply<GC_Friend_FightEvent_Rspd>();
    constexpr auto nothingNew = static_cast<EFriendEvent>(9);  // None would close the client's invitation
    reply.eventType = book.news.empty() ? nothingNew : next.kind;
    reply.eventTime = next.time;
    reply.matchType = next.type;
    reply.matchKey = next.matchKey;
    reply.inviteFriend = info;
}
static const Handles<&sendNextFriendEvent> friendsNews;

// ---- Invitations to a fight

static void endInvitation(Context& context, const std::string& playerId) {
    FriendBook& book = context.book<FriendBook>(playerId);
    book.partner.clear();
    book.isOwner = 0;
    context.cancelJob(invitationExpiry, playerId);
    context.cancelJob(residentAnswer, playerId);
}

static bool isOnline(Context& context, const std::string& playerId) {
    const Player* player = context.find(playerId);
    return player && (isResident(playerId) || context.secondsAway(*player) == 0);
}

static bool canBeInvited(Context& context, const std::string& playerId) {
    const bool canPlay = isResident(playerId) || hasLearnedToPlay(context, playerId);
    // A player's invitation may replace one that came from a resident.
    const FriendBook& book = context.readBook<FriendBook>(playerId);
    const bool isInvited = !book.partner.empty() && (book.isOwner || !isResident(book.partner));
    return isOnline(context, playerId) && canPlay && !isInvited && !isBusy(context, playerId);
}

static void invite(Context& context, const std::string& owner, const std::string& guest, EMatchType type) {
    const int patience = isResident(owner) ? 180 : 60;  // seconds; a player may notice a resident's invitation late
    for (const bool isOwner : {true, false}) {
        const std::string &self = isOwner ? owner : guest, &other = isOwner ? guest : owner;
        if (isResident(self)) continue;
        FriendBook& book = context.book<FriendBook>(self);
        book.partner = other;
        book.isOwner = isOwner;
        book.type = type;
        addFriendEvent(context, self, isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite, other, type);
        context.schedule(invitationExpiry, context.seconds() + patience, self);
    }
}

// Ends an invitation that nobody answered in time.
static void expireInvitation(Context& context, const std::string& playerId) {
    const FriendBook book = context.readBook<FriendBook>(playerId);
    if (book.partner.empty()) return;
    endInvitation(context, playerId);
    addFriendEvent(context, playerId, EFriendEvent::None, book.partner, book.type);
}
static const Job<&expireInvitation> lapsingInvitations{invitationExpiry};

static void startFriendlyFight(Context& context, const std::string& owner, const std::string& guest, EMatchType type) {
    for (const std::string& id : {owner, guest})
        if (!isResident(id)) endInvitation(context, id);
    const std::string key = inviteToFight(context, owner, guest, type);
    for (const std::string& id : {owner, guest}) {
        const std::string& other = id == owner ? guest : owner;
        addFriendEvent(context, id, key.empty() ? EFriendEvent::None : EFriendEvent::FightAccept, other, type, key);
    }
}

// Residents reject one invitation in ten.
static void answerAsResident(Context& context, const std::string& playerId) {
    const FriendBook book = context.readBook<FriendBook>(playerId);
    if (!isResident(book.partner) || !book.isOwner) return;
    if (context.world.chance() % 10 != 0) return startFriendlyFight(context, playerId, book.partner, book.type);
    endInvitation(context, playerId);
    addFriendEvent(context, playerId, EFriendEvent::FightReject, book.partner, book.type);
}
static const Job<&answerAsResident> answeringResidents{residentAnswer};

static void inviteToFriendlyFight(Context& context, const CG_Friend_FightRequest_Rqst& request) {
    const std::string& self = context.player->id;
    const bool isMode = request.matchType != EMatchType::Fight;
    // Any other player may be invited: the friend list changes over time, and the client may show an older one.
    const bool isFriend = request.userId != self && context.find(request.userId);
    if (!isFriend || (isMode && !isTimedModeOpen(context, request.matchType))) {
        context.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused, "This isn't open any more");
        return;
    }
    if (!isOnline(context, request.userId)) {
        context.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused, "Your friend isn't at home now");
        return;
    }
    if (!canBeInvited(context, self) || !canBeInvited(context, request.userId)) {
        context.refuse<GC_Friend_FightRequest_Rspd>(EFriendError::Busy, "This friend can't help now");
        return;
    }
    invite(context, self, request.userId, request.matchType);
    if (isResident(request.userId))
        context.schedule(residentAnswer, context.seconds() + 3 + static_cast<int>(context.world.chance() % 6), self);
    context.reply<GC_Friend_FightRequest_Rspd>();
}
static const Handles<&inviteToFriendlyFight> friendsRequests;

// Returns the invitation that a request refers to, or nothing if it is over.
static std::optional<FriendBook> findOpenInvitation(Context& context, const std::string& partner, bool isOwner) {
    const FriendBook& book = context.readBook<FriendBook>(context.player->id);
    if (book.partner.empty() || book.partner != partner || (book.isOwner != 0) != isOwner) return {};
    // It may have expired for the partner a moment earlier, and they may have a new one.
    if (!isResident(partner) && context.readBook<FriendBook>(partner).partner != context.player->id) return {};
    return book;
}

static void acceptFight(Context& context, const CG_Friend_FightAccept_Rqst& request) {
    const auto open = findOpenInvitation(context, request.userId, false);
    if (!open) {
        context.refuse<GC_Friend_FightAccept_Rspd>(EServerError::Refused, "This invitation is over");
        return;
    }
    context.book<FriendBook>().news.clear();  // so that the next event comes first
    startFriendlyFight(context, request.userId, context.player->id, open->type);
    const std::string key = context.readBook<FriendBook>(context.player->id).news.front().matchKey;
    if (key.empty())
        context.refuse<GC_Friend_FightAccept_Rspd>(EFriendError::Busy, "This friend can't help now");
    else
        context.reply<GC_Friend_FightAccept_Rspd>().matchKey = key;
    sendNextFriendEvent(context, {});  // at once, as the client would wait for the next heartbeat
}
static const Handles<&acceptFight> friendsAccept;

template <class Reply>
static void closeInvitation(Context& context, const std::string& partner, bool isOwner, EFriendEvent toldTo) {
    const auto open = findOpenInvitation(context, partner, isOwner);
    if (!open) {
        context.refuse<Reply>(EServerError::Refused, "This invitation is over");
        return;
    }
    for (const std::string& id : {context.player->id, partner})
        if (!isResident(id)) endInvitation(context, id);
    addFriendEvent(context, partner, toldTo, context.player->id, open->type);
    context.reply<Reply>();
}
static void rejectFight(Context& context, const CG_Friend_FightReject_Rqst& request) {
    closeInvitation<GC_Friend_FightReject_Rspd>(context, request.userId, false, EFriendEvent::FightReject);
}
static void cancelFight(Context& context, const CG_Friend_FightCancel_Rqst& request) {
    closeInvitation<GC_Friend_FightCancel_Rspd>(context, request.userId, true, EFriendEvent::None);
}
static const Handles<&rejectFight> friendsReject;
static const Handles<&cancelFight> friendsCancel;

// ---- Login and heartbeats

// After a login, the client needs to know of an open invitation, or of a fight where a friend waits, but not how
// earlier invitations ended.
static void repeatOpenInvitation(Context& context, GC_User_Login_Rspd&) {
    FriendBook& book = context.book<FriendBook>();
    std::erase_if(book.news, [](const FriendNews& one) { return one.kind != EFriendEvent::FightAccept; });
    if (book.partner.empty()) return;
    const EFriendEvent kind = book.isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite;
    addFriendEvent(context, context.player->id, kind, book.partner, book.type);
}
static const LoginPart beginningFriends{&repeatOpenInvitation};

static void addToPlayerList(Context& context) {
    if (guideStep(context) >= afterOpening) context.lists.set(playerList, context.player->id, context.seconds());
}

static void noteLogin(Context& context) {
    context.book<FriendBook>().onlineSince = context.seconds();
    addToPlayerList(context);
}
static const AtLogin greetingFriends{&noteLogin};

// Once a day, some minutes after the login, a resident invites the player to a fight. Players without cups get none, as
// the guide leads them to their first rival.
static void inviteByResident(Context& context) {
    constexpr int secondsAfterLogin = 300;
    const FriendBook& known = context.readBook<FriendBook>(context.player->id);
    if (known.invitedDay == context.day() || context.seconds() - known.onlineSince < secondsAfterLogin) return;
    if (context.player->cup == 0 || !known.partner.empty() || !canBeInvited(context, context.player->id)) return;
    for (const std::string& id : residentsNear(context, context.player->cup, 6)) {
        if (!canBeInvited(context, id)) continue;
        context.book<FriendBook>().invitedDay = context.day();
        return invite(context, id, context.player->id, EMatchType::Fight);
    }
}

static void addFriendsToHeartbeat(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    if (!hasLearnedToPlay(context, context.player->id)) addToPlayerList(context);
    inviteByResident(context);
    const FriendBook& book = context.readBook<FriendBook>(context.player->id);
    if (request.friendBattle == 1 && book.partner.empty() && book.news.empty())  // the client still shows an invitation
        addFriendEvent(context, context.player->id, EFriendEvent::None, "", EMatchType::Fight);
    reply.friendEvent = context.readBook<FriendBook>(context.player->id).news.empty() ? 0 : 1;
}
static const HeartbeatPart friendsHeartbeat{&addFriendsToHeartbeat};

}  // namespace server
