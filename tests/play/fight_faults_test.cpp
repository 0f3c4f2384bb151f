// Faults during a fight: the player can always finish it and start another one.
#include <fstream>
#include <map>
#include <sstream>

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "common/messages/rewards.h"
#include "common/messages/server.h"
#include "common/round/round_events.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "server/match/room.h"
#include "tests/play/amounts.h"
#include "tests/play/fight_bot.h"
#include "tests/play/other_clients.h"
#include "tests/play/play_test.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"
#include "tests/server/test_client.h"

namespace {

// Disturbs fights with lost connections, server restarts, killed clients, cancelled searches and
// log-outs, then checks that the player still reaches a result, the lobby and often a further
// fight. FightBot plays the lines, forceOutcome ends a fight early, and returnsToLobby and
// canFightAgain check the way out. The parameterized tests poll a predicate until the wanted
// moment comes, playing rounds meanwhile, and only then cause the fault. Tests with two players
// run further clients through OtherClients and judge them by the success they report. Fight state
// is read from the shared PvpDataProxy, so a predicate needs no arguments.
const PvpDataProxy& fight() {
    return PvpDataProxy::inst();
}
// Waits for the end of the fight, closes its result and expects the lobby.
testing::AssertionResult returnsToLobby(TestGame& game) {
    // Either view ends the wait, because the client may already be in the lobby without a result
    // to close.
    const auto ends = [&] { return game.shows("GameOverView/sureBtn") || game.shows("BattleMainView"); };
    if (!game.waitFor(ends, 120)) return testing::AssertionFailure() << "the client stays in the fight";
    game.run(3);
    // The tap is tried only while the result shows; if the lobby is already open, there is nothing
    // to close.
    if (game.shows("GameOverView") && !game.tap("GameOverView/sureBtn"))
        return testing::AssertionFailure() << "the result doesn't close";
    if (!game.waitFor("BattleMainView", 5)) return testing::AssertionFailure() << "the lobby doesn't open";
    game.run(1);
    return testing::AssertionSuccess();
}
// Succeeds as soon as a rival is found and leaves that new fight running, so it belongs at the end
// of a test.
testing::AssertionResult canFightAgain(TestGame& game) {
    if (FightBot(game).findRival()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "no further fight begins";
}

// Logs out before the result appears.
bool winsAndLogsOut(TestGame& game) {
    if (!FightBot(game).findRival() || !game.waitFor(canDraw, 120)) return false;
    forceOutcome("win");
    game.run(0.1);
    AccountSys::inst().LogOut();
    return true;
}

// ---- The connection is lost for some seconds, or for the rest of the fight

struct FightMoment {
    const char* name;
    // Polled repeatedly, so it must only read state and not change it.
    std::function<bool()> isReached;
    double outage;           // seconds
    bool drawsLine = false;  // whether the player draws while the connection is lost
    // GoogleTest prints a parameter with this function; without it, the raw bytes of the struct
    // would appear in the messages.
    friend void PrintTo(const FightMoment& one, std::ostream* out) { *out << one.name; }
};
class ConnectionLostInFight : public PlayTest, public testing::WithParamInterface<FightMoment> {};

// Plays up to the given moment, cuts the connection for the given time, and then expects the fight
// to be finished without differences between what the bot compares.
TEST_P(ConnectionLostInFight, ThePlayerCanFinishTheFightAndStartAnother) {
    TestGame& game = start({.seed = 3});
    ASSERT_TRUE(game.enterGame());
    BattleMainSys::inst().ShowBattleMatchingView();
    FightBot player(game);
    const FightMoment& moment = GetParam();
    const auto ended = [] { return fight().isOver; };
    // The moment is checked before a line is played. Otherwise the bot would use up the very turn
    // in which InTheOwnTurn wants its fault.
    while (!game.waitFor(moment.isReached, 0.2)) {
        ASSERT_TRUE(!canDraw() || player.playRound());
        // The end of the fight is a failure unless it is itself the awaited moment, as in
        // AtTheEnd.
        ASSERT_FALSE(ended() && !moment.isReached()) << "the fight ended before the moment of the fault";
    }
    game.server().setReachable(false);
    // Only WithALine draws here, while the server can't be reached; the other moments pass this
    // line without playing.
    EXPECT_TRUE(!moment.drawsLine || player.playRound());
    game.run(moment.outage);
    game.server().setReachable(true);
    // The result is ignored on purpose: after a long outage or a fault at the end there may be no
    // battle left to return to, and the next line decides.
    game.waitFor([] { return GamePlayController::isInBattle; }, 20);
    if (GamePlayController::isInBattle) {
        EXPECT_TRUE(player.playToEnd()) << "the fight makes no progress in round " << player.rounds;
    }
    // Differences are reported one by one, and the test goes on to check the way back to the
    // lobby.
    for (const std::string& one : player.differences) ADD_FAILURE() << one;
    ASSERT_TRUE(returnsToLobby(game));
    EXPECT_TRUE(canFightAgain(game));
}

bool isSearching() {
    return fight().matchKey.has_value();
}
// The room key alone wouldn't do, since it is still set during the fight. The search must be over
// and the board not yet open.
bool isRivalFound() {
    return !fight().matchKey && !fight().MatchResultData.roomKey.empty() && !GamePlayController::isInBattle;
}
// Events left in the list are those of a round that hasn't been played back completely.
bool isPlayingBackRound() {
    return GamePlayController::isInBattle && !fight().RefreshData.roundEventList.empty();
}
bool isFightOver() {
    return fight().isOver;
}

// The names become part of the test names. InTheOwnTurn and WithALine share a moment and differ in
// whether a line is drawn; WhileARoundPlays and ForTheRest differ only in the outage, 12 against
// 900 seconds.
INSTANTIATE_TEST_SUITE_P(
    Moments, ConnectionLostInFight,
    testing::Values(FightMoment{"InTheSearch", isSearching, 12}, FightMoment{"BeforeTheRival", isRivalFound, 12},
                    FightMoment{"InTheOwnTurn", canDraw, 12}, FightMoment{"WithALine", canDraw, 12, true},
                    FightMoment{"WhileARoundPlays", isPlayingBackRound, 12}, FightMoment{"AtTheEnd", isFightOver, 12},
                    FightMoment{"ForTheRest", isPlayingBackRound, 900}),
    [](const auto& info) { return std::string(info.param.name); });

// The board is reloaded while the player draws. The new board must not keep the highlighted cells.
TEST_F(PlayTest, AnInterruptedLineLeavesNoMarksOnTheBoard) {
    TestGame& game = start({.seed = 2});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(canDraw, 120));
    int drawn = 0;
    game.drawLine(player.longestLine(), [&] {
        // The reload comes at the third cell, with the finger still down and cells already
        // highlighted.
        if (++drawn == 3) PvpDataProxy::inst().Reload();
    });
    // With a shorter line the reload would never have happened, and the checks below would prove
    // nothing.
    ASSERT_GE(drawn, 3);
    ASSERT_TRUE(game.waitFor(canDraw, 120));
    // The board has 5 columns and 10 rows, so the indexes run from 0 to 49.
    for (int cell = 0; cell < 50; ++cell) {
        const engine::Node* view = GameBoardService::inst().GetPiecesprite(cell)->node();
        EXPECT_FALSE(view->child(HerosInfo::inst().lineFx)) << cell;
    }
    EXPECT_TRUE(player.playRound());
}

// The rival gives up while the player is away. The player then sees the end of the fight, not a further turn.
TEST_F(PlayTest, AFightThatEndedMeanwhileAnnouncesNoTurn) {
    TestGame& game = start({.seed = 3});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    ASSERT_TRUE(player.findRival());
    for (int round = 0; round < 3; ++round) ASSERT_TRUE(player.playRound());
    ASSERT_TRUE(game.waitFor(canDraw, 120));
    game.run(3);  // until the announcement of this turn has gone
    // The fight is decided first and reloaded afterwards, so the reload brings the news of its
    // end.
    forceOutcome("win");
    PvpDataProxy::inst().Reload();
    const auto isTurnAnnounced = [] {
        // The screen and its view are checked for null because this is polled while the board may
        // be rebuilt.
        const playui* screen = GamePlayController::inst().ui;
        return screen && screen->mView && screen->mView->m_ShowRound.isOn();
    };
    // Stops at whichever comes first. An announcement that precedes the result is therefore caught
    // by the expectation below.
    ASSERT_TRUE(game.waitFor([&] { return isTurnAnnounced() || game.shows("GameOverView"); }, 20));
    EXPECT_FALSE(isTurnAnnounced());
}

TEST_F(PlayTest, RepeatedRoundEventsAreNotPlayedAgain) {
    TestGame& game = start({.width = 270, .height = 480});
    ASSERT_TRUE(game.enterGame());
    fight::FightSetup setup{.seed = 4};
    // Both sides get the same four heroes at level 1.
    for (fight::FightParticipant& participant : setup.participants)
        for (const int hero : {20002, 20003, 20010, 20016}) participant.heroes.push_back({.heroId = hero, .level = 1});
    ScriptedFight scripted(game, std::make_shared<fight::Rulebook>(readRules()), setup);
    // A fixed seed makes the random lines the same in every run.
    fight::Dice dice(4);
    for (int turn = 0; turn < 2; ++turn) {
        ASSERT_TRUE(scripted.playLine(randomLine(scripted.fight(), dice)) && scripted.waitForPlayback());
        // Sends the events once more after they have been played. If the client applied them
        // twice, its board would no longer match the scripted fight.
        scripted.sendEvents();
        ASSERT_TRUE(scripted.waitForPlayback());
        EXPECT_EQ(scripted.findDifferences(), std::vector<std::string>());
    }
}

// When a device wakes up, the lobby reloads much data. During a fight these requests would delay the player's line.
TEST_F(PlayTest, RequestsOfTheLobbyWaitUntilTheFightIsOver) {
    TestGame& game = start({.seed = 3});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(canDraw, 120));
    // The request for item data serves as the sample for what the lobby reloads.
    const auto asked = [&] { return game.server().requestCount(CG_Item_Data_Rqst::wCmd); };
    const int before = asked();
    NetManager::inst().CatchUpHandler.raise();
    game.run(2);
    EXPECT_EQ(asked(), before);
    forceOutcome("win");
    ASSERT_TRUE(returnsToLobby(game));
    // Exactly one more: the request was held back rather than dropped, and it isn't sent twice.
    EXPECT_EQ(asked(), before + 1);
}

