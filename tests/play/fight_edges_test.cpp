// The first and the last second of a turn: what the finger draws there counts.
#include <algorithm>

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/messages/fight.h"
#include "engine/scene/node.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"

namespace {

int linesSent(Practice& game) {
    return game.server().requestCount(CG_Fight_RoundMove_Rqst::wCmd);
}
bool ownHeroStands() {
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && cell->heros && cell->heros->campType == CampType::Camp_A) return true;
    return false;
}

TEST_F(PlayTest, ALineThatIsHeldWhenTheTimeIsUpCounts) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(mayDraw, 120));
    const std::string line = player.longestLine();
    const long length = std::ranges::count(line, '_');
    long drawn = 0;
    bool counts = false;
    game.draw(line, [&] {
        if (++drawn == length) counts = game.waitFor([&] { return linesSent(game) > 0; }, 60);
    });
    EXPECT_TRUE(counts);
    EXPECT_TRUE(game.waitFor(ownHeroStands, 20));
}

// Also when the board comes anew in the middle of the turn, just before the server would be asked for news.
TEST_F(PlayTest, WhoDrawsAsSoonAsHeMayKeepsHisLine) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival());
    for (const bool returns : {false, true}) {
        ASSERT_TRUE(game.waitFor(mayDraw, 120));
        if (returns) {
            const auto polls = [&] { return game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd); };
            const int asked = polls();
            ASSERT_TRUE(game.waitFor([&] { return polls() > asked; }, 5));
            game.run(2.7);
            PvpDataProxy::inst().Reload();
            ASSERT_TRUE(game.waitFor([] { return !mayDraw(); }, 5) && game.waitFor(mayDraw, 20));
        }
        const int before = linesSent(game);
        game.draw(player.longestLine(), [&] { game.run(0.3); });
        EXPECT_TRUE(game.waitFor([&] { return linesSent(game) == before + 1; }, 2)) << (returns ? "back" : "first");
        ASSERT_TRUE(game.waitFor([] { return !PvpDataProxy::inst().isSelfCamp(); }, 60));
    }
}

TEST_F(PlayTest, TheGuidesHandMakesWayForTheFinger) {
    Practice& game = start({.opening = true});
    game.enterGame();
    const auto shows = [] {
        const engine::Node* hand =
            GamePlayController::isInBattle ? GameBoardService::inst().node()->child("hand") : nullptr;
        return hand && hand->activeInScene();
    };
    ASSERT_TRUE(game.waitFor(shows, 60));
    game.draw("4_2,3_2", [&] { EXPECT_FALSE(shows()); });
    EXPECT_TRUE(game.waitFor(shows, 2)) << "that was too short";
}

}  // namespace
