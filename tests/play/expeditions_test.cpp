// Expeditions: sending a team, collecting the reward, and doing each once despite network faults and restarts.
#include <algorithm>
#include <cstdlib>
#include <map>

#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/toolkit/scroll_pane.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// Counted in seconds, like the clock steps and the remaining times of the expeditions, so 7 *
// anHour is 25200.
constexpr int anHour = 3600;

// Counted on the server, which runs in the same process as the game.
struct ServerCounts {
    // Both grow by the amount the server reports, so a single report about three expeditions adds
    // 3.
    int sent = 0, collected = 0;
    std::map<int, int> returnTimes;  // by hero: the Unix second of the return
    // Stays empty as long as no rule is broken. A later fault overwrites an earlier one, so the
    // tests only compare it with an empty text.
    std::string fault;
};
ServerCounts serverCounts;

// Called with the server's goal progress. Collecting only adds to a counter. Sending also looks
// for the player's heroes who are away now and compares their return times with those remembered
// from earlier calls, which shows who has left since then.
void countGoal(server::Context& context, server::Player& player, server::Goal goal, int by) {
    if (goal == server::Goal::Expedition) serverCounts.collected += by;
    if (goal != server::Goal::ExpeditionSent) return;
    serverCounts.sent += by;
    const std::vector<int>& team = context.readBook<server::HeroBook>(player.id).team;
    int left = 0;
    for (const OneItem& item : context.readBook<server::ItemBook>(player.id).items) {
        // On the server this field holds the second of the return, not a duration. A value up to
        // the present second means that the hero is at home.
        if (item.expeditionRemainTime <= context.seconds()) continue;
        if (std::ranges::count(team, item.itemId) > 0)
            serverCounts.fault = "a hero is in the team and on an expedition";
        // A hero who never left gets 0 from the map, which counts as a return in the past. If the
        // remembered return is still ahead and the new one differs, the hero was sent again while
        // away. With 5000 remembered and the clock at 4000, finding 9000 is a fault; with the
        // clock at 6000 it is a new journey.
        int& until = serverCounts.returnTimes[item.itemId];
        if (until > context.seconds() && until != item.expeditionRemainTime) serverCounts.fault = "a hero left twice";
        // Must come before the next line, which makes the two times equal. Heroes still away on an
        // earlier expedition have an unchanged time and add nothing.
        left += until != item.expeditionRemainTime;
        until = item.expeditionRemainTime;
    }
    // Every expedition takes four of the player's own heroes, so a report of two expeditions must
    // come with eight new return times.
    if (left != 4 * by)
        serverCounts.fault = std::to_string(left) + " heroes left for " + std::to_string(by) + " expeditions";
}
const server::AtGoalProgress goalCounter{&countGoal};

