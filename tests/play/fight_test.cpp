/*
 * Plays one undisturbed fight from the search to the result and reports each difference between
 * client and server, after making sure that more than three boards were really compared.
 */
#include "client/fight/pvp_data_proxy.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"

namespace {

TEST_F(PlayTest, AFightIsTheSameOnBothSides) {
    Practice& game = start();
    game.enterGame();
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival());
    ASSERT_TRUE(player.playToEnd()) << "it stands still in round " << player.rounds;
    EXPECT_GT(player.compared, 3);
    for (const std::string& one : player.differences) ADD_FAILURE() << one;
    EXPECT_TRUE(game.waitFor([&] { return game.shows("GameOverView/sureBtn"); }, 30));
}

}  // namespace
