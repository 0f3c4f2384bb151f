// The friend list, and invitations to friendly fights, which cost nothing. A player has at most one open invitation.
// Residents (simulated players) can be friends, too.
#include <algorithm>
#include <optional>

#include "common/messages/social.h"
#include "engine/base/hash.h"
#include "server/guild/guild.h"
#include "server/handlers/challenges.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/match/fight_type.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter maxFriends{50316};
static const char *const playerList = "people", *const invitationExpiryJob = "friendly fight",
                         *const residentAnswerJob = "resident's answer";

namespace {
// An event of an invitation, such as its rejection. Deleted when the client reports, by `time`, that it has received
// the event.
struct FriendNews {
    int time = 0;
    EFriendEvent kind = EFriendEvent::None;
    EMatchType type = EMatchType::Fight;
    std::string matchKey, partner;
    FIELDS(FriendNews, time, kind, type, matchKey, partner)
};
struct FriendBook {
    std::vector<std::string> friends;  // friends by invitation code
    std::string code;
    std::vector<FriendNews> news;
    int lastTime = 0;
    // The open invitation; `partner` is empty without one.
    std::string partner;
    int isOwner = 0;
    EMatchType type = EMatchType::Fight;
    int invitedDay = 0, onlineSince = 0;  // day of the last resident's invitation; Unix second of the login
    FIELDS(FriendBook, friends, code, news, lastTime, partner, isOwner, type, invitedDay, onlineSince)
};
// The owner of an invitation code.
struct CodeBook {
    std::string player;
    FIELDS(CodeBook, player)
};
}  // namespace

// ---- The friend list

static FriendInfo friendInfoOf(Context& context, const Player& player) {
    const GuildSummary guild = guildOf(context, player.id);
    FriendInfo info;
    copyPublicData(player, info);
    info.guildId = guild.id;
    info.guildName = guild.name;
    info.guildBadge = guild.badge;
    info.onlineTime = isResident(player.id) ? 0 : context.secondsOffline(player);
    return info;
}

static bool hasFinishedOpeningFight(Context& context, const std::string& playerId) {
    return !context.lists.find(playerList, playerId).id.empty();
}

// Returns the ids of friends by invitation code, followed by other players and a few residents.
static std::vector<std::string> listFriends(Context& context, const std::string& playerId) {
    constexpr int mostResidents = 6;
    const size_t most = static_cast<size_t>(std::max(context.tables.parameter(maxFriends), mostResidents));
    std::vector<std::string> all = context.readBook<FriendBook>(playerId).friends;
    const auto add = [&](const std::string& id, size_t limit) {
        if (id != playerId && all.size() < limit && !std::ranges::count(all, id)) all.push_back(id);
    };
    for (const ListEntry& one : context.lists.bestEntries(playerList, static_cast<int>(most)))
        add(one.id, most - mostResidents);
    const Player* player = context.findPlayer(playerId);
    for (const std::string& id : residentsNearCups(context, player ? player->cup : 0, mostResidents)) add(id, most);
    return all;
}

static void sendFriendList(Context& context, const CG_Friend_Data_Rqst& request) {
    const std::vector<std::string> friends = listFriends(context, context.player->id);
    GC_Friend_Data_Rspd& reply = context.reply<GC_Friend_Data_Rspd>();
    for (const std::string& id : friends)
        if (const Player* one = context.findPlayer(id)) reply.friendList.push_back(friendInfoOf(context, *one));
}
static const RegisterHandler<&sendFriendList> sendFriendListHandler;

// ---- Invitation codes

static std::string findOrCreateInvitationCode(Context& context) {
    FriendBook& book = context.editBook<FriendBook>();
    while (book.code.empty()) {
        constexpr char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // without I, O, 0 and 1, which look alike
        std::string code;
        for (int i = 0; i < 8; ++i) code += letters[context.serverState.random() % 32];
        if (!context.readBook<CodeBook>("invitation " + code).player.empty()) continue;
        context.editBook<CodeBook>("invitation " + code).player = context.player->id;
        book.code = code;
    }
    return book.code;
}

static void fillInvitationLink(Context& context, GC_User_Login_Rspd& reply) {
    reply.inviteUrl = engine::toBase64("halfboard://invitation/" + findOrCreateInvitationCode(context));
}
static const LoginPart fillInvitationLinkPart{&fillInvitationLink};

