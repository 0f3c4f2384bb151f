#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/match/room.h"
#include "server/residents.h"

// All fights on this server: how they open, go on by themselves, and are forgotten.
namespace server {

static constexpr Parameter secondsOfATurn{50007};

// Clients may ask for the result or the board long after the end, and whoever closed the game may come back in the
// evening.
static constexpr int64_t keptAfterEnd = 600'000, keptForAbsent = 86'400'000, keptWhenVoid = 60'000;
static constexpr int64_t longestSearch = 300'000;
// So much of a turn's time a new start of the server may give back. For that, a few rooms at a time are written down: a
// thousand fights hold nobody up.
static constexpr int64_t longestUnkept = 5'000;
static constexpr int keptAtOnce = 10;

Rooms& roomsOf(Context& context) {
    return context.world.running<Rooms>();
}

Room* Rooms::find(const std::string& key, const std::string& playerId) {
    for (const auto& room : rooms)
        if (room->key == key && room->seatOf(playerId) >= 0) return room.get();
    return nullptr;
}

Room* Rooms::runningOf(const std::string& playerId) {
    for (const auto& room : rooms)
        if (room->runs() && !room->isOpening && room->seatOf(playerId) >= 0) return room.get();
    return nullptr;
}

bool isFighting(Context& context, const std::string& playerId, int heroId) {
    Rooms& all = roomsOf(context);
    const auto waits = [&](const Search& one) {
        return one.playerId == playerId && one.roomKey.empty() &&
               (one.entry.heroId == heroId || std::ranges::count(one.entry.heroes, heroId) > 0);
    };
    if (std::ranges::any_of(all.searches, waits)) return true;
    const Room* room = all.runningOf(playerId);
    if (!room) return false;
    const std::vector<OneHero>& team = room->seats[room->seatOf(playerId)].fighter.heroes;
    return std::ranges::find(team, heroId, &OneHero::heroId) != team.end();
}

std::shared_ptr<const fight::Rulebook> rulebook(Context& context) {
    Rooms& all = roomsOf(context);
    // Designers save a table, and the next fight follows it.
    std::string tables;
    for (const char* name : {"hero_mobile", "skill_mobile", "buff_mobile", "talent_mobile", "base_mobile",
                             "rank_mobile", "headportrait_mobile", "worldpar_mobile"})
        if (const Tables::Table* table = context.tables.find(name)) tables += table->md5;
    if (!all.rules || all.rulesFrom != tables)
        all.rules = std::make_shared<fight::Rulebook>([&](const std::string& name) {
            const Tables::Table* table = context.tables.find(name);
            return table ? table->text : std::string();
        });
    all.rulesFrom = tables;
    return all.rules;
}

int levelWithPower(const fight::Rulebook& rules, int heroId, int power) {
    const auto hero = rules.heroes.find(heroId);
    const int highest = hero == rules.heroes.end() ? 1 : static_cast<int>(hero->second.power_add.size());
    int level = 1;
    while (level < highest && rules.power(heroId, level) < power) ++level;
    return level;
}

Seat seatFor(Context& context, const Search& search) {
    const Player& player = *context.find(search.playerId);
    Seat seat;
    seat.fighter.userId = player.id;
    seat.fighter.level = player.level;
    seat.fighter.heroes = heroesOf(context, player.id, search.entry.heroes);
    seat.nickName = player.nickName;
    seat.head = player.head;
    seat.headFrame = player.headFrame;
    seat.cup = player.cup;
    seat.entry = search.entry;
    seat.seenAt = context.now;
    if (isResident(player.id)) seat.botRank = player.rank;
    return seat;
}

Room& openRoom(Context& context, Search& first, Search* second) {
    Rooms& all = roomsOf(context);
    Room& room = *all.rooms.emplace_back(std::make_unique<Room>());
    room.key = "fight-" + std::to_string(context.now) + "-" + std::to_string(++all.lastKey);
    room.type = first.type;
    room.rules = rulebook(context);
    room.turnSeconds = context.tables.parameter(secondsOfATurn);
    room.since = context.now;
    room.isKept = false;
    room.seats[0] = seatFor(context, first);
    room.seats[1] = second ? seatFor(context, *second) : botFor(context, first);
    if (const KindOfFight* kind = KindOfFight::find(room.type); kind && kind->prepare) kind->prepare(context, room);
    for (Seat& seat : room.seats)
        if (!seat.isBot()) FighterPart::run(context, room, seat.fighter);

    const uint64_t seed = context.world.chance();
    room.fight = std::make_unique<fight::Fight>(
        room.rules, fight::Setup{seed, room.type, {room.seats[0].fighter, room.seats[1].fighter}, room.rounds});
    first.roomKey = room.key;
    if (second) second->roomKey = room.key;
    return room;
}

static bool isForgotten(const Room& room, int64_t now) {
    if (room.runs()) return false;
    if (!room.isOver()) return now - room.since > keptWhenVoid;
    const bool isAwaited =
        std::ranges::any_of(room.seats, [](const Seat& seat) { return !seat.isBot() && !seat.knowsResult; });
    return now - room.since > (isAwaited ? keptForAbsent : keptAfterEnd);
}

static void passTime(Context& context) {
    Rooms& all = roomsOf(context);
    // A feature that fails when it counts one fight takes none of the others.
    int kept = 0;
    for (const auto& room : all.rooms)
        runInOwnContext(context.world, "a fight", [&](Context& own) {
            room->pass(own);
            if (room->runs() && own.now - room->keptAt > longestUnkept && ++kept <= keptAtOnce) room->keep(own);
        });
    for (size_t i = all.rooms.size(); i-- > 0;)
        if (isForgotten(*all.rooms[i], context.now)) closeRoom(context, *all.rooms[i]);
    std::erase_if(all.searches, [&](const Search& one) { return context.now - one.askedAt > longestSearch; });
}
static const AsTimePasses clock{&passTime};

}  // namespace server
