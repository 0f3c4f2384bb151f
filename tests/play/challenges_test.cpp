// Challenges: the list of challenges, a run with its fights, and its rewards, also with network faults and restarts.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <set>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/play/promises.h"
#include "tests/server/test_client.h"

namespace {

// Returns the client's live data, so a later call sees what a new reply has changed.
const ChallengeActivityData& challenges() {
    return ActivityProxy::inst().challengeActivityData;
}
int gold() {
    return gameDataPorx::inst()._data.coin;
}

// Closes one window that opened by itself over the lobby or the list of challenges. Returns false if there is none.
bool closeNextPopup(TestGame& game) {
    // These windows are closed by their own buttons and tried before Back. The comma operator
    // makes the result true whether or not the tap succeeded, since a window was there.
    for (const char* place : {"GuideView/window", "OpenBoxView/okBtn", "OpenBoxView/skipBtn", "OpenBoxView/mask"})
        if (game.shows(place)) return game.tap(place), true;
    uiWindowManager& windows = uiWindowManager::inst();
    // Pressing Back here would leave the lobby or the list itself.
    if (windows.IsOnTop("MainView") || windows.IsOnTop("ChallengeView")) return false;
    game.pressBack();
    return true;
}
// Popups can follow each other with a pause between them, so one quiet look isn't enough. Five in
// a row, half a second apart, are needed, and each popup that is found sets the count back to 0.
// After 100 attempts it gives up.
void closeAllPopups(TestGame& game) {
    int quietChecks = 0;
    for (int attempt = 0; attempt < 100 && quietChecks < 5; ++attempt, game.run(0.5))
        quietChecks = closeNextPopup(game) ? 0 : quietChecks + 1;
}

// Starts each test with the list of challenges open and enough gold to enter. The helpers that
// contain ASSERT end only themselves when they fail, so the tests wrap playFight in
// ASSERT_NO_FATAL_FAILURE to stop as well.
class Challenges : public PlayTest {
  protected:
    void startGame(std::initializer_list<std::string> commands = {}) {
        start();
        ASSERT_TRUE(game().enterGame());
        game().runDebugCommands({"cup 400", "coin 5000", "gem 500"});
        // The test's own commands come after the common ones, so they build on the cups and gold
        // set above.
        game().runDebugCommands(commands);
        // The debug commands may have changed the challenges, so the client asks for them again
        // before the list is opened.
        ActivityProxy::inst().ActivityDataRqst();
        game().run(1);
        closeAllPopups(game());
        ASSERT_TRUE(openChallengeList());
    }
    bool openChallengeList() {
        ActivitySys::inst().ShowChallengeView();
        // Popups may have opened over the list. The list itself survives this, because
        // closeNextPopup stops when it is on top.
        closeAllPopups(game());
        return game().shows("ChallengeView/list/0");
    }
    bool waitForWindow(const char* window) {
        const bool there = showsSoon(window);
        // The game runs on for 0.7 seconds before the caller taps or reads anything in the new
        // window.
        game().run(0.7);
        return there;
    }
    void playFight(const char* button, const char* outcome, const char* nextWindow) {
        ASSERT_TRUE(game().tap(button));
        ASSERT_TRUE(game().waitFor([] { return GamePlayController::isInBattle; }, 60));
        // The outcome is forced again every half second until the expected window appears, up to
        // 100 times, so a single attempt that comes too early does no harm.
        for (int i = 0; i < 100 && !game().shows(nextWindow); ++i, game().run(0.5)) forceOutcome(outcome);
        ASSERT_TRUE(waitForWindow(nextWindow));
    }
};

TEST_F(Challenges, ARunEndsWithItsChest) {
    startGame();
    const int before = gold();
    EXPECT_TRUE(game().shows("ChallengeView/list/1/locakTxt"));
    EXPECT_TRUE(game().tap("ChallengeView/list/1"));
    EXPECT_FALSE(game().shows("ChallengeExplainView")) << "the final challenge must be locked";
    ASSERT_TRUE(game().tap("ChallengeView/list/0") && waitForWindow("ChallengeExplainView"));
    // The widget's name speaks of gems, but the fee is taken in gold, as the check after joining
    // shows.
    EXPECT_EQ(game().text("ChallengeExplainView/joinFeeGemCountTxt"), "200");
    ASSERT_TRUE(game().tap("ChallengeExplainView/joinBtn") && waitForWindow("ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeExplainView"));
    EXPECT_EQ(gold(), before - 200);

    ASSERT_NO_FATAL_FAILURE(playFight("ChallengeInfoView/fightBtn", "win", "ChallengeWinView"));
    EXPECT_EQ(game().text("ChallengeWinView/content/cardAddNum"), "+2");
    EXPECT_EQ(game().text("ChallengeWinView/content/goldAddNum"), "+10");
    ASSERT_TRUE(game().tap("ChallengeWinView/okBtn") && waitForWindow("ChallengeInfoView"));
    EXPECT_EQ(game().text("ChallengeInfoView/winCount"), "1");
    // One win makes the chest worth 50 gold, which is the amount that must arrive when it is
    // opened at the end.
    EXPECT_EQ(game().text("ChallengeInfoView/goldCountTxt"), "x50");
    EXPECT_EQ(game().text("ChallengeInfoView/nextGoldCountTxt"), "+50");
    // A run ends with the third loss. After the first there is no warning yet, after the second
    // the window must show that one more loss is the last.
    ASSERT_NO_FATAL_FAILURE(playFight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeInfoView/lastMalletTxt"));
    ASSERT_NO_FATAL_FAILURE(playFight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_TRUE(game().shows("ChallengeInfoView/lastMalletTxt"));

    // The run continues after a visit to the lobby.
    game().pressBack();
    ASSERT_TRUE(openChallengeList());
    EXPECT_EQ(game().text("ChallengeView/list/0/winTimesTxt"), "1");
    game().pressBack();
    game().run(0.5);
    EXPECT_FALSE(game().shows("ChallengeView"));
    ASSERT_TRUE(openChallengeList() && game().tap("ChallengeView/list/0") && waitForWindow("ChallengeInfoView"));
    // The third loss: the button for the next fight must be gone and the chest can be opened.
    ASSERT_NO_FATAL_FAILURE(playFight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeInfoView/fightBtn"));
    // Read again right before the chest is opened, so that nothing earlier in the run is mixed
    // into the difference of 50.
    const int after = gold();
    ASSERT_TRUE(game().tap("ChallengeInfoView/openChestClick"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_EQ(gold(), after + 50);
    EXPECT_EQ(challenges().currentType, EChallengeType::None);
    EXPECT_TRUE(game().shows("ChallengeView") && !game().shows("ChallengeInfoView"));
    EXPECT_EQ(challenges().commonChallenge->runsLeft, 1) << "one more run must be possible today";
}

// Starts one win before the end, since the ninth win completes this challenge. The chest's current
// contents plus the announced additions must equal the contents after that win.
TEST_F(Challenges, TheLastWinAddsWhatTheWindowShows) {
    startGame({"run 1", "wins 8"});
    const auto numbers = [&](std::initializer_list<const char*> texts) {
        std::vector<int> all;
        for (const char* text : texts)
            for (const int number : numbersOn(game(), std::string("ChallengeInfoView/") + text)) all.push_back(number);
        return all;
    };
    const auto readChest = [&] {
        // Opening the window again fills its texts from the current data.
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, false, false);
        game().run(1);
        return numbers({"cardCountTxt", "goldCountTxt", "xtxyCountTxt"});
    };
    std::vector<int> promised = readChest();
    const std::vector<int> added = numbers({"nextCardCountTxt", "nextGoldCountTxt", "nextxyCountTxt"});
    // Both lists must have three numbers, because the addition below walks through them side by
    // side and would otherwise read past the end of the shorter one.
    ASSERT_EQ(added.size(), 3u);
    ASSERT_EQ(promised.size(), 3u);
    // A chest with "x50" and "+50" gives a promise of 100.
    std::ranges::transform(promised, added, promised.begin(), std::plus());

    game().runDebugCommands({"wins 9"});
    // The command changes the wins on the server, so the client has to fetch the run before the
    // window is read.
    ActivityProxy::inst().GetActivityChallengeData();
    game().run(1);
    EXPECT_EQ(readChest(), promised);
}

TEST_F(Challenges, AreOfferedUntilThePlayerOptsOut) {
    // All three starts use the same folder, so they continue the same player's game.
    const std::string kept = folder();
    const auto isInvited = [&](TestGame& game) {
        // Waits up to 25 rounds of one second. In each, other popups are closed or chests opened,
        // so that nothing else keeps the invitation from appearing.
        for (int second = 0; second < 25; ++second) {
            if (game.shows("ChallengeJoinView")) return true;
            if (!game.closePopup()) game.openChests();
            game.run(1);
        }
        return false;
    };
    // Runs in another process, so that the next start begins with fresh client state. Success is
    // reported through the return value.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept});
        if (!game.enterGame()) return false;
        game.runDebugCommands({"cup 400"});
        game.closePopups();
        game.openChests();
        // This button only declines for now, so the next start must invite the player again.
        if (!isInvited(game) || !game.tap("ChallengeJoinView/double_cancelBtn")) return false;
        game.run(1);
        return !game.shows("ChallengeJoinView");
    }));
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept});
        // The invitation is turned off for good here, then closed. The result of pressBack is
        // dropped, since the third start shows whether the choice was kept.
        return game.enterGame() && isInvited(game) && game.tap("ChallengeJoinView/notipbtn") &&
               (game.pressBack(), true);
    }));
    TestGame& game = start({.folder = kept});
    ASSERT_TRUE(game.enterGame());
    // The negative answer takes the full wait, as the invitation could appear at any moment in it.
    EXPECT_FALSE(isInvited(game));
}

