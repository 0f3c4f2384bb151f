/*
 * Shows the guild's team battle: its map, camps, choice of heroes, rankings and rewards. Nearly
 * all functions start from openTeamBattle, which makes sure that the player has a guild and that a
 * battle is running. Numbers and states that are hard to reach by playing are then written
 * straight into the data of GuildProxy, and changeBattle opens the view again to show them. From
 * there the functions tap their way to the window they want, with a wait wherever the next widget
 * has to appear first.
 */
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/list.h"
#include "tools/windows/windows.h"

// Shows the map of a team battle that is running. Moves the time forward to the next one if needed.
static void openTeamBattle(TestGame& game) {
    // Without a guild there is no team battle, so the player gets one first. A player who has one
    // keeps it.
    if (GuildProxy::inst().mData.guildId.empty()) {
        game.runDebugCommands({"guild 3"});
        game.run(1);
    }
    const auto openMap = [&] {
        GuildProxy::inst().GetGuild_TeamBattleDataRqst();
        // The last spot that this code uses stands for the whole map: once it is there, the map
        // can be tapped.
        game.waitFor("GuildTeamWorkView/spotsList/4", 5);
        game.run(0.5);
    };
    openMap();
    // Refers to the proxy's own data, so it is read after openMap has requested it.
    const GC_Guild_TeamBattleData_Rspd& battle = GuildProxy::inst().m_GuildTeamBattleData;
    if (battle.currentState == EGuildTeamBattleState::Fighting) return;
    // nextOpenTime is used as the seconds still to go, and the extra 60 land safely inside the
    // battle: with 3600 left the command is "time 3660".
    game.runDebugCommands({"time " + std::to_string(battle.nextOpenTime + 60)});  // so that it is open on any day
    game.closePopups();
    // The first map shows the state before the jump in time, so the data is requested and the map
    // opened again.
    openMap();
}

// Edits the client's data in place and opens the view again, because the one that is showing may
// have been drawn from the old values.
static void changeBattle(const std::function<void(GC_Guild_TeamBattleData_Rspd&)>& change) {
    change(GuildProxy::inst().m_GuildTeamBattleData);
    GuildSys::inst().OpenGuildTeamView();
}

static void showRunningBattle(TestGame& game) {
    openTeamBattle(game);
    // Fixes the progress, so that the map does not depend on what the server sends: one level
    // finished, the others at 62 and 35 percent. The states of those two levels stay as they came.
    changeBattle([](GC_Guild_TeamBattleData_Rspd& battle) {
        battle.guildBattleDifficulty = 2;
        battle.personPercent = 40;
        battle.level1.percent = 100;
        battle.level1.state = EGuildTeamBattleLevelState::Finished;
        battle.level2.percent = 62;
        battle.level3.percent = 35;
    });
}

static void showOpenCastle(TestGame& game) {
    // The command goes first, so that the data requested by openTeamBattle already contains its
    // effect.
    game.runDebugCommands({"camps 100"});
    openTeamBattle(game);
}

static std::function<void(TestGame&)> showBattleState(EGuildTeamBattleState state) {
    return [=](TestGame& game) {
        openTeamBattle(game);
        // Overwrites the state alone. Everything else still comes from the running battle.
        changeBattle([=](GC_Guild_TeamBattleData_Rspd& battle) { battle.currentState = state; });
    };
}

// Shows the guild page with badges for the battle's reward and the mine.
static void showGuildBadges(TestGame& game) {
    openTeamBattle(game);
    // These follow openTeamBattle because they need the guild and the battle that it provides.
    // 18000 seconds are 5 hours.
    for (const char* command : {"camps 100", "mine 1", "time 18000"}) game.runDebugCommands({command});
    game.run(1);
    game.closePopups();
    game.tap("MainView/botomlist/3");
    // Without this wait the loop below could miss a tutorial that has not opened yet. The loop
    // ends when the tutorial is gone or a tap fails.
    game.run(2);
    while (game.shows("GuideView") && game.tap("GuideView/window")) game.run(1);
    if (game.shows("GuildDonationView")) game.pressBack();  // where the tutorial ends
}

static void openCamp(TestGame& game) {
    showRunningBattle(game);
    game.tap("GuildTeamWorkView/spotsList/1");
    game.run(1);
}

