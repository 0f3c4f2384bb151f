#include "server/match/room.h"

#include <algorithm>

#include "common/wire/codec.h"

namespace server {

static constexpr int64_t second = 1000;
// So long a batch is watched at most: 2 seconds and 1.5 for each event, and a slow device has some time more.
static constexpr int64_t longestStart = 6 * second, longestEvent = 1500;
// Clients ask every few seconds: whoever is silent for so long has gone. His turn lasts a little longer.
static constexpr int64_t longestSilence = 15 * second, lastChance = 10 * second;
// A line that was drawn in time may travel for a moment.
static constexpr int64_t grace = 2 * second;
// Clients look for his line two seconds after the turn begins, and then only every three.
static constexpr int64_t botThinks = 1 * second;
// So long nobody sits before an empty seat. A bot has more patience.
static constexpr int64_t longestArrival = 10 * second, longestArrivalToBot = 60 * second;
// Rewards wait until the client asks for them, so that they are seen when the fight is over on the screen.
static constexpr int64_t longestWaitForResult = 120 * second;

int Room::seatOf(const std::string& playerId) const {
    for (int seat = 0; seat < 2; ++seat)
        if (!seats[seat].isBot() && seats[seat].fighter.userId == playerId) return seat;
    return -1;
}

RoundData Room::record(int64_t now) const {
    RoundData record = fight->record();
    record.roundRemainTime = turnSeconds;
    if (state != RoomState::Drawing) return record;
    record.roundState = ERoundState::Rounding;
    const int64_t end = seats[fight->mover()].isBot() ? since + turnSeconds * second : turnEnds();
    record.roundRemainTime = static_cast<int>(std::max<int64_t>(end - now + second - 1, 0) / second);
    return record;
}

// ---- what clients hear and say

// Also who never asks for news, once he has the board: else he could leave a lost fight as if he had never come.
void Room::seen(int seat, int64_t now) {
    Seat& mine = seats[seat];
    mine.seenAt = now;
    if (mine.presence != Presence::Loading) return;
    mine.presence = Presence::Here;
    isKept = false;
}

void Room::loaded(Context& context, int seat) {
    Seat& mine = seats[seat];
    if (mine.presence == Presence::Invited) mine.presence = Presence::Loading;
    mine.seenAt = context.now;
    mine.sentBatch = fight->record().roundEventId;
    mine.sawBoard = isOver();
    mine.missesRival = false;  // the notice goes with the old board
    played(seat, context.now);
    beginIfFilled(context.now);
    if (!isKept) keep(context);
}

void Room::heard(int seat, int seenBatch, int64_t now) {
    Seat& mine = seats[seat];
    mine.seenAt = now;
    if (std::exchange(mine.presence, Presence::Here) != Presence::Here) isKept = false;
    beginIfFilled(now);
    // Nobody asks for news while something plays.
    if (seenBatch == fight->record().roundEventId) played(seat, now);
}

void Room::played(int seat, int64_t now) {
    const bool hasIt = seats[seat].sentBatch == fight->record().roundEventId;
    if (hasIt && !seats[seat].playedAt) seats[seat].playedAt = now;
}

std::vector<RoundEvent> Room::eventsAfter(int seat, int seenBatch, int64_t now) {
    Seat& mine = seats[seat];
    const int newest = fight->record().roundEventId;
    if (seenBatch == newest - 1 && !fight->events().empty()) {
        mine.sentBatch = newest;
        mine.missesRival = false;
        return mine.sawBoard ? std::vector{fight->events().back()} : fight->events();
    }
    const Seat& rival = seats[1 - seat];
    const bool isGone =
        state == RoomState::Drawing && fight->mover() != seat && !rival.isBot() && now >= silentAt(rival);
    if (seenBatch != newest || isGone == mine.missesRival) return {};
    mine.missesRival = isGone;
    const RoundEvent_Disconnect gone{.userId = rival.fighter.userId};
    // For him who gave up himself it only takes the notice away.
    const RoundEvent_GiveUp back{.userId = mine.fighter.userId};
    if (isGone) return {{gone.eventType, Codec::Encode(gone)}};
    return {{back.eventType, Codec::Encode(back)}};
}

fight::Refusal Room::play(Context& context, int seat, const std::string& line) {
    if (state != RoomState::Drawing) return fight::Refusal::NotYourTurn;
    const fight::Refusal refusal = fight->play(seat, line);
    if (refusal != fight::Refusal::None) return refusal;
    batchMade(context, context.now);
    return refusal;
}

void Room::giveUp(Context& context, int seat) {
    if (fight->giveUp(seat) == fight::Refusal::None) batchMade(context, context.now);
}

void Room::leaveEmpty(Context& context) {
    enter(RoomState::Void, context.now);
    keep(context);
}

// ---- what happens by itself

void Room::enter(RoomState next, int64_t at) {
    state = next;
    since = at;
    isKept = false;
}

void Room::beginIfFilled(int64_t at) {
    const auto hasBoard = [](const Seat& one) { return one.isBot() || one.presence != Presence::Invited; };
    if (state == RoomState::Filling && std::ranges::all_of(seats, hasBoard))
        enter(draft.isChoosing ? RoomState::Choosing : RoomState::Playing, at);
}

void Room::batchMade(Context& context, int64_t at) {
    enter(fight->isOver() ? RoomState::Over : RoomState::Playing, at);
    for (Seat& seat : seats) seat.playedAt.reset();
    if (isOver()) noteEnd(context, *this);
    keep(context);
}

// Somebody never came to his board, or was never heard again after he had loaded it.
bool Room::isDeserted(int64_t now) const {
    const auto isHere = [](const Seat& seat) { return !seat.isBot() && seat.presence == Presence::Here; };
    const int64_t patience = std::ranges::any_of(seats, isHere) ? longestArrival : longestArrivalToBot;
    return !isOpening && std::ranges::any_of(seats, [&](const Seat& seat) {
        return !seat.isBot() && !isHere(seat) && now - seat.seenAt > patience;
    });
}

int64_t Room::silentAt(const Seat& seat) const {
    return seat.seenAt + longestSilence;
}

int64_t Room::readyAt(const Seat& seat) const {
    if (seat.isBot()) return since;
    if (seat.playedAt) return *seat.playedAt;
    const int64_t longest = since + longestStart + longestEvent * static_cast<int64_t>(fight->events().size());
    const bool watches = seat.sentBatch == fight->record().roundEventId;
    return watches ? longest : std::min(longest, silentAt(seat));
}

// Whoever falls silent has less time, as long as somebody waits for him.
int64_t Room::turnEnds() const {
    const Seat &mover = seats[fight->mover()], &other = seats[1 - fight->mover()];
    if (mover.isBot()) return since + botThinks;
    const int64_t usual = since + turnSeconds * second, silent = std::max(silentAt(mover), since);
    const bool isAwaited = !other.isBot() && other.seenAt >= silent;
    return isAwaited ? std::min(usual, silent + lastChance) : usual;
}

// One thing that is due; false when there is none.
bool Room::step(Context& context) {
    if (!runs()) return false;
    if (isDeserted(context.now)) {
        enter(RoomState::Void, context.now);
        return true;
    }
    if (state == RoomState::Choosing) {
        const int64_t due = since + draft.remainTimeLimit * second;
        if (due <= context.now) endDraft(due);
        return due <= context.now;
    }
    if (state == RoomState::Playing) {
        const int64_t start = std::max({since, readyAt(seats[0]), readyAt(seats[1])});
        if (start > context.now) return false;
        enter(RoomState::Drawing, start);
        const Seat& mover = seats[fight->mover()];
        if (mover.isBot()) botMove = fight::botMove(*fight, mover.botRank);
        return true;
    }
    if (state != RoomState::Drawing) return false;
    const bool isBot = seats[fight->mover()].isBot();
    const int64_t due = turnEnds() + (isBot ? 0 : grace);
    if (due > context.now) return false;
    if (!isBot || fight->play(fight->mover(), botMove) != fight::Refusal::None) fight->missTurn();
    batchMade(context, due);
    return true;
}

void Room::pass(Context& context) {
    const bool wasOver = isOver();
    while (step(context)) {
    }
    // The request with the last blow may have failed after all.
    if (wasOver && !isEndKept) {
        isEndKept = !noteEnd(context, *this);
        if (!isEndKept) isKept = false;  // what was written with it is gone as well
    }
    if (!isKept) keep(context);
    if (!isOver() || isSettled || context.now - since < longestWaitForResult) return;
    isSettled = true;
    for (const Seat& seat : seats)
        if (FightOutcome* fight = outcomeOf(context, seat.fighter.userId, key))
            settle(context, seat.fighter.userId, *fight);
}

}  // namespace server
