#include "client/guide/guide_sys.h"
#include "tests/play/newcomer.h"
#include "tests/play/play_test.h"

namespace {

TEST_F(PlayTest, WhoDoesOnlyWhatHeIsShownReachesARealRival) {
    Practice& game = start({.opening = true});
    game.enterGame();
    Newcomer player(game);
    EXPECT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuck;
}

}  // namespace
