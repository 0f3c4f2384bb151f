#include <string>
#include <utility>

#include "common/messages/lobby.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/match/outcome.h"
#include "server/residents.h"

// Each rank has a chest for players who reach it for the first time. If they reach the rank by a fight, the chest opens
// after this fight. Otherwise they get it by mail at their next login.
namespace server {

namespace {
struct RankChestBook {
    int rank = 0;         // highest rank whose chest was given
    std::string request;  // hash of the request that brought the last new rank
    FIELDS(RankChestBook, rank, request)
};
}  // namespace

// Calls `give` with the rank and the chest's id for each chest that the player hasn't got yet.
template <class Give>
static void giveMissingRankChests(Context& context, const Player& player, Give give) {
    if (context.readBook<RankChestBook>(player.id).rank >= player.rankMax) return;
    RankChestBook& book = context.editBook<RankChestBook>(player.id);
    for (int rank = std::exchange(book.rank, player.rankMax) + 1; rank <= player.rankMax; ++rank)
        if (const int chest = context.tables.number("rank_mobile", rank, "gift"); chest != 0) give(rank, chest);
}

static void noteRequestOfNewRank(Context& context, Player& player) {
    if (!isResident(player.id)) context.editBook<RankChestBook>(player.id).request = context.requestHash;
}
static const AtNewRank noteRequestOfNewRankHook{&noteRequestOfNewRank};

static void openRankChestsAfterFight(Context& context, const RewardedFight& paid) {
    const bool isRequestingPlayer =
        context.player && context.player->id == paid.player.id && !context.requestHash.empty();
    if (!isRequestingPlayer || context.readBook<RankChestBook>(paid.player.id).request != context.requestHash) return;
    giveMissingRankChests(context, paid.player, [&](int, int chest) {
        GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
        reveal.chestId = chest;
        reveal.itemList = openChest(context, paid.player, chest);
    });
}
static const AtFightRewarded openRankChestsAfterFightHook{&openRankChestsAfterFight};

static void mailRankChests(Context& context) {
    constexpr int mailRow = 10;
    giveMissingRankChests(context, *context.player, [&](int rank, int chest) {
        sendMail(context, context.player->id,
                 {.row = mailRow, .values = {std::to_string(rank)}, .gifts = {{chest, 1}}});
    });
}
// Runs after payUnpaidRewardsOfPlayer(), because unpaid fights may bring a rank.
static const AtLogin mailRankChestsHook{&mailRankChests, 1};

}  // namespace server
