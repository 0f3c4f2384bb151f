#pragma once

#include <string>

#include "server/handler.h"

namespace server {

// What a talent changes outside of fights, as numbered in the talent table.
enum class TalentEffect {
    FightGold = 1,
    ChestGold = 2,
    CheaperLevels = 3,
    MineSpeed = 4,
    MineSize = 5,
    FightRunes = 6,
    RuneRoom = 7,
    ChestSpeed = 21,
    ChestCards = 22,
    GoldenChests = 23,
    ShorterExpeditions = 24,
    EasierExpeditions = 25,
    RicherExpeditions = 26,
    Experience = 27,
    GiftGold = 28,
    Gifts = 29
};

// All that a player's talents add to it, mostly in percent.
int talentValue(Context& context, const std::string& playerId, TalentEffect effect);
// What talents of some percent add to a gain. Even the smallest is felt.
int talentGain(Context& context, const std::string& playerId, TalentEffect effect, int gain);

}  // namespace server
