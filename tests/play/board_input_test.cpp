// Input on the board: lines at the very start and end of a turn, and taps that explain a piece.
#include <algorithm>
#include <functional>
#include <memory>

#include "client/account/account_sys.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/config/hero_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/float_tips_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "common/round/round_events.h"
#include "engine/scene/node.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"

namespace {

// Counts since the server started counting, so a test compares it with an earlier value unless no
// line was sent yet.
int countSentLines(TestGame& game) {
    return game.server().requestCount(CG_Fight_RoundMove_Rqst::wCmd);
}
bool hasOwnHeroOnBoard() {
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && cell->heros && cell->heros->campType == CampType::Camp_A) return true;
    return false;
}

// Also returns when the line ends the fight.
bool waitForEndOfTurn(TestGame& game) {
    return game.waitFor([] { return !PvpDataProxy::inst().isSelfCamp() || PvpDataProxy::inst().isOver; }, 60);
}

// The callback runs at each piece of the line while the finger is still down. At the last piece it
// waits until the server has received a line, which can then only come from the end of the turn
// and not from letting go.
TEST_F(PlayTest, ALineStillHeldAtTheEndOfTheTurnCounts) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(canDraw, 120));
    const std::string line = player.longestLine();
    // Each cell is written with one underscore, so "4_2,3_2,2_2" has a length of 3.
    const long length = std::ranges::count(line, '_');
    long drawn = 0;
    bool counts = false;
    game.drawLine(line, [&] {
        if (++drawn == length) counts = game.waitFor([&] { return countSentLines(game) > 0; }, 60);
    });
    EXPECT_TRUE(counts);
    EXPECT_TRUE(game.waitFor(hasOwnHeroOnBoard, 20));
}

// Returns whether this sound or music is playing.
bool isPlaying(const char* name) {
    // A playing sound is a child of the manager's node under its own name, and the child is gone
    // once the sound has ended.
    return MusicManager::inst().node()->child(name) != nullptr;
}
bool ticks() {
    return isPlaying("TurnClock2");
}

TEST_F(PlayTest, TheClockTicksUntilTheTimeIsUp) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(canDraw, 120));
    ASSERT_TRUE(game.waitFor(ticks, 60));
    // Five seconds later the clock must still tick, so a sound that plays once and stops would
    // fail here.
    game.run(5);
    EXPECT_TRUE(ticks());
    ASSERT_TRUE(game.waitFor([] { return isPlaying("time_is_up"); }, 20));
    EXPECT_FALSE(ticks());
}

TEST_F(PlayTest, ALogOutEndsTheSoundsOfAFight) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(ticks, 120));
    AccountSys::inst().LogOut();
    // A tenth of a second must be enough: the fight's sounds may not fade on into the lobby, whose
    // music has to be playing by then.
    game.run(0.1);
    EXPECT_FALSE(ticks());
    EXPECT_FALSE(isPlaying("music_gameplay_v2"));
    EXPECT_TRUE(isPlaying("EpicMenuFinal"));
}

// Also if the board is reloaded in the middle of a turn, shortly before the next refresh request is due.
TEST_F(PlayTest, ALineDrawnAtTheStartOfTheTurnCounts) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival());
    // The first pass draws in a turn that opened normally, the second in one that opened again
    // after a reload.
    for (const bool isBoardReloaded : {false, true}) {
        ASSERT_TRUE(game.waitFor(canDraw, 120));
        if (isBoardReloaded) {
            const auto countRefreshRequests = [&] { return game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd); };
            const int refreshesBefore = countRefreshRequests();
            // Waiting for a fresh refresh request gives a known moment from which the 2.7 seconds
            // below are measured.
            ASSERT_TRUE(game.waitFor([&] { return countRefreshRequests() > refreshesBefore; }, 5));
            game.run(2.7);
            PvpDataProxy::inst().Reload();
            // The board must first become closed to input. Without that wait, canDraw could still
            // be true from before the reload and the line would be drawn too early.
            ASSERT_TRUE(game.waitFor([] { return !canDraw(); }, 5) && game.waitFor(canDraw, 20));
        }
        const int before = countSentLines(game);
        // Every piece is held for 0.3 seconds, so a line of five pieces takes at least 1.5 seconds
        // and is still being drawn well after the turn opened.
        game.drawLine(player.longestLine(), [&] { game.run(0.3); });
        EXPECT_TRUE(game.waitFor([&] { return countSentLines(game) == before + 1; }, 2))
            << (isBoardReloaded ? "back" : "first");
        ASSERT_TRUE(waitForEndOfTurn(game));
    }
}