static void chooseFighters(TestGame& game) {
    openCamp(game);
    game.tap("GuildTeamBattleView/hero1");
    game.run(1);
    // Gives the heroes different counts from 0 to 3: hero 20005 gets 20006 % 4 = 2 and hero 20007
    // gets 0. This has to happen after the list has opened and loaded.
    for (GuildTeamBattleHero& hero : GuildProxy::inst().m_GuildTeamHeroList.heroList)
        hero.fightCount = (hero.heroId + 1) % 4;
    // Picks the heroes out of the order of the list and leaves the choice unconfirmed, unlike
    // lineUpHeroes.
    game.tap("GuildTeamChooseHeroView/herolist/0");
    game.tap("GuildTeamChooseHeroView/herolist/2");
    game.tap("GuildTeamChooseHeroView/herolist/1");
    game.tap("GuildTeamChooseHeroView/herolist/3");
}

static void lineUpHeroes(TestGame& game) {
    openCamp(game);
    game.tap("GuildTeamBattleView/hero1");
    game.run(1);
    // Needs at least four heroes in the list, which the commands of the table below provide.
    for (const char* cell : {"0", "1", "2", "3"}) game.tap(std::string("GuildTeamChooseHeroView/herolist/") + cell);
    game.tap("GuildTeamChooseHeroView/sureBtn");
}

// Taps the widgets in the given order. The wait after each lets a window open before a widget
// inside it is tapped, as with rewardBtn and then guildBtn.
static std::function<void(TestGame&)> tapOnMap(std::vector<const char*> widgets) {
    return [=](TestGame& game) {
        openTeamBattle(game);
        for (const char* widget : widgets) {
            game.tap(widget);
            game.run(1);
        }
    };
}

static void showLongNames(TestGame& game) {
    // Opens the ranking first, because the lists changed below have to be loaded by then.
    tapOnMap({"GuildTeamWorkView/rankBtn"})(game);
    for (GuildTeamBattleGuildRankItem& one : GuildProxy::inst().m_GuildTeamRankData.rankList)
        one.guildName = std::string(16, 'W'), one.score = 45'678;
    for (GuildTeamBattlePersonRankItem& one : GuildProxy::inst().m_GuildTeamPersonRank.rankList)
        one.nickName = std::string(12, 'W'), one.isJoin = 1, one.score = 360;
    // The player's own guild and name are kept apart from the lists, so the loops above do not
    // reach them. The callers then tap a tab, which brings the changed data onto the screen.
    GuildProxy::inst().m_GuildTeamRankData.selfGuildName = std::string(16, 'W');
    GuildProxy::inst().m_GuildTeamPersonRank.selfInfo.nickName = std::string(12, 'W');
}

// Twelve commands for ten different heroes, as 20002 and 20003 are given twice.
static const FeatureWindows teamBattle(
    {"hero 20005", "hero 20006", "hero 20007", "hero 20012", "hero 20015", "hero 20017", "hero 20020", "hero 20023",
     "hero 20002", "hero 20002", "hero 20003", "hero 20003"},
    {
        {"team-battle", openTeamBattle},
        {"team-battle-middle", showRunningBattle},
        {"team-battle-camp", openCamp},
        {"team-battle-line-up", lineUpHeroes},
        {"team-battle-heroes", chooseFighters},
        {"team-battle-rules", tapOnMap({"GuildTeamWorkView/info_btn"})},
        {"team-battle-castle-rules", showWindow("GuildTeamFinalTipView")},
        {"team-battle-castle-open", showOpenCastle},
        {"team-battle-castle", tapOnMap({"GuildTeamWorkView/spotsList/4"})},
        {"team-battle-ranking", tapOnMap({"GuildTeamWorkView/rankBtn"})},
        {"team-battle-members", tapOnMap({"GuildTeamWorkView/rankBtn", "GuildTeamRankView/selfRakingBtn"})},
        {"team-battle-long-ranking",
         [](TestGame& game) {
             showLongNames(game);
             game.tap("GuildTeamRankView/guildRakingBtn");
         }},
        {"team-battle-long-members",
         [](TestGame& game) {
             showLongNames(game);
             game.tap("GuildTeamRankView/selfRakingBtn");
         }},
        {"team-battle-rewards", tapOnMap({"GuildTeamWorkView/rewardBtn"})},
        {"team-battle-guild-rewards", tapOnMap({"GuildTeamWorkView/rewardBtn", "GuildTeamRewardView/guildBtn"})},
        {"team-battle-over", showBattleState(EGuildTeamBattleState::Rewarding)},
        {"guild-news", showGuildBadges},
        {"team-battle-waits", showBattleState(EGuildTeamBattleState::Waiting)},
    });