// Returns whether the player can have one more friend by code. Such friends fill at most half of the list, because
// anybody may share a link. If this half is full, removes a friend who has been away for two weeks.
static bool makeSpaceForFriend(Context& context, const std::string& playerId) {
    constexpr int longAway = 14 * day;
    std::vector<std::string>& friends = context.editBook<FriendBook>(playerId).friends;
    if (friends.size() < static_cast<size_t>(context.tables.parameter(maxFriends) / 2)) return true;
    const auto away = [&](const std::string& id) {
        const Player* one = context.findPlayer(id);
        return one ? context.secondsOffline(*one) : longAway;
    };
    const auto longest = std::ranges::max_element(friends, {}, away);
    if (longest == friends.end() || away(*longest) < longAway) return false;
    std::erase(context.editBook<FriendBook>(*longest).friends, playerId);
    friends.erase(longest);
    return true;
}

// Makes the requesting player a friend of the code's owner. Returns false if that isn't possible.
static bool befriendByCode(Context& context, const std::string& code) {
    const std::string& self = context.player->id;
    const std::string host = code.size() == 8 ? context.readBook<CodeBook>("invitation " + code).player : "";
    if (host.empty() || host == self) return false;
    if (std::ranges::count(context.readBook<FriendBook>(self).friends, host)) return true;
    if (!makeSpaceForFriend(context, self) || !makeSpaceForFriend(context, host)) return false;
    context.editBook<FriendBook>(self).friends.push_back(host);
    context.editBook<FriendBook>(host).friends.push_back(self);
    return true;
}

template <class Request, class Reply>
static void addFriendByCode(Context& context, const Request& request) {
    if (befriendByCode(context, request.inviteCode))
        context.reply<Reply>();
    else
        context.refuse<Reply>(EServerError::Refused, "We don't know this invitation code");
}
static const RegisterHandler<&addFriendByCode<CG_Friend_Invite_Rqst, GC_Friend_Invite_Rspd>> friendsCodes;
static const RegisterHandler<&addFriendByCode<CG_Invite_Rqst, GC_Invite_Rspd>> olderFriendsCodes;

// ---- Events of invitations

static void addInvitationEvent(Context& context, const std::string& playerId, EFriendEvent kind,
                               const std::string& partner, EMatchType type, const std::string& matchKey = "") {
    if (isResident(playerId)) return;
    FriendBook& book = context.editBook<FriendBook>(playerId);
    // A new invitation replaces all earlier ones, so delete their events.
    if (kind == EFriendEvent::FightInvite || kind == EFriendEvent::FightBeInvite) book.news.clear();
    book.lastTime = std::max(book.lastTime + 1, context.seconds());
    book.news.push_back({book.lastTime, kind, type, matchKey, partner});
}

static void sendNextInvitationEvent(Context& context, const CG_Friend_FightEvent_Rqst& request) {
    FriendBook& book = context.editBook<FriendBook>();
    std::erase_if(book.news, [&](const FriendNews& one) {
        // Skip fights that the player has already entered, or that are over.
        const bool isKnown =
            one.kind == EFriendEvent::FightAccept && !canJoinFriendlyFight(context, context.player->id, one.matchKey);
        return isKnown || one.time <= request.eventTime;
    });
    const FriendNews next = book.news.empty() ? FriendNews{request.eventTime} : book.news.front();
    const Player* partner = next.partner.empty() ? nullptr : context.findPlayer(next.partner);
    const FriendInfo info = partner ? friendInfoOf(context, *partner) : FriendInfo();
    GC_Friend_FightEvent_Rspd& reply = context.reply<GC_Friend_FightEvent_Rspd>();
    constexpr auto nothingNew = static_cast<EFriendEvent>(9);  // unlike None, leaves the client's invitation open
    reply.eventType = book.news.empty() ? nothingNew : next.kind;
    reply.eventTime = next.time;
    reply.matchType = next.type;
    reply.matchKey = next.matchKey;
    reply.inviteFriend = info;
}
static const RegisterHandler<&sendNextInvitationEvent> sendNextInvitationEventHandler;

// ---- Invitations to a fight

static void endInvitation(Context& context, const std::string& playerId) {
    FriendBook& book = context.editBook<FriendBook>(playerId);
    book.partner.clear();
    book.isOwner = 0;
    context.cancelJob(invitationExpiryJob, playerId);
    context.cancelJob(residentAnswerJob, playerId);
}

static bool isOnline(Context& context, const std::string& playerId) {
    const Player* player = context.findPlayer(playerId);
    return player && (isResident(playerId) || context.secondsOffline(*player) == 0);
}

