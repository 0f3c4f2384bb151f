#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "tests/play/play_test.h"

namespace {

TEST_F(PlayTest, ANewPlayerIsInAFightBeforeReadingAMenu) {
    Practice& game = start({.width = 1080, .height = 1920, .opening = true});
    game.picturesFolder = "/tmp/play";
    game.enterGame();
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 20));
    game.run(3);
    game.picture("opening-1");
}

}  // namespace
