// Friends, and the invitations between them to play a fight that costs nobody anything. One invitation at a time: both
// sides always hear how it ended.
#include <algorithm>
#include <optional>

#include "common/messages/social.h"
#include "engine/base/hash.h"
#include "server/due.h"
#include "server/handlers/challenges.h"
#include "server/handlers/player_data.h"
#include "server/match/kind.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter mostFriends{50316};
static const char *const people = "people", *const invitations = "friendly fight", *const answers = "resident's answer";

namespace {
// News for one of the two, until his client has named a later one.
struct FriendNews {
    int time = 0;
    EFriendEvent kind = EFriendEvent::None;
    EMatchType type = EMatchType::Fight;
    std::string matchKey, partner;
    FIELDS(FriendNews, time, kind, type, matchKey, partner)
};
struct FriendBook {
    std::vector<std::string> friends;  // who came with a code, or whose code he had
    std::string code;
    std::vector<FriendNews> news;
    int lastTime = 0;
    // The invitation that is open.
    std::string partner;
    int isOwner = 0;
    EMatchType type = EMatchType::Fight;
    int invitedDay = 0, onlineSince = 0;  // by a resident; Unix second
    FIELDS(FriendBook, friends, code, news, lastTime, partner, isOwner, type, invitedDay, onlineSince)
};
struct CodeBook {
    std::string player;
    FIELDS(CodeBook, player)
};
}  // namespace

// ---- Who is a friend

static FriendInfo infoOf(Visit& visit, const Player& one) {
    const GuildCard guild = guildOf(visit, one.id);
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
    info.onlineTime = isResident(one.id) ? 0 : visit.secondsAway(one);
    return info;
}

static bool hasLearnedToPlay(Visit& visit, const std::string& playerId) {
    return !visit.lists.find(people, playerId).id.empty();
}

// Those who came by invitation, then others who play here, and some who live here.
static std::vector<std::string> friendsOf(Visit& visit, const std::string& playerId) {
    constexpr int neighbours = 6;
    const size_t most = static_cast<size_t>(std::max(visit.tables.parameter(mostFriends), neighbours));
    std::vector<std::string> all = visit.look<FriendBook>(playerId).friends;
    const auto add = [&](const std::string& id, size_t limit) {
        if (id != playerId && all.size() < limit && !std::ranges::count(all, id)) all.push_back(id);
    };
    for (const Listed& one : visit.lists.best(people, static_cast<int>(most))) add(one.id, most - neighbours);
    const Player* player = visit.find(playerId);
    for (const std::string& id : residentsNear(visit, player ? player->cup : 0, neighbours)) add(id, most);
    return all;
}

static void sendFriends(Visit& visit, const CG_Friend_Data_Rqst& request) {
    const std::vector<std::string> friends = friendsOf(visit, visit.player->id);
    GC_Friend_Data_Rspd& reply = visit.answer<GC_Friend_Data_Rspd>();
    for (const std::string& id : friends)
        if (const Player* one = visit.find(id)) reply.friendList.push_back(infoOf(visit, *one));
}
static const Handles<&sendFriends> friendList;

// ---- Codes that bring a friend from outside

static std::string codeOf(Visit& visit) {
    FriendBook& book = visit.book<FriendBook>();
    while (book.code.empty()) {
        constexpr char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // that nobody mistakes
        std::string code;
        for (int i = 0; i < 8; ++i) code += letters[visit.world.chance() % 32];
        if (!visit.look<CodeBook>("invitation " + code).player.empty()) continue;
        visit.book<CodeBook>("invitation " + code).player = visit.player->id;
        book.code = code;
    }
    return book.code;
}

static void tellLink(Visit& visit, GC_User_Login_Rspd& reply) {
    reply.inviteUrl = engine::toBase64("halfboard://invitation/" + codeOf(visit));
}
static const LoginPart friendsLink{&tellLink};

