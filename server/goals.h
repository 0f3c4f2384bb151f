#pragma once

#include "server/handler.h"

namespace server {

// What players do that somebody counts: tasks, achievements, activity points, the season pass, the piggy bank. Whoever
// sees it happen says so with one line, and whoever counts it joins in:
//
//     AtGoal::run(context, player, Goal::Chest, 1);
//     static const AtGoal tasks{&countForTasks};
enum class Goal {
    // These add up.
    Fight,
    Win,
    FriendlyFight,
    LongLine,   // of 6 pieces or more
    Skill,      // cast by his heroes
    RivalHero,  // defeated
    BaseDamage,
    GreenHero,  // called onto the board
    RedHero,
    BlueHero,
    YellowHero,
    Gold,  // got, wherever from
    Rune,  // spent, of any colour
    LevelUp,
    Chest,      // opened, of any kind
    FreeChest,  // the basket that comes every few hours
    RuneBox,
    CopperWheel,  // spun
    GoldenWheel,
    Mine,  // emptied
    ExpeditionSent,
    Expedition,  // back home, and its reward taken
    CardGiven,   // to the guild
    CardsAsked,  // of the guild
    Advert,      // watched to its end

    // Of these the highest one counts, and `by` is what has been reached.
    WinsInARow,
    LineLength,
    HeroLevel,
    HeroesOwned,
    Rank,
    PlayerLevel
};
constexpr bool addsUp(Goal goal) {
    return goal < Goal::WinsInARow;
}

using AtGoal = Hook<struct GoalReached, Context&, Player&, Goal, int>;

// False while nothing on this server leads there. Then nobody is asked to do it.
bool canBeReached(Goal goal);

}  // namespace server
