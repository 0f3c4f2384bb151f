// Stores rooms in the database, so that fights continue after a restart of the server.
#include <algorithm>

#include "engine/base/hash.h"
#include "server/match/room.h"

namespace server {

namespace {

// A seat as it is stored. Times are stored as the milliseconds that had passed since then, so that no time limit runs
// out while the server is down.
struct StoredSeat {
    std::string userId, nickName;
    int head = 0, headFrame = 0, cup = 0, botRank = 0;
    FightEntry entry;
    std::vector<OneHero> heroes;
    int level = 0, baseHp = 0, strikePercent = 0;
    std::vector<int> talents;  // id and level by turns
    Presence presence = Presence::Invited;
    int sinceSeen = 0, sawBoard = 0, knowsResult = 0, givesUp = 0;
    FIELDS(StoredSeat, userId, nickName, head, headFrame, cup, botRank, entry, heroes, level, baseHp, strikePercent,
           talents, presence, sinceSeen, sawBoard, knowsResult, givesUp)
};

// The board itself isn't stored. restoreRoom builds it again from the seed, the participants and
// the moves, so these must be complete and in their original order.
struct KeptRoom {
    std::string key;
    EMatchType type = EMatchType::Fight;
    int isFriendly = 0;
    // Decimal text of the unsigned 64-bit seed, which restoreRoom reads back with std::stoull.
    std::string seed;
    std::vector<StoredSeat> seats;
    std::vector<std::string> moves;
    std::string board;  // hash of the board after these moves, to check the restored fight
    int turnSeconds = 0, rounds = 0;
    ChooseHeroData draft;
    int draftPower = 0;
    RoomState state = RoomState::Loading;
    int passed = 0;  // milliseconds in this state
    int isSettled = 0;
    FIELDS(KeptRoom, key, type, isFriendly, seed, seats, moves, board, turnSeconds, rounds, draft, draftPower, state,
           passed, isSettled)
};

// The highest number of rooms that existed at once. New rooms overwrite the records of deleted ones, so the database
// doesn't grow with each fight.
struct KeptRooms {
    int count = 0;
    FIELDS(KeptRooms, count)
};

}  // namespace

// Returns a reference, so assigning to it changes the record itself. Index 7 has the key "fight
// 7", while the count of records is kept under "fights".
static KeptRoom& editStoredRoom(Context& context, int storageIndex) {
    return context.editBook<KeptRoom>("fight " + std::to_string(storageIndex));
}

// The limits make the conversion to int harmless: a clock that was set back gives 0, and three
// days give 86,400,000, the milliseconds of one day.
static int millisecondsSince(int64_t since, int64_t now) {
    constexpr int64_t day = 86'400'000;
    return static_cast<int>(std::clamp<int64_t>(now - since, 0, day));
}

// Stored hashes are compared with new ones after a restart. Changing the choice, order or
// separation of these numbers would make restoreRoom reject the fights stored before. The spaces
// keep 1, 23 apart from 12, 3.
static std::string boardHash(const fight::Fight& fight) {
    std::string all = std::to_string(fight.baseHp(0)) + " " + std::to_string(fight.baseHp(1));
    for (const FightSlot& slot : fight.slots(0))
        for (const int number : {slot.colour, slot.hp, slot.heroId, slot.skillId}) all += " " + std::to_string(number);
    return engine::md5(all);
}

// The participant comes from the fight's setup and not from the seat, because replaying the moves
// must begin with exactly the values with which the fight began.
static StoredSeat toStoredSeat(const Seat& seat, const fight::FightParticipant& participant, int64_t now) {
    StoredSeat record{.userId = participant.userId,
                      .nickName = seat.nickName,
                      .head = seat.head,
                      .headFrame = seat.headFrame,
                      .cup = seat.cup,
                      .botRank = seat.botRank,
                      .entry = seat.entry,
                      .heroes = participant.heroes,
                      .level = participant.level,
                      .baseHp = participant.baseHp,
                      .strikePercent = participant.strikePercent,
                      .presence = seat.presence,
                      .sinceSeen = millisecondsSince(seat.seenAt, now),
                      .sawBoard = seat.sawBoard,
                      .knowsResult = seat.knowsResult,
                      .givesUp = seat.givesUp};
    // Talent 5 at level 2 and talent 9 at level 1 become 5, 2, 9, 1. restoreSeat reads them back
    // in pairs.
    for (const auto& [id, level] : participant.talents) record.talents.insert(record.talents.end(), {id, level});
    return record;
}

// Whatever the record doesn't contain starts with its default, for example `playedAt`, the chat
// and the notice about the rival. restoreRoom sets `sentBatch` once the fight exists.
static Seat restoreSeat(const StoredSeat& record, int64_t now) {
    Seat seat;
    seat.participant = {.userId = record.userId,
                        .heroes = record.heroes,
                        .level = record.level,
                        .baseHp = record.baseHp,
                        .strikePercent = record.strikePercent};
    // Comparing `i + 1` ignores an id without a level at the end and also works for an empty list.
    for (size_t i = 0; i + 1 < record.talents.size(); i += 2)
        seat.participant.talents[record.talents[i]] = record.talents[i + 1];
    seat.nickName = record.nickName;
    seat.head = record.head;
    seat.headFrame = record.headFrame;
    seat.cup = record.cup;
    seat.botRank = record.botRank;
    seat.entry = record.entry;
    seat.presence = record.presence;
    // A player last seen 4 seconds before the room was stored counts as seen 4 seconds before the
    // restart.
    seat.seenAt = now - record.sinceSeen;
    seat.sawBoard = record.sawBoard;
    seat.knowsResult = record.knowsResult;
    seat.givesUp = record.givesUp;
    return seat;
}

// Returns the lowest gap: if rooms use 0, 1 and 3, the result is 2. Only rooms in memory count, so
// the record of a fight that couldn't be restored is free to be overwritten.
static int findFreeStorageIndex(const Rooms& all) {
    for (int storageIndex = 0;; ++storageIndex)
        if (std::ranges::none_of(all.rooms, [&](const auto& room) { return room->storageIndex == storageIndex; }))
            return storageIndex;
}

void Room::store(Context& context) {
    // Set before the check for `isOpening`, so that advance doesn't try to store such a room again
    // at each request.
    isStored = true;
    storedAt = context.now;
    if (isOpening) return;
    if (storageIndex < 0) storageIndex = findFreeStorageIndex(allRooms(context));
    // restoreRooms reads the indices below this count, so it must cover the highest index ever
    // used. It never falls, even if rooms are deleted.
    int& count = context.editBook<KeptRooms>("fights").count;
    count = std::max(count, storageIndex + 1);
    const fight::FightSetup& setup = fight->setup();
    KeptRoom& record = editStoredRoom(context, storageIndex);
    // Replaces the whole record and thereby empties its list of seats. Without this, each call
    // would add two more seats, and restoreRoom accepts exactly two.
    record = {.key = key,
              .type = type,
              .isFriendly = isFriendly,
              .seed = std::to_string(setup.seed),
              .moves = fight->moves(),
              .board = boardHash(*fight),
              .turnSeconds = turnSeconds,
              .rounds = rounds,
              .draft = draft,
              .draftPower = draftPower,
              .state = state,
              .passed = millisecondsSince(since, context.now),
              .isSettled = isSettled};
    for (const int seat : {0, 1})
        record.seats.push_back(toStoredSeat(seats[seat], setup.participants[seat], context.now));
}

// Returns null if the record is empty, or if the stored moves now lead to another board, because rules or tables have
// changed. The fight then ends without a winner.
static std::unique_ptr<Room> restoreRoom(Context& context, const KeptRoom& record) {
    // deleteRoom leaves a blank record behind, which has no seats and is recognised by that.
    if (record.state == RoomState::Cancelled || record.seats.size() != 2) return nullptr;
    auto room = std::make_unique<Room>();
    room->key = record.key;
    room->type = record.type;
    room->isFriendly = record.isFriendly;
    // The rules aren't part of the record. If the current ones lead to a different board, the
    // comparison of hashes below notices it.
    room->rules = currentRulebook(context);
    room->turnSeconds = record.turnSeconds;
    room->rounds = record.rounds;
    room->draft = record.draft;
    room->draftPower = record.draftPower;
    room->state = record.state;
    // A turn of 30 seconds that was stored after 12 still has 18 seconds left, however long the
    // server was down.
    room->since = context.now - record.passed;
    room->isSettled = record.isSettled;
    room->isEndStored = room->isOver();  // the outcome was stored together with the last move
    // The seats must be restored before the setup below, which takes its participants from them.
    for (const int seat : {0, 1}) room->seats[seat] = restoreSeat(record.seats[static_cast<size_t>(seat)], context.now);

    const fight::FightSetup setup{
        std::stoull(record.seed), record.type, {room->seats[0].participant, room->seats[1].participant}, record.rounds};
    room->fight = std::make_unique<fight::Fight>(room->rules, setup, record.moves);
    if (boardHash(*room->fight) != record.board) return nullptr;
    // Counts the newest batch as sent to both players. playbackEndsAt then grants the full
    // playback time instead of ending it early for a silent player, and notePlayback accepts their
    // report.
    for (Seat& seat : room->seats) seat.sentBatch = room->fight->roundData().roundEventId;
    const Seat& mover = room->seats[room->fight->mover()];
    // The bot's move isn't stored, so it is chosen again for a turn that has already begun. In
    // other states, advanceOnce chooses it when the turn begins.
    if (room->state == RoomState::Turn && mover.isBot())
        room->botMove = fight::chooseBotMove(*room->fight, mover.botRank);
    return room;
}

static void restoreRooms(Context& context) {
    Rooms& all = allRooms(context);
    for (int storageIndex = 0; storageIndex < context.editBook<KeptRooms>("fights").count; ++storageIndex) {
        try {
            std::unique_ptr<Room> room = restoreRoom(context, editStoredRoom(context, storageIndex));
            if (!room) continue;
            // Keeps the room on its old record, so that storing it again overwrites this one and
            // findFreeStorageIndex doesn't give the index to another room. As `storedAt` is still
            // 0, a running fight is due for storing at the next advance.
            room->storageIndex = storageIndex;
            all.rooms.push_back(std::move(room));
        } catch (const std::exception& fault) {  // go on with the other rooms
            context.log("fight " + std::to_string(storageIndex) +
                        " can't be restored and ends without a result: " + fault.what());
        }
    }
}
static const AtServerStart restoreRoomsHook{&restoreRooms};

// Clears the record first, because the index is read from the room, which the next statement
// destroys. The caller's reference is invalid afterwards. Rooms that were never stored have the
// index -1 and no record to clear.
void deleteRoom(Context& context, const Room& room) {
    if (room.storageIndex >= 0) editStoredRoom(context, room.storageIndex) = {};
    std::erase_if(allRooms(context).rooms, [&](const auto& one) { return one.get() == &room; });
}

}  // namespace server
