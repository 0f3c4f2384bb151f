// What the finger does on the board: the first and the last second of a turn count, and a tap asks.
#include <algorithm>
#include <functional>
#include <memory>

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/hero_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/float_tips_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "common/round/round_events.h"
#include "engine/scene/node.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"

namespace {

// Drives fights through a simulated finger and checks which lines reach the server around the
// start and end of a turn, what a tap explains, and where tips and the guide's hand appear. A test
// starts a Practice game, lets FightPlayer find a rival and play rounds, then draws; the callback
// given to draw runs while the finger is still on the board. Results are read from shared
// singletons such as PvpDataProxy and GamePlayController, so the tests wait for a state instead of
// reading it at once. Sent lines are counted by the server's requests, usually against a count
// taken just before drawing.
int linesSent(Practice& game) {
    return game.server().requestCount(CG_Fight_RoundMove_Rqst::wCmd);
}
// Stops at the first hero of Camp_A; empty cells and pieces without a hero are skipped.
bool ownHeroStands() {
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && cell->heros && cell->heros->campType == CampType::Camp_A) return true;
    return false;
}

// Or the fight, if his line was that long.
bool turnEnds(Practice& game) {
    // Call this during the player's own turn: in the rival's turn the condition already holds and
    // the wait ends at once.
    return game.waitFor([] { return !PvpDataProxy::inst().isSelfCamp() || PvpDataProxy::inst().isOver; }, 60);
}

// The callback blocks on the last cell, so the finger is still down when the line has to be sent.
// Only the end of the turn can send it.
TEST_F(PlayTest, ALineThatIsHeldWhenTheTimeIsUpCounts) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(mayDraw, 120));
    const std::string line = player.longestLine();
    // A cell is written as x_y, so the underscores count the cells: "4_2,3_2" has two.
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
    // The first pass draws in a freshly opened turn, the second after a reload in the middle of a
    // turn.
    for (const bool returns : {false, true}) {
        ASSERT_TRUE(game.waitFor(mayDraw, 120));
        if (returns) {
            const auto polls = [&] { return game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd); };
            const int asked = polls();
            // A fresh request marks a known point in the polling rhythm, from which the 2.7
            // seconds below are measured.
            ASSERT_TRUE(game.waitFor([&] { return polls() > asked; }, 5));
            game.run(2.7);
            PvpDataProxy::inst().Reload();
            // Drawing must first become impossible. Otherwise the second wait could be met by the
            // board from before the reload.
            ASSERT_TRUE(game.waitFor([] { return !mayDraw(); }, 5) && game.waitFor(mayDraw, 20));
        }
        const int before = linesSent(game);
        // Each callback spends 0.3 seconds, so the line stays open over many frames and anything
        // that resets the board meanwhile would break it.
        game.draw(player.longestLine(), [&] { game.run(0.3); });
        EXPECT_TRUE(game.waitFor([&] { return linesSent(game) == before + 1; }, 2)) << (returns ? "back" : "first");
        // Without this wait, the next pass could start in the turn that has just been used.
        ASSERT_TRUE(turnEnds(game));
    }
}

TEST_F(PlayTest, ALineDrawnWhileHisTurnIsAnnouncedCounts) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival() && player.playRound());
    ASSERT_TRUE(turnEnds(game));
    // Delaying one reply to the round's end opens a gap in which it is already his turn but he may
    // not draw yet.
    game.server().misbehave(
        {.delayShare = 1, .delaySeconds = 0.5, .command = CG_Fight_RoundEnd_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game.waitFor([] { return PvpDataProxy::inst().isSelfCamp(); }, 60));
    const int before = linesSent(game);
    int reached = 0;
    // Only the first cell has to come before drawing is allowed; the turn may open while the rest
    // is drawn.
    game.draw(player.longestLine(), [&] { EXPECT_TRUE(++reached > 1 || !mayDraw()) << "he is early"; });
    EXPECT_TRUE(game.waitFor([&] { return linesSent(game) == before + 1; }, 5));
    EXPECT_TRUE(turnEnds(game));
}

bool isOnLine(const std::string& cell) {
    // Text that can't be parsed falls back to a default BoardCell instead of failing.
    const BoardCell at = BoardCell::Parse(cell).value_or(BoardCell());
    return GamePlayController::inst().IsOnLine(GameBoardService::inst().GetPiecespriteByPos(at.x, at.y));
}

