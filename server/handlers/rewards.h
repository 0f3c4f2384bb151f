#pragma once

#include <vector>

#include "common/messages/rewards.h"
#include "server/handler.h"

namespace server {

// What a player has received, for the client to show.
struct Reward {
    int chestId = 0;  // the chest that held them; 0 without a chest
    std::vector<OneItem> items;
};

// Gives a reward from a table. Chests, rune bundles and cards of random heroes are replaced by their content. Call
// context.reply() first: this function also sends the new amounts, such as gold, and the client must get the chest's
// content before them.
//
//     GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
//     reply.itemList = giveReward(context, *context.player, itemId, count).items;
Reward giveReward(Context& context, Player& player, int itemId, int count = 1, int reason = 0);
// Gives several rewards at once. Equal items are added up.
Reward giveReward(Context& context, Player& player, const std::vector<OneItem>& goods, int reason = 0);
// Returns the items that two cells of a table row list. The cells "2:3" and "100:5" stand for 100 gold and 5 gems.
std::vector<OneItem> itemsInRow(Context& context, const std::string& table, int row, const std::string& items = "item",
                                const std::string& counts = "item_sum");
// Returns whether the tables contain this item, so that giveReward() can give it.
bool canGiveReward(Context& context, int itemId);

// The value of a card in gold, by the hero's quality from 1 to 3.
constexpr int goldPerCard[] = {0, 20, 80, 400};
// Some items stand for cards of any hero of a certain quality. Returns this quality from 1 to 3, or 0 for other items.
int anyCardQuality(int itemId);
// Returns how many cards of another quality have the same value as these, rounded up.
int cardsOfSameValue(int count, int quality, int newQuality);

// Players get these gems instead of an avatar or frame that they own already. Most frames in the shop cost as much.
constexpr int gemsForOwnedAvatar = 60;
// Returns whether the player owns this avatar or frame permanently.
bool ownsAvatar(Context& context, const std::string& playerId, int itemId);

// Returns what the player gets instead of this item, for offers to show:
// - Gems for an avatar or frame that the player owns already.
// - Cards of another quality, worth the same, if the player's best rank allows no heroes of this quality yet, or if all
//   of them are at the highest level.
// - Otherwise the item itself.
OneItem withUsefulItems(Context& context, const Player& player, const OneItem& good);
std::vector<OneItem> withUsefulItems(Context& context, const Player& player, const std::vector<OneItem>& goods);
// The numbers of rare and legendary cards that a player gets from a chest. They depend on the player's best rank and on
// the heroes who can still level up. The number of all cards is always that of the table.
struct SpecialCardCounts {
    int rare = 0, legend = 0;
};
SpecialCardCounts countSpecialCards(Context& context, const Player& player, int chestId);

// Some chests in the tables stand for the chest of the player's league. Returns the id of this chest, or any other id
// unchanged.
int resolveLeagueChest(Context& context, const Player& player, int chestId);
// Draws cards of a few heroes of this quality.
std::vector<OneItem> drawCards(Context& context, const Player& player, int quality, int count);
// Draws a hero of this quality who can still level up, except `others`. If there is none, draws one of another quality.
// Returns 0 if there is no hero at all.
int pickRandomHero(Context& context, const Player& player, int quality, const std::vector<int>& others = {});
// Gives the player the content of this chest, and returns it with the rarest items last. Pass ids from tables through
// resolveLeagueChest() first.
std::vector<OneItem> openChest(Context& context, Player& player, int chestId);
// Gives the player these cards instead of drawing some.
std::vector<OneItem> openChest(Context& context, Player& player, int chestId, const std::vector<OneItem>& cards);

}  // namespace server