// Steps shared by the tests. A failed ASSERT inside a helper leaves only that helper, so a test
// that must stop there too wraps the call in ASSERT_NO_FATAL_FAILURE.
class Expeditions : public PlayTest {
  protected:
    // Opens the expeditions page. The player owns `teams` teams besides the one that fights.
    void startGame(int teams = 1, const TestGame::Options& options = {}) {
        start(options);
        ASSERT_TRUE(game().enterGame());
        // Each row is a team of four, and `teams` may be at most 3, the number of rows. With one
        // team the player gets 20005 but not 20009, whom a later test borrows from a guild member.
        static constexpr int heroes[][4] = {
            {20005, 20007, 20011, 20020}, {20006, 20008, 20014, 20021}, {20009, 20004, 20019, 20022}};
        for (int team = 0; team < teams; ++team)
            for (const int hero : heroes[team])
                for (int level = 0; level < 5; ++level) game().runDebugCommands({"hero " + std::to_string(hero)});
        game().runDebugCommands({"cup 100"});
        openPage();
    }
    void openPage() {
        game().closePopups();
        TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
        ASSERT_TRUE(
            happensSoon([&] { return game().shows("TaskView/expeditionItemList") && !all().expedtionDatas.empty(); }));
        // Close the explanations of both tabs.
        for (int quiet = 0; quiet < 3; ++quiet) {
            // Ends after a run of checks without an explanation. If none appears, that is three
            // checks or 2.1 seconds. A tap sets the counter to 0 and the loop raises it to 1, so
            // two more quiet checks, 1.4 seconds, must follow the last tap.
            game().run(0.7);
            if (game().shows("GuideView") && game().tap("GuideView/window")) quiet = 0;
        }
        game().pressBack();  // closes the rules of expeditions
        game().run(1);
    }
    // Steps the clock by a second a frame, so that hours pass quickly.
    bool fastForwardUntil(const std::function<bool()>& condition, double seconds) {
        engine::Clock::stepByHand(1);
        const bool came = game().waitFor(condition, seconds);
        // Reached after a timeout as well, because waitFor then returns false. Without it the rest
        // of the test would go on at a second a frame, and short waits would be over after a frame
        // or so.
        engine::Clock::stepByHand(TestGame::frameTime);
        game().run(1);
        return came;
    }
    // Refers to the live data of the client, so a condition that calls this again in each frame
    // sees the changes as they arrive.
    static const ExpeditionModel& all() { return ExpeditionProxy::inst().data; }
    // Builds the path of a part of a list row: row(0, "startBtn") is
    // "TaskView/expeditionItemList/0/startBtn".
    std::string row(int place, const char* part) {
        return "TaskView/expeditionItemList/" + std::to_string(place) + "/" + part;
    }
    // A hidden badge gives an empty text, so comparing with "" checks that it is not shown.
    std::string badgeText() {
        return game().shows("TaskView/expeditionRedPoint") ? game().text("TaskView/expeditionRedPoint/count") : "";
    }
    // Chooses the first hero of each colour.
    void chooseTeam() {
        // Tapping a hero slot opens the window with the list of heroes. That window is still open
        // at the end, so that a test can either confirm the team with okBtn or go back.
        ASSERT_TRUE(game().tap("ExpeditionDispatchView/hero2"));
        ASSERT_TRUE(showsSoon("ExpeditionHeroView"));
        game().run(0.5);
        for (int colour = 0; colour < 4; ++colour)
            ASSERT_TRUE(game().tap("ExpeditionHeroView/heroList/" + std::to_string(colour)));
    }
};

static bool waitForExplanation(TestGame& game, const char* what) {
    // Looks for a part of the text only, and gives up after five seconds.
    return game.waitFor([&] { return game.text("GuideView/desc").find(what) != std::string::npos; }, 5);
}

// Opens the tasks page for the first time, with a rank that allows expeditions.
static void openTasksForTheFirstTime(TestGame& game) {
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 100"});
    game.run(5);
    // Whatever windows came up after entering lie above the main view and would take the tap on
    // its bottom list, so they are closed one by one.
    while (!uiWindowManager::inst().IsOnTop("MainView")) {
        game.pressBack();
        game.run(1);
    }
    ASSERT_TRUE(game.tap("MainView/botomlist/4"));
    ASSERT_TRUE(waitForExplanation(game, "Here are some small jobs"));
    ASSERT_TRUE(game.tap("GuideView/window"));
}

TEST_F(Expeditions, AreNotPointedOutAfterThePlayerHasOpenedTheirTab) {
    TestGame& game = start();
    ASSERT_NO_FATAL_FAILURE(openTasksForTheFirstTime(game));
    // The tab is tapped almost at once, before the explanation that starts with "Heroes who don't
    // fight" is dealt with. Having found the tab alone, the player must get the next explanation
    // directly.
    game.run(0.1);
    ASSERT_TRUE(game.tap("TaskView/expeditionLabel"));
    ASSERT_TRUE(game.waitFor("GuideView", 5));
    EXPECT_TRUE(waitForExplanation(game, "All the rules"))
        << "the tutorial must explain the rules, not where the tab is";
    // This tap lands on another part of the guide than its window. It must end the guide without
    // opening the help, whereas the next test taps the window and expects the help.
    ASSERT_TRUE(game.tap("GuideView/n4"));
    game.run(2);
    EXPECT_FALSE(game.shows("GuideView")) << "a tap anywhere must end the tutorial";
    EXPECT_FALSE(game.shows("ExpeditionHelpView"));
}