TEST_F(PlayTest, WhoDrawsAnewBeforeHisTurnOpensIsTakenAtHisLastLine) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival() && player.playRound());
    ASSERT_TRUE(turnEnds(game));
    ASSERT_TRUE(game.waitFor([] { return PvpDataProxy::inst().isSelfCamp(); }, 60));
    // With each refresh refused the turn can't open, so all three drags below happen before he may
    // draw.
    game.server().misbehave({.refuseShare = 1, .command = CG_Fight_Refresh_Rqst::wCmd});
    const int before = linesSent(game);
    // Coordinates have one digit, so the first three characters are the starting cell: "4_2,3_2"
    // gives "4_2".
    const std::string first = player.longestLine(), start = first.substr(0, 3);
    std::string second;
    // The second line has to start on a cell that the first doesn't touch, or the marks couldn't
    // tell the two apart. The search gives up after 1000 tries.
    for (int i = 0; i < 1000 && (second.empty() || first.find(second.substr(0, 3)) != std::string::npos); ++i)
        second = player.anyLine();
    game.draw(first);
    ASSERT_TRUE(!mayDraw() && isOnLine(start)) << "he is early";
    game.draw(second);
    ASSERT_FALSE(mayDraw()) << "he is early";
    game.draw("0_9," + second.substr(4, 3));  // a finger that comes from the rival's half draws nothing
    // Both ends of the second line are still marked, so the drag from the rival's half hasn't
    // replaced it.
    EXPECT_TRUE(isOnLine(second.substr(0, 3)) && isOnLine(second.substr(second.size() - 3)));
    EXPECT_EQ(linesSent(game), before);
    // Empty settings end the refusals. The turn then opens and exactly one line may be sent,
    // although he drew several times.
    game.server().misbehave({});
    EXPECT_TRUE(turnEnds(game));
    EXPECT_EQ(linesSent(game), before + 1);
}

TEST_F(PlayTest, AGuidedTurnTakesOneLine) {
    Practice& game = start({.opening = true});
    game.enterGame();
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle && GamePlayController::inst().canInput; }, 40));
    game.run(0.5);
    game.draw("4_2,3_2,2_2,2_1,2_0");
    ASSERT_FALSE(GamePlayController::inst().canInput);
    ASSERT_TRUE(PvpDataProxy::inst().isSelfCamp());
    // The mark is checked while the finger is down. It is still his turn, so only the closed input
    // can keep the cell unmarked.
    game.draw("1_3", [] { EXPECT_FALSE(isOnLine("1_3")); });
}

// Returns an empty string when no tip shows, so that the caller can compare texts frame by frame.
std::string tipOnScreen() {
    const FloatTipsView* tips = uiWindowManager::inst().Showing<FloatTipsView>();
    if (!tips || !tips->IsTipShowing()) return "";
    return static_cast<MsgBoxUI::UI_float_com*>(tips->mContentPane()->children().back())->m_tips->text();
}

bool wildPieceLies() {
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && !cell->heros && cell->colorType == PieceType::pieceCommon) return true;
    return false;
}

// To the player's turn in which it holds, through as many fights as that takes.
bool playUntil(Practice& game, FightPlayer& player, const std::function<bool()>& condition) {
    constexpr int longEnough = 200;
    const auto isOver = [] { return PvpDataProxy::inst().isOver; };
    while (player.rounds < longEnough) {
        // After leaveFight no battle is open, so the next pass looks for a new rival here. The
        // same player keeps counting rounds across fights.
        if (!GamePlayController::isInBattle && !player.findRival()) return false;
        if (!game.waitFor([&] { return mayDraw() || isOver(); }, 120)) return false;
        if (isOver())
            leaveFight(game);
        else if (condition())
            return true;
        else if (!player.playRound())
            return false;
    }
    return false;
}