// A link may go round the world: who comes with it fills half of the list at most. There, whoever has been away longest
// makes room, if he was away for long.
static bool hasRoom(Visit& visit, const std::string& playerId) {
    constexpr int longAway = 14 * day;
    std::vector<std::string>& friends = visit.book<FriendBook>(playerId).friends;
    if (friends.size() < static_cast<size_t>(visit.tables.parameter(mostFriends) / 2)) return true;
    const auto away = [&](const std::string& id) {
        const Player* one = visit.find(id);
        return one ? visit.secondsAway(*one) : longAway;
    };
    const auto longest = std::ranges::max_element(friends, {}, away);
    if (longest == friends.end() || away(*longest) < longAway) return false;
    std::erase(visit.book<FriendBook>(*longest).friends, playerId);
    friends.erase(longest);
    return true;
}

// Both know each other then, or neither does.
static bool befriend(Visit& visit, const std::string& code) {
    const std::string& self = visit.player->id;
    const std::string host = code.size() == 8 ? visit.look<CodeBook>("invitation " + code).player : "";
    if (host.empty() || host == self) return false;
    if (std::ranges::count(visit.look<FriendBook>(self).friends, host)) return true;
    if (!hasRoom(visit, self) || !hasRoom(visit, host)) return false;
    visit.book<FriendBook>(self).friends.push_back(host);
    visit.book<FriendBook>(host).friends.push_back(self);
    return true;
}

template <class Request, class Reply>
static void takeCode(Visit& visit, const Request& request) {
    if (befriend(visit, request.inviteCode))
        visit.answer<Reply>();
    else
        visit.refuse<Reply>(EServerError::Refused, "Nobody has invited with this code");
}
static const Handles<&takeCode<CG_Friend_Invite_Rqst, GC_Friend_Invite_Rspd>> friendsCodes;
static const Handles<&takeCode<CG_Invite_Rqst, GC_Invite_Rspd>> olderFriendsCodes;

// ---- News

static void tellFriend(Visit& visit, const std::string& playerId, EFriendEvent kind, const std::string& partner,
                       EMatchType type, const std::string& matchKey = "") {
    if (isResident(playerId)) return;
    FriendBook& book = visit.book<FriendBook>(playerId);
    // A new invitation ends all that was to say of earlier ones, however many he hasn't heard of.
    if (kind == EFriendEvent::FightInvite || kind == EFriendEvent::FightBeInvite) book.news.clear();
    book.lastTime = std::max(book.lastTime + 1, visit.seconds());
    book.news.push_back({book.lastTime, kind, type, matchKey, partner});
}

static void sendFriendsNews(Visit& visit, const CG_Friend_FightEvent_Rqst& request) {
    FriendBook& book = visit.book<FriendBook>();
    std::erase_if(book.news, [&](const FriendNews& one) {
        // He may have found the way to his fight without it, or come after all is over.
        const bool isKnown =
            one.kind == EFriendEvent::FightAccept && !isExpected(visit, visit.player->id, one.matchKey);
        return isKnown || one.time <= request.eventTime;
    });
    const FriendNews next = book.news.empty() ? FriendNews{request.eventTime} : book.news.front();
    const Player* partner = next.partner.empty() ? nullptr : visit.find(next.partner);
    const FriendInfo info = partner ? infoOf(visit, *partner) : FriendInfo();
    GC_Friend_FightEvent_Rspd& reply = visit.answer<GC_Friend_FightEvent_Rspd>();
    constexpr auto nothingNew = static_cast<EFriendEvent>(9);  // None would end an open invitation
    reply.eventType = book.news.empty() ? nothingNew : next.kind;
    reply.eventTime = next.time;
    reply.matchType = next.type;
    reply.matchKey = next.matchKey;
    reply.inviteFriend = info;
}
static const Handles<&sendFriendsNews> friendsNews;

// ---- An invitation

static void endInvitation(Visit& visit, const std::string& playerId) {
    FriendBook& book = visit.book<FriendBook>(playerId);
    book.partner.clear();
    book.isOwner = 0;
    visit.notDue(invitations, playerId);
    visit.notDue(answers, playerId);
}

static bool isThere(Visit& visit, const std::string& playerId) {
    const Player* player = visit.find(playerId);
    return player && (isResident(playerId) || visit.secondsAway(*player) == 0);
}