TEST_F(PlayTest, APlayerWhoNeverDrawsLoses) {
    TestGame& game = start({.seed = 5});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival());
    ASSERT_TRUE(game.waitFor(canDraw, 120));
    // The client closes the board when the time is up, without waiting for the server.
    ASSERT_TRUE(game.waitFor([] { return fight().m_RefreshTime > 3; }, 60));
    // The wait for more than 3 seconds comes first, because a timer that still stood at zero would
    // end this wait before the turn had begun.
    ASSERT_TRUE(game.waitFor([] { return fight().m_RefreshTime == 0; }, 60));
    game.run(0.1);
    EXPECT_FALSE(canDraw());
    const auto asked = [&] { return game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd); };
    const int before = asked();
    game.run(1);
    EXPECT_LE(asked() - before, 2) << "the client must wait for the time that the server named";
    int warningFrames = 0;
    ASSERT_TRUE(game.waitFor(
        [&] {
            const playui* screen = GamePlayController::inst().ui;
            // Adds one for each check in which the warning is on the screen. Multiplied by the
            // frame time below, the count becomes seconds.
            warningFrames += screen && screen->mView->m_lastChanceTxt->onScreen();
            return isFightOver();
        },
        1500));
    EXPECT_GT(warningFrames * TestGame::frameTime, 30) << "the warning must show for the whole turn";
    EXPECT_FALSE(fight().isWin);
    // The result opens below a message box that is already open. The back key closes the message box first.
    game.pressBack();
    // The box must be open before the result arrives, or the order in which the back key closes
    // them wouldn't be tested.
    ASSERT_TRUE(game.shows("MsgBoxView"));
    ASSERT_TRUE(game.waitFor("GameOverView/lost_title", 30));
    EXPECT_EQ(game.text("GameOverView/reason"), "You missed too many turns in a row");
    game.pressBack();
    // One press closes the message box only; the result below it stays.
    EXPECT_TRUE(!game.shows("MsgBoxView") && game.shows("GameOverView"));
    EXPECT_TRUE(returnsToLobby(game));
}

