#include <algorithm>
#include <map>
#include <sstream>

#include "server/handlers/heroes.h"
#include "server/match/room.h"

// Finding somebody to fight with.
namespace server {

// Who hasn't asked for so long has gone.
static constexpr int64_t patience = 6'000;
static constexpr int searchSeconds = 20;

int trialRow(Visit& visit, int heroId, int stage) {
    if (const Tables::Table* trials = visit.tables.find("trial_mobile"))
        for (const auto& [id, cells] : trials->rows)
            if (visit.tables.number("trial_mobile", id, "hero") == heroId &&
                visit.tables.number("trial_mobile", id, "stage") == stage)
                return id;
    return 0;
}

static bool mayTry(Visit& visit, int heroId) {
    const std::vector<OneHero> hero = heroesOf(visit, visit.player->id, {heroId});
    const int row = trialRow(visit, heroId, visit.book<HeroBook>().trialLevel(heroId) + 1);
    return !hero.empty() && row != 0 &&
           rulebook(visit)->power(heroId, hero[0].level) >= visit.tables.number("trial_mobile", row, "power_demand");
}

static bool isKind(EMatchType type) {
    return (type >= EMatchType::Fight && type <= EMatchType::ExtraTime) ||
           (type >= EMatchType::HeroTrial && type <= EMatchType::Activity10);
}

static void forget(Rooms& rooms, const std::string& playerId) {
    std::erase_if(rooms.searches, [&](const Search& one) { return one.playerId == playerId; });
}

// Nobody has seen its board yet.
static bool isUntouched(const Room& room) {
    return room.fight->record().roundEventId == 0 &&
           std::ranges::all_of(room.seats, [](const Seat& seat) { return seat.playedAt == 0; });
}

// A fight that was found at the last moment goes, too.
static void endSearch(Visit& visit) {
    Rooms& rooms = roomsOf(visit);
    std::erase_if(rooms.rooms,
                  [&](const auto& room) { return room->seatOf(visit.player->id) >= 0 && isUntouched(*room); });
    forget(rooms, visit.player->id);
}

// One of each colour, from a text that joins them with "_".
static std::vector<int> chosenHeroes(Visit& visit, const std::string& text) {
    std::map<int, int> byColour;
    std::istringstream heroes(text);
    for (std::string hero; std::getline(heroes, hero, '_');) {
        const int id = std::atoi(hero.c_str());
        if (const int colour = visit.tables.number("hero_mobile", id, "colour")) byColour.emplace(colour, id);
    }
    std::vector<int> chosen;
    for (const auto& [colour, hero] : byColour) chosen.push_back(hero);
    return chosen;
}

static void startSearch(Visit& visit, const CG_Match_Register_Rqst& request) {
    const auto refuse = [&](const char* why) { visit.refuse<GC_Match_Register_Rspd>(EFightError::No, why); };
    if (!isKind(request.matchType)) return refuse("There is no such match");
    const EMatchType type = request.matchType;
    if (visit.book<HeroBook>().team.size() < 4) return refuse("Your team needs a hero of each colour");
    if (type == EMatchType::HeroTrial && !mayTry(visit, request.heroId)) return refuse("This hero isn't ready for it");

    endSearch(visit);
    Rooms& rooms = roomsOf(visit);
    for (const auto& room : rooms.rooms)
        if (const int seat = room->seatOf(visit.player->id); seat >= 0) room->seats[seat].hasLeft = true;
    Search& search = rooms.searches.emplace_back();
    search.key = "match-" + std::to_string(visit.now) + "-" + std::to_string(++rooms.lastKey);
    search.playerId = visit.player->id;
    search.type = type;
    search.since = search.askedAt = visit.now;
    if (type == EMatchType::HeroTrial) search.heroId = request.heroId;
    if (type == EMatchType::GuildTeamBattle) search.heroes = chosenHeroes(visit, request.params2);
    GC_Match_Register_Rspd& reply = visit.answer<GC_Match_Register_Rspd>();
    reply.matchKey = search.key;
    reply.matchTime = searchSeconds;
}
static const Handles<&startSearch> search;

// Somebody who looks for the same, longest first.
static Search* rivalFor(Visit& visit, const Search& search) {
    for (Search& one : roomsOf(visit).searches)
        if (one.playerId != search.playerId && one.type == search.type && one.roomKey.empty() &&
            visit.now - one.askedAt < patience)
            return &one;
    return nullptr;
}

static void findRival(Visit& visit, Search& search) {
    // These are for one player alone.
    const bool isPractice = search.type == EMatchType::Training || search.type == EMatchType::HeroTrial;
    Search* rival = isPractice ? nullptr : rivalFor(visit, search);
    if (rival || isPractice || visit.now - search.since >= visit.tables.parameter(50013) * 1000)
        openRoom(visit, search, rival);
}

static void tellRival(const Room& room, int seat, GC_Match_Result_Rspd& reply) {
    const Seat& rival = room.seats[1 - seat];
    reply.matchResult = 1;
    reply.matchUserId = rival.fighter.userId;
    reply.roomKey = room.key;
    reply.matchUserNickName = rival.nickName;
    reply.matchUserHead = rival.head;
    reply.matchUserHeadFrame = rival.headFrame;
    reply.matchUserCup = rival.cup;
    reply.matchUserHeroList = room.fight->heroes(1 - seat);
    reply.selfHeroList = room.fight->heroes(seat);
    reply.matchType = room.type;
}

static void askForRival(Visit& visit, const CG_Match_Result_Rqst& request) {
    Rooms& rooms = roomsOf(visit);
    const auto mine = std::ranges::find_if(rooms.searches, [&](const Search& one) {
        return one.key == request.matchKey && one.playerId == visit.player->id;
    });
    if (mine == rooms.searches.end()) {
        // Without a rival the search ends; an error would leave its window open.
        visit.answer<GC_Match_Result_Rspd>().matchResult = 1;
        return;
    }
    mine->askedAt = visit.now;
    if (mine->roomKey.empty()) findRival(visit, *mine);
    GC_Match_Result_Rspd& reply = visit.answer<GC_Match_Result_Rspd>();
    if (const Room* room = rooms.find(mine->roomKey, visit.player->id))
        tellRival(*room, room->seatOf(visit.player->id), reply);
}
static const Handles<&askForRival> matchResult;

static void stopSearch(Visit& visit, const CG_Match_Cancel_Rqst& request) {
    endSearch(visit);
    visit.answer<GC_Match_Cancel_Rspd>();
}
static const Handles<&stopSearch> cancel;

std::string inviteToFight(Visit& visit, const std::string& playerId, const std::string& friendId) {
    Rooms& rooms = roomsOf(visit);
    const std::string key = "friends-" + std::to_string(visit.now) + "-" + std::to_string(++rooms.lastKey);
    for (const std::string& id : {playerId, friendId}) {
        forget(rooms, id);
        rooms.searches.push_back({.key = key, .playerId = id, .since = visit.now, .askedAt = visit.now});
    }
    Search* const both = &rooms.searches[rooms.searches.size() - 2];
    openRoom(visit, both[0], &both[1]).isFriendly = true;
    return key;
}

}  // namespace server
