#include "server/match/room.h"

#include <algorithm>

namespace server {

static constexpr int64_t second = 1000;
// A batch is watched for so long at most, and whoever doesn't come for it in a while isn't waited for.
static constexpr int64_t longestStart = 10 * second, longestEvent = 2 * second, longestSilence = 15 * second;
// A line that was drawn in time may travel for a moment.
static constexpr int64_t grace = 2 * second;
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
    if (isOver() || turnAt == 0) return record;
    record.roundState = ERoundState::Rounding;
    record.roundRemainTime = std::max(turnSeconds - static_cast<int>((now - turnAt) / second), 0);
    return record;
}

std::vector<RoundEvent> Room::eventsAfter(int seat, int seenBatch) {
    if (fight->events().empty() || seenBatch != fight->record().roundEventId - 1) return {};
    seats[seat].sentBatch = fight->record().roundEventId;
    if (seats[seat].sawBoard) return {fight->events().back()};
    return fight->events();
}

void Room::played(int seat, int64_t now) {
    const bool hasIt = seats[seat].sentBatch == fight->record().roundEventId;
    if (hasIt && seats[seat].playedAt == 0) seats[seat].playedAt = now;
}

int64_t Room::readyAt(const Seat& seat) const {
    if (seat.isBot() || seat.hasLeft) return batchAt;
    if (seat.playedAt != 0) return seat.playedAt;
    const int64_t longest = batchAt + longestStart + longestEvent * static_cast<int64_t>(fight->events().size());
    const bool watches = seat.sentBatch == fight->record().roundEventId;
    return watches ? longest : std::min(longest, seat.seenAt + longestSilence);
}

void Room::batchMade(Visit& visit, int64_t at) {
    batchAt = at;
    turnAt = 0;
    for (Seat& seat : seats) seat.playedAt = 0;
    if (!fight->isOver()) return;
    endedAt = at;
    noteEnd(visit, *this);
}

fight::Refusal Room::play(Visit& visit, int seat, const std::string& line) {
    if (turnAt == 0) return fight::Refusal::NotYourTurn;
    const fight::Refusal refusal = fight->play(seat, line);
    if (refusal == fight::Refusal::None) batchMade(visit, visit.now);
    return refusal;
}

void Room::giveUp(Visit& visit, int seat) {
    if (fight->giveUp(seat) == fight::Refusal::None) batchMade(visit, visit.now);
}

// One thing that is due; false when there is none.
bool Room::step(Visit& visit) {
    if (isOver()) return false;
    if (draft.isChoosing) {
        if (draftEnds > visit.now) return false;
        endDraft(draftEnds);
        return true;
    }
    if (turnAt == 0) {
        const int64_t start = std::max({batchAt, readyAt(seats[0]), readyAt(seats[1])});
        if (start > visit.now) return false;
        turnAt = start;
        const Seat& mover = seats[fight->mover()];
        if (mover.isBot()) botMove = fight::botMove(*fight, mover.botRank);
        return true;
    }
    for (int seat = 0; seat < 2; ++seat)
        if (seats[seat].hasLeft && fight->roundId() >= visit.tables.parameter(50015)) {
            giveUp(visit, seat);
            return true;
        }
    const bool isBot = seats[fight->mover()].isBot();
    const int64_t due = turnAt + (isBot ? botMove.seconds * second : turnSeconds * second + grace);
    if (due > visit.now) return false;
    if (!isBot || fight->play(fight->mover(), botMove.line) != fight::Refusal::None) fight->missTurn();
    batchMade(visit, due);
    return true;
}

void Room::pass(Visit& visit) {
    while (step(visit)) {
    }
    if (!isOver() || isSettled || visit.now - endedAt < longestWaitForResult) return;
    isSettled = true;
    for (const Seat& seat : seats)
        if (FightOutcome* fight = outcomeOf(visit, seat.fighter.userId, key))
            settle(visit, seat.fighter.userId, *fight);
}

static ChooseHero& slotOf(ChooseHeroData& draft, int colour) {
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    return *slots[colour - 1];
}

ChooseHeroData Room::draftAt(int64_t now) const {
    ChooseHeroData shown = draft;
    shown.chooseRemainTime = static_cast<int>(std::max<int64_t>(draftEnds - now, 0) / second);
    return shown;
}

bool Room::choose(int seat, int colour, int heroId, int64_t now) {
    if (!draft.isChoosing || colour < 1 || colour > 4) return false;
    ChooseHero& slot = slotOf(draft, colour);
    const bool allowed = slot.userId == seats[seat].fighter.userId && slot.choseHeroId == 0 &&
                         (heroId == slot.heroId1 || heroId == slot.heroId2);
    if (!allowed) return false;
    slot.choseHeroId = heroId;
    bool isDone = true;
    for (int each = 1; each <= 4; ++each) isDone = isDone && slotOf(draft, each).choseHeroId != 0;
    if (isDone) endDraft(now);
    return true;
}

// Each gets the heroes that he chose, and those that his rival left. Whoever was late gets the first of the two.
void Room::endDraft(int64_t at) {
    draft.isChoosing = 0;
    fight::Setup setup = fight->setup();
    for (fight::Fighter& fighter : setup.fighters) fighter.heroes.clear();
    for (int colour = 1; colour <= 4; ++colour) {
        ChooseHero& slot = slotOf(draft, colour);
        if (slot.choseHeroId == 0) slot.choseHeroId = slot.heroId1;
        const int chooser = slot.userId == setup.fighters[0].userId ? 0 : 1;
        const int left = slot.choseHeroId == slot.heroId1 ? slot.heroId2 : slot.heroId1;
        setup.fighters[chooser].heroes.push_back(
            {slot.choseHeroId, levelWithPower(*rules, slot.choseHeroId, draftPower)});
        setup.fighters[1 - chooser].heroes.push_back({left, levelWithPower(*rules, left, draftPower)});
    }
    // The same seed makes the same board.
    fight = std::make_unique<fight::Fight>(rules, setup);
    batchAt = at;
}

}  // namespace server