TEST_F(PlayTest, ACancelledSearchStartsNoFight) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Cancel before the server has replied, and while it searches.
    for (const double seconds : {0.0, 2.0}) {
        // The first pass cancels with the button without letting any time pass, the second with
        // the back key after two seconds.
        BattleMainSys::inst().ShowBattleMatchingView();
        game.run(seconds);
        if (seconds > 0)
            game.pressBack();
        else
            ASSERT_TRUE(game.tap("MatchingBattleView/cancelBtn"));
        // Leaves time for a late reply or a found rival to open something that the cancelled
        // search should have prevented.
        game.run(20);
        EXPECT_FALSE(GamePlayController::isInBattle || fight().matchKey || game.shows("MatchingBattleView"));
        EXPECT_EQ(storedRoom.get(), "");
    }
    EXPECT_TRUE(canFightAgain(game));
}

// The first search's reply is still on its way when the player has chosen another fight.
TEST_F(PlayTest, ACancelledSearchDoesNotReplaceTheNextOne) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Only the first registration is delayed, so the training fight chosen afterwards gets its
    // reply without this delay.
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Match_Register_Rqst::wCmd, .times = 1});
    BattleMainSys::inst().ShowBattleMatchingView();
    // Half a second is less than the delay of one second, so the search is cancelled while its
    // reply is still outstanding.
    game.run(0.5);
    ASSERT_TRUE(game.tap("MatchingBattleView/cancelBtn"));
    BattleMainSys::inst().ShowChallengeMatchingView(EMatchType::Training);
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 60));
    // The late reply must not overwrite the type of the fight that was chosen last.
    EXPECT_EQ(fight().m_matchType, EMatchType::Training);
}