TEST_F(Expeditions, AreExplainedWhenTheirRankIsReached) {
    TestGame& game = start();
    ASSERT_NO_FATAL_FAILURE(openTasksForTheFirstTime(game));
    // The explanations must come in this order: first the one about heroes who don't fight, and
    // after a tap the one about the rules, by which time the list of expeditions is open.
    ASSERT_TRUE(waitForExplanation(game, "Heroes who don't fight"));
    game.run(1);
    ASSERT_TRUE(game.tap("GuideView/window"));
    ASSERT_TRUE(waitForExplanation(game, "All the rules"));
    EXPECT_TRUE(game.shows("TaskView/expeditionItemList"));
    game.run(1);
    ASSERT_TRUE(game.tap("GuideView/window"));
    game.run(2);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_TRUE(game.shows("ExpeditionHelpView"));
}

TEST_F(Expeditions, SendATeamAndBringItBack) {
    startGame();
    EXPECT_EQ(badgeText(), "1") << "only one team can go, although there are three expeditions";
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    ASSERT_TRUE(showsSoon("ExpeditionDispatchView"));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(chooseTeam());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    // The result is not checked, since the first tap may already have closed the window. What
    // matters is that the server counts one expedition at the end.
    game().tap("ExpeditionDispatchView/startBtn");  // a second, impatient tap
    ASSERT_TRUE(happensSoon([&] { return !game().shows("ExpeditionDispatchView"); }));
    game().run(1);
    EXPECT_EQ(all().dispatchCount, 1);
    EXPECT_EQ(badgeText(), "");
    const HeroRef hero = heroProxy::inst().GetHeroById(20005);
    EXPECT_EQ(hero->state, E_HeroState::ExpeditionDispatch);
    // The started expedition has moved from the first row to the end of the three, index 2, and
    // its heroes must show the same remaining time.
    EXPECT_EQ(hero->expeditionRemainTime, all().expedtionDatas[2]->remainTime);

    const int hours = all().expedtionDatas[2]->remainTime;
    // Despite its name, `hours` is used as a number of seconds. The extra 60 leave room for the
    // server's answer after the time has run out.
    ASSERT_TRUE(fastForwardUntil([] { return all().canRewardCount == 1; }, hours + 60));
    EXPECT_EQ(heroProxy::inst().GetHeroById(20005)->state, E_HeroState::None);
    // The badge adds the reward that waits and the team that can leave: 1 + 1.
    EXPECT_EQ(badgeText(), "2") << "the hero is back and could leave again";
    // The finished expedition is now in the first row, where the same button collects the reward.
    // The second tap must not collect it again.
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().tap(row(0, "startBtn"));
    ASSERT_TRUE(happensSoon([] { return all().canRewardCount == 0; }));
    game().run(2);
    // A collected expedition leaves the list and is not replaced, so two of the three remain.
    EXPECT_EQ(all().expedtionDatas.size(), 2u);
    EXPECT_EQ(serverCounts.sent, 1);
    EXPECT_EQ(serverCounts.collected, 1);
    EXPECT_EQ(serverCounts.fault, "");
}

TEST_F(Expeditions, CanBeSwappedUntilAllHaveStarted) {
    // Three teams of four are enough for all three expeditions, so that one quick dispatch can
    // leave none waiting. Only then must the button for new expeditions turn grey.
    startGame(3);
    const auto isGrey = [&] { return game().find("TaskView/refreshBtn")->greyed(); };
    EXPECT_FALSE(isGrey());
    ASSERT_TRUE(ExpeditionProxy::inst().GetQuickDispatchData());
    ExpeditionProxy::inst().QuickDispatchTask();
    ASSERT_TRUE(happensSoon([] { return all().dispatchCount > 0; }));
    ASSERT_EQ(all().notFightCount, 0);
    EXPECT_TRUE(isGrey());
}

