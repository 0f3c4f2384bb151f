// Reports what players did in a fight as progress towards their goals (goals.h), once the fight's rewards are paid.
#include <algorithm>

#include "server/goals.h"
#include "server/match/outcome.h"

namespace server {

namespace {
struct WinningBook {
    int row = 0;  // number of consecutive wins, in fights of all types
    FIELDS(WinningBook, row)
};
}  // namespace

static void reportFightGoals(Context& context, const RewardedFight& end) {
    const FightOutcome& fight = end.fight;
    const FightTally& tally = fight.tally;
    const auto report = [&](Goal goal, int by) {
        if (by > 0) AtGoalProgress::run(context, end.player, goal, by);
    };
    // Report nothing else for friendly fights, as friends could let each other win all day.
    if (fight.result.friendFight) return report(Goal::FriendlyFight, 1);
    report(Goal::Fight, 1);
    report(Goal::Win, fight.result.isWin);
    int& row = context.editBook<WinningBook>(end.player.id).row;
    row = fight.result.isWin ? row + 1 : 0;
    AtGoalProgress::run(context, end.player, Goal::WinsInARow, row);
    constexpr int longLine = 6;
    report(Goal::LongLine,
           static_cast<int>(std::ranges::count_if(tally.lines, [](int line) { return line >= longLine; })));
    report(Goal::LineLength, tally.lines.empty() ? 0 : std::ranges::max(tally.lines));
    report(Goal::Skill, tally.skills);
    for (const int fallen : tally.beaten) report(Goal::RivalHero, fallen);
    report(Goal::BaseDamage, tally.baseDamage);
    constexpr Goal heroes[] = {Goal::GreenHero, Goal::RedHero, Goal::BlueHero, Goal::YellowHero};
    for (size_t colour = 0; colour < std::min(tally.called.size(), std::size(heroes)); ++colour)
        report(heroes[colour], tally.called[colour]);
}
static const AtFightRewarded reportFightGoalsHook{&reportFightGoals};

}  // namespace server
