/*
 * Finds amounts that the client failed to keep up to date: it copies what the client holds, asks
 * the server for the user and item data again and compares the two. The server's journal is
 * checked afterwards.
 */
#include "tests/play/amounts.h"

#include <map>

#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "tests/play/journal.h"

static std::map<std::string, int> amountsOnScreen() {
    const gameData& own = gameDataPorx::inst()._data;
    const auto& runes = own.runeData;
    std::map<std::string, int> all = {
        {"gold", own.coin},
        {"gems", own.gems},
        {"cups", own.cup},
        {"guild coins", own.guildCoin},
        {"rank", own.rank},
        {"level", own.level},
        {"experience", own.exp},
        {"runes", runes.spriteRed + runes.spriteGreen + runes.spriteBlue + runes.spriteYellow}};
    for (const auto& [id, item] : ItemProxy::inst().itemDatas) {
        all["item " + std::to_string(id)] = item.count;
        all["level of " + std::to_string(id)] = item.level;
    }
    return all;
}

void waitForReplies(TestGame& game) {
    // The result of the wait is dropped, so the caller goes on even if the queue doesn't empty in
    // time.
    game.waitFor([] { return NetManager::inst().queueLength() == 0; });
}

std::vector<std::string> findWrongAmounts(TestGame& game) {
    // Must be copied before the requests are sent, because their replies overwrite the same data.
    std::map<std::string, int> shown = amountsOnScreen();
    CG_User_Data_Rqst().Send(0);
    CG_Item_Data_Rqst().Send(0);
    waitForReplies(game);
    std::vector<std::string> faults;
    // An item that is missing from the earlier copy counts as 0 there.
    for (const auto& [name, amount] : amountsOnScreen())
        if (shown[name] != amount)
            faults.push_back("the screen showed " + std::to_string(shown[name]) + " " + name + ", but the player has " +
                             std::to_string(amount));
    // Must run before journalFaults is read.
    game.runDebugCommands({"journal 1"});
    if (!journalFaults.empty()) faults.push_back("the journal: " + journalFaults);
    return faults;
}