TEST_F(Expeditions, KeepTheChosenTeamUntilItIsCancelledOrThePlayerLogsOut) {
    startGame();
    const auto open = [&] {
        ASSERT_TRUE(game().tap(row(0, "startBtn")));
        game().run(1);
    };
    const auto isTeamChosen = [] {
        // Nothing may be selected, and then there is no team to ask for.
        const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
        return expedition && expedition->dispatchHeroTeam->CheckTeamFull();
    };
    open();
    ASSERT_NO_FATAL_FAILURE(chooseTeam());
    // Going back, unlike okBtn, does not confirm the team, yet the chosen heroes must stay in
    // their slots.
    game().pressBack();
    game().run(0.5);
    ASSERT_FALSE(game().shows("ExpeditionHeroView"));
    EXPECT_EQ(game().text("ExpeditionDispatchView/hero1/name"), "Bramble")
        << "the shown hero must be the one who is sent";
    game().pressBack();
    game().run(0.5);
    ASSERT_FALSE(game().shows("ExpeditionDispatchView"));
    open();
    EXPECT_TRUE(isTeamChosen());
    // Here closeBtn cancels the team, while pressBack above only hid the window. Opening the same
    // row twice shows the difference.
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/closeBtn"));
    open();
    EXPECT_FALSE(isTeamChosen());
    // With no heroes chosen the window must stay open and the server must count nothing.
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    game().run(1);
    EXPECT_TRUE(game().shows("ExpeditionDispatchView")) << "the server refused an expedition without heroes";
    EXPECT_EQ(serverCounts.sent, 0);

    game().pressBack();
    game().run(0.5);
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
    game().run(1);
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MainView"); }));
    // Logging out must empty the client's list. The three expeditions that appear after the next
    // login therefore come from the server again.
    EXPECT_TRUE(all().expedtionDatas.empty());
    ASSERT_TRUE(game().enterGame());
    EXPECT_TRUE(happensSoon([] { return all().expedtionDatas.size() == 3; }));
}

TEST_F(Expeditions, AreReplacedWhileTheirWindowIsOpen) {
    startGame(2);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(chooseTeam());
    // Makes sure that an expedition is selected before the list is replaced. Otherwise the checks
    // below would pass without testing anything.
    ASSERT_TRUE(ExpeditionProxy::inst().GetCurrSelectExpeditionData());
    game().runDebugCommands({"expeditions 10"});  // gives expeditions with more stars, so none of the old ones is left
    ASSERT_TRUE(happensSoon([&] { return !game().shows("ExpeditionHeroView"); }));
    EXPECT_FALSE(game().shows("ExpeditionDispatchView")) << "the team must not be sent on a new expedition";
    game().run(1);
    EXPECT_TRUE(ExpeditionProxy::inst().ReadyToLeave().empty()) << "the chosen heroes must stay at home";
    EXPECT_EQ(serverCounts.sent, 0);

    // Expeditions are also replaced after some hours, while the page is open.
    game().runDebugCommands({"time " + std::to_string(all().remainTime - 20)});
    // The client learns of the jump in time by asking again. Only after it shows at most 20
    // seconds can a value above seven hours be a sign of the new list.
    ExpeditionProxy::inst().ExpeditionDataRqst();
    ASSERT_TRUE(game().waitFor([] { return all().remainTime <= 20; }));
    ASSERT_TRUE(game().waitFor([] { return all().remainTime > 7 * anHour; }));
    EXPECT_TRUE(game().tap(row(0, "startBtn")));
    EXPECT_TRUE(game().shows("ExpeditionDispatchView"));
}

