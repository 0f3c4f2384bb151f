#pragma once

#include <string>
#include <vector>

#include "common/messages/guild.h"
#include "server/handler.h"

// The battle that the members of a guild fight together, in three days: four camps, one of each colour, and a castle
// that opens once all four are taken.
namespace server {

constexpr int camps = 4, castle = 5;  // the camps are the spots 1 to 4

struct GuildBattle {
    int id = 0;     // no two guilds have the same
    int began = 0;  // Unix second
    int difficulty = 1;
    int power = 0, rank = 0;        // of the guild's ordinary team, when it began
    std::vector<int> percents;      // of each camp that is taken
    std::vector<int> byNeighbours;  // what residents did of it
    int damage = 0;                 // the most that anybody has done to the castle
    FIELDS(GuildBattle, id, began, difficulty, power, rank, percents, byNeighbours, damage)

    int sum() const;
    bool isCastleOpen() const { return sum() == 100 * camps; }
};

struct HeroFights {
    int hero = 0, fights = 0;
    FIELDS(HeroFights, hero, fights)
};
// A player's part in the battle of the guild for which he fights.
struct CampBook {
    int battle = 0;  // 0: in none
    int began = 0;
    std::string guild;
    int percent = 0;  // of camps that he took
    int stormed = 0, damage = 0;
    std::vector<HeroFights> heroes;
    std::vector<int> taken;  // prizes, by their rows
    int isGuildPaid = 0;
    FIELDS(CampBook, battle, began, guild, percent, stormed, damage, heroes, taken, isGuildPaid)

    int fightsLeft(int hero) const;
};

// It begins for whoever looks first.
const GuildBattle& battleOf(Context& context, const std::string& guildId);
// Whoever looks takes part.
const CampBook& campBookOf(Context& context, const std::string& playerId);
// The one in which he has a part, though he may have left that guild. Null when it has closed.
const GuildBattle* battleFoughtBy(Context& context, const std::string& playerId);
// Why this player can't go to the map, in English; empty when he can.
std::string whyNoTeamBattle(Context& context);
bool isTeamBattleOn(Context& context);
GuildTeamBattleLevel campOf(Context& context, const GuildBattle& battle, int spot);
// The bonus hero of a camp fights as if he were so many levels further.
constexpr int bonusLevels = 2;

// What he did at a camp, in percent, or at the castle, in damage. It counts for the battle to which he set out.
void countAtSpot(Context& context, const std::string& playerId, int battle, int spot, int done,
                 const std::vector<OneHero>& heroes);

}  // namespace server