TEST_F(PlayTest, ALineDrawnWhileTheTurnIsAnnouncedCounts) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival() && player.playRound());
    ASSERT_TRUE(waitForEndOfTurn(game));
    // The late reply to the end of the round widens the gap in which isSelfCamp is already true
    // but canDraw is still false. The line has to begin in that gap.
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1.5, .command = CG_Fight_RoundEnd_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game.waitFor([] { return PvpDataProxy::inst().isSelfCamp(); }, 60));
    const int before = countSentLines(game);
    int reached = 0;
    // Just the first piece must be reached before the turn opens. From the second one on, the turn
    // may open while the line is being drawn.
    game.drawLine(player.longestLine(),
                  [&] { EXPECT_TRUE(++reached > 1 || !canDraw()) << "the player's turn has already begun"; });
    EXPECT_TRUE(game.waitFor([&] { return countSentLines(game) == before + 1; }, 5));
    EXPECT_TRUE(waitForEndOfTurn(game));
}

bool isOnLine(const std::string& cell) {
    // Text that can't be parsed falls back to a default cell.
    const BoardCell at = BoardCell::Parse(cell).value_or(BoardCell());
    return GamePlayController::inst().IsOnLine(GameBoardService::inst().GetPiecespriteByPos(at.x, at.y));
}

TEST_F(PlayTest, TheLastLineDrawnBeforeTheTurnOpensCounts) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival() && player.playRound());
    ASSERT_TRUE(waitForEndOfTurn(game));
    ASSERT_TRUE(game.waitFor([] { return PvpDataProxy::inst().isSelfCamp(); }, 60));
    // With each refresh request refused, the turn stays closed until the faults are cleared
    // further down, which leaves time to draw several lines in advance.
    game.server().injectFaults({.refuseShare = 1, .command = CG_Fight_Refresh_Rqst::wCmd});
    const int before = countSentLines(game);
    // Coordinates have one digit, so the first three characters are the first cell: "4_2" from
    // "4_2,3_2,2_2".
    const std::string first = player.longestLine(), start = first.substr(0, 3);
    std::string second;
    // The second line must begin at a piece that isn't part of the first. Otherwise that piece
    // would be on the line even if the first one had been kept.
    for (int i = 0; i < 1000 && (second.empty() || first.find(second.substr(0, 3)) != std::string::npos); ++i)
        second = player.randomLine();
    game.drawLine(first);
    // The line is held on the board although it can't be sent yet.
    ASSERT_TRUE(!canDraw() && isOnLine(start)) << "the player's turn has already begun";
    game.drawLine(second);
    ASSERT_FALSE(canDraw()) << "the player's turn has already begun";
    game.drawLine("0_9," + second.substr(4, 3));  // a line that begins in the rival's half is ignored
    EXPECT_TRUE(isOnLine(second.substr(0, 3)) && isOnLine(second.substr(second.size() - 3)));
    // Until the turn opens, nothing may have been sent, however many lines were drawn.
    EXPECT_EQ(countSentLines(game), before);
    // From here the refresh succeeds and the turn opens. Exactly one of the prepared lines may
    // then be sent, hence before + 1.
    game.server().injectFaults({});
    EXPECT_TRUE(waitForEndOfTurn(game));
    EXPECT_EQ(countSentLines(game), before + 1);
}

// Hands the refusal straight to the client's event handling, so the server takes no part in it and
// its fight stays as it was.
void receiveRefusalOfLine() {
    GC_Fight_RoundMove_Rspd refusal;
    refusal.errorCode = static_cast<int>(EFightError::No);
    EventCtrl::inst().ServerRspd(refusal);
}

TEST_F(PlayTest, ARefusedLineCanBeDrawnAgain) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // The fixed seeds here and in the dice give the same fight and the same lines in every run.
    fight::FightSetup setup{.seed = 4};
    for (fight::FightParticipant& participant : setup.participants) participant.baseHp = 1000;
    ScriptedFight scripted(game, std::make_shared<fight::Rulebook>(readRules()), setup);
    fight::Dice dice(4);
    // Lines are played for both sides until it is the player's turn, because the line to be
    // refused must be their own.
    while (!scripted.isOwnTurn())
        ASSERT_TRUE(scripted.playLine(randomLine(scripted.fight(), dice)) && scripted.waitForPlayback());
    playui& screen = *GamePlayController::inst().ui;
    const std::string line = randomLine(scripted.fight(), dice);
    screen.ShowMoveSkillPieces(30001);  // as if the line contained a piece with this skill
    // Drawn in the client but not played in the scripted fight, so the fight still expects this
    // line when it is played again below.
    game.drawLine(line);
    receiveRefusalOfLine();
    game.run(0.1);
    EXPECT_FALSE(screen.mView->m_showMS.isOn()) << "the line's skills must disappear";
    EXPECT_TRUE(piecesSpawn::inst().m_EnemyMask->active()) << "the rival's half must be dark again";
    ASSERT_TRUE(scripted.playLine(line) && scripted.waitForPlayback());
    // After the refusal and the second attempt, the client's board must equal the one that the
    // rules computed.
    EXPECT_EQ(scripted.findDifferences(), std::vector<std::string>());
}