TEST_F(Expeditions, KeepTheirScrollPositionWhenTheyAreUpdated) {
    startGame(2);
    game().runDebugCommands({"expeditions 10"});
    // The list must be longer than its window, or there would be nothing to scroll. The check for
    // a position above 100 further down confirms it.
    ASSERT_TRUE(happensSoon([] { return all().expedtionDatas.size() > 5; }));
    game().run(1);
    engine::ui::ScrollPane& list = *game().find("TaskView/expeditionItemList")->scrollPane();
    list.scrollBottom();
    game().run(0.5);
    const float place = list.position().y;
    ASSERT_GT(place, 100);
    // Keeps hold of the first entry. The reply has arrived once another object stands in its
    // place, even if it describes the same expedition.
    const ExpeditionRef before = all().expedtionDatas[0];
    ExpeditionProxy::inst().ExpeditionDataRqst();
    ASSERT_TRUE(happensSoon([&] { return all().expedtionDatas[0] != before; }));
    game().run(1);
    EXPECT_EQ(list.position().y, place);

    // Exchanging brings other expeditions, so here the kept position would be wrong and the list
    // must return to 0.
    ExpeditionSys::inst().ExchangeErrands();
    EXPECT_TRUE(happensSoon([&] { return list.position().y == 0; }))
        << "the list must show the new expeditions from the top";
}

TEST_F(Expeditions, CanTakeAHeroOfAGuildMember) {
    startGame();
    TestClient other(game().server(), "a friend");
    // "band 0" is run for both players, which puts them in the same guild. The friend gets 20009,
    // a hero whom the player's single team does not include.
    for (const char* command : {"band 0", "hero 20009", "hero 20009", "hero 20009"}) other.runDebugCommand(command);
    game().runDebugCommands({"band 0"});
    // The debug command changed the guild on the server, so the client fetches its user data again
    // before the window for helpers is opened.
    gameDataPorx::inst().SendGetUserDataRsst();
    game().run(1);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(chooseTeam());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/assistBtn"));
    ASSERT_TRUE(showsSoon("ExpeditionAssistView/assistPlayerList/0"));
    game().run(0.5);
    EXPECT_EQ(game().text("ExpeditionAssistView/assistPlayerList/0/hero1/name"), "Nettle");
    // Sets only the client's copy to its last second. A value above 1 afterwards can only come
    // from a fresh answer of the server.
    ExpeditionProxy::inst().data.guildAssistRemainTime = 1;
    NetManager::inst().CatchUpHandler.raise();  // as at midnight
    EXPECT_TRUE(happensSoon([] { return all().guildAssistRemainTime > 1; })) << "a new day must renew the helpers";
    game().run(0.5);
    // Goes through every kind of choice: take hero2, change to hero1, remove hero1 and take hero1
    // again. The helper must be hero1 in the end.
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero2"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1")) << "a second tap must remove the helper";
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().shows("ExpeditionDispatchView/assistHeroBtn"));
    EXPECT_EQ(ExpeditionProxy::inst().GetCurrSelectExpeditionData()->guildAssistHero->ID, 20009);
    // The text is kept to compare the two windows, which must show the same power for the same
    // team and helper.
    const std::string power = game().text("ExpeditionDispatchView/targetTeamPowerTxt");
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/hero2"));
    ASSERT_TRUE(showsSoon("ExpeditionHeroView"));
    game().run(0.5);
    EXPECT_EQ(game().text("ExpeditionHeroView/targetTeamPowerTxt"), power)
        << "the team's power must include the helper";
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("ExpeditionDispatchView"); }));
    EXPECT_EQ(all().guildAssistCount, 1);
    // The helper comes on top of the four own heroes. countGoal would report a fault if the helper
    // took the place of one of them.
    EXPECT_EQ(serverCounts.fault, "") << "the server must accept the helper";
}

class ExpeditionsWithReplyFaults : public Expeditions, public testing::WithParamInterface<ReplyFault> {};

