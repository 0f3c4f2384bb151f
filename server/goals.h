#pragma once

#include "server/handler.h"

namespace server {

// What players do or achieve, such as winning a fight. The code that carries out an action reports it. Features that
// count actions, such as tasks and the season pass, add a callback:
//
//     AtGoalProgress::run(context, player, Goal::Chest, 1);
//     static const AtGoalProgress addTaskProgressHook{&addTaskProgress};
enum class Goal {
    // For these goals the reported numbers are added up.
    Fight,
    Win,
    FriendlyFight,
    LongLine,   // of 6 pieces or more
    Skill,      // cast by the player's heroes
    RivalHero,  // defeated
    BaseDamage,
    GreenHero,  // summoned by drawing a line
    RedHero,
    BlueHero,
    YellowHero,
    Gold,  // received, from any source
    Rune,  // spent, of any colour
    LevelUp,
    Chest,      // opened, of any kind
    FreeChest,  // the free chest that comes every few hours
    RuneBox,
    CopperWheel,  // spun
    GoldenWheel,
    Mine,  // gold collected from it
    ExpeditionSent,
    Expedition,  // its reward collected
    CardGiven,   // donated to a guild member
    CardsAsked,  // requested from the guild
    Advert,      // watched to the end

    // For this goal only the last reported number counts. It is 0 after a defeat.
    WinsInARow,

    // For these goals only the highest reported number counts.
    LineLength,
    HeroLevel,
    HeroesOwned,
    Rank,
    PlayerLevel
};
constexpr bool isCumulative(Goal goal) {
    return goal < Goal::WinsInARow;
}

using AtGoalProgress = Hook<struct GoalProgress, Context&, Player&, Goal, int>;

// Returns false if the goal needs a request that this server doesn't handle. Such goals aren't given as tasks.
bool canReachGoal(Goal goal);

}  // namespace server
