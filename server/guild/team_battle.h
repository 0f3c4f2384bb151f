#pragma once

#include <string>
#include <vector>

#include "common/messages/guild.h"
#include "server/handler.h"

// The team battle: all members of a guild fight together for three days. They conquer four camps, one for each hero
// colour, and then the castle.
namespace server {

constexpr int campCount = 4, castleSpot = 5;  // a "spot" is a place on the map: a camp (1 to 4) or the castle (5)

struct GuildBattle {
    int id = 0;     // unique among all guilds
    int began = 0;  // Unix second
    int difficulty = 1;
    int power = 0, rank = 0;        // medians of the members' hero power and rank when the battle began
    std::vector<int> percents;      // progress at each camp, up to 100
    std::vector<int> byNeighbours;  // the part of this progress that residents (simulated players) achieved
    int damage = 0;                 // the best result of one fight at the castle
    FIELDS(GuildBattle, id, began, difficulty, power, rank, percents, byNeighbours, damage)

    int totalPercent() const;
    bool isCastleOpen() const { return totalPercent() == 100 * campCount; }
};

struct HeroFightCount {
    int hero = 0, fights = 0;
    FIELDS(HeroFightCount, hero, fights)
};
// A player's part in a team battle. It belongs to the guild in which they joined the battle, even if they leave it.
struct CampBook {
    int battle = 0;  // id; 0 if the player takes part in none
    int began = 0;
    std::string guild;
    int percent = 0;  // sum of the player's progress at all camps, in percent
    int stormed = 0,
        damage = 0;  // `damage` is the result of the only fight at the castle; `stormed` is 1 after it
    std::vector<HeroFightCount> heroes;
    std::vector<int> taken;  // claimed prizes, as rows of team_battle.csv
    int isGuildPaid = 0;
    FIELDS(CampBook, battle, began, guild, percent, stormed, damage, heroes, taken, isGuildPaid)

    int fightsLeft(int hero) const;
};

// Returns the guild's current battle, and begins it if this is the first call in a new period.
const GuildBattle& currentBattle(Context& context, const std::string& guildId);
// Adds the player to their guild's current battle if necessary, and returns their part in it.
const CampBook& joinCurrentBattle(Context& context, const std::string& playerId);
// Returns the battle in which the player takes part, even if they have left the guild, or null if it is over.
const GuildBattle* joinedBattle(Context& context, const std::string& playerId);
// Returns why the requesting player can't open the battle's map, in English, or an empty text if they can.
std::string teamBattleRefusalReason(Context& context);
bool isTeamBattleRunning(Context& context);
// Returns what the client shows of a camp or the castle: the heroes who defend it, their power, and the progress.
GuildTeamBattleLevel battleSpotData(Context& context, const GuildBattle& battle, int spot);
// A camp's bonus hero fights with this many extra levels.
constexpr int bonusHeroLevels = 2;

// Adds the result of a fight. `done` is the progress in percent at a camp, or the damage at the castle. Does nothing if
// the player has joined another battle since the fight began.
void addBattleResult(Context& context, const std::string& playerId, int battle, int spot, int done,
                     const std::vector<OneHero>& heroes);

}  // namespace server
