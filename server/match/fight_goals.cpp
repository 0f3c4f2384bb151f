// What a fight counts for, once the player sees its result.
#include <algorithm>

#include "server/goals.h"
#include "server/match/outcome.h"

namespace server {

namespace {
struct WinningBook {
    int row = 0;  // wins since the last loss, in fights of all kinds
    FIELDS(WinningBook, row)
};
}  // namespace

static void tellGoals(Context& context, const FightEnd& end) {
    const FightOutcome& fight = end.fight;
    const FightTally& tally = fight.tally;
    const auto reached = [&](Goal goal, int by) {
        if (by > 0) AtGoal::run(context, end.player, goal, by);
    };
    // Friends could beat each other all day.
    if (fight.result.friendFight) return reached(Goal::FriendlyFight, 1);
    reached(Goal::Fight, 1);
    reached(Goal::Win, fight.result.isWin);
    int& row = context.book<WinningBook>(end.player.id).row;
    row = fight.result.isWin ? row + 1 : 0;
    reached(Goal::WinsInARow, row);
    constexpr int longLine = 6;
    reached(Goal::LongLine,
            static_cast<int>(std::ranges::count_if(tally.lines, [](int line) { return line >= longLine; })));
    reached(Goal::LineLength, tally.lines.empty() ? 0 : std::ranges::max(tally.lines));
    reached(Goal::Skill, tally.skills);
    for (const int fallen : tally.beaten) reached(Goal::RivalHero, fallen);
    reached(Goal::BaseDamage, tally.baseDamage);
    constexpr Goal heroes[] = {Goal::GreenHero, Goal::RedHero, Goal::BlueHero, Goal::YellowHero};
    for (size_t colour = 0; colour < std::min(tally.called.size(), std::size(heroes)); ++colour)
        reached(heroes[colour], tally.called[colour]);
}
static const AtFightEnd goals{&tellGoals};

}  // namespace server