// Otherwise, the heroes of a cancelled trial couldn't go on an expedition for some minutes.
TEST_F(PlayTest, ASearchCancelledBeforeItsReplyEndsOnTheServer) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Match_Register_Rqst::wCmd, .times = 1});
    BattleMainSys::inst().ShowBattleMatchingView();
    // The server must have received the registration before the cancelling. Otherwise there would
    // be no search on the server that had to be ended.
    ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(CG_Match_Register_Rqst::wCmd) == 1; }, 5));
    ASSERT_TRUE(game.tap("MatchingBattleView/cancelBtn"));
    // The late reply has to arrive first, since the check below looks at the state that remains on
    // the server afterwards.
    waitForReplies(game);
    connectAsSamePlayer(game).runOnServer(
        [](server::Context& context) { EXPECT_TRUE(server::allRooms(context).searches.empty()); });
}

TEST_F(PlayTest, AFightThatEndsAfterALogOutShowsItsResultAtTheNextLogin) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(winsAndLogsOut(game));
    // The fight goes on without the player for these 1200 seconds, so it is over by the next
    // login.
    game.run(1200);
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor("GameOverView/result_title", 20));
    game.run(3);
    CG_Friend_FightRequest_Rqst invitation;
    invitation.userId = AccountProx::inst().getUId();
    TestClient other(game.server(), "a friend");
    ASSERT_EQ(other.ask<GC_Friend_FightRequest_Rspd>(invitation).errorCode, 0);
    // Waits until the invitation has reached the client. Only then does the missing notice show
    // that it is held back, and not merely late.
    ASSERT_TRUE(game.waitFor([] { return FriendProxy::inst().data.friendlyBattleData.opening; }, 30));
    EXPECT_FALSE(game.shows("FriendNoticeBarView")) << "the notice would cover the result";
    game.pressBack();
    game.run(60);
    // A minute in the lobby gives the result time to open a second time if it were still kept.
    EXPECT_TRUE(game.shows("BattleMainView/battleBtn") && !game.shows("GameOverView"))
        << "the result must show only once";
}

TEST_F(PlayTest, TheLobbyDoesNotPollForAFightAfterANewLogin) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(canDraw, 120));
    forceOutcome("win");
    ASSERT_TRUE(returnsToLobby(game));
    AccountSys::inst().LogOut();
    // Counted after the log-out, so requests from the fight itself don't matter. The number must
    // stay the same through login and ten seconds in the lobby.
    const int polls = game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd);
    ASSERT_TRUE(game.enterGame());
    game.run(10);
    EXPECT_EQ(game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd), polls);
}

TEST_F(PlayTest, TheNextLoginShowsTheResultBeforeTheNewRank) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // From 170 cups a single win raises the rank, which the test confirms on the result before it
    // looks for the news.
    game.runDebugCommands({"cup 170"});
    // Popups caused by the added cups are closed here, so that they can't be mistaken for those
    // that follow the fight.
    game.closePopups();
    ASSERT_TRUE(winsAndLogsOut(game));
    game.run(5);
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor("GameOverView/result_title", 20));
    game.run(3);
    EXPECT_TRUE(game.shows("GameOverView/content/rankRisen"));
    game.pressBack();
    ASSERT_TRUE(game.waitFor("RankInfoView", 20)) << "the new rank must be shown, too";
}

