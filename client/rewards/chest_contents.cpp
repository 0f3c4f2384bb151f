#include "client/rewards/chest_contents.h"

#include "client/config/item_config.h"
#include "client/heroes/talent_proxy.h"

// Numbers of the effects in the talent table.
static constexpr int moreGoldInChests = 2, moreCardsInChests = 22;

int goldInChest(int amount) {
    return amount + TalentProxy::inst().BonusOf(moreGoldInChests, amount);
}

int cardsInChest(const chestConfig& chest) {
    constexpr int fromFights = 3;
    return chest.sum + (chest.type == fromFights ? TalentProxy::inst().BonusOf(moreCardsInChests, chest.sum) : 0);
}
