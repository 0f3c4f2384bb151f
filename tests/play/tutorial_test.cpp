// The tutorial, from the first start of the game on.
#include <random>
#include <set>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_sys.h"
#include "client/net/net_manager.h"
#include "client/tasks/task_data_prox.h"
#include "engine/device/device.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/play/tutorial_bot.h"

namespace {

bool isFighting() {
    return GamePlayController::isInBattle;
}

// The parameter is the language, which also names the test.
class Tutorial : public PlayTest, public testing::WithParamInterface<const char*> {};

TEST_P(Tutorial, LeadsANewPlayerToTheSecondRival) {
    TestGame& game = start({.language = GetParam(), .isNewPlayer = true});
    TutorialBot player(game);
    // The bot goes on counting over the whole test, so the goal is its very first line.
    ASSERT_TRUE(player.playUntil([&] { return player.lines == 1; })) << player.stuckReason;
    EXPECT_LE(player.taps, 3) << "it takes too many taps from the start to the first line";
    // The first fight is played to its end, because the way to the second rival leads through it.
    // The second only has to begin.
    for (int rival = 1; rival <= 2; ++rival) {
        ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuckReason;
        ASSERT_TRUE(player.playUntil(isFighting)) << player.stuckReason;
        if (rival == 1) {
            ASSERT_TRUE(player.playUntil([] { return !isFighting(); })) << player.stuckReason;
        }
    }
    EXPECT_EQ(GuideSys::inst().m_CurGuideIndex, 34);
}

INSTANTIATE_TEST_SUITE_P(Languages, Tutorial, testing::Values("English", "ChineseSimplified", "ChineseTraditional"),
                         [](const auto& info) { return std::string(info.param); });

// The game is killed at one step after the other.
TEST_F(PlayTest, TheTutorialContinuesAtTheStepWhereTheGameWasKilled) {
    const std::string kept = folder();
    // These are the steps in the order in which the tutorial reaches them, so 33 comes after 36.
    // The folder is kept between the rounds: each process begins where the one before it was
    // killed.
    for (const int next : {29, 30, 31, 32, 35, 36, 33}) {
        // True only if the process ended with 0, which happens at the wanted step. If the tutorial
        // gets to the search for a rival first, the step was missed and the lambda returns false.
        ASSERT_TRUE(TestGame::runInOtherProcess([&] {
            TestGame game({.folder = kept, .isNewPlayer = true});
            TutorialBot player(game);
            player.onStep = [&](const std::string& step) {
                // onStep() is called before the tap, so the explanation is still open when the
                // game dies.
                if (step == "GuideView/window" && GuideSys::inst().m_CurGuideIndex == next) _exit(0);
            };
            player.playUntil([&] { return game.shows("MatchingBattleView"); });
            return false;
        })) << "the step before "
            << next;
    }
    // The last start runs in the test's own process and has to finish what the killed ones left.
    TestGame& game = start({.folder = kept, .isNewPlayer = true});
    TutorialBot player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuckReason;
    EXPECT_EQ(GuideSys::inst().m_CurGuideIndex, 34);
}

TEST_F(PlayTest, TheTutorialReturnsToANewHeroWhoHasNotJoinedTheTeam) {
    const std::string kept = folder();
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept, .isNewPlayer = true});
        TutorialBot player(game);
        player.onStep = [&](const std::string&) {
            // Ends the game before the tap that would follow, so the hero's page is open but
            // nothing on it has been pressed.
            if (game.shows("HeroInfoView") && GuideSys::inst().m_CurGuideIndex == 33) _exit(0);
        };
        player.playUntil([&] { return game.shows("MatchingBattleView"); });
        return false;
    }));
    TestGame& game = start({.folder = kept, .isNewPlayer = true});
    TutorialBot player(game);
    // Stops at whichever window comes first. Without the second one, a tutorial that skips the
    // hero would run on past the point of interest.
    ASSERT_TRUE(player.playUntil([&] { return game.shows("HeroView") || game.shows("MatchingBattleView"); }));
    EXPECT_TRUE(game.shows("HeroView"));
}

