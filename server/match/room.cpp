#include "server/match/room.h"

#include <algorithm>

#include "common/wire/codec.h"

namespace server {

static constexpr int64_t second = 1000;
// How long clients may take to play back a batch: 2 seconds, 1.5 for each event, and 4 more for slow devices.
static constexpr int64_t playbackBaseTime = 6 * second, playbackTimePerEvent = 1500;
// Clients send a request every few seconds. A player who is silent for longer counts as gone, and their turn ends soon.
static constexpr int64_t silenceTimeout = 15 * second, extraTurnTime = 10 * second;
// How long after the end of a turn a line is still accepted, because the request takes time to arrive.
static constexpr int64_t networkDelay = 2 * second;
// How long a bot takes for its move. Clients request this move 2 seconds after the bot's turn begins, and then only
// every 3 seconds, so it must be ready after 2 seconds.
static constexpr int64_t botDelay = 1 * second;
// How long a player waits for a rival who doesn't load the board. If the rival is a bot, nobody is waiting.
static constexpr int64_t arrivalTimeout = 10 * second, arrivalTimeoutWithBot = 60 * second;
// How long the server waits for the request of the result before it pays the rewards anyway. Clients send this request
// after playing back the end.
static constexpr int64_t resultTimeout = 120 * second;

int Room::seatOf(const std::string& playerId) const {
    for (int seat = 0; seat < 2; ++seat)
        if (!seats[seat].isBot() && seats[seat].participant.userId == playerId) return seat;
    return -1;
}

RoundData Room::roundData(int64_t now) const {
    RoundData record = fight->roundData();
    record.roundRemainTime = turnSeconds;
    if (state != RoomState::Turn) return record;
    record.roundState = ERoundState::Rounding;
    const int64_t end = seats[fight->mover()].isBot() ? since + turnSeconds * second : turnEndsAt();
    record.roundRemainTime = static_cast<int>(std::max<int64_t>(end - now + second - 1, 0) / second);
    return record;
}

// ---- Requests of clients

// Any request after loading the board proves that the player is present. Otherwise a player could avoid a defeat by
// never requesting events: the fight would be cancelled, as if they had never joined.
void Room::noteRequest(int seat, int64_t now) {
    Seat& mine = seats[seat];
    mine.seenAt = now;
    if (mine.presence != Presence::Loading) return;
    mine.presence = Presence::Present;
    isStored = false;
}

void Room::noteBoardLoaded(Context& context, int seat) {
    Seat& mine = seats[seat];
    if (mine.presence == Presence::Invited) mine.presence = Presence::Loading;
    mine.seenAt = context.now;
    mine.sentBatch = fight->roundData().roundEventId;
    mine.sawBoard = isOver();
    mine.isRivalShownGone = false;  // loading the board removes the notice on the client
    notePlayback(seat, context.now);
    beginWhenLoaded(context.now);
    if (!isStored) store(context);
}

void Room::noteRefresh(int seat, int seenBatch, int64_t now) {
    Seat& mine = seats[seat];
    mine.seenAt = now;
    if (std::exchange(mine.presence, Presence::Present) != Presence::Present) isStored = false;
    beginWhenLoaded(now);
    // Clients request new events only after they have played back the last ones.
    if (seenBatch == fight->roundData().roundEventId) notePlayback(seat, now);
}

void Room::notePlayback(int seat, int64_t now) {
    const bool hasIt = seats[seat].sentBatch == fight->roundData().roundEventId;
    if (hasIt && !seats[seat].playedAt) seats[seat].playedAt = now;
}

std::vector<RoundEvent> Room::eventsAfter(int seat, int seenBatch, int64_t now) {
    Seat& mine = seats[seat];
    const int newest = fight->roundData().roundEventId;
    if (seenBatch == newest - 1 && !fight->events().empty()) {
        mine.sentBatch = newest;
        mine.isRivalShownGone = false;
        return mine.sawBoard ? std::vector{fight->events().back()} : fight->events();
    }
    const Seat& rival = seats[1 - seat];
    const bool isGone = state == RoomState::Turn && fight->mover() != seat && !rival.isBot() && now >= goneAt(rival);
    if (seenBatch != newest || isGone == mine.isRivalShownGone) return {};
    mine.isRivalShownGone = isGone;
    const RoundEvent_Disconnect gone{.userId = rival.participant.userId};
    // With the player's own id, the client takes this event as: remove the notice that the rival is gone.
    const RoundEvent_GiveUp back{.userId = mine.participant.userId};
    if (isGone) return {{gone.eventType, Codec::Encode(gone)}};
    return {{back.eventType, Codec::Encode(back)}};
}

fight::Refusal Room::play(Context& context, int seat, const std::string& line) {
    if (state != RoomState::Turn) return fight::Refusal::NotYourTurn;
    const fight::Refusal refusal = fight->play(seat, line);
    if (refusal != fight::Refusal::None) return refusal;
    finishBatch(context, context.now);
    return refusal;
}

void Room::giveUp(Context& context, int seat) {
    if (state == RoomState::Playback) {
        seats[seat].givesUp = true;
        return store(context);
    }
    if (fight->giveUp(seat) == fight::Refusal::None) finishBatch(context, context.now);
}

void Room::cancel(Context& context) {
    setState(RoomState::Cancelled, context.now);
    store(context);
}

// ---- Progress without requests

void Room::setState(RoomState next, int64_t at) {
    state = next;
    since = at;
    isStored = false;
}

void Room::beginWhenLoaded(int64_t at) {
    const auto hasBoard = [](const Seat& one) { return one.isBot() || one.presence != Presence::Invited; };
    if (state == RoomState::Loading && std::ranges::all_of(seats, hasBoard))
        setState(draft.isChoosing ? RoomState::Drafting : RoomState::Playback, at);
}

void Room::finishBatch(Context& context, int64_t at) {
    setState(fight->isOver() ? RoomState::Over : RoomState::Playback, at);
    for (Seat& seat : seats) seat.playedAt.reset();
    if (isOver()) storeOutcomes(context, *this);
    store(context);
}

// Returns whether a player hasn't joined in time. Players have joined when they send a request after loading the board.
bool Room::hasMissingPlayer(int64_t now) const {
    const auto isPresent = [](const Seat& seat) { return !seat.isBot() && seat.presence == Presence::Present; };
    const int64_t timeout = std::ranges::any_of(seats, isPresent) ? arrivalTimeout : arrivalTimeoutWithBot;
    return !isOpening && std::ranges::any_of(seats, [&](const Seat& seat) {
        return !seat.isBot() && !isPresent(seat) && now - seat.seenAt > timeout;
    });
}

int64_t Room::goneAt(const Seat& seat) const {
    return seat.seenAt + silenceTimeout;
}

int64_t Room::playbackEndsAt(const Seat& seat) const {
    if (seat.isBot()) return since;
    if (seat.playedAt) return *seat.playedAt;
    const int64_t longest =
        since + playbackBaseTime + playbackTimePerEvent * static_cast<int64_t>(fight->events().size());
    const bool watches = seat.sentBatch == fight->roundData().roundEventId;
    return watches ? longest : std::min(longest, goneAt(seat));
}

// Returns when the turn ends. It ends early if the player whose turn it is has gone while the other one is waiting.
int64_t Room::turnEndsAt() const {
    const Seat &mover = seats[fight->mover()], &other = seats[1 - fight->mover()];
    if (mover.isBot()) return since + botDelay;
    const int64_t usual = since + turnSeconds * second, silent = std::max(goneAt(mover), since);
    const bool isAwaited = !other.isBot() && other.seenAt >= silent;
    return isAwaited ? std::min(usual, silent + extraTurnTime) : usual;
}

// Carries out the next change whose time has come. Returns false if there is none.
bool Room::advanceOnce(Context& context) {
    if (!isRunning()) return false;
    if (hasMissingPlayer(context.now)) {
        setState(RoomState::Cancelled, context.now);
        return true;
    }
    if (state == RoomState::Drafting) {
        const int64_t due = since + draft.remainTimeLimit * second;
        if (due <= context.now) endDraft(due);
        return due <= context.now;
    }
    if (state == RoomState::Playback) {
        const int64_t start = std::max({since, playbackEndsAt(seats[0]), playbackEndsAt(seats[1])});
        if (start > context.now) return false;
        setState(RoomState::Turn, start);
        for (const int seat : {0, 1})
            if (seats[seat].givesUp) giveUp(context, seat);
        if (isOver()) return true;
        const Seat& mover = seats[fight->mover()];
        if (mover.isBot()) botMove = fight::chooseBotMove(*fight, mover.botRank);
        return true;
    }
    if (state != RoomState::Turn) return false;
    const bool isBot = seats[fight->mover()].isBot();
    const int64_t due = turnEndsAt() + (isBot ? 0 : networkDelay);
    if (due > context.now) return false;
    if (!isBot || fight->play(fight->mover(), botMove) != fight::Refusal::None) fight->missTurn();
    finishBatch(context, due);
    return true;
}

void Room::advance(Context& context) {
    const bool wasOver = isOver();
    while (advanceOnce(context)) {
    }
    // If saving the last move failed, the outcome isn't stored yet, so store it now.
    if (wasOver && !isEndStored) {
        isEndStored = !storeOutcomes(context, *this);
        if (!isEndStored) isStored = false;  // the room wasn't stored either
    }
    if (!isStored) store(context);
    if (!isOver() || isSettled || context.now - since < resultTimeout) return;
    isSettled = true;
    for (const Seat& seat : seats)
        if (FightOutcome* fight = findOutcome(context, seat.participant.userId, key))
            payUnpaidRewards(context, seat.participant.userId, *fight);
}

}  // namespace server