static bool isFree(Visit& visit, const std::string& playerId) {
    const bool canPlay = isResident(playerId) || hasLearnedToPlay(visit, playerId);
    // A resident at his door makes way for people.
    const FriendBook& book = visit.look<FriendBook>(playerId);
    const bool isInvited = !book.partner.empty() && (book.isOwner || !isResident(book.partner));
    return isThere(visit, playerId) && canPlay && !isInvited && !isBusy(visit, playerId);
}

static void invite(Visit& visit, const std::string& owner, const std::string& guest, EMatchType type) {
    const int patience = isResident(owner) ? 180 : 60;  // who lives here has time, and he may come late to the door
    for (const bool isOwner : {true, false}) {
        const std::string &self = isOwner ? owner : guest, &other = isOwner ? guest : owner;
        if (isResident(self)) continue;
        FriendBook& book = visit.book<FriendBook>(self);
        book.partner = other;
        book.isOwner = isOwner;
        book.type = type;
        tellFriend(visit, self, isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite, other, type);
        visit.due(invitations, visit.seconds() + patience, self);
    }
}

// Nobody answered in time.
static void lapse(Visit& visit, const std::string& playerId) {
    const FriendBook book = visit.look<FriendBook>(playerId);
    if (book.partner.empty()) return;
    endInvitation(visit, playerId);
    tellFriend(visit, playerId, EFriendEvent::None, book.partner, book.type);
}
static const Due<&lapse> lapsingInvitations{invitations};

static void accept(Visit& visit, const std::string& owner, const std::string& guest, EMatchType type) {
    for (const std::string& id : {owner, guest})
        if (!isResident(id)) endInvitation(visit, id);
    const std::string key = inviteToFight(visit, owner, guest, type);
    for (const std::string& id : {owner, guest}) {
        const std::string& other = id == owner ? guest : owner;
        tellFriend(visit, id, key.empty() ? EFriendEvent::None : EFriendEvent::FightAccept, other, type, key);
    }
}

// Residents think for a moment, and one in ten has something on the stove.
static void answerAsResident(Visit& visit, const std::string& playerId) {
    const FriendBook book = visit.look<FriendBook>(playerId);
    if (!isResident(book.partner) || !book.isOwner) return;
    if (visit.world.chance() % 10 != 0) return accept(visit, playerId, book.partner, book.type);
    endInvitation(visit, playerId);
    tellFriend(visit, playerId, EFriendEvent::FightReject, book.partner, book.type);
}
static const Due<&answerAsResident> answeringResidents{answers};

static void requestFight(Visit& visit, const CG_Friend_FightRequest_Rqst& request) {
    const std::string& self = visit.player->id;
    const bool isMode = request.matchType != EMatchType::Fight;
    // All who play here are friends. The list shows some of them, and others an hour later.
    const bool isFriend = request.userId != self && visit.find(request.userId);
    if (!isFriend || (isMode && !isTimedModeOpen(visit, request.matchType))) {
        visit.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused, "This isn't open any more");
        return;
    }
    if (!isThere(visit, request.userId)) {
        visit.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused, "Your friend isn't at home now");
        return;
    }
    if (!isFree(visit, self) || !isFree(visit, request.userId)) {
        visit.refuse<GC_Friend_FightRequest_Rspd>(EFriendError::Busy, "This friend can't help now");
        return;
    }
    invite(visit, self, request.userId, request.matchType);
    if (isResident(request.userId))
        visit.due(answers, visit.seconds() + 3 + static_cast<int>(visit.world.chance() % 6), self);
    visit.answer<GC_Friend_FightRequest_Rspd>();
}
static const Handles<&requestFight> friendsRequests;

// The invitation that he means; none when it is over.
static std::optional<FriendBook> invitationOf(Visit& visit, const std::string& partner, bool isOwner) {
    const FriendBook& book = visit.look<FriendBook>(visit.player->id);
    if (book.partner.empty() || book.partner != partner || (book.isOwner != 0) != isOwner) return {};
    // It has lapsed for the other one a moment earlier, and he may have a new one.
    if (!isResident(partner) && visit.look<FriendBook>(partner).partner != visit.player->id) return {};
    return book;
}