// The lobby opens the chest of the fight, then shows the new rank, then what the rank unlocks.
TEST_F(PlayTest, TheLobbyShowsTheRewardsOfAWonFightInOrder) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // The three chests fill the slots, so the chest that is won can't be stored and has to open at
    // once.
    game.runDebugCommands({"cup 170", "chest 10201", "chest 10201", "chest 10201"});
    game.run(5);
    ASSERT_TRUE(FightBot(game).findRival());
    ASSERT_TRUE(game.waitFor(canDraw, 120));
    forceOutcome("win");
    ASSERT_TRUE(game.waitFor("GameOverView/adBtn", 60));
    game.run(3);
    EXPECT_TRUE(game.shows("GameOverView/content/rankRisen"));
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor("OpenBoxView", 10)) << "the chest must open, as all slots are taken";
    game.run(1);
    EXPECT_FALSE(game.shows("GameOverView"));
    // This condition also acts: each time it is polled it presses back if a chest is open,
    // clicking through the rewards until the rank appears.
    const auto isOnTheRoad = [&] {
        if (game.shows("OpenBoxView")) game.pressBack();
        return game.shows("RankInfoView");
    };
    ASSERT_TRUE(game.waitFor(isOnTheRoad, 20));
    game.run(1);
    ASSERT_TRUE(game.tap("RankInfoView/closeBtn"));
    ASSERT_TRUE(game.waitFor("OpenBoxView", 20)) << "the rewards of the new rank must open first";
    game.closePopups();
    // The remaining chests are opened too, so that nothing else stands before the unlocked mode.
    game.openChests();
    EXPECT_TRUE(game.waitFor("UnlockNewModeView", 20)) << "the unlocked mode must be shown last";
}

TEST_F(PlayTest, ARankKeptBySavedCupsIsNotShownAsNew) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 185"});
    // The popups of the rank reached by the command are closed before the fight, so this rank is
    // no news later. The next test leaves out this sight of it.
    game.closePopups();
    ASSERT_TRUE(FightBot(game).findRival() && game.waitFor(canDraw, 120));
    forceOutcome("lose");
    ASSERT_TRUE(game.waitFor("GameOverView/adBtn", 60));
    game.run(3);
    // The loss must really have cost the rank; otherwise getting it back below would prove
    // nothing.
    ASSERT_LT(gameDataPorx::inst()._data.rank, 4);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.rank == 4; }, 10));
    game.run(3);
    game.pressBack();
    // Here the timeout is the expected outcome, so a passing test waits the full ten seconds.
    EXPECT_FALSE(game.waitFor("RankInfoView", 10));
}

// A tip delayed the news about the rank, and the next fight began before it was shown.
TEST_F(PlayTest, ARankKeptBySavedCupsIsShownIfItWasNeverSeen) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 170"});
    game.closePopups();
    ASSERT_TRUE(FightBot(game).findRival());
    // The win reaches the new rank without its news being shown, and the loss in the next fight
    // takes the rank away again.
    for (const char* end : {"win", "lose"}) {
        ASSERT_TRUE(game.waitFor(canDraw, 120));
        forceOutcome(end);
        ASSERT_TRUE(game.waitFor("GameOverView/sureBtn", 60));
        game.run(3);
        // The text is compared through a string_view because comparing the pointers would compare
        // addresses. Leaving the loop here keeps the lost result open for the tap below.
        if (std::string_view(end) == "lose") break;
        FloatTipsController::inst().ShowTips("Not now");
        ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
        // The next fight is started straight from the lobby, and the second pass waits for its
        // first turn.
        ASSERT_TRUE(game.tap("BattleMainView/rankBattleBtn") && game.tap("HeroUpTipsView/ToBattleBtn"));
    }
    ASSERT_LT(gameDataPorx::inst()._data.rank, 4);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.rank == 4; }, 10));
    game.run(3);
    game.pressBack();
    // Unlike in the test before, the player hasn't seen this rank yet, so keeping it has to bring
    // up the news.
    EXPECT_TRUE(game.waitFor("RankInfoView", 10));
}

// ---- The server restarts

class ServerRestartInFight : public PlayTest, public testing::WithParamInterface<FightMoment> {};

// Restarts the server at the given moment. A fight that already has a room must go on in the same
// room, while a mere search must end so that a new one can start.
TEST_P(ServerRestartInFight, TheFightContinues) {
    TestGame& game = start({.seed = 3});
    ASSERT_TRUE(game.enterGame());
    FightBot player(game);
    // The name of the moment chooses the kind of fight, so renaming InTheDraft in the list below
    // would quietly turn it into an ordinary one.
    const bool drafts = std::string(GetParam().name) == "InTheDraft";
    if (drafts) game.runDebugCommands({"enter 5"});
    BattleMainSys::inst().ShowChallengeMatchingView(drafts ? EMatchType::ChooseHero : EMatchType::Fight);
    while (!game.waitFor(GetParam().isReached, 0.2)) ASSERT_TRUE(!canDraw() || player.playRound());
    // Read before the restart: an empty key means that no rival had been found, and the test then
    // takes the shorter path.
    const std::string room = fight().MatchResultData.roomKey;
    game.restartServer();
    if (room.empty()) {
        ASSERT_TRUE(game.waitFor([&] { return !game.shows("MatchingBattleView"); }, 30)) << "the search doesn't end";
        EXPECT_TRUE(canFightAgain(game));
        return;
    }
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 20));
    ASSERT_TRUE(player.playToEnd()) << "the fight makes no progress in round " << player.rounds;
    // The same key after the last round shows that the old fight was continued and not replaced by
    // a new one.
    EXPECT_EQ(fight().MatchResultData.roomKey, room);
    EXPECT_THAT(player.differences, testing::IsEmpty());
    EXPECT_TRUE(returnsToLobby(game));
}

