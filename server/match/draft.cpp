// The draft before some fights: for each colour, one player chooses one of two heroes, and the rival gets the other.
#include <algorithm>

#include "server/match/room.h"

namespace server {

static ChooseHero& draftSlot(ChooseHeroData& draft, int colour) {
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    return *slots[colour - 1];
}

ChooseHeroData Room::draftAt(int64_t now) const {
    ChooseHeroData shown = draft;
    const int64_t passed = state == RoomState::Drafting ? (now - since) / 1000 : 0;
    shown.chooseRemainTime = std::max(draft.remainTimeLimit - static_cast<int>(passed), 0);
    return shown;
}

bool Room::chooseHero(Context& context, int seat, int colour, int heroId) {
    if (state != RoomState::Drafting || colour < 1 || colour > 4) return false;
    ChooseHero& slot = draftSlot(draft, colour);
    const bool allowed = slot.userId == seats[seat].participant.userId && slot.choseHeroId == 0 &&
                         (heroId == slot.heroId1 || heroId == slot.heroId2);
    if (!allowed) return false;
    slot.choseHeroId = heroId;
    bool isDone = true;
    for (int each = 1; each <= 4; ++each) isDone = isDone && draftSlot(draft, each).choseHeroId != 0;
    if (isDone) endDraft(context.now);
    store(context);
    return true;
}

// Creates the fight with the drafted heroes. A player who hasn't chosen in time gets the first of the two heroes.
void Room::endDraft(int64_t at) {
    draft.isChoosing = 0;
    fight::FightSetup setup = fight->setup();
    for (fight::FightParticipant& participant : setup.participants) participant.heroes.clear();
    for (int colour = 1; colour <= 4; ++colour) {
        ChooseHero& slot = draftSlot(draft, colour);
        if (slot.choseHeroId == 0) slot.choseHeroId = slot.heroId1;
        const int chooser = slot.userId == setup.participants[0].userId ? 0 : 1;
        const int left = slot.choseHeroId == slot.heroId1 ? slot.heroId2 : slot.heroId1;
        setup.participants[chooser].heroes.push_back(
            {slot.choseHeroId, levelForPower(*rules, slot.choseHeroId, draftPower)});
        setup.participants[1 - chooser].heroes.push_back({left, levelForPower(*rules, left, draftPower)});
    }
    // `setup` has the same seed as before, so the new fight has the same board.
    fight = std::make_unique<fight::Fight>(rules, setup);
    // Wait until the clients have loaded this fight. Otherwise they would miss the first line of a bot.
    for (Seat& seat : seats) {
        seat.sentBatch = -1;
        seat.playedAt.reset();
    }
    setState(RoomState::Playback, at);
}

}  // namespace server
