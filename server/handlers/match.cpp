#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "server/handlers/heroes.h"
#include "server/handlers/player_data.h"
#include "server/match/room.h"

// Finding somebody to fight with.
namespace server {

static constexpr Parameter secondsAlone{50013};

// Clients ask each second. Who hasn't for so long may have gone, and nobody is sent to him.
static constexpr int64_t patience = 3'000;
static constexpr int searchSeconds = 20;

const KindOfFight* KindOfFight::find(EMatchType type) {
    for (const KindEntry* one = KindEntry::s_first; one; one = one->next)
        if (type >= one->first && type <= one->last) return &one->kind;
    return nullptr;
}

namespace {
// "enter 5" lets a player into fights of that kind without what they ask for.
struct OpenKinds {
    std::set<std::pair<std::string, EMatchType>> kinds;
};
}  // namespace
static void enterByCommand(Context& context, const std::string& name, int type, bool& known) {
    if (name != "enter") return;
    context.world.running<OpenKinds>().kinds.emplace(context.player->id, static_cast<EMatchType>(type));
    known = true;
}
static const DebugCommand entering{&enterByCommand};

static void forget(Rooms& rooms, const std::string& playerId) {
    std::erase_if(rooms.searches, [&](const Search& one) { return one.playerId == playerId; });
}

// Whoever was found in the last moment and hasn't seen his board yet goes as if he had never come.
static void endSearch(Context& context) {
    Rooms& rooms = roomsOf(context);
    forget(rooms, context.player->id);
    if (Room* room = rooms.runningOf(context.player->id);
        room && room->seats[room->seatOf(context.player->id)].presence != Presence::Here)
        room->leaveEmpty(context);
}

// One of each colour, from a text that joins them with "_".
static std::vector<int> chosenHeroes(Context& context, const std::string& text) {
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

// Empty when he may fight.
static std::string whyNot(Context& context, Search& search) {
    const KindOfFight* kind = KindOfFight::find(search.type);
    if (!kind) return "There is no such match";
    if (context.book<HeroBook>().team.size() < 4) return "Your team needs a hero of each colour";
    if (!kind->mayEnter) search.entry = {};  // nobody checks it
    const std::string reason = kind->mayEnter ? kind->mayEnter(context, search.entry) : "";
    std::vector<int> heroes = search.entry.heroes;
    heroes.push_back(search.entry.heroId);
    if (std::ranges::any_of(heroes, [&](int hero) { return isAway(context, context.player->id, hero); }))
        return "This hero is on an expedition";
    const bool isOpened = context.world.running<OpenKinds>().kinds.contains({context.player->id, search.type});
    return isOpened ? "" : reason;
}

// The fight in which he still is: his search leads back to it. A training waits for nobody.
static Room* unfinished(Context& context) {
    Room* room = roomsOf(context).runningOf(context.player->id);
    if (!room || room->type != EMatchType::Training) return room;
    closeRoom(context, *room);
    return nullptr;
}

// Whose rival never came has waited already.
static int64_t waitsSince(Context& context) {
    Rooms& rooms = roomsOf(context);
    for (const Search& one : rooms.searches)
        if (const Room* met = rooms.find(one.roomKey, context.player->id); met && one.playerId == context.player->id)
            return met->state == RoomState::Void ? one.since : context.now;
    return context.now;
}

static void startSearch(Context& context, const CG_Match_Register_Rqst& request) {
    Search search{.playerId = context.player->id, .since = waitsSince(context), .askedAt = context.now};
    endSearch(context);
    if (const Room* running = unfinished(context)) {
        search.type = running->type;
        search.entry = running->seats[running->seatOf(context.player->id)].entry;
        search.roomKey = running->key;
    } else {
        search.type = request.matchType;
        search.entry = {
            .heroId = request.heroId, .spot = request.params1, .heroes = chosenHeroes(context, request.params2)};
        if (const std::string reason = whyNot(context, search); !reason.empty()) {
            context.refuse<GC_Match_Register_Rspd>(EFightError::No, reason);
            return;
        }
    }
    Rooms& rooms = roomsOf(context);
    search.key = "match-" + std::to_string(context.now) + "-" + std::to_string(++rooms.lastKey);
    rooms.searches.push_back(search);
    GC_Match_Register_Rspd& reply = context.reply<GC_Match_Register_Rspd>();
    reply.matchKey = search.key;
    reply.matchTime = searchSeconds;
}
static const Handles<&startSearch> search;

// Who looks for the same, and has come as far; of those whoever waits for this one, or else has waited longest.
static Search* rivalFor(Context& context, const Search& search) {
    Search* best = nullptr;
    const auto distance = [&](const Search& one) {
        return std::pair(one.chosen != search.key, std::abs(one.entry.stage - search.entry.stage));
    };
    for (Search& one : roomsOf(context).searches) {
        const bool fits = one.playerId != search.playerId && one.type == search.type &&
                          one.entry.pool == search.entry.pool && one.roomKey.empty() &&
                          context.now - one.askedAt < patience;
        if (fits && (!best || distance(one) < distance(*best))) best = &one;
    }
    return best;
}

// Two meet when each has asked while the other one was there, so nobody is led to somebody who has just gone.
static void findRival(Context& context, Search& search) {
    const KindOfFight* kind = KindOfFight::find(search.type);
    if (kind && kind->isAlone) return openRoom(context, search, nullptr).keep(context);
    Search* rival = rivalFor(context, search);
    search.chosen = rival ? rival->key : "";
    if (rival && rival->chosen == search.key) return openRoom(context, search, rival).keep(context);
    // A bot waits a moment longer when somebody has just come.
    const int64_t alone = context.tables.parameter(secondsAlone) * 1000 + (rival ? 2'000 : 0);
    if (context.now - search.since >= alone) openRoom(context, search, nullptr).keep(context);
}

static void tellRival(Context& context, Room& room, GC_Match_Result_Rspd& reply) {
    const int seat = room.seatOf(context.player->id);
    room.seats[seat].seenAt = context.now;
    const Seat& rival = room.seats[1 - seat];
    const GuildCard guild = guildOf(context, rival.fighter.userId);
    reply.matchResult = 1;
    reply.matchUserId = rival.fighter.userId;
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

static void askForRival(Context& context, const CG_Match_Result_Rqst& request) {
    Rooms& rooms = roomsOf(context);
    // Friends have the key of their room. Nobody takes the place of one who doesn't come.
    if (Room* agreed = rooms.find(request.matchKey, context.player->id)) {
        GC_Match_Result_Rspd& reply = context.reply<GC_Match_Result_Rspd>();
        reply.matchResult = 1;
        if (agreed->runs()) tellRival(context, *agreed, reply);
        return;
    }
    const auto mine = std::ranges::find_if(rooms.searches, [&](const Search& one) {
        return one.key == request.matchKey && one.playerId == context.player->id;
    });
    if (mine == rooms.searches.end()) {
        // Without a rival the search ends; an error would leave its window open.
        context.reply<GC_Match_Result_Rspd>().matchResult = 1;
        return;
    }
    mine->askedAt = context.now;
    // The other one may have called off meanwhile.
    const Room* met = rooms.find(mine->roomKey, context.player->id);
    if (met && met->state == RoomState::Void) mine->roomKey.clear();
    if (mine->roomKey.empty()) findRival(context, *mine);
    GC_Match_Result_Rspd& reply = context.reply<GC_Match_Result_Rspd>();
    if (Room* room = rooms.find(mine->roomKey, context.player->id)) tellRival(context, *room, reply);
}
static const Handles<&askForRival> matchResult;

static void stopSearch(Context& context, const CG_Match_Cancel_Rqst& request) {
    endSearch(context);
    context.reply<GC_Match_Cancel_Rspd>();
}
static const Handles<&stopSearch> cancel;

// A training waits for nobody: who closed the game in the middle is free again.
static bool isLeft(const Room& room, int64_t now) {
    constexpr int64_t longestLook = 20'000;  // at one round
    return room.type == EMatchType::Training && now - room.seats[0].seenAt > longestLook;
}

bool isBusy(Context& context, const std::string& playerId) {
    const Rooms& rooms = roomsOf(context);
    const auto looks = [&](const Search& one) {
        return one.playerId == playerId && one.roomKey.empty() && context.now - one.askedAt < patience;
    };
    // Residents fight without a client, so their rooms aren't found by who is there.
    const auto fights = [&](const auto& room) {
        const auto sits = [&](const Seat& seat) { return seat.fighter.userId == playerId; };
        return room->runs() && !room->isOpening && !isLeft(*room, context.now) &&
               std::ranges::any_of(room->seats, sits);
    };
    return std::ranges::any_of(rooms.rooms, fights) || std::ranges::any_of(rooms.searches, looks);
}

std::string inviteToFight(Context& context, const std::string& playerId, const std::string& friendId, EMatchType type) {
    if (isBusy(context, playerId) || isBusy(context, friendId)) return "";
    for (const std::string& id : {playerId, friendId}) {
        forget(roomsOf(context), id);
        if (const Room* left = roomsOf(context).runningOf(id)) closeRoom(context, *left);
    }
    Search host{.playerId = playerId, .type = type}, guest{.playerId = friendId, .type = type};
    Room& room = openRoom(context, host, &guest);
    room.isFriendly = true;
    room.keep(context);
    return room.key;
}

bool isExpected(Context& context, const std::string& playerId, const std::string& key) {
    const Room* room = roomsOf(context).find(key, playerId);
    const bool isInvited = room && room->seats[room->seatOf(playerId)].presence == Presence::Invited;
    return isInvited && (room->runs() || !isBusy(context, playerId));  // who has gone elsewhere meanwhile stays there
}

}  // namespace server
