#include <string>
#include <utility>

#include "common/messages/lobby.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/match/outcome.h"
#include "server/residents.h"

// Each rank has a chest for whoever reaches it for the first time. It opens before him after the fight that brought the
// rank; who has got there otherwise, or was away, finds it in a letter.
namespace server {

namespace {
struct RankChestBook {
    int rank = 0;         // up to which he has had them
    std::string request;  // that brought the last one
    FIELDS(RankChestBook, rank, request)
};
}  // namespace

template <class Give>
static void giveOwed(Context& context, const Player& whose, Give give) {
    if (context.readBook<RankChestBook>(whose.id).rank >= whose.rankMax) return;
    RankChestBook& book = context.book<RankChestBook>(whose.id);
    for (int rank = std::exchange(book.rank, whose.rankMax) + 1; rank <= whose.rankMax; ++rank)
        if (const int chest = context.tables.number("rank_mobile", rank, "gift"); chest != 0) give(rank, chest);
}

static void noteRank(Context& context, Player& whose) {
    if (!isResident(whose.id)) context.book<RankChestBook>(whose.id).request = context.request;
}
static const AtNewRank ranks{&noteRank};

static void openAfterFight(Context& context, const FightEnd& end) {
    const bool isHere = context.player && context.player->id == end.player.id && !context.request.empty();
    if (!isHere || context.readBook<RankChestBook>(end.player.id).request != context.request) return;
    giveOwed(context, end.player, [&](int, int chest) {
        GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
        reveal.chestId = chest;
        reveal.itemList = openChest(context, end.player, chest);
    });
}
static const AtFightEnd fightChests{&openAfterFight};

static void writeAbout(Context& context) {
    constexpr int letter = 10;
    giveOwed(context, *context.player, [&](int rank, int chest) {
        post(context, context.player->id, {.row = letter, .values = {std::to_string(rank)}, .gifts = {{chest, 1}}});
    });
}
// A fight that counts only now may have brought the rank.
static const AtLogin rankLetters{&writeAbout, 1};

}  // namespace server
