#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "tests/play/play_test.h"

namespace {

// The lines that the tutorial shows must win the fight.
TEST_F(PlayTest, ANewPlayerWinsTheOpeningFightWithFourLines) {
    TestGame& game = start({.isNewPlayer = true});
    game.enterGame();
    const auto canDraw = [] { return GamePlayController::isInBattle && GamePlayController::inst().canInput; };
    const char* lines[] = {"4_2,3_2,2_2,2_1,2_0", "1_3,2_2,2_1,2_0,3_0,4_0", "4_2,4_3,4_4,3_4,2_4,2_3,1_2,2_1,3_0",
                           "1_4,2_4,2_3,1_2,1_1,2_1,3_0,3_1,4_1,4_2,4_3"};
    for (const char* line : lines) {
        ASSERT_TRUE(game.waitFor(canDraw, 40)) << line;
        game.run(0.5);
        game.drawLine(line);
        // The explanation must stay readable in the rival's turn, also after the rival has drawn a line.
        const auto isOver = [] { return PvpDataProxy::inst().isOver; };
        ASSERT_TRUE(game.waitFor([&] { return isOver() || !PvpDataProxy::inst().isSelfCamp(); }, 30));
        game.run(8);
        EXPECT_TRUE(isOver() || GamePlayController::inst().ui->mView->m_guidetip->onScreen()) << line;
    }
    EXPECT_TRUE(game.waitFor([] { return PvpDataProxy::inst().isOver; }, 30));
    EXPECT_TRUE(PvpDataProxy::inst().isWin);
}

}  // namespace