TEST_P(ExpeditionsWithReplyFaults, StartAndPayOnce) {
    startGame();
    // Limits the faults to one command, so that all other requests are answered normally and a
    // failure points to the request being tested. The parameter itself cannot be changed, hence
    // the copy.
    const auto injectFaultsInto = [&](int command) {
        server::InjectedFaults faults = GetParam().faults;
        faults.command = command;
        game().server().injectFaults(faults);
    };
    injectFaultsInto(CG_Expedition_Dispatch_Rqst::wCmd);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(chooseTeam());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    game().run(GetParam().seconds);
    // The faults end here, and the client gets up to 60 seconds to find out by itself that the
    // expedition has started.
    game().server().injectFaults({});
    ASSERT_TRUE(game().waitFor([] { return all().dispatchCount == 1; }, 60));
    game().run(1);
    EXPECT_FALSE(game().shows("ExpeditionDispatchView"));
    game().runDebugCommands({"home 1"});
    ASSERT_TRUE(happensSoon([] { return all().canRewardCount == 1; }));

    // Read before collecting, because the expedition then leaves the list.
    const int item = all().expedtionDatas[0]->itemId, count = all().expedtionDatas[0]->count;
    const int gold = gameDataPorx::inst()._data.coin;
    injectFaultsInto(CG_Expedition_Reward_Rqst::wCmd);
    game().run(1);
    ASSERT_TRUE(game().tap("TaskView/quickCliamBtn"));
    game().run(GetParam().seconds);
    game().server().injectFaults({});
    ASSERT_TRUE(game().waitFor([] { return all().canRewardCount == 0; }, 60));
    game().run(2);
    // Item 2 is paid into the coins. With 100 coins and a reward of 50, the result must be 150 for
    // item 2 and 100 for any other item.
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + (item == 2 ? count : 0));
    EXPECT_EQ(serverCounts.sent, 1);
    EXPECT_EQ(serverCounts.collected, 1);
    EXPECT_EQ(serverCounts.fault, "");
}

INSTANTIATE_TEST_SUITE_P(Replies, ExpeditionsWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(Expeditions, ContinueAfterTheGameIsKilled) {
    // All three runs of the game use this folder, which is the only thing that carries the state
    // from one process to the next.
    const std::string kept = folder();
    // The game is killed before the reply that confirms the start.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        startGame(1, {.folder = kept});
        // With a share of 1, every reply to the dispatch is lost, although the server carries out
        // the request.
        game().server().injectFaults({.dropShare = 1, .command = CG_Expedition_Dispatch_Rqst::wCmd});
        game().tap(row(0, "startBtn"));
        game().run(1);
        chooseTeam();
        game().tap("ExpeditionHeroView/okBtn");
        game().run(0.5);
        game().tap("ExpeditionDispatchView/startBtn");
        game().run(0.5);
        // The results are returned as one value, since the checks and counters of the other
        // process stay in that process. The server must have sent the team while the client does
        // not know it yet.
        return serverCounts.sent == 1 && all().dispatchCount == 0;
    }));
    const auto isAway = [] { return heroProxy::inst().GetHeroById(20005)->state == E_HeroState::ExpeditionDispatch; };
    // The game is killed again before the reply that brings the reward.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame& game = start({.folder = kept});
        const bool knows = game.enterGame() && game.waitFor([] { return all().dispatchCount == 1; }, 15) && isAway();
        game.runDebugCommands({"home 1"});
        game.waitFor([] { return all().canRewardCount == 1; }, 15);
        game.server().injectFaults({.dropShare = 1, .command = CG_Expedition_Reward_Rqst::wCmd});
        ExpeditionSys::inst().CollectAll();
        game.run(0.5);
        // The team was away at first and is home now. The server has paid, but the client still
        // shows the reward because the reply was lost.
        return knows && !isAway() && serverCounts.collected == 1 && all().canRewardCount == 1;
    }));
    TestGame& game = start({.folder = kept});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor([] { return all().expedtionDatas.size() == 2; }, 15))
        << "the reward must have been collected";
    EXPECT_EQ(all().notFightCount, 2);
    // Asks for the reward once more after a restart of the server. This process counts from zero,
    // so the collection in the earlier process is not included and the number must stay 0.
    game.restartServer();
    ExpeditionProxy::inst().ExpeditionRewardRqst(-1);
    game.run(2);
    EXPECT_EQ(serverCounts.collected, 0);
}