TEST_F(PlayTest, TheTutorialDoesNotReturnToANewHeroWhoHasJoinedTheTeam) {
    const std::string kept = folder();
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = kept, .isNewPlayer = true});
        TutorialBot player(game);
        bool hasJoined = false;
        player.onStep = [&](const std::string&) {
            // Set before the tap, but playUntil() asks for its goal only after the action has
            // ended, so the tap has been made by the time it returns.
            hasJoined = game.shows("HeroInfoView") && GuideSys::inst().m_CurGuideIndex == 33;
        };
        if (!player.playUntil([&] { return hasJoined; })) return false;
        game.run(0.2);  // the next step isn't shown yet
        _exit(0);
    }));
    TestGame& game = start({.folder = kept, .isNewPlayer = true});
    TutorialBot player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("HeroView") || game.shows("MatchingBattleView"); }));
    // The tutorial went straight on to the search, so the hero's page was never asked for again.
    EXPECT_FALSE(game.shows("HeroView"));
}

// When a device wakes up, the game reloads its data. That must not repeat or skip a step.
TEST_F(PlayTest, TheTutorialShowsEachStepOnceThoughTheDeviceSleeps) {
    TestGame& game = start({.isNewPlayer = true});
    TutorialBot player(game);
    std::vector<std::string> explanations;
    player.onStep = [&](const std::string& step) {
        // The text is noted before the reload, which could already change the window.
        if (step == "GuideView/window") explanations.push_back(game.text("GuideView/desc"));
        // Raises by hand the event for catching up, before each action of the bot, so that a
        // reload falls into each step.
        NetManager::inst().CatchUpHandler.raise();
        game.run(1);
    };
    const auto searches = [&] { return game.shows("MatchingBattleView"); };
    // The limits on lines and taps end a tutorial that goes round in circles; the check after it
    // then fails.
    ASSERT_TRUE(player.playUntil([&] { return player.lines > 4 || player.taps > 40 || searches(); }))
        << player.stuckReason;
    EXPECT_TRUE(searches());
    EXPECT_EQ(explanations.size(), 8U);
    // The set drops repeated texts, so equal sizes mean that no explanation came twice.
    EXPECT_EQ(std::set(explanations.begin(), explanations.end()).size(), explanations.size());
}

TEST_F(PlayTest, TheTutorialCanBeFinishedOverABadNetwork) {
    TestGame& game = start({.isNewPlayer = true, .configureServer = [](server::Options& options) {
                                // A quarter of the messages is dropped and a fifth repeated. The
                                // fixed seed keeps the sequence of faults from changing with each
                                // run.
                                options.injectedFaults = {.dropShare = 0.25, .repeatShare = 0.2, .seed = 5};
                            }});
    TutorialBot player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuckReason;
}

TEST_F(PlayTest, TheTutorialContinuesAfterTheBackKeyAtEachStep) {
    TestGame& game = start({.isNewPlayer = true});
    TutorialBot player(game);
    std::set<std::string> left;
    player.onStep = [&](const std::string& step) {
        // insert() tells whether the text is new. The back key is pressed once for each
        // explanation, or the bot might never get past one that comes back.
        if (step != "GuideView/window" || !left.insert(game.text("GuideView/desc")).second) return;
        game.pressBack();
        game.run(1);
        // The back key may bring up a question; the answer is to cancel, so the game goes on.
        if (game.shows("MsgBoxView")) game.tap("MsgBoxView/double_cancelBtn");
    };
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuckReason;
    // The back key on the result leads at once to the next explanation, which the bot closes without another onStep().
    EXPECT_EQ(left.size(), 7U);
}

// Ends at the moment when the main view is gone. The next login is chosen beforehand but still has
// to be carried out by the caller.
static bool switchAccount(TestGame& game, engine::SimulatedSdk::Login login) {
    engine::SimulatedSdk::choices().login = login;
    SDKManager::inst().SDKLogOut();
    return game.waitFor([&] { return !game.shows("MainView"); });
}

