#pragma once

#include <vector>

#include "common/messages/rewards.h"
#include "server/handler.h"

namespace server {

// What came, for the client to reveal.
struct Reward {
    int chestId = 0;  // that it was in; 0: it came as it is
    std::vector<OneItem> items;
};

// Gives whatever a table names as a reward, and opens what has to be opened: chests of every kind, rune bundles, cards
// of "any hero". Answer with the reveal first, or the player sees his gold grow before the chest is open:
//
//     GC_Task_Reward_Rspd& reply = context.reply<GC_Task_Reward_Rspd>();
//     reply.itemList = reward(context, *context.player, itemId, count).items;
Reward reward(Context& context, Player& whose, int itemId, int count = 1, int reason = 0);
// Several at once, equal things together.
Reward reward(Context& context, Player& whose, const std::vector<OneItem>& goods, int reason = 0);
// What two cells of a table name: "2:3" and "100:5" are 100 gold and 5 gems.
std::vector<OneItem> goodsIn(Context& context, const std::string& table, int row, const std::string& items = "item",
                             const std::string& counts = "item_sum");
// Whether reward() has all that it takes to give this.
bool canGive(Context& context, int itemId);

// What a card is worth in gold, by its quality.
constexpr int worthOfCard[] = {0, 20, 80, 400};
// 1 to 3 for cards of any hero, 0 for all else.
int qualityOfCards(int itemId);
// Where a player's best rank allows no rare or legendary hero yet, he gets as much in cards of a lesser one. Whoever
// shows him goods that may be cards of any hero shows them so, or they promise what nobody gives him.
OneItem asGiven(Context& context, const Player& whose, const OneItem& good);
std::vector<OneItem> asGiven(Context& context, const Player& whose, const std::vector<OneItem>& goods);
// The same of a chest. It holds as many cards for everybody.
struct ChestCards {
    int rare = 0, legend = 0;
};
ChestCards cardsIn(Context& context, const Player& whose, int chestId);

// Some chests in the lists of rewards stand for that of the player's league. The one he gets, for previews; any other
// id stays.
int chestFor(Context& context, const Player& whose, int chestId);
// So many cards of one quality, as chests hold them: of a few heroes whom the player's best rank allows.
std::vector<OneItem> drawCards(Context& context, const Player& whose, int quality, int count);
// One of these heroes; a plainer one where there is none, and 0 in a town without heroes. Not one of `others`.
int drawHero(Context& context, const Player& whose, int quality, const std::vector<int>& others = {});
// Gives what is in exactly this chest, and names it, rarer things later.
std::vector<OneItem> openChest(Context& context, Player& whose, int chestId);
// With these cards in the place of those that chance would draw.
std::vector<OneItem> openChest(Context& context, Player& whose, int chestId, const std::vector<OneItem>& cards);

}  // namespace server