bool isDrafting() {
    return fight().m_IsChooseHeroChallenge && GamePlayController::isInBattle;
}
// The outage is 0 throughout, as this test doesn't read it; the restart is the fault.
INSTANTIATE_TEST_SUITE_P(Moments, ServerRestartInFight,
                         testing::Values(FightMoment{"InTheSearch", isSearching, 0},
                                         FightMoment{"BeforeTheRival", isRivalFound, 0},
                                         FightMoment{"InTheDraft", isDrafting, 0},
                                         FightMoment{"InTheOwnTurn", canDraw, 0},
                                         FightMoment{"WhileARoundPlays", isPlayingBackRound, 0}),
                         [](const auto& info) { return std::string(info.param.name); });

// ---- Several clients

// Describes the board as the host sees it, so that both players' texts can be compared.
std::string describeBoard(bool asHost) {
    const PvpData& data = fight().currPvpData;
    std::ostringstream text;
    // The host's points come first in both texts. If the host has 30 and the rival 20, both
    // clients write "30 20".
    const int own = data.mSelfInfo.hp, rival = data.mEnemyInfo.hp;
    text << (asHost ? own : rival) << ' ' << (asHost ? rival : own);
    for (size_t y = 0; y < 10; ++y)
        for (size_t x = 0; x < 5; ++x) {
            // The rival sees the board turned by half a circle: the host's cell 0,0 is the rival's
            // 4,9.
            const auto& cell = asHost ? data.board[x][y] : data.board[4 - x][9 - y];
            // An empty cell is written as -1. A hero adds its UID and points, so colour 2 with
            // hero 20003 at 15 points gives "2/20003:15".
            text << ' ' << (cell ? static_cast<int>(cell->colorType) : -1);
            if (cell && cell->heros) text << '/' << cell->heros->UID << ':' << cell->heros->hp;
        }
    return text.str();
}

// Plays a fight. Returns the description of the board after each batch of events.
std::map<int, std::string> playAndRecordBoards(TestGame& game, bool asHost) {
    std::map<int, std::string> seen;
    FightBot player(game);
    if (!player.findRival()) return seen;
    const auto rests = [] { return fight().RefreshData.roundEventList.empty() && !fight().m_IsResetBoard; };
    // A reference, so that it follows the current batch while the fight goes on; a copy would stay
    // at the first one.
    const int& batch = fight().RefreshData.roundData.roundEventId;
    // The bound allows at least 2000 seconds of play, so a fight that gets stuck ends the loop
    // instead of the test run hanging.
    for (int step = 0; step < 20'000 && !isFightOver(); ++step) {
        game.run(0.1);
        if (rests() && !seen.contains(batch)) {
            // The list can be empty for a moment between two batches. The board is recorded only
            // if it is still at rest a tenth of a second later.
            game.run(0.1);
            if (rests()) seen.emplace(batch, describeBoard(asHost));
        }
        // Drawing comes after recording, because a new line would start the next change of the
        // board.
        if (canDraw()) game.drawLine(player.longestLine());
    }
    return seen;
}