TEST_F(PlayTest, EachNewPlayerOnADeviceGetsTheTutorial) {
    TestGame& game = start({.isNewPlayer = true});
    TutorialBot player(game);
    // Stops in the middle of the tutorial, with an explanation open in the lobby, so the first
    // player leaves it unfinished.
    ASSERT_TRUE(player.playUntil([&] { return game.shows("BattleMainView") && game.shows("GuideView"); }))
        << player.stuckReason;
    // The bot's count goes on after the change, so the new player's first line is one more than
    // this.
    const int lines = player.lines;
    ASSERT_TRUE(switchAccount(game, engine::SimulatedSdk::Login::NewGuest));
    EXPECT_TRUE(player.playUntil([&] { return player.lines == lines + 1; })) << player.stuckReason;
}

// The server holds an early tutorial step for the player, as if later ones had never been stored.
TEST_F(PlayTest, AnExperiencedPlayerNeverRepeatsTheOpeningFight) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 500", "guide 1"});
    // The same guest logs in again, so the client has to take the step from the server and not
    // from what it remembers.
    ASSERT_TRUE(switchAccount(game, engine::SimulatedSdk::Login::Guest) && game.enterGame());
    // Gives a fight the time to open before the lobby is checked.
    game.run(3);
    EXPECT_TRUE(game.shows("BattleMainView"));
    EXPECT_FALSE(isFighting());
}

TEST_F(PlayTest, AWrongFirstLineShowsAHint) {
    TestGame& game = start({.isNewPlayer = true});
    game.enterGame();
    // Also tells whether a line was refused: the board then still waits for input.
    const auto canDraw = [] { return isFighting() && GamePlayController::inst().canInput; };
    const auto isTold = [] {
        return GamePlayController::inst().ui->mView->m_guidetip->text() == "Follow the hand: same start, same end.";
    };
    // The right line runs from 4_2 to 2_0. The first of these is the same line backwards, the
    // second lies elsewhere, and the last two begin rightly but end too early.
    for (const char* line : {"2_0,2_1,2_2,3_2,4_2", "3_0,4_0,4_1", "4_2,3_2", "4_2,3_2,2_2"}) {
        ASSERT_TRUE(game.waitFor(canDraw, 40));
        game.run(1);
        GamePlayController::inst().CheckSelfGuide("");
        game.drawLine(line);
        EXPECT_TRUE(canDraw() && game.waitFor(isTold, 4)) << line;
    }
    game.drawLine("4_2,3_2,2_2,2_1,2_0");
    // The right line is accepted, so the board takes no more input for now.
    EXPECT_FALSE(canDraw());
}

// Opens the tasks page, whose explanation appears the first time.
static bool openTasksWithExplanation(TestGame& game) {
    if (!game.enterGame()) return false;
    game.closePopups();
    return game.tap("MainView/botomlist/4") && game.waitFor("GuideView", 5);
}

// Takes a place in the coordinates of the user interface and scales it to pixels: at a scale of
// 1.5, (100, 200) becomes (150, 300). The touch goes to whatever lies there, while game.tap()
// names its widget.
static void sendTouch(std::initializer_list<engine::PointerEvent::Type> types, engine::Vec2 at) {
    for (const auto type : types) engine::Device::sendPointer({type, at * ui::Root::inst().scale()});
}

TEST_F(PlayTest, ATapBesideAnExplanationReachesTheButtonThere) {
    TestGame& game = start();
    ASSERT_TRUE(openTasksWithExplanation(game));
    const ui::Widget* fights = game.find("MainView/botomlist/2");
    ASSERT_NE(fights, nullptr);
    const engine::Vec2 at = fights->localToRoot(engine::Vec2{fights->width() / 2, fights->height() / 2});
    sendTouch({engine::PointerEvent::Down, engine::PointerEvent::Up}, at);
    // One tap must do both: close the explanation and open the page of the button.
    EXPECT_TRUE(game.waitFor([&] { return game.shows("BattleMainView") && !game.shows("GuideView"); }, 3));
}