TEST_F(Challenges, ATimedModeHasAPrizeForEachWin) {
    startGame({"mode 3"});
    const int before = gold();
    ASSERT_TRUE(game().tap("ChallengeView/list/2") && waitForWindow("ChallengeCopyExplainView"));
    // The first entry is free, which the gold confirms: after the prize it must be exactly 100
    // above the start, with no fee taken off.
    ASSERT_TRUE(game().tap("ChallengeCopyExplainView/freejoinBtn") && waitForWindow("ChallengeCopyInfoView"));
    ASSERT_NO_FATAL_FAILURE(playFight("ChallengeCopyInfoView/fightBtn", "win", "ChallengeCopyInfoView"));
    ASSERT_TRUE(game().shows("ChallengeRewardInfoView")) << "the window of the prize must open by itself";
    EXPECT_EQ(game().text("ChallengeRewardInfoView/number"), "100");
    ASSERT_TRUE(game().tap("ChallengeRewardInfoView/icon"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_EQ(gold(), before + 100);
    EXPECT_FALSE(game().shows("ChallengeRewardInfoView")) << "without an unclaimed prize the window must stay closed";
    ASSERT_TRUE(game().tap("ChallengeCopyInfoView/rewardsList/0") && waitForWindow("ChallengeRewardInfoView"));
    EXPECT_EQ(game().text("ChallengeRewardInfoView/number"), "1");
    game().pressBack();
    // Back may close just the window of the prize and must leave the run's window open below it.
    game().run(0.3);
    EXPECT_TRUE(game().shows("ChallengeCopyInfoView") && !game().shows("ChallengeRewardInfoView"));

    // Three losses end the run here too, after which the button for a fight disappears.
    for (int loss = 0; loss < 3; ++loss)
        ASSERT_NO_FATAL_FAILURE(playFight("ChallengeCopyInfoView/fightBtn", "lose", "ChallengeCopyInfoView"));
    EXPECT_FALSE(game().shows("ChallengeCopyInfoView/fightBtn"));
    ASSERT_TRUE(game().tap("ChallengeCopyInfoView/returnBtn") && openChallengeList());
    ASSERT_TRUE(game().tap("ChallengeView/list/2") && waitForWindow("ChallengeCopyExplainView"));
    // The free entry has been used, so another run now has a fee of 60.
    EXPECT_EQ(game().text("ChallengeCopyExplainView/joinFeeGemCountTxt"), "60");

    // The mode closes while its window is open.
    const int left = challenges().GetTimedMode(EMatchType::Mirror)->remainTime;
    // Moves the time on by exactly what the mode has left. The client notices it with the next
    // activity data and must then close the window and drop the row from the list.
    game().runDebugCommands({"time " + std::to_string(left)});
    ActivityProxy::inst().ActivityDataRqst();
    ASSERT_TRUE(happensSoon([&] { return !game().shows("ChallengeCopyExplainView"); }));
    EXPECT_FALSE(game().shows("ChallengeView/list/2"));
}

TEST_F(Challenges, AClosedModeOffersNoPrize) {
    // Sets up a run with one win whose prize is unclaimed, so the window of the prize opens by
    // itself.
    startGame({"mode 3", "run 3", "wins 1"});
    ActivitySys::inst().ShowChallengeInfoView(EMatchType::Mirror, false, false);
    ASSERT_TRUE(waitForWindow("ChallengeRewardInfoView"));
    game().runDebugCommands({"time " + std::to_string(challenges().GetTimedMode(EMatchType::Mirror)->remainTime)});
    ActivityProxy::inst().ActivityDataRqst();
    // Only the prize's window has to close. The run's window stays, as checked below.
    EXPECT_TRUE(happensSoon([&] { return !game().shows("ChallengeRewardInfoView"); }))
        << "the prize has been mailed instead";
    EXPECT_TRUE(game().shows("ChallengeCopyInfoView"));
}

class ChallengeWithReplyFaults : public Challenges, public testing::WithParamInterface<ReplyFault> {};

// Pays the fee and opens the chest while replies fail. The player may have to tap again, but the
// fee must be taken once and the chest paid once.
TEST_P(ChallengeWithReplyFaults, IsPaidAndRewardedOnce) {
    startGame();
    const int before = gold();
    const auto tapWithFaults = [&](int command, const char* button, const std::function<bool()>& isDone) {
        server::InjectedFaults fault = GetParam().faults;
        // Limits the fault to the request under test, so that the other traffic goes on
        // undisturbed.
        fault.command = command;
        game().server().injectFaults(fault);
        game().tap(button);
        if (game().shows(button)) game().tap(button);  // a second, impatient tap
        game().run(GetParam().seconds);
        // The faults end before the retries, so the action must succeed within the next three
        // attempts. An action that already took effect isn't repeated, because isDone is asked
        // first.
        game().server().injectFaults({});
        for (int attempt = 0; attempt < 3 && !isDone(); ++attempt) {
            if (game().shows(button)) game().tap(button);
            game().run(5);
        }
        EXPECT_TRUE(isDone());
    };
    ASSERT_TRUE(game().tap("ChallengeView/list/0") && waitForWindow("ChallengeExplainView"));
    tapWithFaults(CG_Activity_ChallengeStart_Rqst::wCmd, "ChallengeExplainView/joinBtn",
                  [] { return challenges().currentType == EChallengeType::Common; });
    // A second connection to the same account reads the gold from the server, so a wrong amount in
    // the game's own data can't hide a double payment.
    TestClient sameAccount = connectAsSamePlayer(game());
    // A fee that was taken twice would give before - 400.
    EXPECT_EQ(sameAccount.data().coin, before - 200);

    // Ends the run without a win, so the chest can be opened at once. It then holds 40 gold.
    game().runDebugCommands({"losses 3"});
    ActivityProxy::inst().GetActivityChallengeData();
    ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, false, false);
    ASSERT_TRUE(waitForWindow("ChallengeInfoView/openChestClick"));
    tapWithFaults(CG_Activity_ChallengeReward_Rqst::wCmd, "ChallengeInfoView/openChestClick",
                  [] { return challenges().currentType == EChallengeType::None; });
    EXPECT_EQ(sameAccount.data().coin, before - 200 + 40);
}

INSTANTIATE_TEST_SUITE_P(Replies, ChallengeWithReplyFaults, replyFaults(), replyFaultName);
INSTANTIATE_TEST_SUITE_P(Refusals, ChallengeWithReplyFaults,
                         testing::Values(ReplyFault{"Refused", {.refuseShare = 1, .times = 1}, 3}), replyFaultName);

// ---- Whole runs, with a fault at each step

enum class RunFault { NoNetwork, ServerRestart, Killed };

// Types 1 and 2 are the permanent challenges, 3 and above the timed modes. The name also goes into
// the file name of a screenshot.
struct RunCase {
    const char* name;
    int challengeType;  // EMatchType of a timed mode, or EChallengeType of a permanent challenge
    bool wins;
    RunFault fault;
};

// The steps of a run that have been played, kept in a file over restarts of the game.
class EventLog {
  public:
    // A file that doesn't exist yet gives an empty log, which marks the first start of a run.
    explicit EventLog(std::string file) : m_file(std::move(file)) {
        std::ifstream in(m_file);
        for (std::string line; std::getline(in, line);) lines.insert(line);
    }
    bool has(const std::string& line) const { return lines.contains(line); }
    // Returns false if the line was already written.
    bool write(const std::string& line) {
        if (!lines.insert(line).second) return false;
        // The stream is opened and closed for each line, so the line is in the file even if the
        // game is killed right after.
        std::ofstream(m_file, std::ios::app) << line << std::endl;
        return true;
    }
    // The set is sorted, so the line that was written first has to be read from the file.
    std::string first() const {
        std::string line;
        std::ifstream in(m_file);
        std::getline(in, line);
        return line;
    }
    std::set<std::string> lines;

  private:
    const std::string m_file;
};

// Plays a challenge by always doing the next thing that the screen offers.
class ChallengePlayer {
  public:
    // Keeps references to both arguments, so they must outlive the player.
    ChallengePlayer(TestGame& game, const RunCase& runCase) : m_game(game), m_case(runCase) {}

    // Does one step and returns its name, or "over" if nothing is left to do.
    std::string step() {
        if (m_game.shows("MsgBoxView/okBtn")) return tapAndName("a question", "MsgBoxView/okBtn");
        if (m_game.shows("OpenBoxView")) return openRewards();
        if (m_game.shows("MatchingBattleView")) return waitAndName("the search");
        // The battle can still count as running while the window of the win is shown, so that case
        // is left to the next check.
        if (GamePlayController::isInBattle && !m_game.shows("ChallengeWinView")) return playFight();
        if (m_game.shows("ChallengeWinView")) return tapAndName("a win", "ChallengeWinView/okBtn");
        if (m_game.shows("ChallengeRewardInfoView")) return tapAndName("a prize", "ChallengeRewardInfoView/icon");
        if (m_game.shows("ChallengeInfoView/openChestClick"))
            return tapAndName("the chest", "ChallengeInfoView/openChestClick");
        if (m_game.shows("ChallengeInfoView")) return tapAndName("the way into a fight", "ChallengeInfoView/fightBtn");
        if (m_game.shows("ChallengeCopyInfoView/fightBtn"))
            return tapAndName("the way into a fight", "ChallengeCopyInfoView/fightBtn");
        if (m_game.shows("ChallengeCopyInfoView")) return tapAndName("the way home", "ChallengeCopyInfoView/returnBtn");
        if (isOver()) return "over";
        if (m_game.shows("ChallengeExplainView")) return tapAndName("the fee", "ChallengeExplainView/joinBtn");
        if (m_game.shows("ChallengeCopyExplainView"))
            return tapAndName("the fee", "ChallengeCopyExplainView/freejoinBtn");
        if (closeNextPopup(m_game)) return waitAndName("the news");
        if (m_game.shows("ChallengeView")) return tapAndName("the hall", listRow().c_str());
        ActivitySys::inst().ShowChallengeView();
        return waitAndName("the lobby");
    }
    // Set from the log before each step, because a new player object after a restart knows nothing
    // of earlier fights.
    bool hasFought = false;

  private:
    bool isMode() const { return m_case.challengeType >= static_cast<int>(EMatchType::Mirror); }
    std::string listRow() const {
        // Type 1 is in row 0 and type 2 in row 1. A timed mode is in row 2, whichever it is.
        return isMode() ? "ChallengeView/list/2" : "ChallengeView/list/" + std::to_string(m_case.challengeType - 1);
    }
    bool isOver() const {
        // Before the first fight there is no current challenge either, which would look like a
        // finished run.
        if (!hasFought) return false;
        const GlobalChallengeActivity* mode = challenges().GetTimedMode(static_cast<EMatchType>(m_case.challengeType));
        // A timed mode is finished when its run has ended and no prize is left to collect.
        if (isMode()) return mode && mode->challengeState == EChallengeState::EndChallenge && !hasPrize(*mode);
        return challenges().currentType == EChallengeType::None;
    }
    std::string waitAndName(const char* stepName) {
        m_game.run(0.5);
        return stepName;
    }
    std::string tapAndName(const char* stepName, const char* button) {
        m_game.run(0.4);
        // The window may have closed during the pause, so the button is looked for again. The step
        // keeps its name either way.
        if (m_game.shows(button)) m_game.tap(button);
        return stepName;
    }
    std::string openRewards() {
        if (m_game.shows("OpenBoxView/okBtn")) return tapAndName("a reveal", "OpenBoxView/okBtn");
        return tapAndName("a reveal", m_game.shows("OpenBoxView/skipBtn") ? "OpenBoxView/skipBtn" : "OpenBoxView/mask");
    }
    std::string playFight() {
        if (m_game.shows("ChooseHeroView/leftHero")) return tapAndName("the draft", "ChooseHeroView/leftHero");
        // The outcome isn't forced any more once the fight is over. The name of this step is also
        // what later tells that a fight was finished.
        if (PvpDataProxy::inst().isOver) return waitAndName("the last blow");
        forceOutcome(m_case.wins ? "win" : "lose");
        m_game.run(0.5);
        return "a fight";
    }
    TestGame& m_game;
    const RunCase& m_case;
};

void injectFault(TestGame& game, RunFault fault) {
    // Killing the game isn't handled here, as playUntilFault returns before it gets this far.
    if (fault == RunFault::ServerRestart) return game.restartServer();
    game.server().setReachable(false);
    // Eight seconds without a server, after which the next step must work again.
    game.run(8);
    game.server().setReachable(true);
}

// Plays from a start of the game until the run is over or the game is killed. Returns false if it gets stuck.
bool playUntilFault(const std::string& folder, const RunCase& runCase) {
    auto* game =
        new TestGame({.folder = folder, .width = 270, .height = 480});  // never deleted: the game is killed, not closed
    EventLog log(folder + "/diary.txt");
    if (!game->enterGame()) return false;
    if (log.lines.empty()) {
        game->runDebugCommands({"cup 900", "coin 5000"});
        if (runCase.challengeType >= static_cast<int>(EMatchType::Mirror))
            game->runDebugCommands({"mode " + std::to_string(runCase.challengeType)});
        ActivityProxy::inst().ActivityDataRqst();
        closeAllPopups(*game);
        // The first line is the gold before the run, from which the fee is computed later.
        log.write(std::to_string(gold()));
        return true;  // the next start finds the rewards of the new ranks in the mail
    }
    ChallengePlayer player(*game, runCase);
    constexpr int mostSteps = 4000;
    for (int i = 0; i < mostSteps; ++i) {
        player.hasFought = log.has("the last blow");
        const std::string stepName = player.step();
        const GlobalChallengeActivity* mode = challenges().GetTimedMode(static_cast<EMatchType>(runCase.challengeType));
        if (const ChallengeData* run = challenges().GetCurrentChallengeData())
            if (run->challengeState == EChallengeState::EndChallenge)
                log.write("ended " + std::to_string(run->winCount) + ":" + std::to_string(run->loseCount) + " for " +
                          std::to_string(std::atoi(log.first().c_str()) - gold()));
        if (stepName == "over" && mode)
            log.write("ended " + std::to_string(mode->winCount) + ":" + std::to_string(mode->loseCount));
        // A fault strikes only when a kind of step happens for the first time. Repeating a step
        // after its fault therefore goes undisturbed, and the run makes progress.
        const bool isNew = log.write(stepName);
        if (stepName == "over") return true;
        if (!isNew) continue;
        // The step is already in the log, so the next start goes on from here without being killed
        // at it again.
        if (runCase.fault == RunFault::Killed) return true;
        injectFault(*game, runCase.fault);
    }
    std::printf("the test makes no progress: %s\n",
                game->saveScreenshot("failed-" + std::string(runCase.name)).c_str());
    return false;
}

// HALFBOARD_RUNS=1 plays all challenges, won and lost, with each fault.
TEST_F(PlayTest, EveryChallengeRunCanBeFinishedDespiteFaults) {
    // The expected lines hold wins, losses and, for the permanent challenges, the fee. A fee that
    // was charged twice would give a different number.
    const struct {
        const char* name;
        int type;
        const char *won, *lost;
    } challengeCases[] = {{"common", 1, "ended 9:0 for 200", "ended 0:3 for 200"},
                          {"final", 2, "ended 12:0 for 1000", "ended 0:3 for 1000"},
                          {"mirror", 3, "ended 9:0", "ended 0:3"},
                          {"surprise", 4, "ended 9:0", "ended 0:3"},
                          {"draft", 5, "ended 9:0", "ended 0:3"}};
    // Any value of the variable counts, even 0, because only its presence is tested.
    const bool isLong = std::getenv("HALFBOARD_RUNS");
    int runs = 0, troubles = 0;
    for (const auto& challenge : challengeCases)
        for (const bool wins : {false, true})
            for (const RunFault fault : {RunFault::NoNetwork, RunFault::ServerRestart, RunFault::Killed}) {
                // Without the variable two lost runs are played: the common challenge with the
                // game killed and the draft with the server restarted.
                const bool isShort = !wins && ((challenge.type == 1 && fault == RunFault::Killed) ||
                                               (challenge.type == 5 && fault == RunFault::ServerRestart));
                if (!isLong && !isShort) continue;
                const RunCase runCase{challenge.name, challenge.type, wins, fault};
                const std::string own = folder() + "/run" + std::to_string(++runs);
                std::filesystem::create_directories(own);
                int starts = 0;
                // Each round starts the game in a new process that continues from the diary. The
                // limit of 39 starts ends a run that gets nowhere, and the check below then fails.
                while (!EventLog(own + "/diary.txt").has("over") && ++starts < 40)
                    ASSERT_TRUE(TestGame::runInOtherProcess([&] { return playUntilFault(own, runCase); }))
                        << challenge.name << wins;
                const EventLog log(own + "/diary.txt");
                EXPECT_TRUE(log.has(wins ? challenge.won : challenge.lost))
                    << challenge.name << testing::PrintToString(log.lines);
                // Three lines are not steps with a fault: the gold at the start, the result and
                // "over". A log of 14 lines thus stands for 11 faults.
                troubles += static_cast<int>(log.lines.size()) - 3;
            }
    std::printf("%d runs, %d troubles\n", runs, troubles);
}

}  // namespace