TEST_F(PlayTest, ALateRefusalDoesntAllowAThirdLine) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(canDraw, 120));
    // The line's own reply is held back for a second, so the refusal below arrives while the line
    // is still unanswered. Input must stay closed, or one more line could be drawn in the same
    // turn.
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Fight_RoundMove_Rqst::wCmd, .times = 1});
    game.drawLine(player.longestLine());  // the second line
    receiveRefusalOfLine();               // the reply to the first one
    EXPECT_FALSE(canDraw());
}

// The request to give up waits behind the player's line, which ends their turn.
TEST_F(PlayTest, ASurrenderCountsAlthoughTheLastLineIsStillOnItsWay) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"exp 20000"});  // a large base, so that the fight doesn't end earlier
    FightBot player(game);
    // The button can exist and still be greyed, so both are checked. The fight may have to go on
    // for a while until it is enabled, hence the long wait.
    const auto mayGiveUp = [&] {
        const ui::Widget* button = game.find("GiveUpView/giveupBtn");
        return canDraw() && button && !button->greyed();
    };
    ASSERT_TRUE(player.findRival() && game.waitFor(mayGiveUp, 200));
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Fight_RoundMove_Rqst::wCmd, .times = 1});
    game.drawLine(player.longestLine());
    // All three taps have to fall within the second by which the line's reply is delayed.
    ASSERT_TRUE(game.tap("GiveUpView/settingBtn") && game.tap("GiveUpView/giveupBtn") &&
                game.tap("MsgBoxView/double_okBtn"));
    EXPECT_TRUE(game.waitFor("GameOverView/lost_title", 30));
    EXPECT_EQ(PvpDataProxy::inst().forfeit, EForfeit::GaveUp);
}

TEST_F(PlayTest, ATurnOfTheTutorialTakesOneLine) {
    TestGame& game = start({.isNewPlayer = true});
    game.enterGame();
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle && GamePlayController::inst().canInput; }, 40));
    game.run(0.5);
    game.drawLine("4_2,3_2,2_2,2_1,2_0");
    ASSERT_FALSE(GamePlayController::inst().canInput);
    // It is still the player's turn, so input is closed because the line was used up and not
    // because the rival is playing.
    ASSERT_TRUE(PvpDataProxy::inst().isSelfCamp());
    // Checked while the finger is on the piece, since a line that is let go would be cleared
    // anyway.
    game.drawLine("1_3", [] { EXPECT_FALSE(isOnLine("1_3")); });
}

std::string tipOnScreen() {
    const FloatTipsView* tips = uiWindowManager::inst().Showing<FloatTipsView>();
    // Must come before the access below, because back() needs at least one child.
    if (!tips || !tips->IsTipShowing()) return "";
    return static_cast<MsgBoxUI::UI_float_com*>(tips->mContentPane()->children().back())->m_tips->text();
}

bool hasWildPieceOnBoard() {
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && !cell->heros && cell->colorType == PieceType::pieceCommon) return true;
    return false;
}

// Plays fights until the condition holds in a turn of the player. Returns false if that takes too many rounds.
bool playFightsUntil(TestGame& game, FightBot& player, const std::function<bool()>& condition) {
    constexpr int mostRounds = 200;
    const auto isOver = [] { return PvpDataProxy::inst().isOver; };
    // The bot's own counter is not reset here, so two calls with the same bot share the 200
    // rounds.
    while (player.rounds < mostRounds) {
        if (!GamePlayController::isInBattle && !player.findRival()) return false;
        if (!game.waitFor([&] { return canDraw() || isOver(); }, 120)) return false;
        // The end of the fight is tested before the condition, so the condition isn't asked about
        // the board of a finished fight.
        if (isOver())
            returnToLobby(game);
        else if (condition())
            return true;
        else if (!player.playRound())
            return false;
    }
    return false;
}

