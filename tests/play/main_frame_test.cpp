// The main frame: its tabs, their pages and their badges.
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "tests/play/play_test.h"

namespace {

using Tab = E_MainViewRelevanceView;

class MainFrame : public PlayTest {
  protected:
    // EXPECT instead of ASSERT, because a fatal assertion can only stand in a function that
    // returns void, and this one returns the game.
    TestGame& enter() {
        TestGame& game = start();
        EXPECT_TRUE(game.enterGame());
        game.run(1);
        return game;
    }
    static std::string button(Tab tab) { return "MainView/botomlist/" + std::to_string(static_cast<int>(tab)); }

    // Checks the three things that must agree: the selected button, the one page that shows, and
    // its position. The half second first lets a sliding page arrive.
    static void expectPage(TestGame& game, Tab tab, const char* page) {
        game.run(0.5);
        const MainView* frame = uiWindowManager::inst().Showing<MainView>();
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->mContentPane()->m_mianbottomCon->selectedIndex(), static_cast<int>(tab))
            << "the button of the tab must be selected";
        // Compares in both directions: the wanted page must show and the other four must not, so
        // two pages on top of each other fail too.
        for (const char* one : {"BattleMainView", "HeroView", "GuildLockView", "GuildView", "GuildHallView"})
            EXPECT_EQ(game.shows(one), std::string(one) == page) << one << " at tab " << static_cast<int>(tab);
        const ui::Widget* shown = game.find(page);
        ASSERT_TRUE(shown);
        EXPECT_FLOAT_EQ(shown->localToRoot(engine::Vec2{}).x, 0) << "the page must stand at the left edge";
    }
    // Stands in for a fight without playing one: it sets the kind of match and the flag, and hides
    // the windows as a board would. CloseGameOver then has to bring the right page back.
    static void enterFight(EMatchType type) {
        PvpDataProxy::inst().m_matchType = type;
        BattleMainSys::inst().m_IsInbattle = true;
        uiWindowManager::inst().HideAllWindow(false);
    }
};

TEST_F(MainFrame, ShowsThePageOfItsTabAfterEveryFight) {
    TestGame& game = enter();
    // The kind of fight decides where the player lands, not just the tab he left: a Mirror fight
    // begun at TASK ends at BATTLE_MAIN, and a HeroTrial from there ends at HERO. A new player has
    // no guild rank yet, so UNION shows GuildLockView.
    constexpr struct {
        Tab from;
        EMatchType fight;
        Tab to;
        const char* page;
    } fights[] = {
        {Tab::HERO, EMatchType::Fight, Tab::BATTLE_MAIN, "BattleMainView"},  // a fight that continued after a restart
        {Tab::BATTLE_MAIN, EMatchType::HeroTrial, Tab::HERO, "HeroView"},
        {Tab::TASK, EMatchType::Mirror, Tab::BATTLE_MAIN, "BattleMainView"},
        {Tab::HERO, EMatchType::Training, Tab::HERO, "HeroView"},
        {Tab::SHOP, EMatchType::GuildTeamBattle, Tab::UNION, "GuildLockView"}};
    for (const auto& [from, fight, to, page] : fights) {
        MainView::Open(from);
        game.run(0.1);  // the page still slides in
        enterFight(fight);
        game.run(0.5);
        BattleMainSys::inst().CloseGameOver(true, false);
        expectPage(game, to, page);
        // A second call must change nothing, neither the tab nor the page.
        BattleMainSys::inst().CloseGameOver(true, false);  // the button of the result calls it again
        expectPage(game, to, page);
    }
    // After all fights, the tabs must still answer to a finger and not only to code.
    ASSERT_TRUE(game.tap(button(Tab::HERO)));
    expectPage(game, Tab::HERO, "HeroView");
}

TEST_F(MainFrame, ShowsTheGuildPageOfThePlayersRank) {
    TestGame& game = enter();
    gameData& player = gameDataPorx::inst()._data;
    ASSERT_TRUE(game.tap(button(Tab::UNION)));
    expectPage(game, Tab::UNION, "GuildLockView");
    // The rank is changed in the client's data alone, and the signal tells the views. The page
    // must be exchanged while its tab is open, without another tap.
    player.rank = 4;
    gameDataPorx::inst().changed.raise();
    expectPage(game, Tab::UNION, "GuildView");
    ASSERT_TRUE(game.tap(button(Tab::BATTLE_MAIN)));
    expectPage(game, Tab::BATTLE_MAIN, "BattleMainView");
}

