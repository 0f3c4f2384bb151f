// The first minutes of a new player, from the icon on.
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
#include "tests/play/newcomer.h"
#include "tests/play/play_test.h"

namespace {

bool isFighting() {
    return GamePlayController::isInBattle;
}

// The parameter is the language in which the game is played.
class Newcomers : public PlayTest, public testing::WithParamInterface<const char*> {};

// The player does only what the game shows him, so a step that isn't explained leaves him stuck
// and the test fails with `player.stuck`.
TEST_P(Newcomers, DoOnlyWhatTheyAreShownAndReachTheirSecondRival) {
    Practice& game = start({.language = GetParam(), .opening = true});
    Newcomer player(game);
    ASSERT_TRUE(player.playUntil([&] { return player.lines == 1; })) << player.stuck;
    EXPECT_LE(player.taps, 3) << "from the icon to the first line";
    for (int rival = 1; rival <= 2; ++rival) {
        ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuck;
        ASSERT_TRUE(player.playUntil(isFighting)) << player.stuck;
        // The first fight must be over before the next search. The second needn't be played: that
        // it starts is enough.
        if (rival == 1) {
            ASSERT_TRUE(player.playUntil([] { return !isFighting(); })) << player.stuck;
        }
    }
    EXPECT_EQ(GuideSys::inst().m_CurGuideIndex, 34);
}

// The language is also the name of the case, so it must consist of letters, digits and underscores
// only, as GoogleTest demands.
INSTANTIATE_TEST_SUITE_P(Languages, Newcomers, testing::Values("English", "ChineseSimplified", "ChineseTraditional"),
                         [](const auto& info) { return std::string(info.param); });

// The game is killed while a step is on the screen, one step later each time.
TEST_F(PlayTest, WhoStopsAtEachStepGoesOnThere) {
    // All runs use this one folder, so each goes on from what the killed one before it had stored.
    const std::string kept = folder();
    // In the order in which the steps come up, which isn't that of their numbers: 33 follows 36.
    for (const int next : {29, 30, 31, 32, 35, 36, 33}) {
        // Here _exit(0) stands for the kill: it ends the run at once, without destructors, and
        // counts as success. If the player gets as far as the search, the expected step never came
        // up, and `return false` reports that.
        ASSERT_TRUE(Practice::earlier([&] {
            Practice game({.folder = kept, .opening = true});
            Newcomer player(game);
            player.onStep = [&](const std::string& step) {
                if (step == "GuideView/window" && GuideSys::inst().m_CurGuideIndex == next) _exit(0);
            };
            player.playUntil([&] { return game.shows("MatchingBattleView"); });
            return false;
        })) << "the step before "
            << next;
    }
    // The last run isn't killed and must get from the last step to the search.
    Practice& game = start({.folder = kept, .opening = true});
    Newcomer player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuck;
    EXPECT_EQ(GuideSys::inst().m_CurGuideIndex, 34);
}

TEST_F(PlayTest, WhoStopsBeforeHisNewHeroJoinsIsLedBack) {
    const std::string kept = folder();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = kept, .opening = true});
        Newcomer player(game);
        player.onStep = [&](const std::string&) {
            // Index 33 alone isn't enough: the kill must come while the HeroInfoView is open.
            if (game.shows("HeroInfoView") && GuideSys::inst().m_CurGuideIndex == 33) _exit(0);
        };
        player.playUntil([&] { return game.shows("MatchingBattleView"); });
        return false;
    }));
    Practice& game = start({.folder = kept, .opening = true});
    Newcomer player(game);
    // Either view ends the wait. A player who is sent straight to the search then fails at the
    // next line, instead of being led on past the point in question.
    ASSERT_TRUE(player.playUntil([&] { return game.shows("HeroView") || game.shows("MatchingBattleView"); }));
    EXPECT_TRUE(game.shows("HeroView"));
}

// What the game asks for anew when the device wakes up changes nothing of what he is being shown.
TEST_F(PlayTest, WhoseDeviceSleepsAtEachStepIsToldEverythingOnce) {
    Practice& game = start({.opening = true});
    Newcomer player(game);
    std::vector<std::string> told;
    // Raises the catch-up at each step, as if the device had just woken, and lets a second pass so
    // that its consequences show before the player acts.
    player.onStep = [&](const std::string& step) {
        if (step == "GuideView/window") told.push_back(game.text("GuideView/desc"));
        NetManager::inst().CatchUpHandler.raise();
        game.run(1);
    };
    const auto searches = [&] { return game.shows("MatchingBattleView"); };
    // The limits of 4 lines and 40 taps end the run if the guide goes round in circles. The next
    // line then tells this from a search that was reached.
    ASSERT_TRUE(player.playUntil([&] { return player.lines > 4 || player.taps > 40 || searches(); })) << player.stuck;
    EXPECT_TRUE(searches());
    EXPECT_EQ(told.size(), 8U);
    // The set drops repeated texts, so it is smaller than the list if anything was told twice.
    EXPECT_EQ(std::set(told.begin(), told.end()).size(), told.size());
}

