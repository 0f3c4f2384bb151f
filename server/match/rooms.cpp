#include <algorithm>

#include "server/match/room.h"

namespace server {

// Clients may ask for the result or the board long after the end, and whoever closed the game may come back in the
// evening.
static constexpr int64_t keptAfterEnd = 600'000, keptForAbsent = 86'400'000;

Rooms& roomsOf(Visit& visit) {
    return visit.world.running<Rooms>();
}

Room* Rooms::find(const std::string& key, const std::string& playerId) {
    for (const auto& room : rooms)
        if (room->key == key && room->seatOf(playerId) >= 0) return room.get();
    return nullptr;
}

std::shared_ptr<const fight::Rulebook> rulebook(Visit& visit) {
    Rooms& all = roomsOf(visit);
    // Designers save a table, and the next fight follows it.
    std::string tables;
    for (const char* name : {"hero_mobile", "skill_mobile", "buff_mobile", "talent_mobile", "base_mobile",
                             "rank_mobile", "headportrait_mobile", "worldpar_mobile"})
        if (const Tables::Table* table = visit.tables.find(name)) tables += table->md5;
    if (!all.rules || all.rulesFrom != tables)
        all.rules = std::make_shared<fight::Rulebook>([&](const std::string& name) {
            const Tables::Table* table = visit.tables.find(name);
            return table ? table->text : std::string();
        });
    all.rulesFrom = tables;
    return all.rules;
}

static bool isForgotten(const Room& room, int64_t now) {
    const bool isAwaited = std::ranges::any_of(
        room.seats, [](const Seat& seat) { return !seat.isBot() && !seat.hasLeft && !seat.knowsResult; });
    return room.isOver() && now - room.endedAt > (isAwaited ? keptForAbsent : keptAfterEnd);
}

static void passTime(Visit& visit) {
    Rooms& all = roomsOf(visit);
    // A feature that fails when it counts one fight takes none of the others.
    for (const auto& room : all.rooms) apart(visit.world, "a fight", [&](Visit& own) { room->pass(own); });
    std::erase_if(all.rooms, [&](const auto& room) { return isForgotten(*room, visit.now); });
}
static const AsTimePasses clock{&passTime};

}  // namespace server