// Back works from the top down: first it closes the window above, then it returns to the fight
// page, and only there does it ask about leaving.
TEST_F(MainFrame, IsLeftByTheBackKeyOnlyOnTheFightPage) {
    TestGame& game = enter();
    ASSERT_TRUE(game.tap(button(Tab::HERO)));
    game.run(0.5);
    BattleMainSys::inst().ShowSettingView();
    game.run(0.5);
    game.pressBack();
    game.run(0.5);
    EXPECT_FALSE(game.shows("SettingView"));
    expectPage(game, Tab::HERO, "HeroView");
    game.pressBack();
    expectPage(game, Tab::BATTLE_MAIN, "BattleMainView");
    // False means that no listener took the key, so it is left to the game itself.
    EXPECT_FALSE(EventCtrl::inst().TriggerLast(GameEventType::EVENT_CLICK_ESCAPE)) << "the next press leaves the game";
    game.pressBack();
    game.run(0.5);
    EXPECT_TRUE(game.shows("MsgBoxView/double_cancelBtn")) << "the game must ask before it ends";
}

TEST_F(MainFrame, KeepsItsBadgesThroughAFight) {
    TestGame& game = enter();
    // The flag follows from the number, so 0 hides the badge and does not show a zero.
    const auto sendBadge = [](MainUIType tab, int number) {
        EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, tab, number > 0, number);
    };
    const std::string badge = button(Tab::UNION) + "/redPoint";
    sendBadge(MainUIType::Guild, 3);
    EXPECT_EQ(game.text(badge + "/count"), "3");
    // The news arrives while the windows are hidden, and must be seen on return. The badge goes
    // from 3 to hidden with 0, then comes back with 5.
    for (const int news : {0, 5}) {
        enterFight(EMatchType::Fight);
        sendBadge(MainUIType::Guild, news);
        BattleMainSys::inst().CloseGameOver(true, false);
        game.run(0.5);
        EXPECT_EQ(game.shows(badge), news > 0);
    }
    EXPECT_EQ(game.text(badge + "/count"), "5");
}

TEST_F(MainFrame, KeepsItsOffersAtTheEdgesOfAResizedWindow) {
    TestGame& game = enter();
    game.runDebugCommands({"cup 1600"});
    // The new cups may bring up windows, which have to go before the lobby can be checked.
    game.closePopups();
    for (const int width : {960, 540}) {
        engine::Device::setResolution(width, 960);
        game.run(0.1);
        ASSERT_TRUE(game.shows("BattleMainView/challengeItem"));
        // Compared with its place and not with a fixed number, as the edge depends on the width.
        EXPECT_EQ(game.find("BattleMainView/challengeItem")->x(), game.find("BattleMainView/offerPlace1")->x());
    }
}

TEST_F(MainFrame, ShowsHowManyHeroesCanLevelUp) {
    TestGame& game = enter();
    // Counts the heroes itself and compares this with the badge. A hidden badge is read as "0", so
    // no ready hero and no badge agree. The count is returned so that the steps can be compared
    // with each other.
    const auto expectTrueNumber = [&](const char* when) {
        game.run(1);
        const auto& heroes = heroProxy::inst().HeroData.heroes;
        const auto ready = std::ranges::count_if(heroes, [](const auto& one) { return one.second->CheckLevelUp(); });
        const std::string badge = button(Tab::HERO) + "/redPoint";
        EXPECT_EQ(game.shows(badge) ? game.text(badge + "/count") : "0", std::to_string(ready)) << when;
        return ready;
    };
    game.runDebugCommands({"coin 1000", "runes 50"});
    const auto before = expectTrueNumber("rich");
    // Without this, a badge that never shows would pass with 0 ready heroes.
    EXPECT_GT(before, 0);
    game.runDebugCommands({"hero 20006", "cards 20006"});
    EXPECT_GT(expectTrueNumber("with a new hero"), before);
    // Takes away exactly what the player has: with 1200 gold the command is "coin -1200".
    game.runDebugCommands({"coin -" + std::to_string(gameDataPorx::inst()._data.coin)});
    EXPECT_EQ(expectTrueNumber("without gold"), 0);
}

}  // namespace