TEST_F(PlayTest, ANewcomerGetsOnOverABadNetwork) {
    // Set in the server's options instead of injected later, so that the faults are there from the
    // first login on.
    Practice& game = start({.opening = true, .server = [](server::Options& options) {
                                options.misbehaviour = {.dropShare = 0.25, .repeatShare = 0.2, .seed = 5};
                            }});
    Newcomer player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuck;
}

TEST_F(PlayTest, TheBackKeyAtEachStepLosesNobody) {
    Practice& game = start({.opening = true});
    Newcomer player(game);
    std::set<std::string> left;
    player.onStep = [&](const std::string& step) {
        // Goes back only once for each text. A step that is shown again after the back key is then
        // simply followed; otherwise the player would go back from it without end.
        if (step != "GuideView/window" || !left.insert(game.text("GuideView/desc")).second) return;
        game.back();
        game.run(1);
        // The back key may bring up a question; he cancels it and stays in the game.
        if (game.shows("MsgBoxView")) game.tap("MsgBoxView/double_cancelBtn");
    };
    ASSERT_TRUE(player.playUntil([&] { return game.shows("MatchingBattleView"); })) << player.stuck;
    // On the result it leads to the chest at once, which he opens in the same breath.
    EXPECT_EQ(left.size(), 7U);
}

// The login must be chosen before the logout, because that leads to the next login. True when the
// old account's MainView has gone.
static bool changeAccount(Practice& game, engine::NativeSdk::Login login) {
    engine::NativeSdk::choices().login = login;
    SDKManager::inst().SDKLogOut();
    return game.waitFor([&] { return !game.shows("MainView"); });
}

TEST_F(PlayTest, EachNewPlayerOfADeviceIsShownTheWay) {
    Practice& game = start({.opening = true});
    Newcomer player(game);
    ASSERT_TRUE(player.playUntil([&] { return game.shows("BattleMainView") && game.shows("GuideView"); }))
        << player.stuck;
    // The same Newcomer plays on for the second account, so his lines are counted from here. One
    // more line means that the new player, too, was led into a fight.
    const int lines = player.lines;
    ASSERT_TRUE(changeAccount(game, engine::NativeSdk::Login::NewGuest));
    EXPECT_TRUE(player.playUntil([&] { return player.lines == lines + 1; })) << player.stuck;
}

// What the guide stored never arrived.
TEST_F(PlayTest, AnExperiencedPlayerNeverFightsTheOpeningAgain) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    // Cups of an experienced player, but a guide that is back near its start.
    game.debug({"cup 500", "guide 1"});
    ASSERT_TRUE(changeAccount(game, engine::NativeSdk::Login::Guest) && game.enterGame());
    // Gives a wrongly started opening the time to appear; checked at once, the expectations below
    // could pass too early.
    game.run(3);
    EXPECT_TRUE(game.shows("BattleMainView"));
    EXPECT_FALSE(isFighting());
}

TEST_F(PlayTest, WhoDrawsAnotherLineThanTheFirstOneReadsWhatToDo) {
    Practice& game = start({.opening = true});
    game.enterGame();
    const auto mayDraw = [] { return isFighting() && GamePlayController::inst().canInput; };
    const auto isTold = [] {
        return GamePlayController::inst().ui->mView->m_guidetip->text() ==
               "Draw it like the hand: same start, same end.";
    };
    // The line that is shown is 4_2,3_2,2_2,2_1,2_0, drawn at the end of this test. The first one
    // here is the same line backwards, the second lies elsewhere, and the last two break off too
    // early.
    for (const char* line : {"2_0,2_1,2_2,3_2,4_2", "3_0,4_0,4_1", "4_2,3_2", "4_2,3_2,2_2"}) {
        ASSERT_TRUE(game.waitFor(mayDraw, 40));
        game.run(1);
        GamePlayController::inst().CheckSelfGuide("");
        game.draw(line);
        // A wrong line must not use up his turn: he may draw at once, and the tip follows within 4
        // seconds.
        EXPECT_TRUE(mayDraw() && game.waitFor(isTold, 4)) << line;
    }
    game.draw("4_2,3_2,2_2,2_1,2_0");
    // The right line is accepted, which ends the input at once.
    EXPECT_FALSE(mayDraw());
}

// On the page of tasks for the first time.
static bool isToldOfTasks(Practice& game) {
    // The tests with raw touches start here. True when the tab is open and the explanation lies
    // over it.
    if (!game.enterGame()) return false;
    game.settle();
    return game.tap("MainView/botomlist/4") && game.waitFor([&] { return game.shows("GuideView"); }, 5);
}

