// Rooms in the server's file, so that fights go on when it starts anew.
#include <algorithm>

#include "engine/base/hash.h"
#include "server/match/room.h"

namespace server {

namespace {

// Times are kept as milliseconds that had passed when the room was written: while the server is down, nobody's clock
// runs.
struct KeptSeat {
    // A seat and its fighter share one record: kept() fills it and seatOf() reads it back. A field
    // that has to survive a restart belongs here, in FIELDS and in both functions.
    std::string userId, nickName;
    int head = 0, headFrame = 0, cup = 0, botRank = 0;
    Entry entry;
    std::vector<OneHero> heroes;
    int level = 0, baseHp = 0, strikePercent = 0;
    std::vector<int> talents;  // id, level, id, level
    Presence presence = Presence::Invited;
    int sinceSeen = 0, sawBoard = 0, knowsResult = 0;
    FIELDS(KeptSeat, userId, nickName, head, headFrame, cup, botRank, entry, heroes, level, baseHp, strikePercent,
           talents, presence, sinceSeen, sawBoard, knowsResult)
};

struct KeptRoom {
    // The place isn't stored inside, as it is the number in the record's name. An emptied record
    // has no seats, and roomFrom skips it for that.
    std::string key;
    EMatchType type = EMatchType::Fight;
    int isFriendly = 0;
    std::string seed;
    std::vector<KeptSeat> seats;
    std::vector<std::string> moves;
    std::string board;  // which these moves must lead to
    int turnSeconds = 0, rounds = 0;
    ChooseHeroData draft;
    int draftPower = 0;
    RoomState state = RoomState::Filling;
    int passed = 0;  // in this state
    int isSettled = 0;
    FIELDS(KeptRoom, key, type, isFriendly, seed, seats, moves, board, turnSeconds, rounds, draft, draftPower, state,
           passed, isSettled)
};

// How many rooms have been there at once. Each writes over one that is forgotten, so the file doesn't grow with fights.
struct KeptRooms {
    // The highest place used so far plus one. keep() only raises it, and readRooms tries each
    // place below it.
    int count = 0;
    FIELDS(KeptRooms, count)
};

}  // namespace

static KeptRoom& recordAt(Context& context, int place) {
    return context.book<KeptRoom>("fight " + std::to_string(place));
}

// Limited to 0 through 86,400,000, so a clock that was set back gives 0 and the result fits an
// int. From 5,000 to 8,500 it is 3,500.
static int passed(int64_t since, int64_t now) {
    constexpr int64_t day = 86'400'000;
    return static_cast<int>(std::clamp<int64_t>(now - since, 0, day));
}

// A digest of both bases and of the slots as seat 0 has them. The spaces keep "1 23" apart from
// "12 3". If the numbers or their order change, fights stored before no longer match in roomFrom
// and aren't resumed.
static std::string boardOf(const fight::Fight& fight) {
    std::string all = std::to_string(fight.baseHp(0)) + " " + std::to_string(fight.baseHp(1));
    for (const FightSlot& slot : fight.slots(0))
        for (const int number : {slot.colour, slot.hp, slot.heroId, slot.skillId}) all += " " + std::to_string(number);
    return engine::md5(all);
}

// The fighter is the one from the fight's setup, because the moves can only be replayed with what
// the fight began with.
static KeptSeat kept(const Seat& seat, const fight::Fighter& fighter, int64_t now) {
    KeptSeat record{.userId = fighter.userId,
                    .nickName = seat.nickName,
                    .head = seat.head,
                    .headFrame = seat.headFrame,
                    .cup = seat.cup,
                    .botRank = seat.botRank,
                    .entry = seat.entry,
                    .heroes = fighter.heroes,
                    .level = fighter.level,
                    .baseHp = fighter.baseHp,
                    .strikePercent = fighter.strikePercent,
                    .presence = seat.presence,
                    .sinceSeen = passed(seat.seenAt, now),
                    .sawBoard = seat.sawBoard,
                    .knowsResult = seat.knowsResult};
    // Talent 7 at level 2 and talent 9 at level 1 become 7, 2, 9, 1.
    for (const auto& [id, level] : fighter.talents) record.talents.insert(record.talents.end(), {id, level});
    return record;
}

static Seat seatOf(const KeptSeat& record, int64_t now) {
    Seat seat;
    seat.fighter = {.userId = record.userId,
                    .heroes = record.heroes,
                    .level = record.level,
                    .baseHp = record.baseHp,
                    .strikePercent = record.strikePercent};
    // Comparing i + 1 with the size skips an empty list and ignores a last id without a level.
    for (size_t i = 0; i + 1 < record.talents.size(); i += 2)
        seat.fighter.talents[record.talents[i]] = record.talents[i + 1];
    seat.nickName = record.nickName;
    seat.head = record.head;
    seat.headFrame = record.headFrame;
    seat.cup = record.cup;
    seat.botRank = record.botRank;
    seat.entry = record.entry;
    seat.presence = record.presence;
    // A player last seen 3,000 ms before the record was written counts as seen 3,000 ms ago,
    // however long the server was down.
    seat.seenAt = now - record.sinceSeen;
    seat.sawBoard = record.sawBoard;
    seat.knowsResult = record.knowsResult;
    return seat;
}

// The lowest number that no open room holds: with 0, 1 and 3 taken it is 2.
static int freePlace(const Rooms& all) {
    for (int place = 0;; ++place)
        if (std::ranges::none_of(all.rooms, [&](const auto& room) { return room->place == place; })) return place;
}

// While isOpening is set, this only marks the room as kept: it takes no place and writes nothing.
void Room::keep(Context& context) {
    isKept = true;
    keptAt = context.now;
    if (isOpening) return;
    // A room holds on to its place, so later calls write over its own record.
    if (place < 0) place = freePlace(roomsOf(context));
    int& count = context.book<KeptRooms>("fights").count;
    count = std::max(count, place + 1);
    const fight::Setup& setup = fight->setup();
    KeptRoom& record = recordAt(context, place);
    // The whole record is replaced, and `seats` starts empty because it isn't named here. The loop
    // below then adds exactly the two that roomFrom demands.
    record = {.key = key,
              .type = type,
              .isFriendly = isFriendly,
              .seed = std::to_string(setup.seed),
              .moves = fight->moves(),
              .board = boardOf(*fight),
              .turnSeconds = turnSeconds,
              .rounds = rounds,
              .draft = draft,
              .draftPower = draftPower,
              .state = state,
              .passed = passed(since, context.now),
              .isSettled = isSettled};
    for (const int seat : {0, 1}) record.seats.push_back(kept(seats[seat], setup.fighters[seat], context.now));
}

// Null for a place that is free, and for a fight that another version of the rules or tables would play otherwise: it
// ends without a winner.
static std::unique_ptr<Room> roomFrom(Context& context, const KeptRoom& record) {
    if (record.state == RoomState::Void || record.seats.size() != 2) return nullptr;
    auto room = std::make_unique<Room>();
    room->key = record.key;
    room->type = record.type;
    room->isFriendly = record.isFriendly;
    // The rules are today's, not stored ones, which is why the board has to be compared after the
    // replay.
    room->rules = rulebook(context);
    room->turnSeconds = record.turnSeconds;
    room->rounds = record.rounds;
    room->draft = record.draft;
    room->draftPower = record.draftPower;
    room->state = record.state;
    room->since = context.now - record.passed;
    room->isSettled = record.isSettled;
    room->isEndKept = room->isOver();  // it was noted together with this
    for (const int seat : {0, 1}) room->seats[seat] = seatOf(record.seats[static_cast<size_t>(seat)], context.now);

    // Needs the seats restored above, as their fighters go into the setup. std::stoull throws on a
    // seed that isn't a number, and readRooms catches that.
    const fight::Setup setup{
        std::stoull(record.seed), record.type, {room->seats[0].fighter, room->seats[1].fighter}, record.rounds};
    room->fight = std::make_unique<fight::Fight>(room->rules, setup, record.moves);
    // The record stays as it is, but no room holds its place, so a new fight can take it over.
    if (boardOf(*room->fight) != record.board) return nullptr;
    // The replayed moves count as sent. endDraft sets -1 instead, for a fight that the clients
    // still have to load.
    for (Seat& seat : room->seats) seat.sentBatch = room->fight->record().roundEventId;
    const Seat& mover = room->seats[room->fight->mover()];
    // The bot's next move isn't part of the record. It is worked out again from the replayed
    // position, and only if it is the bot's turn to draw.
    if (room->state == RoomState::Drawing && mover.isBot()) room->botMove = fight::botMove(*room->fight, mover.botRank);
    return room;
}

static void readRooms(Context& context) {
    Rooms& all = roomsOf(context);
    for (int place = 0; place < context.book<KeptRooms>("fights").count; ++place) {
        try {
            std::unique_ptr<Room> room = roomFrom(context, recordAt(context, place));
            if (!room) continue;
            // Without its old place the room would get another one at the next keep(), and
            // freePlace could give this one to a different fight.
            room->place = place;
            all.rooms.push_back(std::move(room));
        } catch (const std::exception& fault) {  // one that can't be read costs the others nothing
            context.log("fight " + std::to_string(place) + " is lost: " + fault.what());
        }
    }
}
static const AtStart reading{&readRooms};

// The record is emptied first, because erasing the room destroys it and `room` then refers to
// nothing. Callers mustn't use the reference afterwards. The count of places stays, and the
// emptied one can be used again.
void closeRoom(Context& context, const Room& room) {
    if (room.place >= 0) recordAt(context, room.place) = {};
    std::erase_if(roomsOf(context).rooms, [&](const auto& one) { return one.get() == &room; });
}

}  // namespace server
