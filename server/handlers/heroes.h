#pragma once

#include <vector>

#include "common/messages/fight.h"
#include "common/messages/heroes.h"
#include "server/handler.h"

namespace server {

// The player's team for fights, and their progress in hero trials. ItemBook contains the heroes themselves.
struct HeroBook {
    std::vector<int> team;  // one of each colour, green first
    std::vector<HeroTrial> trials;
    FIELDS(HeroBook, team, trials)

    void initialize(Context& context);
    int trialLevel(int heroId) const;
    void setTrialLevel(int heroId, int level);
};

// Returns the heroes of a new player: one of each colour, green first.
std::vector<int> starterTeam(Context& context);
// Returns the player's team with the heroes' levels. If `heroes` are given, returns those that the player owns instead.
std::vector<OneHero> teamHeroes(Context& context, const std::string& playerId, const std::vector<int>& heroes = {});
void pushTeamAndTrials(Context& context);

// Returns false if the player's hero is at the highest level.
bool canLevelUp(Context& context, const std::string& playerId, int heroId);
// Runs when a hero reaches the highest level. Further cards of this hero are useless, so offers may change.
using AtHighestHeroLevel = Hook<struct HighestHeroLevel, Context&, Player&>;

// Heroes on an expedition can't fight.
bool isOnExpedition(Context& context, const std::string& playerId, int heroId);

}  // namespace server