// Takes a place in the units of the root widget, while the device expects pixels of the screen,
// hence the scale. The events follow each other without a frame in between.
static void touch(std::initializer_list<engine::PointerEvent::Type> types, engine::Vec2 at) {
    for (const auto type : types) engine::Device::sendPointer({type, at * ui::Root::inst().scale()});
}

TEST_F(PlayTest, ATapBesideAnExplanationDoesWhatItIsMeantFor) {
    Practice& game = start();
    ASSERT_TRUE(isToldOfTasks(game));
    const ui::Widget* fights = game.find("MainView/botomlist/2");
    ASSERT_NE(fights, nullptr);
    // Touches the middle of the tab by its place on the screen, so that the explanation gets the
    // touch first, as it would from a real finger.
    const engine::Vec2 at = fights->localToRoot(engine::Vec2{fights->width() / 2, fights->height() / 2});
    touch({engine::PointerEvent::Down, engine::PointerEvent::Up}, at);
    EXPECT_TRUE(game.waitFor([&] { return game.shows("BattleMainView") && !game.shows("GuideView"); }, 3));
}

TEST_F(PlayTest, ATapOnAnExplanationsWordsPressesNothingBelowThem) {
    Practice& game = start();
    ASSERT_TRUE(isToldOfTasks(game));
    // A reference into the proxy's data, so that the comparison at the end sees a task that has
    // been exchanged meanwhile.
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    ASSERT_TRUE(game.waitFor([&] { return tasks.size() > 1; }, 5));
    const int changeable = tasks[1].taskId;  // by a button that the words cover
    const ui::Widget* words = game.find("GuideView/n8");
    // A point near the right edge and a little below the middle of the words, where the button
    // lies under them.
    const engine::Vec2 at = words->localToRoot(engine::Vec2{words->width() * 0.95f, words->height() * 0.62f});
    touch({engine::PointerEvent::Down, engine::PointerEvent::Up}, at);
    game.run(3);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_EQ(tasks[1].taskId, changeable);
}

// He doesn't read, and wants to see more of the list.
TEST_F(PlayTest, AStrokeOverAnExplanationPressesNothingAtItsEnd) {
    Practice& game = start();
    ASSERT_TRUE(isToldOfTasks(game));
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    ASSERT_TRUE(game.waitFor([&] { return !tasks.empty(); }, 5));
    const int first = tasks[0].taskId;
    const ui::Widget* change = game.find("TaskView/tasklist/0/refreshbtn");
    ASSERT_TRUE(change && change->onScreen());
    const engine::Vec2 end = change->localToRoot(engine::Vec2{change->width() / 2, change->height() / 2});
    // Starts 60 units to the left of the button and 300 above it, so that only the end of the
    // stroke lies on the button.
    touch({engine::PointerEvent::Down}, end - engine::Vec2{60, 300});
    game.run(0.1);
    EXPECT_TRUE(game.shows("GuideView")) << "until the finger is up";
    touch({engine::PointerEvent::Move, engine::PointerEvent::Up}, end);
    // Long enough for the reply to a wrongly pressed button to exchange the task.
    game.run(3);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_EQ(tasks[0].taskId, first);
}

// He taps beside what he is shown, draws lines of his own, presses the back key: nothing holds him.
TEST_F(PlayTest, WhoTapsEverywhereElseIsNeverLockedIn) {
    Practice& game = start({.opening = true});
    Newcomer player(game);
    // The fixed seed gives the same places in each run.
    std::mt19937 chance(39);
    const auto anywhere = [&] {
        const auto upTo = [&](int most) {
            // The distribution includes its upper end, and the last pixel is at `most` - 1.
            return static_cast<float>(std::uniform_int_distribution(0, most - 1)(chance));
        };
        for (int i = 0; i < 12; ++i) {
            const engine::Vec2 at{upTo(engine::Device::screenWidth()), upTo(engine::Device::screenHeight())};
            engine::Device::sendPointer({engine::PointerEvent::Down, at});
            game.run(0.05);
            engine::Device::sendPointer({engine::PointerEvent::Up, at});
            game.run(0.2);
        }
        // In a fight he only taps; the back key is for the explanations outside.
        if (!isFighting() && game.shows("GuideView")) game.back();
    };
    player.onStep = [&](const std::string& step) {
        if (step == "line" || step == "GuideView/window") anywhere();
    };
    const auto searches = [&] { return game.shows("MatchingBattleView"); };
    // Wherever that leads him, one tap or the back key leads home.
    constexpr int detours = 8;
    // Each time he gets stuck, he taps the tab of the fights or, if that can't be tapped, presses
    // the back key, and follows the guide again. The loop ends as soon as the search is reached.
    for (int i = 0; i < detours && !player.playUntil(searches); ++i)
        if (!game.tap("MainView/botomlist/2")) game.back();
    EXPECT_TRUE(searches()) << player.stuck;
}

}  // namespace