TEST_F(PlayTest, ATapOnAnExplanationPressesNothingBelowIt) {
    TestGame& game = start();
    ASSERT_TRUE(openTasksWithExplanation(game));
    // A reference to the live list, so the check at the end sees a replaced task. The number below
    // is a copy and keeps the old one.
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    ASSERT_TRUE(game.waitFor([&] { return tasks.size() > 1; }, 5));
    const int changeable = tasks[1].taskId;  // The explanation covers the button that replaces this task.
    const ui::Widget* words = game.find("GuideView/n8");
    // A point near the right edge of the words and somewhat below their middle, where the covered
    // button lies.
    const engine::Vec2 at = words->localToRoot(engine::Vec2{words->width() * 0.95f, words->height() * 0.62f});
    sendTouch({engine::PointerEvent::Down, engine::PointerEvent::Up}, at);
    game.run(3);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_EQ(tasks[1].taskId, changeable);
}

// The player drags to scroll the list below the explanation.
TEST_F(PlayTest, ADragOverAnExplanationPressesNothingAtItsEnd) {
    TestGame& game = start();
    ASSERT_TRUE(openTasksWithExplanation(game));
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    ASSERT_TRUE(game.waitFor([&] { return !tasks.empty(); }, 5));
    const int first = tasks[0].taskId;
    const ui::Widget* change = game.find("TaskView/tasklist/0/refreshbtn");
    ASSERT_TRUE(change && change->onScreen());
    const engine::Vec2 end = change->localToRoot(engine::Vec2{change->width() / 2, change->height() / 2});
    // The finger goes down 60 to the left of the button and 300 above it, so that it is lifted
    // over the button after a real drag.
    sendTouch({engine::PointerEvent::Down}, end - engine::Vec2{60, 300});
    game.run(0.1);
    EXPECT_TRUE(game.shows("GuideView")) << "the tutorial must stay until the finger is lifted";
    sendTouch({engine::PointerEvent::Move, engine::PointerEvent::Up}, end);
    game.run(3);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_EQ(tasks[0].taskId, first);
}

// The player taps at random, draws other lines and presses the back key, and can still finish the tutorial.
TEST_F(PlayTest, RandomTapsNeverBlockTheTutorial) {
    TestGame& game = start({.isNewPlayer = true});
    TutorialBot player(game);
    // A fixed seed, so each run draws the same numbers.
    std::mt19937 chance(39);
    const auto tapAtRandomPlaces = [&] {
        // Gives a whole number from 0 to most - 1: for a width of 1080 the last column is 1079,
        // still on the screen.
        const auto upTo = [&](int most) {
            return static_cast<float>(std::uniform_int_distribution(0, most - 1)(chance));
        };
        for (int i = 0; i < 12; ++i) {
            const engine::Vec2 at{upTo(engine::Device::screenWidth()), upTo(engine::Device::screenHeight())};
            engine::Device::sendPointer({engine::PointerEvent::Down, at});
            game.run(0.05);
            engine::Device::sendPointer({engine::PointerEvent::Up, at});
            game.run(0.2);
        }
        // The back key is kept out of fights and is pressed only while an explanation is open.
        if (!isFighting() && game.shows("GuideView")) game.pressBack();
    };
    player.onStep = [&](const std::string& step) {
        // Random taps come just before the bot draws or closes an explanation, so it has to cope
        // with whatever they changed.
        if (step == "line" || step == "GuideView/window") tapAtRandomPlaces();
    };
    const auto searches = [&] { return game.shows("MatchingBattleView"); };
    // A tap on the fight tab or the back key leads back to the tutorial from any other window.
    constexpr int detours = 8;
    // playUntil() gives up when the bot finds nothing to do. The fight tab is tried first, and the
    // back key only if the tab can't be tapped.
    for (int i = 0; i < detours && !player.playUntil(searches); ++i)
        if (!game.tap("MainView/botomlist/2")) game.pressBack();
    EXPECT_TRUE(searches()) << player.stuckReason;
}

}  // namespace