TEST_F(PlayTest, TheBoardExplainsItself) {
    // The frame callback and the test share this list. It starts with one empty text, so back() is
    // valid in the first frame.
    const auto tips = std::make_shared<std::vector<std::string>>(1);
    Practice& game = start({.everyFrame = [tips] {
        // Only changes are stored: a tip that stays for many frames is one entry, and one that
        // returns after a pause is a second.
        if (const std::string now = tipOnScreen(); now != tips->back()) tips->push_back(now);
    }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    const auto timesTold = [&] {
        return std::ranges::count(*tips, "A hero that slides over the fence fights for the other side.");
    };
    ASSERT_TRUE(playUntil(game, player, [&] { return timesTold() > 0; }));
    const int toldIn = player.rounds;
    // Waits more than three further rounds, so a tip told in round 5 has until round 9 to appear
    // wrongly again. The board must also hold both kinds of piece for the taps below.
    ASSERT_TRUE(
        playUntil(game, player, [&] { return player.rounds > toldIn + 3 && ownHeroStands() && wildPieceLies(); }));
    EXPECT_EQ(timesTold(), 1);

    int heroes = 0, wild = 0;
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column) {
            if (!cell || (!cell->heros && cell->colorType != PieceType::pieceCommon)) continue;
            // A line of a single cell is a tap.
            game.draw(std::to_string(cell->x) + "_" + std::to_string(cell->y));
            const std::string words = game.text("SkillInfoTipView/skillinfotxt");
            const Heroconfig* hero = cell->heros ? HeroconfigManager::Instance().GetConfig(cell->heros->UID) : nullptr;
            EXPECT_TRUE(game.shows("SkillInfoTipView"));
            EXPECT_TRUE(words.starts_with(hero ? hero->name + "\n" : "This piece")) << words;
            ++(hero ? heroes : wild);
        }
    EXPECT_GT(heroes, 0);
    EXPECT_GT(wild, 0);
    int reached = 0;
    // The explanation of the last tap may still be open at the first cell, but must be gone from
    // the second on.
    game.draw(player.longestLine(),
              [&] { EXPECT_TRUE(++reached == 1 || !game.shows("SkillInfoTipView")) << "it hides the board"; });
}

TEST_F(PlayTest, WhoLosesToAMuchLargerBaseReadsWhatMakesHisGrow) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 600"});
    for (const bool isSmall : {true, false}) {
        if (!isSmall) game.debug({"exp 20000"});
        ASSERT_TRUE(FightPlayer(game).findRival() && game.waitFor(mayDraw, 120));
        PvpDataProxy::inst().Reload();  // it knows of the bases all the same
        ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/failedTipsTxt"); }, 600));
        // Comparing with isSmall checks both directions: the hint must appear in the first pass
        // and be absent after the added experience.
        EXPECT_EQ(game.text("GameOverView/failedTipsTxt").starts_with("Your base was much smaller."), isSmall);
        // The second result stays open because its button is tapped below.
        if (isSmall) leaveFight(game);
    }
    game.run(2);
    ASSERT_TRUE(game.tap("GameOverView/heroLvUpBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.shows("HeroView"); }, 5));
}

TEST_F(PlayTest, ATipInAFightCoversNeitherTheBoardNorWhomItHits) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightPlayer(game).findRival());
    for (const bool isOwnTurn : {true, false}) {
        ASSERT_TRUE(game.waitFor([&] { return PvpDataProxy::inst().isSelfCamp() == isOwnTurn; }, 120));
        FloatTipsController::inst().ShowTips(
            "A line through a piece with a picture casts its skill. Tap one to read more.");
        game.run(0.5);
        const pvpplay::UI_play& screen = *GamePlayController::inst().ui->mView;
        const float tip = game.find("FloatTipsView/tip/n0")->localToRoot(engine::Vec2{}).y;
        const float bottom = tip + game.find("FloatTipsView/tip/n0")->height();
        const ui::Widget& board = *screen.m_qipanLayer;
        // Root coordinates grow downwards. With a board from 200 to 800, the tip must start at 800
        // or lower in his own turn, and end at 200 or higher in the rival's.
        const float boardTop = board.localToRoot(engine::Vec2{}).y;
        if (isOwnTurn)
            EXPECT_GE(tip, boardTop + board.height());
        else
            EXPECT_LE(bottom, boardTop);
    }
}

TEST_F(PlayTest, TheGuidesHandMakesWayForTheFinger) {
    Practice& game = start({.opening = true});
    game.enterGame();
    // Outside a battle the board isn't asked for its node, and the hand counts as hidden.
    const auto shows = [] {
        const engine::Node* hand =
            GamePlayController::isInBattle ? GameBoardService::inst().node()->child("hand") : nullptr;
        return hand && hand->activeInScene();
    };
    ASSERT_TRUE(game.waitFor(shows, 60));
    // Two cells are too short for a line, so the turn goes on and the hand has to come back.
    game.draw("4_2,3_2", [&] { EXPECT_FALSE(shows()); });
    EXPECT_TRUE(game.waitFor(shows, 2)) << "that was too short";
}

}  // namespace
