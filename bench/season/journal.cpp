/*
 * Keeps a running sum of each listed amount for each player who is no resident, and compares it on
 * request with what the player holds. Changes arrive in write, which updates the player's
 * SeasonJournal; the debug command reads that book in compare and leaves the differences in
 * wrongInJournal.
 */
#include "bench/season/journal.h"

#include <map>

#include "server/handler.h"
#include "server/handlers/player_data.h"
#include "server/residents.h"

std::string wrongInJournal;

namespace server {

namespace {
struct SeasonJournal {
    // Parallel lists: sums[i] belongs to kinds[i], so both must grow together.
    std::vector<int> kinds, sums;
    FIELDS(SeasonJournal, kinds, sums)
};

const std::map<Amount, int Player::*> amounts = {{Amount::Coin, &Player::coin},
                                                 {Amount::Gem, &Player::gem},
                                                 {Amount::Cup, &Player::cup},
                                                 {Amount::ChestKey, &Player::chestKeys},
                                                 {Amount::GuildCoin, &Player::guildCoin}};

void write(Context& context, const Player& player, Amount kind, int by) {
    const auto amount = amounts.find(kind);
    if (amount == amounts.end() || isResident(player.id)) return;
    SeasonJournal& journal = context.book<SeasonJournal>(player.id);
    for (size_t i = 0; i < journal.kinds.size(); ++i)
        if (journal.kinds[i] == static_cast<int>(kind)) {
            journal.sums[i] += by;
            return;
        }
    // The first change of a kind stores the whole amount held, not `by`, so that amount must
    // already include the change. Holding 500 then stores 500, and a later -30 makes 470.
    journal.kinds.push_back(static_cast<int>(kind));
    journal.sums.push_back(player.*amount->second);
}
const AtChange writes{&write, -100};

void compare(Context& context, const std::string& name, int, bool& known) {
    if (name != "journal") return;
    known = true;
    wrongInJournal.clear();
    const SeasonJournal& journal = context.readBook<SeasonJournal>(context.player->id);
    for (size_t i = 0; i < journal.kinds.size(); ++i) {
        // at() finds each kind, because write stores only kinds from the same map.
        const int has = (*context.player).*amounts.at(static_cast<Amount>(journal.kinds[i]));
        if (has != journal.sums[i])
            wrongInJournal += "he has " + std::to_string(has) + " of amount " + std::to_string(journal.kinds[i]) +
                              ", and was given " + std::to_string(journal.sums[i]) + ". ";
    }
}
const DebugCommand compares{&compare};
}  // namespace

}  // namespace server
