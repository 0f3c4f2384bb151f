#pragma once

#include <string>

#include "server/handler.h"

namespace server {

// What talents change outside of fights. The numbers are those in the table's column "effect".
enum class TalentEffect {
    FightGold = 1,
    ChestGold = 2,
    CheaperLevels = 3,
    MineSpeed = 4,
    MineSize = 5,
    FightRunes = 6,
    RuneLimit = 7,
    ChestSpeed = 21,
    ChestCards = 22,
    GoldenChests = 23,
    ShorterExpeditions = 24,
    EasierExpeditions = 25,
    RicherExpeditions = 26,
    Experience = 27,
    DonationGold = 28,
    ExtraDonations = 29
};

// Runs when the player has learnt a talent or reset them all.
using AtTalentsChanged = Hook<struct TalentsChanged, Context&, const Player&>;

// Returns the sum of this effect over all of the player's talents, mostly in percent.
int totalTalentEffect(Context& context, const std::string& playerId, TalentEffect effect);
// Returns by how much the player's talents raise a gain, or lower a price. Rounds up.
int talentBonus(Context& context, const std::string& playerId, TalentEffect effect, int amount);

}  // namespace server
