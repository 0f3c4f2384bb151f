#pragma once

#include "server/handler.h"

namespace server {

// Runs when a player gets the benefits of subscribers and doesn't have them yet.
using AtBenefitsBegin = Hook<struct BenefitsBegin, Context&, const Player&>;
// Runs when the benefits have ended.
using AtBenefitsEnd = Hook<struct BenefitsEnd, Context&, const Player&>;

// Returns whether the player has the benefits of subscribers now.
bool isSubscriber(Context& context, const std::string& playerId);
// Returns the Unix second at which the player's benefits ended, or 0 if they have some now or never had any.
int benefitsEndedAt(Context& context, const std::string& playerId);

// Returns whether the player's rank is so low that even without the benefits, the day's first wins bring a multiplied
// reward.
bool isBeginner(const Player& player);
// Returns the extra gold for a win with this much gold, or 0 if the player isn't a subscriber.
int extraGoldForSubscriber(Context& context, const Player& player, int gold);
// Returns how many of today's wins brought a multiplied reward because of the benefits.
int countMultipliedWinsToday(Context& context, const Player& player);
// Adds a win to today's statistics, which show players what the benefits bring. `gold` and `runes`: rewards without
// benefits. `isEarlyWin`: one of the day's first wins, whose rewards are multiplied for subscribers.
void countWinForBenefits(Context& context, const Player& player, bool isEarlyWin, int gold, int runes);

}  // namespace server