static bool canBeInvited(Context& context, const std::string& playerId) {
    const bool canPlay = isResident(playerId) || hasFinishedOpeningFight(context, playerId);
    // An invitation from a real player may replace one from a resident.
    const FriendBook& book = context.readBook<FriendBook>(playerId);
    const bool isInvited = !book.partner.empty() && (book.isOwner || !isResident(book.partner));
    return isOnline(context, playerId) && canPlay && !isInvited && !isFightingOrSearching(context, playerId);
}

static void createInvitation(Context& context, const std::string& owner, const std::string& guest, EMatchType type) {
    const int secondsToAnswer = isResident(owner) ? 180 : 60;  // players may notice a resident's invitation late
    for (const bool isOwner : {true, false}) {
        const std::string &self = isOwner ? owner : guest, &other = isOwner ? guest : owner;
        if (isResident(self)) continue;
        FriendBook& book = context.editBook<FriendBook>(self);
        book.partner = other;
        book.isOwner = isOwner;
        book.type = type;
        addInvitationEvent(context, self, isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite, other,
                           type);
        context.schedule(invitationExpiryJob, context.seconds() + secondsToAnswer, self);
    }
}

static void expireInvitation(Context& context, const std::string& playerId) {
    const FriendBook book = context.readBook<FriendBook>(playerId);
    if (book.partner.empty()) return;
    endInvitation(context, playerId);
    addInvitationEvent(context, playerId, EFriendEvent::None, book.partner, book.type);
}
static const Job<&expireInvitation> expireInvitationJob{invitationExpiryJob};

static void startFriendlyFight(Context& context, const std::string& owner, const std::string& guest, EMatchType type) {
    for (const std::string& id : {owner, guest})
        if (!isResident(id)) endInvitation(context, id);
    const std::string key = createFriendlyFight(context, owner, guest, type);
    for (const std::string& id : {owner, guest}) {
        const std::string& other = id == owner ? guest : owner;
        addInvitationEvent(context, id, key.empty() ? EFriendEvent::None : EFriendEvent::FightAccept, other, type, key);
    }
}

// Residents (simulated players) reject about one invitation in ten.
static void answerInvitationAsResident(Context& context, const std::string& playerId) {
    const FriendBook book = context.readBook<FriendBook>(playerId);
    if (!isResident(book.partner) || !book.isOwner) return;
    if (context.serverState.random() % 10 != 0) return startFriendlyFight(context, playerId, book.partner, book.type);
    endInvitation(context, playerId);
    addInvitationEvent(context, playerId, EFriendEvent::FightReject, book.partner, book.type);
}
static const Job<&answerInvitationAsResident> answerInvitationAsResidentJob{residentAnswerJob};

static void inviteToFriendlyFight(Context& context, const CG_Friend_FightRequest_Rqst& request) {
    const std::string& self = context.player->id;
    const bool isMode = request.matchType != EMatchType::Fight;
    // Allow any other player, because the friend list changes and the client may show an older one.
    const bool isFriend = request.userId != self && context.findPlayer(request.userId);
    if (!isFriend || (isMode && !isTimedModeOpen(context, request.matchType)))
        return context.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused, "This isn't open any more");
    if (!isOnline(context, request.userId))
        return context.refuse<GC_Friend_FightRequest_Rspd>(EServerError::Refused,
                                                           "Your friend isn't at home right now");
    if (!canBeInvited(context, self) || !canBeInvited(context, request.userId))
        return context.refuse<GC_Friend_FightRequest_Rspd>(EFriendError::Busy, "Your friend can't play right now");
    createInvitation(context, self, request.userId, request.matchType);
    if (isResident(request.userId))
        context.schedule(residentAnswerJob, context.seconds() + 3 + static_cast<int>(context.serverState.random() % 6),
                         self);
    context.reply<GC_Friend_FightRequest_Rspd>();
    sendNextInvitationEvent(context, {});  // at once, so that the player sees the invitation and can't send another one
}
static const RegisterHandler<&inviteToFriendlyFight> inviteToFriendlyFightHandler;

// Returns nothing if this invitation is over.
static std::optional<FriendBook> findOpenInvitation(Context& context, const std::string& partner, bool isOwner) {
    const FriendBook& book = context.readBook<FriendBook>(context.player->id);
    if (book.partner.empty() || book.partner != partner || (book.isOwner != 0) != isOwner) return {};
    // The invitation may have expired for the partner a moment earlier, and they may have a new one.
    if (!isResident(partner) && context.readBook<FriendBook>(partner).partner != context.player->id) return {};
    return book;
}