TEST_F(PlayTest, TwoPlayersSeeTheSameFight) {
    const std::string boardsFile = folder() + "/rival.txt";
    OtherClients others;
    const int rival = others.add({.folder = folder() + "/rival", .play = [&](TestGame& game) {
                                      if (!game.enterGame()) return false;
                                      std::ofstream file(boardsFile);
                                      for (const auto& [batch, board] : playAndRecordBoards(game, false))
                                          file << batch << ' ' << board << '\n';
                                      // Flushed before the rival's client waits for its result, so
                                      // the other client finds the complete text.
                                      file << (fight().isWin ? "won" : "lost") << std::flush;
                                      return game.waitFor("GameOverView", 60);
                                  }});
    TestGame& game = start(others.hostOptions());
    others.start(game);
    ASSERT_TRUE(game.enterGame());
    const std::map<int, std::string> seen = playAndRecordBoards(game, true);
    ASSERT_GT(seen.size(), 2U);
    EXPECT_NE(fight().currPvpData.mEnemyInfo.name, "");
    // The file is read only after the rival's client has ended, when nothing is written to it any
    // more.
    EXPECT_TRUE(game.waitFor([&] { return others.hasEnded(rival); }, 120));
    EXPECT_TRUE(others.hasSucceeded(rival));

    std::ifstream file(boardsFile);
    int batch = 0, compared = 0;
    // Each pass reads a batch number and the rest of its line. The last line holds a word instead
    // of a number, which makes the read fail and ends the loop.
    for (std::string board; file >> batch && std::getline(file >> std::ws, board);) {
        // Either client may miss a batch that passes quickly, so only those seen by both are
        // compared.
        if (!seen.contains(batch)) continue;
        ++compared;
        EXPECT_EQ(board, seen.at(batch)) << "after batch " << batch;
    }
    // The failed read of a number left the stream in an error state; without clearing it, the
    // outcome couldn't be read.
    file.clear();
    std::string outcome;
    file >> outcome;
    EXPECT_GT(compared, 2);
    // The outcomes must be opposite: if this player won, the rival's file has to say "lost".
    EXPECT_EQ(outcome, fight().isWin ? "lost" : "won");
}

// A fault that happens to one of two players who fight each other.
struct ClientFault {
    const char* name;
    std::function<bool()> isReached;
    double outage;       // seconds without a connection; 0: the game is killed and started again
    bool countsAsFight;  // whether the fight has begun, so that it costs or brings cups
    friend void PrintTo(const ClientFault& one, std::ostream* out) { *out << one.name; }
};
class TwoPlayers : public PlayTest, public testing::WithParamInterface<ClientFault> {};

// Requires a round after the first, so that the fight is well under way when the fault comes.
bool isRivalsTurn() {
    return GamePlayController::isInBattle && fight().RefreshData.roundData.roundId > 1 && !fight().isSelfCamp();
}

// Expects a change from 500 cups only if the fight has begun.
void expectFairCups(bool countsAsFight, bool won, int cups) {
    // Relies on searchAtFullMinute having set the cups to 500. Exactly 500 must remain if the
    // fight hadn't begun.
    if (!countsAsFight) {
        EXPECT_EQ(cups, 500);
    } else if (won) {
        EXPECT_GT(cups, 500);
    } else {
        EXPECT_LT(cups, 500);
    }
}

// Both players search at the start of a minute, so that they meet.
void searchAtFullMinute(TestGame& game) {
    game.runDebugCommands({"cup 500"});
    while (engine::Clock::utcMilliseconds() / 1000 % 60 != 0) game.run(0.03);
    // With the clock at 125000 milliseconds the loop above sees second 5 of a minute and runs on
    // until 180000, where the remainder is 0.
    BattleMainSys::inst().ShowBattleMatchingView();
}

