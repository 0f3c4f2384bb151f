/*
 * Keeps a second account of the players' amounts to compare with the real ones. While keepsJournal
 * is true, a hook on amount changes adds each change to sums stored per player, and the debug
 * command "journal" reports where a sum and the player's amount differ. The same hook collects the
 * changes from players' own requests in a list behind a mutex, which takeOwnChanges empties.
 */
#include "tests/play/journal.h"

#include <map>
#include <mutex>
#include <utility>

#include "server/handler.h"
#include "server/handlers/player_data.h"
#include "server/residents.h"

bool keepsJournal = false;
std::string journalFaults;

static std::mutex changesMutex;  // the server has its own threads
static std::vector<int> ownChanges;

std::vector<int> takeOwnChanges() {
    const std::lock_guard lock(changesMutex);
    return std::exchange(ownChanges, {});
}

namespace server {

namespace {
// Two parallel lists: sums[i] belongs to kinds[i].
struct AmountJournal {
    std::vector<int> kinds, sums;
    FIELDS(AmountJournal, kinds, sums)
};

const std::map<Amount, int Player::*> amounts = {{Amount::Coin, &Player::coin},
                                                 {Amount::Gem, &Player::gem},
                                                 {Amount::Cup, &Player::cup},
                                                 {Amount::ChestKey, &Player::chestKeys},
                                                 {Amount::GuildCoin, &Player::guildCoin}};

void recordChange(Context& context, const Player& player, Amount kind, int by) {
    const auto amount = amounts.find(kind);
    if (!keepsJournal || amount == amounts.end() || isResident(player.id)) return;
    // Cups are left out, and so are changes that another player's request causes.
    if (kind != Amount::Cup && context.player && context.player->id == player.id) {
        const std::lock_guard lock(changesMutex);
        ownChanges.push_back(by);
    }
    AmountJournal& journal = context.editBook<AmountJournal>(player.id);
    for (size_t i = 0; i < journal.kinds.size(); ++i)
        if (journal.kinds[i] == static_cast<int>(kind)) {
            journal.sums[i] += by;
            return;
        }
    journal.kinds.push_back(static_cast<int>(kind));
    // The first entry takes the whole amount, which must already include this change: 50 gold and
    // 10 more start the sum at 60, and a payment of 20 then makes it 40.
    journal.sums.push_back(player.*amount->second);
}
const AtAmountChanged recordsChanges{&recordChange, -100};

void checkJournal(Context& context, const std::string& name, int, bool& isHandled) {
    if (name != "journal") return;
    isHandled = true;
    journalFaults.clear();
    const AmountJournal& journal = context.readBook<AmountJournal>(context.player->id);
    for (size_t i = 0; i < journal.kinds.size(); ++i) {
        const int has = (*context.player).*amounts.at(static_cast<Amount>(journal.kinds[i]));
        if (has != journal.sums[i])
            journalFaults += "the player has " + std::to_string(has) + " of amount " +
                             std::to_string(journal.kinds[i]) + ", but the journal's sum is " +
                             std::to_string(journal.sums[i]) + ". ";
    }
}
const DebugCommand checksJournal{&checkJournal};
}  // namespace

}  // namespace server