// Replies get lost, repeated and damaged. HALFBOARD_DAYS=10 plays ten days.
TEST_F(Expeditions, PayCorrectlyForDaysOverABadNetwork) {
    const char* setting = std::getenv("HALFBOARD_DAYS");
    // The default of a sixth of a day is four hours, which makes two rounds of the loop, at 0 and
    // 2 hours. Ten days make 120 rounds. A text that is no number gives 0 and skips the loop.
    const double days = setting ? std::atof(setting) : 1 / 6.;
    startGame(3, {.seed = 1});
    game().runDebugCommands({"expeditions 5"});
    // Switched on after the setup, so that the heroes and the first list arrive undisturbed.
    game().server().injectFaults({.delayShare = 0.05,
                                  .delaySeconds = 0.3,
                                  .dropShare = 0.1,
                                  .httpErrorShare = 0.03,
                                  .emptyShare = 0.03,
                                  .repeatShare = 0.2,
                                  .cutShare = 0.03,
                                  .garbleShare = 0.05});
    std::map<int, int> got;  // collected items, by id
    // Tells whether an expedition is still in the present list and has been started, whether it is
    // under way or finished.
    const auto isOut = [](int id) {
        return std::ranges::any_of(all().expedtionDatas, [id](const ExpeditionRef& one) {
            return one->id == id && one->state != EExpeditionState::NotFight;
        });
    };
    const int gold = gameDataPorx::inst()._data.coin, gems = gameDataPorx::inst()._data.gems;
    for (int hours = 0; hours < 24 * days; hours += 2) {
        MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
        fastForwardUntil([] { return false; }, 2 * anHour);
        TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
        game().run(1);
        if (all().canRewardCount > 0 && game().shows("TaskView/quickCliamBtn")) {
            // Holds on to the old entries, whose rewards could not be looked up once they have
            // left the list.
            const std::vector<ExpeditionRef> before = all().expedtionDatas;
            game().tap("TaskView/quickCliamBtn");
            ASSERT_TRUE(game().waitFor([] { return all().canRewardCount == 0; }, 300)) << hours;
            game().run(1);
            // Another expedition may have ended just then. Count only those that have left the list.
            for (const ExpeditionRef& one : before)
                if (one->state != EExpeditionState::NotFight && !isOut(one->id)) got[one->itemId] += one->count;
        }
        game().run(1);
        // Without a badge no team can leave, and the quick dispatch would have nothing to offer.
        if (ExpeditionProxy::inst().RedPoint() == 0) continue;
        ASSERT_TRUE(game().tap("TaskView/quickDispatchBtn"));
        ASSERT_TRUE(showsSoon("ExpeditionQuickDispatchView")) << hours;
        game().run(0.5);
        game().tap("ExpeditionQuickDispatchView/okBtn");
        ASSERT_TRUE(game().waitFor([&] { return !game().shows("ExpeditionQuickDispatchView"); }, 300)) << hours;
        // Checked in every round so that the test stops at the first fault and names the hour.
        ASSERT_EQ(serverCounts.fault, "") << hours;
    }
    game().server().injectFaults({});
    game().run(20);
    // Every expedition sent must be collected, still under way or waiting with its reward. A lost
    // or doubled one breaks the sum.
    EXPECT_EQ(serverCounts.sent, serverCounts.collected + all().dispatchCount + all().canRewardCount);
    // Guards against a run in which hardly anything happened: at least 1 for the default of four
    // hours, and 60 for ten days.
    EXPECT_GE(serverCounts.sent, 6 * days);
    // Items 2 and 3 are the coins and the gems. An item that was never collected counts as 0.
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + got[2]);
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems + got[3]);
    std::printf("%g days: %d sent, %d collected\n", days, serverCounts.sent, serverCounts.collected);
}

}  // namespace
