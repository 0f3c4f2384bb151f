/*
 * Turns one or two searches into a room, finds rooms for players, and moves all fights on before a
 * request is handled. The rooms, the searches and the current rulebook live in one shared `Rooms`
 * object. createRoom fills both seats, lets the fight type and the participant hooks change them,
 * and only then builds the fight from the result. From then on advanceRooms applies whatever has
 * become due, stores running fights now and then, and deletes rooms and searches whose time is up.
 */
#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/match/room.h"
#include "server/residents.h"

// Creates rooms, advances their fights, and closes them.
namespace server {

static constexpr Parameter turnSecondsParameter{50007};

// How long rooms are kept after the end, in milliseconds. Clients may request the result or the board late, and a
// player who closed the game may return hours later.
static constexpr int64_t keepAfterResult = 600'000, keepForAbsent = 86'400'000, keepCancelled = 60'000;
static constexpr int64_t searchLifetime = 300'000;
// Running fights are stored at least this often. A restart sets a fight back to that time, so a turn gets at most this
// much longer. Only a few fights are stored per request, so that many fights don't delay the reply.
static constexpr int64_t storeInterval = 5'000;
static constexpr int maxStoredAtOnce = 10;

Rooms& allRooms(Context& context) {
    return context.serverState.temporaryData<Rooms>();
}

// Knowing the key isn't enough, since the player must also sit in the room. The pointer survives
// the adding of other rooms, because the list holds each room by pointer, but not deleteRoom.
Room* Rooms::find(const std::string& key, const std::string& playerId) {
    for (const auto& room : rooms)
        if (room->key == key && room->seatOf(playerId) >= 0) return room.get();
    return nullptr;
}

Room* Rooms::findRunningRoom(const std::string& playerId) {
    for (const auto& room : rooms)
        if (room->isRunning() && !room->isOpening && room->seatOf(playerId) >= 0) return room.get();
    return nullptr;
}

// A hero counts as busy while its player searches with it or has it in the team of a running
// fight.
bool isHeroFighting(Context& context, const std::string& playerId, int heroId) {
    Rooms& all = allRooms(context);
    const auto isSearching = [&](const FightSearch& one) {
        // A search that has led to a room is skipped. Otherwise the hero would stay busy after the
        // fight until the search expires.
        return one.playerId == playerId && one.roomKey.empty() &&
               (one.entry.heroId == heroId || std::ranges::count(one.entry.heroes, heroId) > 0);
    };
    if (std::ranges::any_of(all.searches, isSearching)) return true;
    const Room* room = all.findRunningRoom(playerId);
    if (!room) return false;
    // Looks at the seat's team instead of the entry, because `prepareRoom` may have exchanged
    // heroes. The seat can't be -1, as findRunningRoom returns only rooms in which the player
    // sits.
    const std::vector<OneHero>& team = room->seats[room->seatOf(playerId)].participant.heroes;
    return std::ranges::find(team, heroId, &OneHero::heroId) != team.end();
}

std::shared_ptr<const fight::Rulebook> currentRulebook(Context& context) {
    Rooms& all = allRooms(context);
    // Read the rules again if designers have changed a table.
    std::string tables;
    // Only these tables are compared. A change to a table that isn't named here doesn't lead to
    // new rules by itself.
    for (const char* name : {"hero_mobile", "skill_mobile", "buff_mobile", "talent_mobile", "base_mobile",
                             "rank_mobile", "headportrait_mobile", "worldpar_mobile"})
        if (const Tables::Table* table = context.tables.find(name)) tables += table->md5;
    if (!all.rules || all.rulesHash != tables)
        all.rules = std::make_shared<fight::Rulebook>([&](const std::string& name) {
            const Tables::Table* table = context.tables.find(name);
            return table ? table->text : std::string();
        });
    // Set after the rules are built, so if reading them throws, the old hash remains and the next
    // call tries again.
    all.rulesHash = tables;
    return all.rules;
}

// Tries the levels upwards from 1. With powers of 100, 140 and 190 at levels 1 to 3, a demand of
// 150 gives level 3, and so does 500. A hero missing from the rules gives 1.
int levelForPower(const fight::Rulebook& rules, int heroId, int power) {
    const auto hero = rules.heroes.find(heroId);
    const int highest = hero == rules.heroes.end() ? 1 : static_cast<int>(hero->second.power_add.size());
    int level = 1;
    while (level < highest && rules.power(heroId, level) < power) ++level;
    return level;
}

// The player must exist, because the result of the lookup is used without a check.
Seat createSeat(Context& context, const FightSearch& search) {
    const Player& player = *context.findPlayer(search.playerId);
    Seat seat;
    seat.participant.userId = player.id;
    seat.participant.level = player.level;
    seat.participant.heroes = teamHeroes(context, player.id, search.entry.heroes);
    seat.nickName = player.nickName;
    seat.head = player.head;
    seat.headFrame = player.headFrame;
    seat.cup = player.cup;
    seat.entry = search.entry;
    // Starts the time limit for joining. With the default of 0, hasMissingPlayer would find the
    // player overdue at once.
    seat.seenAt = context.now;
    if (isResident(player.id)) seat.botRank = player.rank;
    return seat;
}

Room& createRoom(Context& context, FightSearch& first, FightSearch* second) {
    Rooms& all = allRooms(context);
    Room& room = *all.rooms.emplace_back(std::make_unique<Room>());
    // The counter separates rooms created in the same millisecond. The time separates them from
    // rooms created before a restart, when the counter begins at 0 again.
    room.key = "fight-" + std::to_string(context.now) + "-" + std::to_string(++all.lastRoomNumber);
    room.type = first.type;
    room.rules = currentRulebook(context);
    room.turnSeconds = context.tables.parameter(turnSecondsParameter);
    room.since = context.now;
    // Only marks the room for the next advance. It can't be stored yet, because store reads the
    // fight, which is created further down.
    room.isStored = false;
    room.seats[0] = createSeat(context, first);
    room.seats[1] = second ? createSeat(context, *second) : createBotSeat(context, first);
    if (const FightType* fightType = FightType::find(room.type); fightType && fightType->prepareRoom)
        fightType->prepareRoom(context, room);
    for (Seat& seat : room.seats)
        if (!seat.isBot()) AdjustParticipant::run(context, room, seat.participant);

    const uint64_t seed = context.serverState.random();
    room.fight = std::make_unique<fight::Fight>(
        room.rules,
        fight::FightSetup{seed, room.type, {room.seats[0].participant, room.seats[1].participant}, room.rounds});
    first.roomKey = room.key;
    if (second) second->roomKey = room.key;
    return room;
}

// The time runs from the moment the room ended. Cancelled rooms stay for one minute, finished ones
// for ten minutes if every human player knows the result, and otherwise for a day.
static bool isExpired(const Room& room, int64_t now) {
    if (room.isRunning()) return false;
    if (!room.isOver()) return now - room.since > keepCancelled;
    const bool isAwaited =
        std::ranges::any_of(room.seats, [](const Seat& seat) { return !seat.isBot() && !seat.knowsResult; });
    return now - room.since > (isAwaited ? keepForAbsent : keepAfterResult);
}

static void advanceRooms(Context& context) {
    Rooms& all = allRooms(context);
    // Each room has its own context, so that an error in one doesn't affect the others.
    int storedCount = 0;
    for (const auto& room : all.rooms)
        runInOwnContext(context.serverState, "advancing a fight", [&](Context& own) {
            room->advance(own);
            // The counter rises only for rooms that are due. If 25 are due, the first ten are
            // stored now; the next request finds them fresh and takes the following ten.
            if (room->isRunning() && own.now - room->storedAt > storeInterval && ++storedCount <= maxStoredAtOnce)
                room->store(own);
        });
    // Goes backwards because deleteRoom removes the element from this list. Only rooms that were
    // already checked move to other positions.
    for (size_t i = all.rooms.size(); i-- > 0;)
        if (isExpired(*all.rooms[i], context.now)) deleteRoom(context, *all.rooms[i]);
    // Measured from the last request, so a search lasts as long as its client keeps asking.
    std::erase_if(all.searches,
                  [&](const FightSearch& one) { return context.now - one.lastRequestAt > searchLifetime; });
}
static const BeforeRequest advanceRoomsHook{&advanceRooms};

}  // namespace server