static void acceptFight(Visit& visit, const CG_Friend_FightAccept_Rqst& request) {
    const auto open = invitationOf(visit, request.userId, false);
    if (!open) {
        visit.refuse<GC_Friend_FightAccept_Rspd>(EServerError::Refused, "This invitation is over");
        return;
    }
    visit.book<FriendBook>().news.clear();  // he has read them
    accept(visit, request.userId, visit.player->id, open->type);
    const std::string key = visit.look<FriendBook>(visit.player->id).news.front().matchKey;
    if (key.empty())
        visit.refuse<GC_Friend_FightAccept_Rspd>(EFriendError::Busy, "This friend can't help now");
    else
        visit.answer<GC_Friend_FightAccept_Rspd>().matchKey = key;
    sendFriendsNews(visit, {});  // at once: his client would wait for the next heartbeat
}
static const Handles<&acceptFight> friendsAccept;

template <class Reply>
static void callOff(Visit& visit, const std::string& partner, bool isOwner, EFriendEvent toldTo) {
    const auto open = invitationOf(visit, partner, isOwner);
    if (!open) {
        visit.refuse<Reply>(EServerError::Refused, "This invitation is over");
        return;
    }
    for (const std::string& id : {visit.player->id, partner})
        if (!isResident(id)) endInvitation(visit, id);
    tellFriend(visit, partner, toldTo, visit.player->id, open->type);
    visit.answer<Reply>();
}
static void rejectFight(Visit& visit, const CG_Friend_FightReject_Rqst& request) {
    callOff<GC_Friend_FightReject_Rspd>(visit, request.userId, false, EFriendEvent::FightReject);
}
static void cancelFight(Visit& visit, const CG_Friend_FightCancel_Rqst& request) {
    callOff<GC_Friend_FightCancel_Rspd>(visit, request.userId, true, EFriendEvent::None);
}
static const Handles<&rejectFight> friendsReject;
static const Handles<&cancelFight> friendsCancel;

// ---- As time goes by

// A client that starts anew knows nothing. It needs to hear of the invitation that is open, or of the fight where a
// friend waits, but not how others ended.
static void beginAnew(Visit& visit, GC_User_Login_Rspd&) {
    FriendBook& book = visit.book<FriendBook>();
    std::erase_if(book.news, [](const FriendNews& one) { return one.kind != EFriendEvent::FightAccept; });
    if (book.partner.empty()) return;
    const EFriendEvent kind = book.isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite;
    tellFriend(visit, visit.player->id, kind, book.partner, book.type);
}
static const LoginPart beginningFriends{&beginAnew};

static void showToOthers(Visit& visit) {
    if (guideStep(visit) >= afterOpening) visit.lists.set(people, visit.player->id, visit.seconds());
}

static void greetFriend(Visit& visit) {
    visit.book<FriendBook>().onlineSince = visit.seconds();
    showToOthers(visit);
}
static const AtLogin greetingFriends{&greetFriend};

// Once a day, when he has been in town for a while, somebody who lives here knocks. The guide leads a newcomer to his
// first real rival without that.
static void knock(Visit& visit) {
    constexpr int settled = 300;
    const FriendBook& known = visit.look<FriendBook>(visit.player->id);
    if (known.invitedDay == visit.day() || visit.seconds() - known.onlineSince < settled) return;
    if (visit.player->cup == 0 || !known.partner.empty() || !isFree(visit, visit.player->id)) return;
    for (const std::string& id : residentsNear(visit, visit.player->cup, 6)) {
        if (!isFree(visit, id)) continue;
        visit.book<FriendBook>().invitedDay = visit.day();
        return invite(visit, id, visit.player->id, EMatchType::Fight);
    }
}

static void tellHeartbeat(Visit& visit, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    if (!hasLearnedToPlay(visit, visit.player->id)) showToOthers(visit);
    knock(visit);
    const FriendBook& book = visit.look<FriendBook>(visit.player->id);
    if (request.friendBattle == 1 && book.partner.empty() && book.news.empty())  // he has missed its end
        tellFriend(visit, visit.player->id, EFriendEvent::None, "", EMatchType::Fight);
    reply.friendEvent = visit.look<FriendBook>(visit.player->id).news.empty() ? 0 : 1;
}
static const HeartbeatPart friendsHeartbeat{&tellHeartbeat};

}  // namespace server