TEST_F(PlayTest, ATapExplainsHeroesAndWildPieces) {
    // Starts with one empty string, so that back() is valid in the first frame. The callback
    // shares ownership because the game keeps it beyond the end of this function.
    const auto tips = std::make_shared<std::vector<std::string>>(1);
    TestGame& game = start({.onFrame = [tips] {
        // Records changes only: a tip that stays for 100 frames is one entry, and the empty text
        // between two tips lets a repeated one count again.
        if (const std::string now = tipOnScreen(); now != tips->back()) tips->push_back(now);
    }});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    const auto countFenceTips = [&] {
        return std::ranges::count(*tips, "A hero that slides over the fence fights for the other side.");
    };
    ASSERT_TRUE(playFightsUntil(game, player, [&] { return countFenceTips() > 0; }));
    const int roundOfTip = player.rounds;
    // If the tip came in round 10, fights go on until round 14 or later, which gives it the chance
    // to appear a second time. The board must also hold both kinds of piece for the taps below.
    ASSERT_TRUE(playFightsUntil(
        game, player, [&] { return player.rounds > roundOfTip + 3 && hasOwnHeroOnBoard() && hasWildPieceOnBoard(); }));
    EXPECT_EQ(countFenceTips(), 1);

    int heroes = 0, wild = 0;
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column) {
            if (!cell || (!cell->heros && cell->colorType != PieceType::pieceCommon)) continue;
            // A line of a single cell is a tap: the cell at x 3 and y 2 gives "3_2".
            game.drawLine(std::to_string(cell->x) + "_" + std::to_string(cell->y));
            const std::string words = game.text("SkillInfoTipView/skillinfotxt");
            const Heroconfig* hero = cell->heros ? HeroconfigManager::Instance().GetConfig(cell->heros->UID) : nullptr;
            EXPECT_TRUE(game.shows("SkillInfoTipView"));
            EXPECT_TRUE(words.starts_with(hero ? hero->name + "\n" : "This piece")) << words;
            ++(hero ? heroes : wild);
        }
    EXPECT_GT(heroes, 0);
    EXPECT_GT(wild, 0);
    int reached = 0;
    game.drawLine(player.longestLine(), [&] {
        // The window may still be open at the first piece, which could equally be a tap. From the
        // second piece on it is a line.
        EXPECT_TRUE(++reached == 1 || !game.shows("SkillInfoTipView"))
            << "the skill's window must close when the player goes on drawing";
    });
}

TEST_F(PlayTest, ADefeatByAMuchLargerBaseShowsAHint) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 600"});
    // In both passes no line is drawn, so the player loses by waiting. The first base is small and
    // must bring the hint about its size. The second has grown by 20000 experience and must bring
    // another one.
    for (const bool isSmall : {true, false}) {
        if (!isSmall) game.runDebugCommands({"exp 20000"});
        ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(canDraw, 120));
        PvpDataProxy::inst().Reload();  // the hint must also appear after the board was reloaded
        ASSERT_TRUE(game.waitFor("GameOverView/failedTipsTxt", 600));
        EXPECT_EQ(game.text("GameOverView/failedTipsTxt").starts_with("Your base was much smaller."), isSmall);
        // After the second defeat the result stays open, because its button is tapped below.
        if (isSmall) returnToLobby(game);
    }
    game.run(2);
    ASSERT_TRUE(game.tap("GameOverView/heroLvUpBtn"));
    EXPECT_TRUE(game.waitFor("HeroView", 5));
}

TEST_F(PlayTest, ATipInAFightDoesNotCoverTheBoard) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival());
    for (const bool isOwnTurn : {true, false}) {
        ASSERT_TRUE(game.waitFor([&] { return PvpDataProxy::inst().isSelfCamp() == isOwnTurn; }, 120));
        FloatTipsController::inst().ShowTips(
            "A line through a piece with a picture casts its skill. Tap one to read more.");
        game.run(0.5);
        const pvpplay::UI_play& screen = *GamePlayController::inst().ui->mView;
        const float tip = game.find("FloatTipsView/tip/n0")->localToRoot(engine::Vec2{}).y;
        const float bottom = tip + game.find("FloatTipsView/tip/n0")->height();
        const ui::Widget& board = *screen.m_qipanLayer;
        const float boardTop = board.localToRoot(engine::Vec2{}).y;
        // The y axis points down. With a board from 300 to 900, the tip must begin at 900 or lower
        // in the player's turn and end at 300 or higher in the rival's.
        if (isOwnTurn)
            EXPECT_GE(tip, boardTop + board.height());
        else
            EXPECT_LE(bottom, boardTop);
    }
}

TEST_F(PlayTest, TheTutorialsHandHidesWhileThePlayerDraws) {
    TestGame& game = start({.isNewPlayer = true});
    game.enterGame();
    const auto shows = [] {
        // Looked up anew in each call, and only during a battle, so that no pointer to a removed
        // node is kept.
        const engine::Node* hand =
            GamePlayController::isInBattle ? GameBoardService::inst().node()->child("hand") : nullptr;
        return hand && hand->isActiveInScene();
    };
    ASSERT_TRUE(game.waitFor(shows, 60));
    // Two pieces don't make a valid line, so the turn goes on and the hand is needed again.
    game.drawLine("4_2,3_2", [&] { EXPECT_FALSE(shows()); });
    EXPECT_TRUE(game.waitFor(shows, 2)) << "the hand must show again after a line that was too short";
}

}  // namespace