// Returns whether this client did its part. With an outage of 0 it stops right at the fault, and
// playAfterRestart continues in a second client.
bool playUntilFault(TestGame& game, const ClientFault& fault) {
    if (!game.enterGame()) return false;
    searchAtFullMinute(game);
    FightBot player(game);
    for (int i = 0; !fault.isReached(); ++i) {
        // Rounds are played only while the moment hasn't come. The limit on the steps keeps a
        // moment that never comes from looping forever.
        if (i > 10'000 || (canDraw() && !player.playRound())) return false;
        game.run(0.03);
    }
    if (fault.outage == 0) return true;
    // Only this client's address is changed, so the server stays reachable for the other player.
    // The exchange keeps the old address for the way back.
    const std::string server = std::exchange(NetManager::inst().httpServerURL, "http://127.0.0.1:9/?");
    game.run(fault.outage);
    NetManager::inst().httpServerURL = server;
    game.waitFor([] { return GamePlayController::isInBattle; }, 30);
    if (GamePlayController::isInBattle && !player.playToEnd()) return false;
    return bool(returnsToLobby(game)) && bool(canFightAgain(game));
}

bool playAfterRestart(TestGame& game, const ClientFault& fault) {
    if (!fault.countsAsFight) game.run(15);  // long enough for the search to have been given up
    if (!game.enterGame()) return false;
    // Not finding a battle is no failure here: the fight may have ended while the game was closed.
    game.waitFor([] { return GamePlayController::isInBattle; }, 5);
    if (GamePlayController::isInBattle && !FightBot(game).playToEnd()) return false;
    if (!returnsToLobby(game)) return false;
    expectFairCups(fault.countsAsFight, fight().isWin, gameDataPorx::inst()._data.cup);
    // The check of the cups only records a failure and doesn't return one, so it has to be asked
    // for here to reach the test that started this client.
    return !testing::Test::HasFailure() && bool(canFightAgain(game));
}

TEST_P(TwoPlayers, LoseCupsOnlyInAFightThatHasBegun) {
    const ClientFault& fault = GetParam();
    // Both starts of the rival use this folder, so the second one finds what the killed client had
    // stored.
    const std::string kept = folder() + "/rival";
    OtherClients others;
    int last = others.add({.folder = kept, .play = [&](TestGame& game) { return playUntilFault(game, fault); }});
    // Only a killed client needs a second start, which waits for the first to end. From then on,
    // last names the client whose end is awaited.
    if (fault.outage == 0)
        last = others.add({.folder = kept,
                           .play = [&](TestGame& game) { return playAfterRestart(game, fault); },
                           .startAfter = last});
    TestGame& game = start(others.hostOptions());
    others.start(game);
    ASSERT_TRUE(game.enterGame());
    searchAtFullMinute(game);
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 40));
    const std::string first = fight().MatchResultData.roomKey;
    FightBot player(game);
    // A changed room key shows that this player has been moved to another fight, which is how a
    // rival lost before the start is noticed.
    const auto isElsewhere = [&] { return fight().MatchResultData.roomKey != first; };
    while (!isElsewhere() && !isFightOver()) {
        ASSERT_TRUE(!canDraw() || player.playRound());
        game.run(0.1);
    }
    // A fight that has begun must be brought to its end and change the cups. One that hasn't must
    // be replaced by another and leave them at 500.
    if (fault.countsAsFight) {
        ASSERT_TRUE(returnsToLobby(game));
        expectFairCups(true, fight().isWin, gameDataPorx::inst()._data.cup);
    } else {
        EXPECT_TRUE(isElsewhere()) << "the player must not be left in a fight without a rival";
        EXPECT_EQ(gameDataPorx::inst()._data.cup, 500);
    }
    ASSERT_TRUE(game.waitFor([&] { return others.hasEnded(last); }, 3000));
    EXPECT_TRUE(others.hasSucceeded(last));
}

// KilledBeforeTheRival is the only case without a fight that counts. CutOffInTheOwnTurn keeps its
// client running and loses the connection for 40 seconds instead.
INSTANTIATE_TEST_SUITE_P(Accidents, TwoPlayers,
                         testing::Values(ClientFault{"KilledBeforeTheRival", isRivalFound, 0, false},
                                         ClientFault{"KilledOnTheBoard", isRivalsTurn, 0, true},
                                         ClientFault{"CutOffInTheOwnTurn", canDraw, 40, true}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(PlayTest, ARestartedGameReturnsToItsFight) {
    const std::string kept = folder() + "/player";
    OtherClients others;
    // The first client ends after two rounds with its fight still open, which is the state that
    // the second one has to return to.
    const int first = others.add({.folder = kept, .play = [](TestGame& game) {
                                      FightBot player(game);
                                      return game.enterGame() && player.findRival() && player.playRound() &&
                                             player.playRound() && !fight().isOver;
                                  }});
    const int second = others.add({.folder = kept,
                                   .play =
                                       [](TestGame& game) {
                                           // The login is tapped through step by step instead of
                                           // by enterGame, because the client is expected to go
                                           // from here straight into the fight and not to the
                                           // lobby.
                                           game.waitFor("NoticeView");
                                           game.tap("NoticeView/cover");
                                           game.waitFor("PolicyLoginView");
                                           if (!game.tap("PolicyLoginView/loginBtn")) return false;
                                           FightBot player(game);
                                           const auto isBack = [] { return GamePlayController::isInBattle; };
                                           return game.waitFor(isBack, 20) && player.playToEnd() &&
                                                  bool(returnsToLobby(game)) && bool(canFightAgain(game));
                                       },
                                   .startAfter = first});
    // This client only keeps the others company: it never enters the game itself and just waits
    // for them to end.
    TestGame& game = start(others.hostOptions());
    others.start(game);
    ASSERT_TRUE(game.waitFor([&] { return others.hasEnded(first); }, 600));
    ASSERT_TRUE(others.hasSucceeded(first));
    ASSERT_TRUE(game.waitFor([&] { return others.hasEnded(second); }, 3000));
    EXPECT_TRUE(others.hasSucceeded(second));
}

}  // namespace