static void acceptInvitation(Context& context, const CG_Friend_FightAccept_Rqst& request) {
    const auto open = findOpenInvitation(context, request.userId, false);
    if (!open) return context.refuse<GC_Friend_FightAccept_Rspd>(EServerError::Refused, "This invitation has expired");
    context.editBook<FriendBook>().news.clear();  // so that the next event comes first
    startFriendlyFight(context, request.userId, context.player->id, open->type);
    const std::string key = context.readBook<FriendBook>(context.player->id).news.front().matchKey;
    if (key.empty())
        context.refuse<GC_Friend_FightAccept_Rspd>(EFriendError::Busy, "Your friend can't play right now");
    else
        context.reply<GC_Friend_FightAccept_Rspd>().matchKey = key;
    sendNextInvitationEvent(context, {});  // at once, as the client would wait for the next heartbeat
}
static const RegisterHandler<&acceptInvitation> acceptInvitationHandler;

template <class Reply>
static void endInvitationForBoth(Context& context, const std::string& partner, bool isOwner,
                                 EFriendEvent partnersEvent) {
    const auto open = findOpenInvitation(context, partner, isOwner);
    if (!open) return context.refuse<Reply>(EServerError::Refused, "");  // no text: it is over, as the player wanted
    for (const std::string& id : {context.player->id, partner})
        if (!isResident(id)) endInvitation(context, id);
    addInvitationEvent(context, partner, partnersEvent, context.player->id, open->type);
    context.reply<Reply>();
}
static void rejectInvitation(Context& context, const CG_Friend_FightReject_Rqst& request) {
    endInvitationForBoth<GC_Friend_FightReject_Rspd>(context, request.userId, false, EFriendEvent::FightReject);
}
static void cancelInvitation(Context& context, const CG_Friend_FightCancel_Rqst& request) {
    endInvitationForBoth<GC_Friend_FightCancel_Rspd>(context, request.userId, true, EFriendEvent::None);
}
static const RegisterHandler<&rejectInvitation> rejectInvitationHandler;
static const RegisterHandler<&cancelInvitation> cancelInvitationHandler;

// ---- Login and heartbeats

// The client must know an open invitation and an accepted fight after a login, but no earlier events.
static void repeatInvitationAtLogin(Context& context, GC_User_Login_Rspd&) {
    FriendBook& book = context.editBook<FriendBook>();
    std::erase_if(book.news, [](const FriendNews& one) { return one.kind != EFriendEvent::FightAccept; });
    if (book.partner.empty()) return;
    const EFriendEvent kind = book.isOwner ? EFriendEvent::FightInvite : EFriendEvent::FightBeInvite;
    addInvitationEvent(context, context.player->id, kind, book.partner, book.type);
}
static const LoginPart repeatInvitationAtLoginPart{&repeatInvitationAtLogin};

static void addToPlayerListAfterOpeningFight(Context& context) {
    if (tutorialStep(context) >= stepAfterOpeningFight)
        context.lists.set(playerList, context.player->id, context.seconds());
}

static void recordLogin(Context& context) {
    context.editBook<FriendBook>().onlineSince = context.seconds();
    addToPlayerListAfterOpeningFight(context);
}
static const AtLogin recordLoginHook{&recordLogin};

// Once a day, some minutes after the login, a resident invites the player to a fight. Players without cups are left
// out, because the tutorial leads them to their first rival.
static void sendResidentInvitation(Context& context) {
    constexpr int secondsAfterLogin = 300;
    const FriendBook& book = context.readBook<FriendBook>(context.player->id);
    if (book.invitedDay == context.day() || context.seconds() - book.onlineSince < secondsAfterLogin) return;
    if (context.player->cup == 0 || !book.partner.empty() || !canBeInvited(context, context.player->id)) return;
    for (const std::string& id : residentsNearCups(context, context.player->cup, 6)) {
        if (!canBeInvited(context, id)) continue;
        context.editBook<FriendBook>().invitedDay = context.day();
        return createInvitation(context, id, context.player->id, EMatchType::Fight);
    }
}

static void updateFriendsAtHeartbeat(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    if (!hasFinishedOpeningFight(context, context.player->id)) addToPlayerListAfterOpeningFight(context);
    sendResidentInvitation(context);
    const FriendBook& book = context.readBook<FriendBook>(context.player->id);
    if (request.friendBattle == 1 && book.partner.empty() && book.news.empty())  // the client still shows an invitation
        addInvitationEvent(context, context.player->id, EFriendEvent::None, "", EMatchType::Fight);
    reply.friendEvent = context.readBook<FriendBook>(context.player->id).news.empty() ? 0 : 1;
}
static const HeartbeatPart updateFriendsAtHeartbeatPart{&updateFriendsAtHeartbeat};

}  // namespace server
