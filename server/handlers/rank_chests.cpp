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
static void giveOwed(Visit& visit, const Player& whose, Give give) {
    if (visit.look<RankChestBook>(whose.id).rank >= whose.rankMax) return;
    RankChestBook& book = visit.book<RankChestBook>(whose.id);
    for (int rank = std::exchange(book.rank, whose.rankMax) + 1; rank <= whose.rankMax; ++rank)
        if (const int chest = visit.tables.number("rank_mobile", rank, "gift"); chest != 0) give(rank, chest);
}

static void noteRank(Visit& visit, Player& whose) {
    if (!isResident(whose.id)) visit.book<RankChestBook>(whose.id).request = visit.request;
}
static const AtNewRank ranks{&noteRank};

static void openAfterFight(Visit& visit, const FightEnd& end) {
    const bool isHere = visit.player && visit.player->id == end.player.id && !visit.request.empty();
    if (!isHere || visit.look<RankChestBook>(end.player.id).request != visit.request) return;
    giveOwed(visit, end.player, [&](int, int chest) {
        GC_Chest_RewardList_Rspd& reveal = visit.answer<GC_Chest_RewardList_Rspd>();
        reveal.chestId = chest;
        reveal.itemList = openChest(visit, end.player, chest);
    });
}
static const AtFightEnd fightChests{&openAfterFight};

static void writeAbout(Visit& visit) {
    constexpr int letter = 10;
    giveOwed(visit, *visit.player, [&](int rank, int chest) {
        post(visit, visit.player->id, {.row = letter, .values = {std::to_string(rank)}, .gifts = {{chest, 1}}});
    });
}
// A fight that counts only now may have brought the rank.
static const AtLogin rankLetters{&writeAbout, 1};

}  // namespace server
