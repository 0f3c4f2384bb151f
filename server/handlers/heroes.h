#pragma once

#include <vector>

#include "common/messages/fight.h"
#include "common/messages/heroes.h"
#include "server/handler.h"

namespace server {

// Which of his heroes a player sends into a fight, and how far each has come in its trial. The heroes themselves, with
// their cards and levels, are items.
struct HeroBook {
    std::vector<int> team;  // one of each colour, green first
    std::vector<HeroTrial> trials;
    FIELDS(HeroBook, team, trials)

    void begin(Context& context);
    int trialLevel(int heroId) const;
    void setTrialLevel(int heroId, int level);
};

// Whom a new player begins with: one hero of each colour, green first.
std::vector<int> firstTeam(Context& context);
// The player's heroes as they fight; `heroes` instead of his line-up when it isn't empty.
std::vector<OneHero> heroesOf(Context& context, const std::string& playerId, const std::vector<int>& heroes = {});
void tellHeroes(Context& context);

// He is on an expedition, and does nothing else until he is back.
bool isAway(Context& context, const std::string& playerId, int heroId);

}  // namespace server
