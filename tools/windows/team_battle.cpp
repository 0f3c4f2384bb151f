#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/list.h"
#include "tools/windows/windows.h"

// The battle early, in its middle, with an open castle, or over.
static void openTeamBattle(Practice& game) {
    if (GuildProxy::inst().mData.guildId.empty()) {
        game.debug({"guild 3"});
        game.run(1);
    }
    const auto look = [&] {
        GuildProxy::inst().GetGuild_TeamBattleDataRqst();
        game.waitFor([&] { return game.shows("GuildTeamWorkView/spotsList/4"); }, 5);
        game.run(0.5);
    };
    look();
    const GC_Guild_TeamBattleData_Rspd& battle = GuildProxy::inst().m_GuildTeamBattleData;
    if (battle.currentState == EGuildTeamBattleState::Fighting) return;
    game.debug({"time " + std::to_string(battle.nextOpenTime + 60)});  // whatever the day
    game.settle();
    look();
}

static void showBattle(const std::function<void(GC_Guild_TeamBattleData_Rspd&)>& change) {
    change(GuildProxy::inst().m_GuildTeamBattleData);
    GuildSys::inst().OpenGuildTeamView();
}

static void inTheMiddle(Practice& game) {
    openTeamBattle(game);
    showBattle([](GC_Guild_TeamBattleData_Rspd& battle) {
        battle.guildBattleDifficulty = 2;
        battle.personPercent = 40;
        battle.level1.percent = 100;
        battle.level1.state = EGuildTeamBattleLevelState::Finished;
        battle.level2.percent = 62;
        battle.level3.percent = 35;
    });
}

static void withCastle(Practice& game) {
    game.debug({"camps 100"});
    openTeamBattle(game);
}

static std::function<void(Practice&)> closedBy(EGuildTeamBattleState state) {
    return [=](Practice& game) {
        openTeamBattle(game);
        showBattle([=](GC_Guild_TeamBattleData_Rspd& battle) { battle.currentState = state; });
    };
}

// What waits in the guild's house.
static void withNews(Practice& game) {
    openTeamBattle(game);
    for (const char* command : {"camps 100", "mine 1", "time 18000"}) game.debug({command});
    game.run(1);
    game.settle();
    game.tap("MainView/botomlist/3");
    game.run(2);
    while (game.shows("GuideView") && game.tap("GuideView/window")) game.run(1);
    if (game.shows("GuildDonationView")) game.back();  // where the owl's last word leads
}

static void beforeCamp(Practice& game) {
    inTheMiddle(game);
    game.tap("GuildTeamWorkView/spotsList/1");
    game.run(1);
}

static void chooseFighters(Practice& game) {
    beforeCamp(game);
    game.tap("GuildTeamBattleView/hero1");
    game.run(1);
    for (GuildTeamBattleHero& hero : GuildProxy::inst().m_GuildTeamHeroList.heroList)
        hero.fightCount = (hero.heroId + 1) % 4;
    game.tap("GuildTeamChooseHeroView/herolist/0");
    game.tap("GuildTeamChooseHeroView/herolist/2");
    game.tap("GuildTeamChooseHeroView/herolist/1");
    game.tap("GuildTeamChooseHeroView/herolist/3");
}

static void lineUpFighters(Practice& game) {
    beforeCamp(game);
    game.tap("GuildTeamBattleView/hero1");
    game.run(1);
    for (const char* cell : {"0", "1", "2", "3"}) game.tap(std::string("GuildTeamChooseHeroView/herolist/") + cell);
    game.tap("GuildTeamChooseHeroView/sureBtn");
}

static std::function<void(Practice&)> fromMap(std::vector<const char*> places) {
    return [=](Practice& game) {
        openTeamBattle(game);
        for (const char* place : places) {
            game.tap(place);
            game.run(1);
        }
    };
}

static void withLongNames(Practice& game) {
    fromMap({"GuildTeamWorkView/rankBtn"})(game);
    for (GuildTeamBattleGuildRankItem& one : GuildProxy::inst().m_GuildTeamRankData.rankList)
        one.guildName = std::string(16, 'W'), one.score = 45'678;
    for (GuildTeamBattlePersonRankItem& one : GuildProxy::inst().m_GuildTeamPersonRank.rankList)
        one.nickName = std::string(12, 'W'), one.isJoin = 1, one.score = 360;
    GuildProxy::inst().m_GuildTeamRankData.selfGuildName = std::string(16, 'W');
    GuildProxy::inst().m_GuildTeamPersonRank.selfInfo.nickName = std::string(12, 'W');
}

static const Windows teamBattle(
    {"hero 20005", "hero 20006", "hero 20007", "hero 20012", "hero 20015", "hero 20017", "hero 20020", "hero 20023",
     "hero 20002", "hero 20002", "hero 20003", "hero 20003"},
    {
        {"team-battle", openTeamBattle},
        {"team-battle-middle", inTheMiddle},
        {"team-battle-camp", beforeCamp},
        {"team-battle-line-up", lineUpFighters},
        {"team-battle-heroes", chooseFighters},
        {"team-battle-rules", fromMap({"GuildTeamWorkView/info_btn"})},
        {"team-battle-castle-rules", show("GuildTeamFinalTipView")},
        {"team-battle-castle-open", withCastle},
        {"team-battle-castle", fromMap({"GuildTeamWorkView/spotsList/4"})},
        {"team-battle-ranking", fromMap({"GuildTeamWorkView/rankBtn"})},
        {"team-battle-members", fromMap({"GuildTeamWorkView/rankBtn", "GuildTeamRankView/selfRakingBtn"})},
        {"team-battle-long-ranking",
         [](Practice& game) {
             withLongNames(game);
             game.tap("GuildTeamRankView/guildRakingBtn");
         }},
        {"team-battle-long-members",
         [](Practice& game) {
             withLongNames(game);
             game.tap("GuildTeamRankView/selfRakingBtn");
         }},
        {"team-battle-rewards", fromMap({"GuildTeamWorkView/rewardBtn"})},
        {"team-battle-guild-rewards", fromMap({"GuildTeamWorkView/rewardBtn", "GuildTeamRewardView/guildBtn"})},
        {"team-battle-over", closedBy(EGuildTeamBattleState::Rewarding)},
        {"guild-news", withNews},
        {"team-battle-waits", closedBy(EGuildTeamBattleState::Waiting)},
    });
