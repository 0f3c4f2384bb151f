// Before some fights heroes are drafted: for each colour one of the two chooses from a pair, and the other one gets the
// rest.
#include <algorithm>

#include "server/match/room.h"

namespace server {

static ChooseHero& slotOf(ChooseHeroData& draft, int colour) {
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    return *slots[colour - 1];
}

ChooseHeroData Room::draftAt(int64_t now) const {
    ChooseHeroData shown = draft;
    const int64_t passed = state == RoomState::Choosing ? (now - since) / 1000 : 0;
    shown.chooseRemainTime = std::max(draft.remainTimeLimit - static_cast<int>(passed), 0);
    return shown;
}

bool Room::choose(Context& context, int seat, int colour, int heroId) {
    if (state != RoomState::Choosing || colour < 1 || colour > 4) return false;
    ChooseHero& slot = slotOf(draft, colour);
    const bool allowed = slot.userId == seats[seat].fighter.userId && slot.choseHeroId == 0 &&
                         (heroId == slot.heroId1 || heroId == slot.heroId2);
    if (!allowed) return false;
    slot.choseHeroId = heroId;
    bool isDone = true;
    for (int each = 1; each <= 4; ++each) isDone = isDone && slotOf(draft, each).choseHeroId != 0;
    if (isDone) endDraft(context.now);
    keep(context);
    return true;
}

// Whoever was late gets the first of the two.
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
    enter(RoomState::Playing, at);
}

}  // namespace server
