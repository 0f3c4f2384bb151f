#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/match/room.h"

// Finds opponents for players who want to fight.
namespace server {

static constexpr Parameter secondsUntilBot{50013};

// Searching clients send a request every second. After three seconds without one, the player gets no opponent any more.
static constexpr int64_t searchTimeout = 3'000;
static constexpr int shownSearchSeconds = 20;

const FightType* FightType::find(EMatchType type) {
    for (const RegisteredFightType* one = RegisteredFightType::s_first; one; one = one->next)
        if (type >= one->first && type <= one->last) return &one->fightType;
    return nullptr;
}

namespace {
// The debug command "enter 5" lets the player into fights of match type 5 even if they don't meet the conditions.
struct UnlockedFightTypes {
    std::set<std::pair<std::string, EMatchType>> kinds;
};
}  // namespace
static void runEnterCommand(Context& context, const std::string& name, int type, bool& isHandled) {
    if (name != "enter") return;
    context.serverState.temporaryData<UnlockedFightTypes>().kinds.emplace(context.player->id,
                                                                          static_cast<EMatchType>(type));
    isHandled = true;
}
static const DebugCommand runEnterCommandHook{&runEnterCommand};

static void removeSearches(Rooms& rooms, const std::string& playerId) {
    std::erase_if(rooms.searches, [&](const FightSearch& one) { return one.playerId == playerId; });
}

// Ends the player's search. If they have an opponent but haven't loaded the board yet, cancels the fight, too.
static void endSearchAndUnjoinedFight(Context& context) {
    Rooms& rooms = allRooms(context);
    removeSearches(rooms, context.player->id);
    if (Room* room = rooms.findRunningRoom(context.player->id);
        room && room->seats[room->seatOf(context.player->id)].presence != Presence::Present)
        room->cancel(context);
}

// Reads hero ids joined by "_". Returns one hero of each colour.
static std::vector<int> parseChosenHeroes(Context& context, const std::string& text) {
    std::map<int, int> byColour;
    std::istringstream heroes(text);
    for (std::string hero; std::getline(heroes, hero, '_');) {
        const int id = std::atoi(hero.c_str());
        if (const int colour = context.tables.number("hero_mobile", id, "colour")) byColour.emplace(colour, id);
    }
    std::vector<int> chosen;
    for (const auto& [colour, hero] : byColour) chosen.push_back(hero);
    return chosen;
}

// Checks the search and completes its parameters. Returns why the player can't fight, or an empty text if they can.
static std::string checkSearch(Context& context, FightSearch& search) {
    const FightType* kind = FightType::find(search.type);
    if (!kind) return "There is no such match";
    if (context.editBook<HeroBook>().team.size() < 4) return "Your team needs a hero of each colour";
    // Types of fights without checkEntry have no parameters. Use the cups as the stage, so that players with similar
    // cups meet.
    if (!kind->checkEntry) search.entry = {.stage = context.player->cup};
    const std::string reason = kind->checkEntry ? kind->checkEntry(context, search.entry) : "";
    std::vector<int> heroes = search.entry.heroes;
    heroes.push_back(search.entry.heroId);
    if (std::ranges::any_of(heroes, [&](int hero) { return isOnExpedition(context, context.player->id, hero); }))
        return "This hero is on an expedition";
    const bool isUnlocked =
        context.serverState.temporaryData<UnlockedFightTypes>().kinds.contains({context.player->id, search.type});
    return isUnlocked ? "" : reason;
}

// Returns the unfinished fight to which the player returns. A training fight is closed instead.
static Room* resumeFightOrCloseTraining(Context& context) {
    Room* room = allRooms(context).findRunningRoom(context.player->id);
    if (!room || room->type != EMatchType::Training) return room;
    deleteRoom(context, *room);
    return nullptr;
}

// Returns the time at which the player's search began. If the last opponent never came, that is the earlier search.
static int64_t searchStartTime(Context& context) {
    Rooms& rooms = allRooms(context);
    for (const FightSearch& one : rooms.searches)
        if (const Room* room = rooms.find(one.roomKey, context.player->id); room && one.playerId == context.player->id)
            return room->state == RoomState::Cancelled ? one.since : context.now;
    return context.now;
}

static void startSearch(Context& context, const CG_Match_Register_Rqst& request) {
    FightSearch search{.playerId = context.player->id, .since = searchStartTime(context), .lastRequestAt = context.now};
    endSearchAndUnjoinedFight(context);
    if (const Room* running = resumeFightOrCloseTraining(context)) {
        search.type = running->type;
        search.entry = running->seats[running->seatOf(context.player->id)].entry;
        search.roomKey = running->key;
    } else {
        search.type = request.matchType;
        search.entry = {
            .heroId = request.heroId, .spot = request.params1, .heroes = parseChosenHeroes(context, request.params2)};
        if (const std::string reason = checkSearch(context, search); !reason.empty())
            return context.refuse<GC_Match_Register_Rspd>(EFightError::No, reason);
    }
    Rooms& rooms = allRooms(context);
    search.key = "match-" + std::to_string(context.now) + "-" + std::to_string(++rooms.lastRoomNumber);
    rooms.searches.push_back(search);
    GC_Match_Register_Rspd& reply = context.reply<GC_Match_Register_Rspd>();
    reply.matchKey = search.key;
    reply.matchTime = shownSearchSeconds;
}
static const RegisterHandler<&startSearch> startSearchHandler;

// Returns the best opponent among the players who search for the same type of fight, or null. Prefers players at the
// nearest stage, and among those the ones who have chosen this player.
static FightSearch* findBestRival(Context& context, const FightSearch& search) {
    FightSearch* best = nullptr;
    const auto distance = [&](const FightSearch& one) {
        return std::pair(std::abs(one.entry.stage - search.entry.stage), one.chosenRivalKey != search.key);
    };
    for (FightSearch& one : allRooms(context).searches) {
        const bool isPossible = one.playerId != search.playerId && one.type == search.type &&
                                one.entry.pool == search.entry.pool && one.roomKey.empty() &&
                                context.now - one.lastRequestAt < searchTimeout;
        if (isPossible && (!best || distance(one) < distance(*best))) best = &one;
    }
    return best;
}

// Two players fight when each has chosen the other. This takes a request from both, so nobody gets an opponent who has
// just left.
static void matchWithRivalOrBot(Context& context, FightSearch& search) {
    const FightType* kind = FightType::find(search.type);
    if (kind && kind->isSinglePlayer) return createRoom(context, search, nullptr).store(context);
    FightSearch* rival = findBestRival(context, search);
    search.chosenRivalKey = rival ? rival->key : "";
    if (rival && rival->chosenRivalKey == search.key) return createRoom(context, search, rival).store(context);
    // Wait two seconds longer for a bot if another player is searching.
    const int64_t botDelay = context.tables.parameter(secondsUntilBot) * 1000 + (rival ? 2'000 : 0);
    if (context.now - search.since >= botDelay) createRoom(context, search, nullptr).store(context);
}

static void fillFoundOpponent(Context& context, Room& room, GC_Match_Result_Rspd& reply) {
    const int seat = room.seatOf(context.player->id);
    room.seats[seat].seenAt = context.now;
    const Seat& rival = room.seats[1 - seat];
    const GuildSummary guild = guildOf(context, rival.participant.userId);
    reply.matchResult = 1;
    reply.matchUserId = rival.participant.userId;
    reply.roomKey = room.key;
    reply.matchUserNickName = rival.nickName;
    reply.matchUserHead = rival.head;
    reply.matchUserHeadFrame = rival.headFrame;
    reply.matchUserCup = rival.cup;
    reply.matchUserGuildName = guild.name;
    reply.matchUserGuildBadge = guild.badge;
    reply.matchUserHeroList = room.fight->heroes(1 - seat);
    reply.selfHeroList = room.fight->heroes(seat);
    reply.matchType = room.type;
}

static void sendSearchResult(Context& context, const CG_Match_Result_Rqst& request) {
    Rooms& rooms = allRooms(context);
    // Friends who accepted an invitation search with the key of their room. Nobody else can join it.
    if (Room* invitedRoom = rooms.find(request.matchKey, context.player->id)) {
        GC_Match_Result_Rspd& reply = context.reply<GC_Match_Result_Rspd>();
        reply.matchResult = 1;
        if (invitedRoom->isRunning()) fillFoundOpponent(context, *invitedRoom, reply);
        return;
    }
    const auto search = std::ranges::find_if(rooms.searches, [&](const FightSearch& one) {
        return one.key == request.matchKey && one.playerId == context.player->id;
    });
    if (search == rooms.searches.end()) {
        // End the search by a result without an opponent. After an error, the client's search window would stay open.
        context.reply<GC_Match_Result_Rspd>().matchResult = 1;
        return;
    }
    search->lastRequestAt = context.now;
    // Search again if the opponent has cancelled in the meantime.
    const Room* matchedRoom = rooms.find(search->roomKey, context.player->id);
    if (matchedRoom && matchedRoom->state == RoomState::Cancelled) search->roomKey.clear();
    if (search->roomKey.empty()) matchWithRivalOrBot(context, *search);
    GC_Match_Result_Rspd& reply = context.reply<GC_Match_Result_Rspd>();
    if (Room* room = rooms.find(search->roomKey, context.player->id)) fillFoundOpponent(context, *room, reply);
}
static const RegisterHandler<&sendSearchResult> sendSearchResultHandler;

static void cancelSearch(Context& context, const CG_Match_Cancel_Rqst& request) {
    endSearchAndUnjoinedFight(context);
    context.reply<GC_Match_Cancel_Rspd>();
}
static const RegisterHandler<&cancelSearch> cancelSearchHandler;

// Returns whether the player has left a training fight without closing it. They can then start other fights.
static bool isAbandonedTraining(const Room& room, int64_t now) {
    constexpr int64_t timeout = 20'000;  // milliseconds without a request
    return room.type == EMatchType::Training && now - room.seats[0].seenAt > timeout;
}

bool isFightingOrSearching(Context& context, const std::string& playerId) {
    const Rooms& rooms = allRooms(context);
    const auto isSearch = [&](const FightSearch& one) {
        return one.playerId == playerId && one.roomKey.empty() && context.now - one.lastRequestAt < searchTimeout;
    };
    // Residents (simulated players) have no client, so check who sits in the room instead of who is present.
    const auto isFight = [&](const auto& room) {
        const auto isPlayersSeat = [&](const Seat& seat) { return seat.participant.userId == playerId; };
        return room->isRunning() && !room->isOpening && !isAbandonedTraining(*room, context.now) &&
               std::ranges::any_of(room->seats, isPlayersSeat);
    };
    return std::ranges::any_of(rooms.rooms, isFight) || std::ranges::any_of(rooms.searches, isSearch);
}

std::string createFriendlyFight(Context& context, const std::string& playerId, const std::string& friendId,
                                EMatchType type) {
    if (isFightingOrSearching(context, playerId) || isFightingOrSearching(context, friendId)) return "";
    for (const std::string& id : {playerId, friendId}) {
        removeSearches(allRooms(context), id);
        if (const Room* abandoned = allRooms(context).findRunningRoom(id)) deleteRoom(context, *abandoned);
    }
    FightSearch host{.playerId = playerId, .type = type}, guest{.playerId = friendId, .type = type};
    Room& room = createRoom(context, host, &guest);
    room.isFriendly = true;
    room.store(context);
    return room.key;
}

bool canJoinFriendlyFight(Context& context, const std::string& playerId, const std::string& key) {
    const Room* room = allRooms(context).find(key, playerId);
    const bool isInvited = room && room->seats[room->seatOf(playerId)].presence == Presence::Invited;
    return isInvited &&
           (room->isRunning() ||
            !isFightingOrSearching(context, playerId));  // players who are in another fight by now stay there
}

}  // namespace server
